// Making dialogs from templates, and the loop of a modal one.
#include "platform/windowing/dialog.h"

#include <QDialog>
#include <utility>

#include "platform/internal/toolkit.h"
#include "platform/resource.h"
#include "platform/testing.h"
#include "platform/windowing/access_keys.h"

using namespace platform;

namespace {

struct Dialog {
    std::string name;
    DLGPROC procedure = nullptr;
    std::optional<INT_PTR> result;
    HWND blocked = nullptr;  // the owner that a modal dialog has disabled
};

std::vector<HWND> gDialogs;
std::map<std::string, DLGPROC, IgnoringCase> gRegistry;
std::function<void(HWND, const std::string&)> gModalHook;
std::function<void(HWND, const std::string&)> gClosingHook;

struct Localized {
    DialogTemplate form;
    bool mirrored;
};

std::optional<Localized> Localize(const std::string& name) {
    const auto& dialogs = Resources().dialogs;
    const auto twin = IsHebrewInterface() ? dialogs.find(name + "_HE") : dialogs.end();
    const auto found = twin != dialogs.end() ? twin : dialogs.find(name);
    if (found == dialogs.end()) return std::nullopt;
    DialogTemplate form = found->second;
    form.name = name;
    if (found == twin) return Localized{form, false};
    form.caption = Translate(form.caption);
    TranslateControls(form.controls);
    return Localized{form, IsHebrewInterface() && !form.fixedLayout};
}

QRect ToPixels(const RECT& units) {
    return {PixelsAcross(units.left), PixelsDown(units.top), PixelsAcross(units.right) - PixelsAcross(units.left),
            PixelsDown(RectHeight(units))};
}

QRect PlaceOf(const DialogTemplate& form, HWND owner) {
    QRect place = ToPixels(form.rect);
    if (form.style & (WS_BORDER | WS_DLGFRAME) && (form.style & WS_CAPTION) != WS_CAPTION) place.adjust(0, 0, 2, 2);
    if (form.style & WS_CHILD) return place;

    const WindowRef over = IsWindowVisible(owner) ? RootOf(owner) : nullptr;
    if (!over || form.style & DS_CENTER || place.topLeft().isNull())
        place.moveCenter((over ? over->place : ToQt(GetWorkArea())).center());
    else
        place.translate(ClientOrigin(*over));
    return WithinScreen(place);
}

void MakeControls(const DialogTemplate& form, bool mirrored, const Window& dialog) {
    for (const ControlTemplate& control : form.controls) {
        QRect place = ToPixels(control.rect);
        if (mirrored) place.moveLeft(dialog.client.width() - place.x() - place.width());
        // A fixed place says nothing about what is written there.
        const bool fromRight = mirrored || (form.fixedLayout && IsHebrewInterface() && control.className == "EDIT");
        CreateWindowEx(control.exStyle | (fromRight ? WS_EX_RTLREADING : 0), control.className, control.text,
                       control.style | WS_CHILD, place.x(), place.y(), place.width(), place.height(), dialog.handle,
                       control.id);
    }
}

WindowRef Create(const DialogTemplate& form, bool mirrored, HWND owner, Dialog state, LPARAM param) {
    const QRect place = PlaceOf(form, owner);
    const WindowRef dialog = Find(CreateWindowEx(form.exStyle, kDialogClass, form.caption, form.style & ~WS_VISIBLE,
                                                 place.x(), place.y(), place.width(), place.height(), owner));
    if (!dialog) return nullptr;
    dialog->State<Dialog>() = std::move(state);
    gDialogs.push_back(dialog->handle);
    MakeControls(form, mirrored, *dialog);
    const HWND first = GetNextDlgTabItem(dialog->handle, nullptr, false);
    // The procedure may have disabled what was first.
    if (SendMessage(dialog->handle, WM_INITDIALOG, first, param) && dialog->IsTopLevel()) {
        const HWND control = GetNextDlgTabItem(dialog->handle, nullptr, false);
        if (dialog->Has(WS_VISIBLE) && GetActiveWindow() != dialog->handle)
            dialog->lastFocus = control;
        else
            FocusItem(control);
    }
    if (dialog->IsTopLevel() && !dialog->dying) GiveAccessKeysToControls(*dialog);
    return dialog;
}

void TellClosing(Window& dialog) {
    if (gClosingHook && dialog.IsTopLevel() && IsWindowVisible(dialog.handle))
        gClosingHook(dialog.handle, dialog.State<Dialog>().name);
}

// A drag or a dropped list would keep the mouse from a modal dialog.
void CancelModes() {
    SendMessage(GetCapture(), WM_CANCELMODE);
    ReleaseCapture();
}

// A modal dialog that lay under one would lock the program without being seen.
bool IsTopmostDialogOpen() {
    return std::ranges::any_of(gDialogs, [](HWND dialog) {
        return IsWindowVisible(dialog) && GetWindowLong(dialog, GWL_EXSTYLE) & WS_EX_TOPMOST &&
               (GetWindowLong(dialog, GWL_STYLE) & WS_CAPTION) == WS_CAPTION;
    });
}

void LoopUntilEnded(Window& dialog) {
    MSG message;
    while (!dialog.State<Dialog>().result && !dialog.dying) {
        if (!GetMessage(&message)) return PostQuitMessage(static_cast<int>(message.wParam));
        if (IsDialogMessage(GetActiveWindow(), &message)) continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

}  // namespace

LRESULT platform::DialogWindowProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef dialog = Find(handle);
    if (message == WM_DESTROY) TellClosing(*dialog);
    if (message == WM_NCDESTROY) std::erase(gDialogs, handle);
    if (const DLGPROC procedure = dialog->State<Dialog>().procedure) {
        dialog->longs[DWL_MSGRESULT] = 0;
        const INT_PTR handled = procedure(handle, message, wParam, lParam);
        if (message == WM_INITDIALOG) return handled;
        if (handled) return dialog->longs[DWL_MSGRESULT];
    }
    if (message == WM_CLOSE) return PostMessage(handle, WM_COMMAND, IDCANCEL, GetDlgItem(handle, IDCANCEL));
    return DefWindowProc(handle, message, wParam, lParam);
}

void platform::TranslateControls(std::span<ControlTemplate> controls) {
    std::vector<std::string*> marked;
    for (ControlTemplate& control : controls) {
        if (!control.ShowsText()) continue;
        if (AccessKeyOf(control.text)) marked.push_back(&control.text);
        control.text = Translate(control.text);
    }
    GiveAccessKeys(marked);
}

INT_PTR platform::RunModal(const DialogTemplate& form, bool mirrored, HWND owner, DLGPROC procedure, LPARAM param) {
    const WindowRef root = RootOf(owner);
    const HWND blocked = root && IsWindowEnabled(root->handle) ? root->handle : nullptr;
    CancelModes();
    EnableWindow(blocked, false);

    const WindowRef dialog =
        Create(form, mirrored, owner, {.name = form.name, .procedure = procedure, .blocked = blocked}, param);
    if (dialog && !dialog->dying && !dialog->State<Dialog>().result) {
        if (blocked) root->blocker = dialog->widget;
        if (IsTopmostDialogOpen())
            SetWindowPos(dialog->handle, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        ShowWindow(dialog->handle, SW_SHOW);
        if (gModalHook) gModalHook(dialog->handle, form.name);
        LoopUntilEnded(*dialog);
    }
    EnableWindow(dialog ? dialog->State<Dialog>().blocked : blocked, true);
    if (!dialog) return -1;
    DestroyWindow(dialog->handle);
    return dialog->State<Dialog>().result.value_or(-1);
}

HWND platform::OpenModeless(const DialogTemplate& form, bool mirrored, HWND owner, DLGPROC procedure, LPARAM param) {
    const WindowRef dialog = Create(form, mirrored, owner, {.name = form.name, .procedure = procedure}, param);
    if (!dialog) return nullptr;
    ShowWindow(dialog->handle, SW_SHOWNA);
    if (gModalHook) gModalHook(dialog->handle, form.name);
    return dialog->handle;
}

bool platform::RunToolkitDialog(QDialog& dialog, HWND owner) {
    CancelModes();
    const HWND active = GetActiveWindow();
    std::vector<HWND> blocked;
    for (const WindowRef& window : {RootOf(owner), Find(active)}) {
        if (!window || EnableWindow(window->handle, false)) continue;
        window->blocker = &dialog;
        blocked.push_back(window->handle);
    }
    // Not exec(): that blocks every window of the program.
    QEventLoop loop;
    QObject::connect(&dialog, &QDialog::finished, &loop, [&] {
        for (const HWND window : blocked) EnableWindow(window, true);  // the loop may lie below that of a later dialog
        loop.quit();
    });
    const ForeignLoop serving(dialog, owner);
    dialog.setWindowFlag(Qt::WindowStaysOnTopHint, IsTopmostDialogOpen());
    dialog.setLayoutDirection(IsHebrewInterface() ? Qt::RightToLeft : Qt::LeftToRight);
    dialog.setAttribute(Qt::WA_ShowWithoutActivating, !HasKeyboard());
    dialog.show();
    if (HasKeyboard()) dialog.activateWindow();
    loop.exec();
    SetForegroundWindow(active);
    return dialog.result() == QDialog::Accepted;
}

void platform::FocusItem(HWND control) {
    if (!control) return;
    if (GetClassName(control) == "EDIT" && !(GetWindowLong(control, GWL_STYLE) & (ES_MULTILINE | ES_READONLY)))
        SendMessage(control, EM_SETSEL, 0, -1);
    SetFocus(control);
}

HWND CreateDialogParam(TextArg templateName, HWND owner, DLGPROC procedure, MessageArg param) {
    const auto local = Localize(templateName.chars);
    const WindowRef dialog = local ? Create(local->form, local->mirrored, owner,
                                            {.name = local->form.name, .procedure = procedure}, param.value)
                                   : nullptr;
    if (!dialog || dialog->dying) return nullptr;
    if (local->form.style & WS_VISIBLE && !dialog->Has(WS_VISIBLE)) ShowWindow(dialog->handle, SW_SHOW);
    return dialog->handle;
}

INT_PTR DialogBoxParam(TextArg templateName, HWND owner, DLGPROC procedure, MessageArg param) {
    const auto local = Localize(templateName.chars);
    return local ? RunModal(local->form, local->mirrored, owner, procedure, param.value) : -1;
}

bool EndDialog(HWND handle, INT_PTR result) {
    const WindowRef dialog = Find(handle);
    if (!dialog || dialog->kind.name != kDialogClass) return false;
    TellClosing(*dialog);
    Dialog& state = dialog->State<Dialog>();
    state.result = result;
    // Its loop may lie below that of a later dialog; it must not stay on the screen until that one ends.
    EnableWindow(std::exchange(state.blocked, nullptr), true);
    ShowWindow(handle, SW_HIDE);
    PostMessage(handle, WM_NULL);
    return true;
}

HWND FindDialog(TextArg templateName) {
    for (auto dialog = gDialogs.rbegin(); dialog != gDialogs.rend(); ++dialog)
        if (SameIgnoringCase(Find(*dialog)->State<Dialog>().name, templateName.chars)) return *dialog;
    return nullptr;
}

void MapDialogRect(HWND, RECT* rect) {
    *rect = FromQt(ToPixels(*rect));
}

void RegisterDialog(TextArg templateName, DLGPROC procedure) {
    gRegistry[templateName.chars] = procedure;
}

bool IsDialogRegistered(TextArg templateName) {
    return gRegistry.contains(templateName.chars);
}

HWND CreateRegisteredDialog(TextArg templateName, HWND owner, MessageArg param) {
    return IsDialogRegistered(templateName)
               ? CreateDialogParam(templateName, owner, gRegistry[templateName.chars], param)
               : nullptr;
}

INT_PTR RegisteredDialogBox(TextArg templateName, HWND owner, MessageArg param) {
    return IsDialogRegistered(templateName) ? DialogBoxParam(templateName, owner, gRegistry[templateName.chars], param)
                                            : -1;
}

void SetModalDialogHook(std::function<void(HWND, const std::string&)> hook) {
    gModalHook = std::move(hook);
}

void SetClosingDialogHook(std::function<void(HWND, const std::string&)> hook) {
    gClosingHook = std::move(hook);
}

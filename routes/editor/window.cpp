// NEWROUTE, which says what a click on the map does to the route; the route's layer of the map; its menu commands.
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/operator.h"
#include "platform/dialog.h"
#include "routes/editor/editor.h"
#include "routes/route_drawing.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/startup/config.h"
#include "shell/ui/placement.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"

namespace {

enum : int {
    kSaveButton = 1020,
    kDeviationButton = 1242,
    kImportStopsButton = 2133,
    kImportInfoButton = 2134,
    kInverseButton = 2323,
};
constexpr int kSureText = 1406, kConfirmationText = 1407, kEditCaption = 1408, kNewCaption = 1409;

void Open(HWND dialog) {
    gRouteEditorWindow = dialog;
    const bool isNew = !gRouteEdit.loaded && gRouteEdit.mode == EditMode::None;
    if (isNew || gRouteEdit.loaded) gRouteEdit.mode = EditMode::Add;
    gRouteEdit.insertAt = gRoutePoints.size();
    gRouteShown = true;
    SetWindowText(dialog, LoadResString(isNew ? kNewCaption : kEditCaption));
    CheckRadioButton(dialog, int(EditMode::Add), int(EditMode::ArrivalPoint), int(gRouteEdit.mode));
    ShowDlgItem(dialog, kInverseButton, !gLogoName.empty());
    EnableRouteButtons();
    PlaceOverMap(dialog, MapPlace::TopRight);
    SetFocus(GetDlgItem(dialog, int(gRouteEdit.mode)));
}

void Save(HWND dialog, bool underItsName) {
    const bool named = underItsName && !gCurrentRouteFile.empty();
    const std::string path = named ? gCurrentRouteFile : ChooseFileToSave(dialog, kRouteFiles, gCurrentRouteFile);
    if (!path.empty()) RunRouteControlDialog(path);
}

void Invert(HWND dialog) {
    if (MessageBox(dialog, LoadResString(kSureText), LoadResString(kConfirmationText), MB_YESNO | MB_ICONQUESTION) !=
        IDYES)
        return;
    if (const PluginRecord* plugin = FindPlugin("RevRoute"))
        CallIfPresent(plugin->deliverMessage, Format("InvRoute,%s", CurrentRouteName()).c_str());
}

// What it looks for may not be there.
void Import(void (*import)()) {
    const std::vector<RoutePoint> points = gRoutePoints;
    const std::vector<CheckPointRecord> stops = gCheckPoints;
    import();
    gRouteEdit.changed |= gRoutePoints != points || gCheckPoints != stops;
}

void OnCommand(HWND dialog, int id) {
    if (id >= int(EditMode::Add) && id <= int(EditMode::ArrivalPoint)) {
        gRouteEdit.mode = EditMode(id);
        gRouteEdit.picked.reset();
    }
    if (id == kSaveButton || id == kDeviationButton) Save(dialog, id == kDeviationButton);
    if (id == kImportStopsButton) Import(ImportRouteStopsFromText);
    if (id == kImportInfoButton) Import(ImportCheckPointInfo);
    if (id == kInverseButton) Invert(dialog);
    if (id == IDCANCEL && !MayDiscardRoute()) return;
    if (id == IDOK) gRouteEdit.loaded = false;
    if (id == IDCANCEL) DiscardRoute();
    if (id == IDOK || id == IDCANCEL) CloseRouteEditor();
}

INT_PTR RouteEditorDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) Open(dialog);
    if (message == WM_COMMAND) OnCommand(dialog, LOWORD(wParam));
    if (message == WM_DESTROY) {
        gRouteEditorWindow = nullptr;
        gRouteEdit.picked.reset();
        EnableRouteButtons();
    }
    return message == WM_COMMAND;
}

void OpenEditor(bool newRoute) {
    if (gRouteEditorWindow) return;
    if (newRoute && !MayDiscardRoute()) return;
    newRoute ? DiscardRoute() : RefreshCurrentRoute();
    CreateDialogParam("NEWROUTE", gMainWindow, RouteEditorDlgProc);
}

void DrawCurrentRoute(HDC dc, const RECT&) {
    constexpr COLORREF kColour = RGB(0x50, 0xFF, 0x50);
    constexpr int kArrowSize = 12;
    if (!gRouteShown) return;
    DrawRouteLine(dc, gRoutePoints, kColour, kArrowSize);
    for (const CheckPointRecord& check : gCheckPoints) DrawRouteStop(dc, PositionOf(check), check.name);
}

}  // namespace

void DiscardRoute() {
    gRouteEdit = {};
    gRouteHeader = {};
    gRoutePoints.clear();
    gCheckPoints.clear();
    gCurrentRouteFile.clear();
    gRouteShown = false;
    ShowInTitle("");
    EnableRouteButtons();
    RedrawMap();
}

void EnableRouteButtons() {
    for (const int id : {kSaveButton, kDeviationButton}) EnableDlgItem(gRouteEditorWindow, id, !gRoutePoints.empty());
    for (const int id : {kImportStopsButton, kImportInfoButton, kInverseButton})
        EnableDlgItem(gRouteEditorWindow, id, !gCurrentRouteFile.empty());
    EnableCommand(kCmdNewRoute, !gRouteEditorWindow);
    EnableCommand(kCmdEditRoute, !gRouteEditorWindow && !gRoutePoints.empty() && (gUserIsAdmin || !gRouteEdit.opened));
}

void OnMapClick() {
    if (gRouteEditorWindow) EditRouteAtMark();
    if (gRouteShown) EnableRouteButtons();
}

void CloseRouteEditor() {
    DestroyWindow(gRouteEditorWindow);
    EnableRouteButtons();
}

bool AskRoutePointData() {
    return gRouteEditorWindow && gRouteEdit.mode == EditMode::ArrivalPoint && ShowPointDataDialog();
}

void RegisterRouteEditor() {
    SetCommand(kCmdNewRoute, [] { OpenEditor(true); });
    SetCommand(kCmdEditRoute, [] { OpenEditor(false); });
    SetCommand(kCmdOpenRoute, OpenRouteFile);
    SetCommand(kCmdSaveRoute, SaveRouteFile);
    SetCommand(kCmdCurrentSchedule, ShowCurrentSchedule);
    SetPaintLayer(Layer::EditedRoute, DrawCurrentRoute);
    WhenOperatorChanges(DiscardRoute);
}

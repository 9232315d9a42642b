// Message boxes: dialogs whose template is made to fit their text.
#include <QFontMetrics>
#include <map>

#include "platform/resource.h"
#include "platform/widgets/look.h"
#include "platform/windowing/dialog.h"

using namespace platform;

namespace {

// Dialog units.
constexpr int kMargin = 10, kIconWidth = 20, kIconHeight = 16, kButtonWidth = 50, kButtonHeight = 14, kGap = 5;
constexpr int kWidestText = 300, kHighestText = 300;

struct Button {
    int answer;
    const char* text;
};

std::vector<Button> ButtonsOf(UINT type) {
    constexpr Button ok{IDOK, "OK"}, cancel{IDCANCEL, "Cancel"}, yes{IDYES, "&Yes"}, no{IDNO, "&No"};
    switch (type & 0xF) {
        case MB_OKCANCEL: return {ok, cancel};
        case MB_YESNOCANCEL: return {yes, no, cancel};
        case MB_YESNO: return {yes, no};
    }
    return {ok};
}

const char* PictureOf(UINT type) {
    constexpr const char* kPictures[] = {nullptr, "MessageError", "MessageQuestion", "MessageWarning",
                                         "MessageInformation"};
    return kPictures[std::min(type >> 4 & 7, 4u)];
}

INT_PTR MessageBoxProc(HWND box, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetFocus(GetDlgItem(box, static_cast<int>(lParam)));
    if (message != WM_COMMAND) return FALSE;
    // Esc and the close button mean "Cancel", else "No", else the only button.
    int answer = LOWORD(wParam);
    if (answer == IDCANCEL && !GetDlgItem(box, IDCANCEL)) answer = GetDlgItem(box, IDNO) ? IDNO : IDOK;
    if (GetDlgItem(box, answer)) EndDialog(box, answer);
    return TRUE;
}

// Every answer closes it.
INT_PTR NoticeProc(HWND notice, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND) return DestroyWindow(notice);
    return MessageBoxProc(notice, message, wParam, lParam);
}

int DefaultAnswer(UINT type) {
    const std::vector<Button> buttons = ButtonsOf(type);
    return buttons[std::min<size_t>(type >> 8 & 3, buttons.size() - 1)].answer;
}

DialogTemplate FormOf(TextArg text, TextArg caption, UINT type) {
    const std::vector<Button> buttons = ButtonsOf(type);
    const int textLeft = kMargin + (PictureOf(type) ? kIconWidth + kGap : 0);
    const QSize pixels =
        TextSize(FontOf(nullptr), text.chars, PixelsAcross(kWidestText), Qt::TextWordWrap | Qt::TextExpandTabs);
    const int buttonsWidth = static_cast<int>(buttons.size()) * (kButtonWidth + kGap) - kGap;
    const int width =
        std::max({textLeft + std::min(pixels.width() * 4 / 7 + 3, kWidestText + 3), kMargin + buttonsWidth, 150}) +
        kMargin;
    const int textHeight = std::min(pixels.height() / 2 + 1, kHighestText);
    const int textTop = kMargin + std::max(kIconHeight - textHeight, 0) / 2;
    const int buttonsTop = kMargin + std::max(textHeight, kIconHeight) + kMargin;

    DialogTemplate form{.name = "MessageBox",
                        .caption = *caption.chars ? caption.chars : Translate("Message"),
                        .style = WS_POPUP | WS_CAPTION | WS_SYSMENU,
                        .rect = {0, 0, width, buttonsTop + kButtonHeight + 7}};
    if (PictureOf(type))
        form.controls.push_back({"STATIC",
                                 PictureOf(type),
                                 -1,
                                 WS_VISIBLE | SS_BITMAP,
                                 0,
                                 {kMargin, kMargin, kMargin + kIconWidth, kMargin + kIconHeight}});
    form.controls.push_back({"STATIC",
                             text.chars,
                             kMessageBoxText,
                             WS_VISIBLE | SS_NOPREFIX,
                             0,
                             {textLeft, textTop, width - kMargin, textTop + textHeight}});
    int left = width - kMargin - buttonsWidth;
    for (const Button& button : buttons) {
        const DWORD style =
            WS_VISIBLE | WS_TABSTOP | (button.answer == DefaultAnswer(type) ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON);
        form.controls.push_back({"BUTTON",
                                 button.text,
                                 button.answer,
                                 style,
                                 0,
                                 {left, buttonsTop, left + kButtonWidth, buttonsTop + kButtonHeight}});
        left += kButtonWidth + kGap;
    }
    TranslateControls(std::span(form.controls).last(buttons.size()));
    return form;
}

}  // namespace

int MessageBox(HWND owner, TextArg text, TextArg caption, UINT type) {
    const INT_PTR answer =
        RunModal(FormOf(text, caption, type), IsHebrewInterface(), owner, MessageBoxProc, DefaultAnswer(type));
    return static_cast<int>(std::max<INT_PTR>(answer, 0));  // 0: nobody has answered
}

void OpenNotice(HWND owner, TextArg text, UINT type) {
    static std::map<std::string, HWND> unread;
    std::erase_if(unread, [](const auto& notice) { return !IsWindow(notice.second); });
    // What is told all night must not fill the screen.
    if (ShowWindow(unread[text.chars], SW_SHOWNA))
        BringWindowToTop(unread[text.chars]);
    else
        unread[text.chars] =
            OpenModeless(FormOf(text, "", type), IsHebrewInterface(), owner, NoticeProc, DefaultAnswer(type));
}

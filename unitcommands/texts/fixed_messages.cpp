// FIXEDMESSAGES: ten short texts that are kept ready, each sent with one button.
#include "base/files.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/register.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kFile[] = "FixedMessages";
constexpr int kMessages = 10, kFirstText = 1897, kFirstChoice = 1403, kFirstSendButton = 1758;
constexpr int kSaveButton = 1020, kGroupButton = 403;

int Chosen(HWND window) {
    int index = 0;
    while (index < kMessages - 1 && !IsDlgButtonChecked(window, kFirstChoice + index)) ++index;
    return index;
}

void Choose(HWND window, int index) {
    CheckRadioButton(window, kFirstChoice, kFirstChoice + kMessages - 1, kFirstChoice + index);
    for (int i = 0; i < kMessages; ++i) EnableDlgItem(window, kFirstSendButton + i, i == index);
}

void Open(HWND window, int) {
    std::vector<std::string> lines = LinesOf(kFile);
    lines.resize(kMessages);
    for (int i = 0; i < kMessages; ++i) {
        SetDlgItemText(window, kFirstText + i, lines[i]);
        SendDlgItemMessage(window, kFirstText + i, EM_LIMITTEXT, kOneLineTextLength);
    }
    Choose(window, 0);
}

void Send(HWND window, int) {
    if (GetDlgItemText(window, kUnitNameControl).empty()) return RefuseField(window, kUnitNameControl, "No Name");
    const int track = TrackInField(window, kUnitNameControl);
    if (track < 0) return RefuseField(window, kUnitNameControl, Translate("There is no vehicle of that name."));
    const std::string text = GetDlgItemText(window, kFirstText + Chosen(window));
    if (text.empty()) return;
    if (!HasServingPort(track)) return RefuseField(window, kUnitNameControl, Translate("The vehicle is not active."));
    QueueTextMessage(track, BuildOneLineMessage(text), false);
    CloseUnitWindow(window);
}

void SendToGroup(HWND window, int) {
    const int field = kFirstText + Chosen(window);
    if (GetDlgItemText(window, field).empty()) return RefuseField(window, field, "No Message");
    const UnitMessage message = BuildOneLineMessage(GetDlgItemText(window, field));
    PickUnits(window, {.name = "BROADCASTFIXEDMESSAGES", .ackType = kFreeTextAckType, .send = [message](int unit) {
                           QueueTextMessage(unit, message, false);
                       }});
}

void Save(HWND window, int) {
    std::vector<std::string> lines;
    for (int i = 0; i < kMessages; ++i) lines.push_back(GetDlgItemText(window, kFirstText + i));
    if (!WriteTextLines(kFile, lines)) NoteNotWritten(kFile);
}

}  // namespace

void RegisterFixedMessagesWindow() {
    WhenTrackRenamed([](int track, const std::string& oldName) {
        if (const HWND window = FindDialog("FIXEDMESSAGES")) RenameInField(window, kUnitNameControl, track, oldName);
    });
    std::vector<UnitButton> buttons = {{kSaveButton, Save}, {kGroupButton, SendToGroup}};
    for (int i = 0; i < kMessages; ++i) {
        buttons.push_back({kFirstChoice + i, [i](HWND window, int) { Choose(window, i); }});
        buttons.push_back({kFirstSendButton + i, Send});
    }
    RegisterUnitDialog({.name = "FIXEDMESSAGES", .scope = UnitDialogScope::Fleet, .open = Open, .buttons = buttons});
}

// EDITMESSAGELIST edits the fixed messages and loads them into units; its twin EDITWMBMESSAGELIST loads them as the
// responses to tickets.
#include <map>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/dispatch/message_list.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/unit_picker.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kTextField = 150, kList = 155, kStatusText = 221;
constexpr int kAddButton = 278, kReplaceButton = 1025, kDeleteButton = 1529, kSendButton = 265, kGroupButton = 403;
constexpr size_t kMostEntries = UINT8_MAX;  // the entry that closes the list has a number too
constexpr UINT kRefreshMs = 250;

struct ListKind {
    const char* window;
    uint8_t type;
    uint8_t ackType;
    bool (*sendEntry)(int track, uint8_t index, uint8_t value, uint8_t secondValue, std::string_view text);
};

constexpr ListKind kMessages = {"EDITMESSAGELIST", kListEntryType, kListEntryAckType, SendDbListEntryToUnit};
constexpr ListKind kResponses = {"EDITWMBMESSAGELIST", kResponseEntryType, kResponseEntryType, SendTicketListCommand};

std::map<HWND, Texts> gUnedited;  // the list with which each window began

// A row is the number, a tab, the text.
Texts ShownTexts(HWND window) {
    const HWND list = GetDlgItem(window, kList);
    Texts texts;
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row) {
        const std::string text = GetItemText(list, row);
        texts.push_back(text.substr(text.find('\t') + 1));
    }
    return texts;
}

void Show(HWND window, const Texts& texts, int selected) {
    SendDlgItemMessage(window, kList, LB_RESETCONTENT);
    for (size_t i = 0; i < texts.size(); ++i) AddListRow(window, kList, Format("%d\t%s", i, texts[i]), 0);
    SendDlgItemMessage(window, kList, LB_SETCURSEL, std::min(selected, int(texts.size()) - 1));
}

// The button follows the vehicle that is selected in the track list.
void NameRecipient(HWND window) {
    const int track = SelectedTrack();
    const bool reachable = IsTrack(track) && gTrackActivity[track].IsActive() && gTracks[track].kind != kHistoryTrack;
    const std::string caption =
        reachable ? Format(Translate("Send to %s"), gTracks[track].name) : Translate("Send to the vehicle");
    if (GetDlgItemText(window, kSendButton) != caption) SetDlgItemText(window, kSendButton, caption);
    EnableDlgItem(window, kSendButton, reachable);
}

void Fill(HWND window, int) {
    if (!MayChangeServerFile(kMessageListFile, GetParent(window))) return CloseUnitWindow(window);
    SendDlgItemMessage(window, kTextField, EM_LIMITTEXT, kOneLineTextLength);
    FitListColumns(window, kList);
    Show(window, gUnedited[window] = ReadMessageList(), -1);
    NameRecipient(window);
    SetTimer(window, 0, kRefreshMs);
}

void Edit(HWND window, int button) {
    Texts texts = ShownTexts(window);
    const std::string typed = Trimmed(GetDlgItemText(window, kTextField));
    const std::optional<ListRow> row = button == kAddButton ? ListRow{int(texts.size())} : RequiredRow(window, kList);
    if (!row) return;
    if (button != kDeleteButton && typed.empty())
        return RefuseField(window, kTextField, Translate("Write the text first."));
    if (button == kAddButton && texts.size() >= kMostEntries)
        return RefuseField(window, kList, Translate("The list is full."));
    if (button != kAddButton) texts.erase(texts.begin() + row->index);
    if (button != kDeleteButton) texts.insert(texts.begin() + row->index, typed);
    Show(window, texts, row->index);
    SetDlgItemText(window, kTextField, "");
    SetDlgItemText(window, kStatusText, Translate("Not saved yet."));
    SetFocus(GetDlgItem(window, kTextField));
}

// In the windows in which nothing has been edited yet.
void ShowNewList() {
    const Texts texts = ReadMessageList();
    for (const ListKind& kind : {kMessages, kResponses}) {
        const HWND window = FindDialog(kind.window);
        if (!window || ShownTexts(window) != gUnedited[window] || texts == gUnedited[window]) continue;
        Show(window, gUnedited[window] = texts, SendDlgItemMessage(window, kList, LB_GETCURSEL));
    }
}

bool Save(HWND window) {
    const Texts texts = ShownTexts(window);
    if (texts == gUnedited[window]) return true;
    if (!MayChangeServerFile(kMessageListFile, window)) return false;
    if (!WriteMessageList(texts, gUnedited[window])) {
        ComplainNotWritten(window, kMessageListFile);
        return false;
    }
    gUnedited[window] = texts;
    ShowNewList();
    SetDlgItemText(window, kStatusText, Translate("Saved."));
    return true;
}

void Close(HWND window, int) {
    const bool changed = ShownTexts(window) != gUnedited[window];
    if (changed &&
        MessageBox(window, Translate("Save the message list?"), GetWindowText(window), MB_YESNO | MB_ICONQUESTION) ==
            IDYES &&
        IsWindow(window) && !Save(window))
        return;
    CloseUnitWindow(window);
}

// What drivers send are numbers, so a list that goes to units is saved too. Empty when there is nothing to send.
Texts TextsToSend(HWND window) {
    Texts texts = ShownTexts(window);
    if (texts.empty()) RefuseField(window, kTextField, Translate("Write the text first."));
    if (texts.empty() || !Save(window)) return {};
    texts.resize(std::min(texts.size(), kMostEntries));
    for (std::string& text : texts) text = text.empty() ? " " : text.substr(0, kOneLineTextLength);  // "" ends a list
    return texts;
}

void SendList(const ListKind& kind, int track, const Texts& texts) {
    // What is left of an earlier list would get mixed up with this one.
    DropParts(kind.ackType, "", track);
    for (size_t index = 0; index <= texts.size(); ++index)
        kind.sendEntry(track, uint8_t(index), 0, 0, index < texts.size() ? texts[index] : "");
    SetDlgItemText(FindDialog(kind.window), kStatusText, Format(Translate("Sending to %s..."), gTracks[track].name));
}

void SendToSelectedVehicle(const ListKind& kind, HWND window) {
    const Texts texts = TextsToSend(window);
    if (const int track = SelectedTrack(); !texts.empty() && IsTrack(track)) SendList(kind, track, texts);
}

void SendToGroup(const ListKind& kind, HWND window) {
    const Texts texts = TextsToSend(window);
    if (texts.empty()) return;
    PickUnits(window, {.name = "BROADCASTMESSAGELIST", .ackType = kind.ackType, .send = [&kind, texts](int track) {
                           SendList(kind, track, texts);
                       }});
}

void ShowAcknowledgement(HWND window, int track) {
    SetDlgItemText(window, kStatusText, Format(Translate("%s has acknowledged the list"), gTracks[track].name));
}

bool OnMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_TIMER) NameRecipient(window);
    if (message != WM_COMMAND || wParam != MAKEWPARAM(kList, LBN_SELCHANGE)) return false;
    if (const auto row = SelectedRow(window, kList)) SetDlgItemText(window, kTextField, ShownTexts(window)[row->index]);
    return true;
}

void RegisterListWindow(const ListKind& kind) {
    UnitDialog dialog{.name = kind.window,
                      .scope = UnitDialogScope::Fleet,
                      .open = Fill,
                      .buttons = {{IDOK, [](HWND window, int) { Save(window); }},
                                  {IDCANCEL, Close},
                                  {kSendButton, [&kind](HWND window, int) { SendToSelectedVehicle(kind, window); }},
                                  {kGroupButton, [&kind](HWND window, int) { SendToGroup(kind, window); }}},
                      .other = OnMessage,
                      .close = [](HWND window, int) { gUnedited.erase(window); },
                      .ackType = kind.ackType,
                      .acknowledged = ShowAcknowledgement};
    for (const int id : {kAddButton, kReplaceButton, kDeleteButton})
        dialog.buttons.push_back({id, [id](HWND window, int) { Edit(window, id); }});
    RegisterUnitDialog(dialog);
}

// The second call opens the twin.
void OpenMessageList() {
    SetActiveWindow(OpenUnitWindow(-1, FindDialog(kMessages.window) ? kResponses.window : kMessages.window));
}

}  // namespace

void RegisterMessageListWindows() {
    RegisterMessageList();
    SetServerFileReader(kMessageListFile, ShowNewList);
    RegisterListWindow(kMessages);
    RegisterListWindow(kResponses);
    SetCommand(kCmdMessageList, OpenMessageList);
}

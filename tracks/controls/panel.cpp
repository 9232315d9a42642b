// The window of the controls panel. It makes a hidden control for every row of the two button tables; the layouts
// show and place them.
#include "tracks/controls/panel_layout.h"

#include <algorithm>
#include <map>

#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/notes.h"
#include "shell/ui/subclass.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/layout_files.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "unitcomm/network/socket_layer.h"

namespace {

constexpr int kButtonWidth = 36;
constexpr int kButtonHeight = 32;
constexpr int kCaptionPadding = 16;
constexpr int kLongestShortMessage = 30;

// The place in this list is the number of the command; the first line is only the title.
constexpr const char* InMarSatCommandList[] = {"D+",        "Monitor",       "Activate",   "Position",
                                               "Reset GPS", "Deactivate",    "Message...", "Long Message...",
                                               "Config...", "I/O Status...", "OutPuts..."};

std::map<int, TrackCommand> gCommands;

std::string HelpOf(int id) {
    for (const ButtonTable table : {ButtonTable(TrackCommandTable), ButtonTable(ReplayCommandTable)}) {
        const auto row = std::ranges::find(table, id, &CommandButton::id);
        if (row != table.end() && row->help) return LoadResString(row->help);
    }
    return "";
}

// What a button without a picture shows instead.
std::string CaptionOf(int id) {
    if (const std::string help = HelpOf(id); !help.empty()) return help;
    const auto row = std::ranges::find(TrackCommandTable, id, &CommandButton::id);
    return row == TrackCommandTable.end() ? "" : std::string(row->caption);
}

void MakeButton(HWND panel, HDC dc, const CommandButton& button) {
    if (button.id == kSpaceButton || GetDlgItem(panel, button.id)) return;
    const int width =
        HasPicture(button.picture) ? kButtonWidth : GetTextExtent(dc, CaptionOf(button.id)).cx + kCaptionPadding;
    const HWND made =
        CreateWindow("BUTTON", button.picture, WS_CHILD | BS_OWNERDRAW, 0, 0, width, kButtonHeight, panel, button.id);
    SetProp(made, kFullButtonWidth, width);
}

// Enter in the text field presses the button beside it, where the layout has one.
LRESULT MessageFieldProc(HWND field, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_KEYDOWN || wParam != VK_RETURN)
        return CallSavedWindowProc(field, MessageFieldProc, message, wParam, lParam);
    const HWND send = GetDlgItem(gTrackControlsWindow, kSendShortMessageButton);
    if (!IsWindowVisible(send)) return 0;
    const int track = SelectedTrack();
    if (track < 0)
        RefuseField(gTrackControlsWindow, kMessageField, Translate("Choose a vehicle first."));
    else if (IsWindowEnabled(send))
        RunTrackCommand(kSendShortMessageButton);
    else if (gTrackActivity[track].pluginIndex < 0)
        RefuseField(gTrackControlsWindow, kMessageField,
                    Translate(gTrackActivity[track].lineBlocked ? "Another station follows this vehicle alone."
                                                                : "The vehicle is not active."));
    return 0;
}

// Whoever is selected when a text is begun is meant, whatever an alarm, a click on the map or a client selects later.
void NoteAddressee() {
    if (GetDlgItemText(gTrackControlsWindow, kMessageField).empty())
        gAddressee = -1;
    else if (gAddressee < 0)
        gAddressee = SelectedTrack();
}

// The driver would read the beginning only.
void TellOfLimit() {
    const LRESULT most = SendDlgItemMessage(gTrackControlsWindow, kMessageField, EM_GETLIMITTEXT);
    PostMainWindowText(Format(Translate("The text is too long for this command (not more than %d characters)."), most),
                       kTransientMessage);
}

void Initialise(HWND panel) {
    gTrackControlsWindow = panel;
    const HDC dc = GetDC(nullptr);
    for (const CommandButton& button : TrackCommandTable) MakeButton(panel, dc, button);
    for (const CommandButton& button : ReplayCommandTable) MakeButton(panel, dc, button);
    ReleaseDC(nullptr, dc);

    SendDlgItemMessage(panel, kMessageField, EM_LIMITTEXT, kLongestShortMessage);
    SubclassWindow(GetDlgItem(panel, kMessageField), MessageFieldProc);
    const HWND satellite = GetDlgItem(panel, kSatelliteCombo);
    int number = 0;
    for (const char* text : InMarSatCommandList) AddComboItem(satellite, text, number++);
    SendMessage(satellite, CB_SETCURSEL, 0);
}

// What a key selects in the closed list is no order.
void OnSatelliteCombo(HWND combo, int code) {
    static bool isOpen = false;
    if (code == CBN_DROPDOWN || code == CBN_CLOSEUP) isOpen = code == CBN_DROPDOWN;
    if (code == CBN_DROPDOWN && gInMarSatStationSocket == INVALID_SOCKET) {
        PostMessage(combo, CB_SHOWDROPDOWN, FALSE);
        PostIncomingMessage("Not connected to an InMarSat D+ station", MB_ICONSTOP);
    } else if (code == CBN_SELCHANGE) {
        if (isOpen) RunTrackCommand(kSatelliteCombo);
        SendMessage(combo, CB_SETCURSEL, 0);
    }
}

void DrawButton(DRAWITEMSTRUCT item) {
    item.itemState &= ~ODS_FOCUS;
    DrawShadedButton(item, CaptionOf(item.CtlID));
}

}  // namespace

INT_PTR TrackControlsDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Initialise(panel); return FALSE;
        case WM_SIZE: ArrangeTrackControlButtons(); return TRUE;
        case WM_DRAWITEM: DrawButton(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == kSatelliteCombo) {
                OnSatelliteCombo(GetDlgItem(panel, kSatelliteCombo), HIWORD(wParam));
            } else if (LOWORD(wParam) != kMessageField) {
                RunTrackCommand(LOWORD(wParam));
            } else if (HIWORD(wParam) == EN_CHANGE) {
                NoteAddressee();
            } else if (HIWORD(wParam) == EN_MAXTEXT) {
                TellOfLimit();
            }
            return TRUE;
        case WM_DESTROY: gTrackControlsWindow = nullptr; return FALSE;
    }
    return FALSE;
}

void ShowControlHelp2(HWND control) {
    std::string help = HelpOf(GetDlgCtrlID(control));
    if (GetDlgCtrlID(control) == kFollowButton && IsTrack(gFollowedTrack) && gTrackActivity[gFollowedTrack].IsActive())
        help += "\n" + Format(Translate("The map follows %s"), gTracks[gFollowedTrack].name);
    ShowHelpFor(control, help);
}

void RegisterTrackCommand(TrackCommand command) {
    gCommands[command.id] = std::move(command);
}

void RunTrackCommand(int id) {
    const auto row = gCommands.find(id);
    if (row == gCommands.end()) return;
    const int track = SelectedTrack();
    if (track >= 0 || row->second.needs == TrackCommand::Nothing) row->second.run(track);
}

bool IsTrackCommandAvailable(int id) {
    if (id == kMessageField) return true;
    const auto row = gCommands.find(id);
    return row != gCommands.end() && (!row->second.available || row->second.available());
}

// TRACKACTION: a table of all live tracks, with buttons to start, stop, follow and inspect them.
#include "tracks/setup/action_window.h"

#include <algorithm>
#include <utility>

#include "base/scan.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/commands.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/subclass.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "tracks/history/notes.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/register.h"
#include "tracks/replay/server_history.h"
#include "tracks/status/status.h"
#include "tracks/track_messages.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/radios/modem_line.h"

namespace {

// Five lists side by side are the columns of the table; each row carries its track in all of them.
constexpr int kStateList = 178, kFollowList = 177, kSymbolList = 140, kNameList = 147, kSourceList = 139;
constexpr std::array kColumns = {kStateList, kFollowList, kSymbolList, kNameList, kSourceList};

constexpr int kSetupButton = 104;
constexpr int kTextOwnVehicleSuffix = 995;

std::vector<int> gRowTracks;  // rising

std::array<std::string, kColumns.size()> RowTexts(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const auto [symbol, name, source] = TrackCellTexts(gTracks[track], track == gSelfTrack);
    return {!activity.IsActive()  ? "-1"
            : activity.IsOnLine() ? "1"
                                  : "0",
            track == gFollowedTrack ? "*" : " ", symbol, name, source};
}

int RowOf(int track) {
    const auto found = std::ranges::lower_bound(gRowTracks, track);
    return found != gRowTracks.end() && *found == track ? int(found - gRowTracks.begin()) : -1;
}

int ChosenTrack(HWND dialog) {
    const LRESULT row = SendDlgItemMessage(dialog, kNameList, LB_GETCURSEL);
    return row >= 0 && IsTrack(gRowTracks[row]) ? gRowTracks[row] : -1;
}

void EnableButtons(HWND dialog) {
    if (ChosenTrack(dialog) >= 0) return EnableTrackActionButtons(dialog, GetDlgItem(dialog, kNameList));
    for (const HWND control : ChildWindows(dialog))
        if (GetClassName(control) == "BUTTON" && GetDlgCtrlID(control) > kSetupButton) EnableWindow(control, false);
}

void SelectRow(HWND dialog, int row) {
    SendDlgItemMessage(dialog, kNameList, LB_SETCURSEL, row);
    SyncGroupListSelection(dialog, GetDlgItem(dialog, kNameList));
    EnableButtons(dialog);
}

void RewriteRow(HWND dialog, int row) {
    const auto texts = RowTexts(gRowTracks[row]);
    for (size_t column = 0; column < kColumns.size(); ++column)
        ReplaceListItemText(GetDlgItem(dialog, kColumns[column]), row, texts[column]);
}

void Fill(HWND dialog) {
    const int chosen = ChosenTrack(dialog);
    const LRESULT top = SendDlgItemMessage(dialog, kNameList, LB_GETTOPINDEX);
    gRowTracks.clear();
    for (const int list : kColumns) SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind == kHistoryTrack) continue;
        const auto texts = RowTexts(track);
        for (size_t column = 0; column < kColumns.size(); ++column) {
            SendDlgItemMessage(dialog, kColumns[column], LB_ADDSTRING, 0, texts[column]);
            SendDlgItemMessage(dialog, kColumns[column], LB_SETITEMDATA, gRowTracks.size(), track);
        }
        gRowTracks.push_back(track);
    }
    SelectRow(dialog, std::max(RowOf(chosen), 0));
    SendDlgItemMessage(dialog, kNameList, LB_SETTOPINDEX, top);
    SyncGroupListTop(GetDlgItem(dialog, kNameList));
}

void Refresh(HWND dialog, int track) {
    if (IsTrack(track) && gTracks[track].kind == kHistoryTrack) return;
    if (!IsTrack(track) || RowOf(track) < 0) return Fill(dialog);
    RewriteRow(dialog, RowOf(track));
    EnableButtons(dialog);
}

// A lamp: green on line, amber while the unit is being called, hollow when the track is idle.
void DrawState(const DRAWITEMSTRUCT& item, const std::string& state) {
    constexpr int kRadius = 5;
    const COLORREF colour = state == "1"   ? RGB(0x16, 0xA3, 0x4A)
                            : state == "0" ? RGB(0xD9, 0x77, 0x06)
                                           : RGB(255, 255, 255);
    const ScopedObject brush(item.hDC, CreateSolidBrush(colour));
    const ScopedObject pen(item.hDC, CreatePen(PS_SOLID, 1, RGB(0x9C, 0xA3, 0xAF)));
    const int x = (item.rcItem.left + item.rcItem.right) / 2, y = (item.rcItem.top + item.rcItem.bottom) / 2;
    SetSmoothing(item.hDC, true);
    Ellipse(item.hDC, x - kRadius, y - kRadius, x + kRadius + 1, y + kRadius + 1);
}

void DrawCell(const DRAWITEMSTRUCT& item) {
    if (!IsTrack(int(item.itemData))) return;
    if (item.CtlID == kSymbolList) return DrawOwnerListItem(item, gTracks[item.itemData].color);
    if (item.itemState & ODS_SELECTED) FillRect(item.hDC, &item.rcItem, GetSysColorBrush(COLOR_HIGHLIGHT));
    DrawState(item, GetItemText(item.hwndItem, item.itemID));
}

LRESULT ScrollInStep(HWND list, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT result = CallSavedWindowProc(list, ScrollInStep, message, wParam, lParam);
    if (message == WM_VSCROLL) SyncGroupListTop(list);
    return result;
}

void Connect(int track) {
    const TrackRecord& record = gTracks[track];
    if (record.kind == kGpsTrack) ConnectGpsTrack(track);
    if (record.kind == kDataLinkTrack && record.subKind == kRemoteGpsUnit) DialTrack(track);
    if (IsLinkedUnit(record)) ConnectUnit(track, false);
    if (record.kind == kGatewayTrack) BringTrackOnLine(kGatewaySource, track);
}

void ShowChange(int track) {
    RefillTrackList();
    RefreshTrackControlButtons();
    NotifyTrackActionWindow(track);
    RedrawMap();
}

// The panel's Activate does more: it forgets the fixes, tells the unit its name and adds a history track.
void StartAndShow(int track) {
    gTrackActivity[track].eventTimeA = gTrackActivity[track].eventTimeB = 0;
    GiveUpAllOrders(track);  // what was meant for the unit before it was stopped is out of date
    Connect(track);
    if (!gTrackActivity[track].IsActive()) return;
    if (gTracks[track].kind != kGatewayTrack && !IsLinkedUnit(gTracks[track]))
        SendMessage(gSensorStatusPanel, kTrackStartedMessage, track);
    ShowChange(track);
}

void FollowTrack(int track) {
    ChangeFollowedTrack(track);
    if (!gTrackActivity[track].IsActive()) StartAndShow(track);
    CentreMapOnTrack(track);
    SendMessage(gSensorStatusPanel, kShowTrackMessage, track);
}

void Stop(int track) {
    StopTrack(track);
    if (!gTrackActivity[track].IsActive()) gTrackActivity[track].lineState = kOffLine;
    gTrackActivity[track].fixSource = kReceiverSilent;
    ShowChange(track);
}

void Replay(int track) {
    if (!gReplayHistoryAllowed) return;
    const std::string file = TrackFileName(gTracks[track].name, ".bin");
    const int history = AddTrack(gTracks[track].name, kHistoryTrack, -1);
    if (history < 0) return;
    if (!HistoryFileExists(history)) return ShowActivationFailure(history);
    SortTrackHistory(file);
    gTrackActivity[history].historyCursor = gTrackActivity[history].historyStart = gTrackActivity[history].historyEnd =
        -1;
    gTrackActivity[history].fixSource = kSpanLastDay;
    ShowFetchedHistory(file);
    BeginReplay(history);
}

void OnCommand(HWND dialog, int id, int notification) {
    if (id == IDOK || id == IDCANCEL) {
        DestroyWindow(dialog);
    } else if (id == kSetupButton) {
        PostCommand(kCmdTrackSetup);
    } else if (std::ranges::count(kColumns, id) == 0) {
        RunTrackAction(dialog, id, ChosenTrack(dialog));
    } else if (notification == LBN_SELCHANGE) {
        SyncGroupListSelection(dialog, GetDlgItem(dialog, id));
        EnableButtons(dialog);
    }
}

void Open(HWND dialog) {
    gTrackActionWindow = dialog;
    for (const int list : kColumns) PrepareTrackColumn(GetDlgItem(dialog, list));
    Fill(dialog);
}

INT_PTR TrackActionDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawCell(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case kTrackChangedMessage: Refresh(dialog, int(wParam)); return TRUE;
        case kShowTrackMessage: SelectRow(dialog, std::max(RowOf(int(wParam)), 0)); return TRUE;
        case WM_DESTROY: gTrackActionWindow = nullptr; return FALSE;
        default: return FALSE;
    }
}

}  // namespace

void NotifyTrackActionWindow(int track) {
    for (const HWND window : {gTrackActionWindow, gSelfTrackWindow, gTrackCommStatusWindow})
        if (window) PostMessage(window, kTrackChangedMessage, track);
}

void PrepareTrackColumn(HWND list, int rowHeight) {
    SendMessage(list, LB_SETITEMHEIGHT, 0, rowHeight);
    SubclassWindow(list, ScrollInStep);
}

std::array<std::string, 3> TrackCellTexts(const TrackRecord& record, bool isOwnVehicle) {
    return {
        Format("%d,%d,%d,%d", record.symbol, GetRValue(record.color), GetGValue(record.color), GetBValue(record.color)),
        record.name + (isOwnVehicle ? LoadResString(kTextOwnVehicleSuffix) : ""), DescribeTrackSource(record)};
}

void RunTrackAction(HWND window, int button, int track) {
    if (!IsTrack(track)) return;
    switch (button) {
        case kActionStart: return StartAndShow(track);
        case kActionStop: return Stop(track);
        case kActionFollow: return FollowTrack(track);
        case kActionBackToFollowed: return CentreMapOnTrack(gFollowedTrack);
        case kActionGoTo: return CentreMapOnTrack(track);
        case kActionReplay: return Replay(track);
        case kActionStatus: return ShowTrackStatusPanel(track);
        case kActionControl: return OpenTrackControl(window, track);
        case kActionNote: return AskForTrackNote(window, track);
        case kActionMessage:
            gContextTrack = track;
            RunCommand(kCmdPickedTrackMessage);
            return;
        case kActionRadioText: PollUnitByRadioAddress(track); return;
    }
}

void RegisterTrackActionWindows() {
    RegisterDialog("TRACKACTION", TrackActionDialogProc);
    RegisterDialog("SELFTRACK", SelfTrackDialogProc);
}

// Sizes and draws the tables of vehicles.
#include "tracks/locations/location_table.h"

#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/ui/table_rows.h"
#include "shell/ui/window_helpers.h"
#include "tracks/list/list.h"
#include "tracks/locations/nearest.h"
#include "unitcomm/messages/queue.h"

namespace {

constexpr uint32_t kSecondsBetweenPolls = 30;

constexpr int kRowHeight = 20, kLeastHeight = 100;

// The list takes all the room below the heads. In Hebrew the other controls keep to the right edge.
void FitList(HWND dialog, int width, int height) {
    const HWND list = GetDlgItem(dialog, kTableList);
    const RECT frame = PlaceInParent(list);
    for (const HWND control : ChildWindows(dialog)) {
        if (!gHebrew || control == list || GetParent(control) != dialog) continue;
        const RECT place = PlaceInParent(control);
        SetWindowPos(control, nullptr, place.left + width - frame.right, place.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    }
    MoveWindow(list, frame.left, frame.top, width - frame.left, height - frame.top);
}

void FitToMainWindow(HWND dialog) {
    constexpr int kMargin = 6;
    RECT window{}, room{};
    GetWindowRect(dialog, &window);
    GetClientRect(gMainWindow, &room);
    const int width = std::min(RectWidth(window), RectWidth(room) - 2 * kMargin);
    SetWindowPos(dialog, nullptr, 0, 0, width, RectHeight(window), SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// A stored place may come from a station with a wider screen.
bool IsUsable(const RECT& place, int leastWidth) {
    return RectWidth(place) >= leastWidth && RectWidth(place) <= RectWidth(GetWorkArea()) &&
           RectHeight(place) >= kLeastHeight && IsRectOnAnyScreen(place);
}

void DrawPlainRow(const DRAWITEMSTRUCT& item) {
    std::vector<TableCell> cells;
    for (const std::string& text : SplitFields(GetItemText(item.hwndItem, item.itemID), '\t'))
        cells.push_back({text.substr(std::min(text.find_first_not_of(','), text.size()))});  // a place without an area
    DrawTableRow(item, cells);
}

bool OnCommand(HWND dialog, WPARAM command) {
    if (LOWORD(command) == IDCANCEL)
        DestroyWindow(dialog);
    else if (LOWORD(command) == kTableRefreshButton)
        RequestListedPositions();
    else if (command == MAKEWPARAM(kTableList, LBN_DBLCLK))
        LocateVehicle(int(SelectedListNumber(GetDlgItem(dialog, kTableList))));
    else
        return false;
    return true;
}

}  // namespace

bool HandleTableMessage(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam, RECT& place, int leastWidth) {
    switch (message) {
        case WM_INITDIALOG:
            SendDlgItemMessage(dialog, kTableList, LB_SETITEMHEIGHT, 0, kRowHeight);
            if (IsUsable(place, leastWidth)) {
                MoveWindow(dialog, place.left, place.top, RectWidth(place), RectHeight(place));
            } else {
                FitToMainWindow(dialog);
                PlaceOverMap(dialog, MapPlace::TopLeft);
            }
            NarrowColumns(GetDlgItem(dialog, kTableList));
            return false;
        case WM_GETMINMAXINFO:
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {leastWidth, kLeastHeight};
            return true;
        case WM_SIZE:
            if (GetDlgItem(dialog, kTableList)) FitList(dialog, LOWORD(lParam), HIWORD(lParam));
            return true;
        case WM_DRAWITEM: DrawPlainRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return true;
        case WM_COMMAND: return OnCommand(dialog, wParam);
        case WM_DESTROY:
            if (!IsIconic(dialog) && !IsZoomed(dialog)) GetWindowRect(dialog, &place);
            return false;
        default: return false;
    }
}

void LocateVehicle(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    LocateOnNextFix(track);
    ShowAndPollUnit(track);
}

void RequestListedPositions() {
    const uint32_t now = CurrentUnixTime();
    for (const int track : ListedTracks()) {
        TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind == kHistoryTrack || !activity.IsOnLine() || !activity.listed) continue;
        if (activity.linkState < kLinkOnLine || now - activity.lastPollRequest < kSecondsBetweenPolls) continue;
        activity.lastPollRequest = now;
        QueueUnitMessage(BlankUnitMessage(kAskPositionType), AckPattern(kPositionType, 32), track);
    }
}

// Rows of lists.
#include "routes/list_rows.h"

#include <algorithm>

#include "model/language.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "tracks/drawing/map_hits.h"
#include "unitcomm/messages/requests.h"

int FindRowByData(HWND list, LPARAM data) {
    for (int row = 0, count = int(SendMessage(list, LB_GETCOUNT)); row < count; ++row)
        if (SendMessage(list, LB_GETITEMDATA, row) == data) return row;
    return LB_ERR;
}

void DeleteRowsByData(HWND list, LPARAM data) {
    for (int row; (row = FindRowByData(list, data)) != LB_ERR;) SendMessage(list, LB_DELETESTRING, row);
}

RECT BeginRow(const DRAWITEMSTRUCT& item) {
    const bool selected = item.itemState & ODS_SELECTED;
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    RECT room = item.rcItem;
    InflateRect(&room, -4, 0);
    return room;
}

void DrawBoldRow(const DRAWITEMSTRUCT& item) {
    RECT room = BeginRow(item);
    const ScopedObject font(item.hDC, CreateFont(kBoldRowFont, FW_BOLD));
    DrawText(item.hDC, GetItemText(item.hwndItem, item.itemID), -1, &room, RowTextFormat());
}

UINT RowTextFormat() {
    return DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | (gHebrew ? DT_RIGHT | DT_RTLREADING : DT_LEFT);
}

void RestoreWindowRect(HWND window, const RECT& kept) {
    if (!IsRectEmpty(&kept) && IsRectOnAnyScreen(kept))
        MoveWindow(window, kept.left, kept.top, RectWidth(kept), RectHeight(kept));
}

void ShowAndPollVehicle(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    CentreMapOnTrack(track);
    gTrackActivity[track].locateOnNextFix = 1;
    RequestUnitPosition(track);
}

COLORREF ScheduleColour(const TrackActivity& activity) {
    constexpr COLORREF kByState[] = {RGB(0, 128, 0), RGB(220, 0, 0), RGB(0, 0, 220), RGB(128, 0, 160)};
    return kByState[std::min<size_t>(activity.offScheduleFlag, kOffRoute)];
}

// Rows of lists.
#include "routes/list_rows.h"

#include <algorithm>

#include "model/language.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "routes/route_tools.h"
#include "shell/ui/list_window.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "unitcomm/messages/requests.h"

void DeleteRowsByData(HWND list, LPARAM data) {
    for (int row; (row = FindRowByData(list, data)) != LB_ERR;) SendMessage(list, LB_DELETESTRING, row);
}

void ListRouteFiles(HWND list, UINT addMessage) {
    WriteWaitingRoutes(true);
    FillListWithFiles(list, addMessage, "*.rte", true);
}

void DrawBoldRow(const DRAWITEMSTRUCT& item) {
    RECT room = BeginRow(item);
    const ScopedObject font(item.hDC, CreateFont(kBoldRowFont, FW_BOLD));
    DrawText(item.hDC, GetItemText(item.hwndItem, item.itemID), -1, &room, RowTextFormat());
}

UINT RowTextFormat() {
    return DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | (gHebrew ? DT_RIGHT | DT_RTLREADING : DT_LEFT);
}

void ShowAndPollVehicle(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    CentreMapOnTrack(track);
    LocateOnNextFix(track);
    RequestUnitPosition(track);
}

COLORREF ScheduleColour(const TrackActivity& activity) {
    constexpr COLORREF kByState[] = {RGB(0, 128, 0), RGB(220, 0, 0), RGB(0, 0, 220), RGB(128, 0, 160)};
    return kByState[std::min<size_t>(activity.offScheduleFlag, kOffRoute)];
}

// ROUTEPLANNINGDISPLAY: the directions of the planned route, which can be shown on the map and sent to a vehicle.
#include "base/files.h"
#include "base/text.h"
#include "mapobjects/map_places.h"
#include "mapobjects/places/location_text.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "search/planning/planned_route.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/view/map_view.h"
#include "shell/windows/chosen_track.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr char kTemplate[] = "ROUTEPLANNINGDISPLAY";
constexpr int kPointList = 155, kDirectionList = 156, kSendButton = 265, kWholeRouteButton = 1143, kVehicleField = 1411;
constexpr size_t kMostLines = 30, kLineWidth = 38, kFirstLine = 20;

// A route between two addresses was planned without a list of points.
std::vector<PlannedRoutePoint> PointsOfRoute() {
    std::vector<PlannedRoutePoint> points = gPlannedRoutePoints;
    if (points.empty() && !gRouteLinePoints.empty())
        for (const GeoPoint end : {gRouteLinePoints.front(), gRouteLinePoints.back()})
            points.push_back({end, DescribeLocationShort(end.lat, end.lon)});
    return points;
}

void Fill(HWND dialog) {
    for (const int list : {kPointList, kDirectionList}) SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    for (const PlannedRoutePoint& point : PointsOfRoute()) AddListRow(dialog, kPointList, point.text, 0);
    if (gRouteLinePoints.empty()) return;
    for (const std::string& line : LinesOf(kDirectionsFile)) AddListRow(dialog, kDirectionList, line, 0);
}

void ShowWholeRoute() {
    if (!gRouteLinePoints.empty()) ZoomToWay(gRouteLinePoints);
}

// The list may begin with a heading, which has no point.
void ShowRow(HWND dialog, int list) {
    const auto row = SelectedRow(dialog, list);
    if (!row) return;
    std::optional<GeoPoint> point;
    const int64_t index = row->index - (SendDlgItemMessage(dialog, list, LB_GETCOUNT) - std::ssize(gRouteLinePoints));
    if (const auto points = PointsOfRoute(); list == kPointList && row->index < std::ssize(points))
        point = points[row->index].position;
    if (list == kDirectionList && row->index == 0) return ShowWholeRoute();
    if (list == kDirectionList && index >= 0 && index < std::ssize(gRouteLinePoints)) point = gRouteLinePoints[index];
    if (point) ShowMapPoint(point->lat, point->lon);
}

// Bytes 11 to 19 tell the unit's display how to show the lines; their number is spread over two of them.
void SendDirections(HWND dialog) {
    const HWND list = GetDlgItem(dialog, kDirectionList);
    const int track = TrackInField(dialog, kVehicleField);
    const size_t count = std::min<size_t>(SendMessage(list, LB_GETCOUNT), kMostLines);
    if (track < 0) return RefuseField(dialog, kVehicleField, Translate("There is no vehicle of that name."));
    if (!gTrackActivity[track].IsActive())
        return RefuseField(dialog, kVehicleField, Translate("The vehicle is not active."));
    if (count == 0) return;
    UnitMessage message = BlankUnitMessage(kFreeTextType, kFirstLine + count * kLineWidth);
    UnitMessage pattern = AckPattern(kFreeTextAckType, 12);
    message[10] = pattern[10] = NextUnitMessageNumber();
    message[11] = (count % 8) << 5 | 0x14;
    PutField<uint16_t>(message, 12, (count / 8) << 14 | 4000);
    PutField<uint16_t>(message, 14, 50);
    PutField<uint16_t>(message, 16, 1000);
    PutField<uint16_t>(message, 18, 50);
    for (size_t line = 0; line < count; ++line)
        ConvertFieldToDisplayOrder(&message[kFirstLine + line * kLineWidth], GetItemText(list, int(line)),
                                   kLineWidth - 1);
    QueueUnitMessage(message, pattern, track);
}

INT_PTR RouteDirectionsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        Fill(dialog);
        if (const int track = SelectedTrack(); IsTrack(track))
            SetDlgItemText(dialog, kVehicleField, gTracks[track].name);
        PlaceOverMap(dialog, MapPlace::TopRight);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    if ((id == kPointList || id == kDirectionList) && HIWORD(wParam) == LBN_DBLCLK) ShowRow(dialog, id);
    if (id == kWholeRouteButton) ShowWholeRoute();
    if (id == kSendButton) SendDirections(dialog);
    if (id == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

}  // namespace

void RefreshRouteDirections() {
    if (const HWND dialog = FindDialog(kTemplate)) Fill(dialog);
}

void RegisterRouteDirections() {
    RegisterDialog(kTemplate, RouteDirectionsDialogProc);
    WhenTrackRenamed([](int track, const std::string& oldName) {
        if (const HWND dialog = FindDialog(kTemplate)) RenameInField(dialog, kVehicleField, track, oldName);
    });
}

// Manual status, its colours, and the trips that a plug-in follows.
#include "requests/plugins/vehicle_status.h"

#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "requests/plugins/callbacks.h"
#include "routes/route_progress.h"
#include "routes/route_tools.h"
#include "shell/view/main_map.h"
#include "tracks/list/list.h"

namespace {

bool BeginsTrip(int status) {
    return status == 1 || status == 3 || status == 5;
}

void ShowChange() {
    InvalidateTrackList();
    RedrawTracks();
}

// The fields are the status, the line, the trip's text and its number.
void ApplyTrip(int track, std::span<const std::string> fields, const std::optional<std::string>& route) {
    TrackActivity& activity = gTrackActivity[track];
    const bool told = Scan(fields[0], "%d", activity.tripStatus) == 1;
    if (told && BeginsTrip(activity.tripStatus)) {
        ResetRouteProgress(activity);
        activity.routeActive = activity.lineAssigned = true;
    }
    if (!fields[1].empty()) activity.lineName = fields[1];
    if (!fields[2].empty()) activity.tripText = fields[2];
    Scan(fields[3], "%ld", activity.listNumber);
    if (route && BeginsTrip(activity.tripStatus)) activity.routeName = *route;
    const int status = activity.tripStatus;
    if (status == 2 || status == 4 || status == 6) {  // it has ended
        EndTrip(activity);
        activity.tripText.clear();
        activity.listNumber = 0;
    }
    ShowChange();
}

}  // namespace

int TakeManualStatus(const std::string& text) {
    std::string name;
    int32_t status = 0;
    if (Scan(TextAfter(kManualStatusWord, text).value_or(""), "%[^,],%d", name, status) < 2) return -1;
    const int track = GatewayTrackNamed(name);
    if (track < 0) return track;
    gTrackActivity[track].manualStatus = status;
    ShowChange();
    SendToPlugins(text);
    return track;
}

bool TakeStatusColours(const std::string& text) {
    const std::vector<std::string> fields = SplitFields(TextAfter(kStatusColoursWord, text).value_or(""));
    if (fields.size() != gStatusColours.size()) return false;
    for (size_t i = 0; i < fields.size(); ++i) Scan(fields[i], "%ld", gStatusColours[i]);
    ShowChange();
    return true;
}

int TakeTripStatus(std::string_view text) {
    const std::vector<std::string> fields = SplitFields(text);
    const int track = fields.size() == 7 ? GatewayTrackNamed(fields[0]) : -1;
    if (track < 0) return track;
    std::optional<std::string> route;
    if (int from = 0, to = 0; Scan(fields[5], "%d", from) && Scan(fields[6], "%d", to))
        route = ParseRouteRecord(Format("%03d%03d", from, to));
    ApplyTrip(track, std::span(fields).subspan(1), route);
    return track;
}

std::string TripStatusMessage(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return Format("%d,%s,%s,%ld,%s", activity.tripStatus, activity.lineName, activity.tripText, activity.listNumber,
                  activity.routeName);
}

void TakeTripStatusMessage(int track, const std::string& message) {
    const std::vector<std::string> fields = SplitFields(message);
    if (fields.size() == 5) ApplyTrip(track, fields, fields[4]);
}

// The requests by which a client asks which vehicles there are, and where.
#include "integration/clients/server.h"
#include "mapobjects/places/location_text.h"
#include "model/field_escape.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "requests/clients/handlers.h"
#include "tracks/controls/controls.h"
#include "tracks/link.h"
#include "unitcomm/messages/requests.h"

namespace {

// 0 not served, 1 being called, else the link state.
int ServiceState(const TrackActivity& activity) {
    if (!activity.IsActive() || activity.lineState < 0) return 0;
    return activity.lineState < kOnLine ? 1 : activity.linkState;
}

std::string StateLine(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const PositionFix fix = activity.CurrentFix();
    const bool located = activity.IsActive() && activity.HasFix();
    return DbLine("$B,%s,%d,%s", gTracks[track].name, ServiceState(activity),
                  located ? DbPosition(fix.latitude, fix.longitude) + "," + DbTime(fix.time) : ",,");
}

// Unlike in the other "$S" lines, the speed is in km/h and the heading in steps of 2 degrees.
std::string LastPositionLine(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    if (!activity.IsActive()) return "$A,Y,A\r\n";
    if (!activity.HasFix()) return "$A,Y,N\r\n";
    const PositionFix fix = activity.CurrentFix();
    return DbLine("$S,%s,%s,%.0lf,%s,Y,-1,%s,,%d", gTracks[track].name, DbPosition(fix.latitude, fix.longitude),
                  VehicleSpeed(track), DbTime(fix.time), DescribeLocation(fix.latitude, fix.longitude),
                  activity.heading);
}

}  // namespace

std::string HandleTrackListQuery(const DbRequest& request) {
    constexpr int kLinkedOnly = 1;
    int mode = 0;
    if (Scan(request.line, "$Q,%d", mode) < 1) return "$A,Q,S\r\n";
    int count = 0;
    std::string names;
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind == kHistoryTrack) continue;
        if (mode == kLinkedOnly && gTrackActivity[track].linkState < kLinkOnLine) continue;
        names.append(gTracks[track].name).push_back(',');
        ++count;
    }
    return DbLine("$Q,%d,%s", count, names);
}

std::string HandleDbPositionRequest(const DbRequest& request) {
    const int track = FindTrackByExactName(request.fields, TrackKinds::Live);
    if (track < 0) return "$A,G,Not In List\r\n";
    if (!gTrackActivity[track].IsOnLine()) return "$A,G,Not Active\r\n";
    SendToUnit(track, BlankUnitMessage(kAskPositionType));
    return "$A,G,\r\n";
}

std::string HandleDbTrackState(const DbRequest& request) {
    constexpr int kState = 1, kLastPosition = 2;
    std::string name;
    int mode = 0;
    if (Scan(request.line, "$Y,%16[^,],%d", name, mode) < 2) return "$A,Y,S\r\n";
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (track < 0) return "$A,Y,T\r\n";
    if (mode == kState) return StateLine(track);
    return mode == kLastPosition ? LastPositionLine(track) : "";
}

// The client follows the name from now on, whether or not there is such a track yet.
std::string HandleDbTrackSubscribe(const DbRequest& request) {
    std::string name;
    if (Scan(request.line, "$N,%[^,]", name) < 1) return DbAnswer("N", "S");
    const int track = FindVehicle(name);
    AddNameToList(request.client.tracks, track < 0 ? name : gTracks[track].name);
    if (track < 0) return DbAnswer("N", "T");
    if (WhyNotServed(track) || gTrackActivity[track].linkState < kLinkOnLine) return DbAnswer("N", "A");
    RequestUnitPosition(track);
    return DbAnswer("N");
}

// Also calls the vehicle, or hangs up. Where there is nothing to call or to hang up there is no answer.
std::string HandleDbFollowTrack(const DbRequest& request) {
    constexpr char kStart = '1', kStop = '0';
    std::string name;
    char action = 0;
    if (Scan(request.line, "$V,%[^,],%c", name, action) < 2) return DbAnswer("V", "S");
    if (action != kStart && action != kStop) return {};
    const int track = FindVehicle(name);
    (action == kStart ? AddNameToList : RemoveNameFromList)(request.client.tracks,
                                                            track < 0 ? name : gTracks[track].name);
    if (track < 0) return DbAnswer("V", "T");

    const bool onLine = gTrackActivity[track].IsOnLine();
    if (action == kStop && !onLine) return DbAnswer("V", "A");
    if (action == kStart ? onLine : gTracks[track].kind != kDataLinkTrack) return {};
    action == kStart ? PollTrackByMedium(track) : ReleaseTrackLink(track);
    return DbAnswer("V");
}

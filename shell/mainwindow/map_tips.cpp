// The tips for streets, buses and stops.
#include "shell/mainwindow/map_tips.h"

#include <cstdlib>

#include "gateway/login_state.h"
#include "mapobjects/location_text.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/mainwindow/stop_info.h"
#include "shell/scan.h"
#include "shell/settings/options.h"
#include "shell/ui/notes.h"
#include "tracks/track_tables.h"

namespace {

bool IsDrawnAt(const PositionFix& fix, POINT pixel) {
    constexpr int kReach = 7;
    return IsDrawnNear(fix.latitude, fix.longitude, pixel, kReach);
}

std::string TrackTipText(const TrackActivity& unit) {
    std::string text = Format("%s %d", unit.lineName, unit.listNumber);
    if (unit.passengerCount > 0) text += Format(" - P(%d)", unit.passengerCount);
    if (unit.openTasks > 0) text += Format(" [%d]", unit.openTasks);
    if (!unit.driverNote.empty()) text += '-' + unit.driverNote;
    return text;
}

}  // namespace

void ShowStreetNameTip(POINT pixel) {
    if (gStreetNameTipsOn != kOptionOn) return;
    const GeoPoint place = MapPointAt(pixel);
    if (const std::string name = StreetNameAtPoint(place.lat, place.lon, true); !name.empty())
        ShowPostItMessage(name, gMainWindow);
}

void ShowTrackTip(POINT pixel) {
    if (!gBusLineSource) return;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& unit = gTrackActivity[track];
        if (gTracks[track].kind == kGatewayTrack && unit.IsActive() && unit.HasFix() &&
            IsDrawnAt(unit.CurrentFix(), pixel))
            return ShowPostItMessage(TrackTipText(unit), gMainWindow);
    }
}

void ShowStopNameTip(POINT pixel) {
    if (!gBusLineSource || !gGatewayLoggedIn) return;
    if (const auto stop = gBusLineSource->stopAt(pixel)) ShowPostItMessage(stop->name, gMainWindow);
}

// The tips for streets, buses and stops.
#include "app/map_tips.h"

#include <cstdlib>

#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/points/stops.h"
#include "model/bus_lines.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/notes.h"
#include "shell/view/main_map.h"

namespace {

std::string TrackTipText(const TrackActivity& unit) {
    std::string text =
        unit.listNumber == 0 && unit.lineName.empty() ? "" : Format("%s %d", unit.lineName, unit.listNumber);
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
    constexpr int kReach = 7;
    if (!gBusLineSetupDone) return;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& unit = gTrackActivity[track];
        const PositionFix fix = unit.CurrentFix();
        if (gTracks[track].kind == kGatewayTrack && unit.IsActive() && unit.HasFix() &&
            IsDrawnNear(fix.latitude, fix.longitude, pixel, kReach)) {
            if (const std::string text = TrackTipText(unit); !text.empty()) ShowPostItMessage(text, gMainWindow);
            return;
        }
    }
}

void ShowStopNameTip(POINT pixel) {
    if (!AreStopsShown() || !gGatewayLoggedIn) return;
    if (const auto stop = FindStopAtScreenPoint(pixel.x, pixel.y)) ShowPostItMessage(stop->name, gMainWindow);
}

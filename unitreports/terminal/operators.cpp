// The texts of two bus operators' terminals (support calls, assignments, passengers), and a vehicle's new name.
#include "base/files.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "tracks/setup/server_tracks.h"
#include "unitcommands/dispatch/notices.h"
#include "unitreports/terminal/handlers.h"

namespace {

// What a driver calls for, and its name in the support list.
constexpr std::pair<std::string_view, const char*> kSupportCalls[] = {
    {"Maint", "Maintenance"}, {"EndMaint", "EndMaint"}, {"Super", "SuperCall"}, {"EndSuper", "EndSuper"}};

// Empty when the text does not hold the keyword.
std::string_view After(const RelayText& relay, std::string_view keyword) {
    const size_t at = relay.text.find(keyword);
    return at == relay.text.npos ? "" : std::string_view(relay.text).substr(at + keyword.size());
}

void TakeOperatorText(const RelayText& relay, std::string_view rest, std::string_view scheduleKeyword) {
    for (const auto& [call, name] : kSupportCalls)
        if (gSupportListLoaded && rest.substr(0, rest.find(',')) == call)
            TellSupportCall(relay.track, name, TimeOrNow(relay.time));

    TrackActivity& activity = gTrackActivity[relay.track];
    const auto isNews = [&](ReportTopic topic) { return TakeAsLatest(relay.track, topic, relay.time); };
    int32_t number = 0;
    if (Scan(After(relay, ",LogIn,"), "%*[^,],,,%lu", number) == 1 && isNews(ReportTopic::Driver))
        activity.listNumber = number;
    if (std::string driver;
        Scan(After(relay, ",NewAsmtAccept,"), "%lu,%[^,]", number, driver) == 2 && isNews(ReportTopic::Driver)) {
        activity.listNumber = number;
        Scan(driver, "%ld", activity.driverNumber);
    }
    if (char letter = 0;
        Scan(After(relay, scheduleKeyword), "%d,%*d,%c", number, letter) == 2 && isNews(ReportTopic::Line)) {
        activity.lineName = Format("%d%c", number, letter);
        InvalidateTrackList();
    }
}

// False when the text tells none, or when a later one has come before it.
bool TakePassengers(const RelayText& relay, std::string_view keyword, const char* format) {
    int16_t count = 0;
    if (Scan(After(relay, keyword), format, count) != 1 ||
        !TakeAsLatest(relay.track, ReportTopic::Passengers, relay.time))
        return false;
    gTrackActivity[relay.track].passengerCount = count;
    return true;
}

// A line of the file: the vehicle, a field that is not used, its seats, and the most passengers it may carry.
void CheckCrowding(const RelayText& relay) {
    TrackActivity& activity = gTrackActivity[relay.track];
    for (const std::string& line : LinesOf("BusMaxPsngr.txt")) {
        std::string name;
        int32_t most = 0;
        if (!line.starts_with(relay.vehicle) || Scan(line, "%[^,],%*[^,],%*d,%d", name, most) != 2 ||
            name != relay.vehicle)
            continue;
        activity.overCapacity = activity.passengerCount > most;
        return RedrawTracks();
    }
}

}  // namespace

// One station answers for the organisation.
void RenameVehicle(const RelayText& relay, std::string_view rest) {
    std::string name;
    if (gUserLevel != kServerLevel || !gUserIsAdmin || Scan(rest, "%7[^,]", name) != 1) return;
    if (name == relay.vehicle) return;
    if (const std::string objection = SendTrackRename(relay.vehicle, name); !objection.empty())
        PostIncomingMessage(Format("%s -> %s: %s", relay.vehicle, name, objection), kTransientMessage);
}

void TakeJzrText(const RelayText& relay, std::string_view rest) {
    TakeOperatorText(relay, rest, "JZR,Schedule,");
    if (TakePassengers(relay, "JZR,PassengerCount,", "%*hd,%*hd,%hd")) CheckCrowding(relay);
}

void TakeWmbText(const RelayText& relay, std::string_view rest) {
    TakeOperatorText(relay, rest, "WMB,Schedule,");
    TakePassengers(relay, "WMB,PassengerCount,", "%hd");
}

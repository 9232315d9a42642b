// Drivers log in and out at their terminals, and begin trips.
#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "routes/lines/diagram.h"
#include "routes/route_progress.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "unitreports/terminal/handlers.h"

namespace {

constexpr size_t kLongestDriverName = 29;

struct LogInFields {
    int count = 0;  // of number, surname and initial
    int32_t number = 0;
    std::string name;
};

LogInFields ReadLogIn(std::string_view text) {
    LogInFields fields;
    std::string number;
    char initial = 0;
    fields.count = Scan(text, "%[^,],%[^,],%c", number, fields.name, initial);
    Scan(number, "%ld", fields.number);
    if (fields.count == 3) fields.name += {' ', '.', initial};
    fields.name = ConvertToDisplayOrder(fields.name.substr(0, kLongestDriverName));
    return fields;
}

bool TakeAsLatestAboutDriver(const RelayText& relay) {
    return TakeAsLatest(relay.track, ReportTopic::Driver, relay.time);
}

// Without a name the one that the gateway has told stays.
void LogIn(const RelayText& relay, const LogInFields& fields) {
    TrackActivity& activity = gTrackActivity[relay.track];
    activity.driverNumber = fields.number;
    if (fields.count > 1) activity.driverName = fields.name;
    InvalidateTrackList();
    SendToPlugins(Format("LogInLine,%s,%ld,%s,%s", relay.vehicle, fields.number, activity.routeName, fields.name));
}

void LogOut(const RelayText& relay) {
    gTrackActivity[relay.track].driverName.clear();
    gTrackActivity[relay.track].driverNumber = 0;
    InvalidateTrackList();
    SendToPlugins(Format("LogInLine,%s,LogOut", relay.vehicle));
}

}  // namespace

void LogInByCode(const RelayText& relay, std::string_view rest) {
    if (SecondField(relay.text) != "01") return;
    if (const LogInFields fields = ReadLogIn(rest); fields.count == 3 && TakeAsLatestAboutDriver(relay))
        LogIn(relay, fields);
    RequestDriverLogIn(relay, rest);
}

void LogOutByCode(const RelayText& relay, std::string_view) {
    if (SecondField(relay.text) == "02" && TakeAsLatestAboutDriver(relay)) LogOut(relay);
}

// Some terminals send four fields, with the number of the assignment in the place of the surname.
void LogInDriver(const RelayText& relay, std::string_view rest) {
    if (gOrvelLogin) return;
    const LogInFields fields = ReadLogIn(rest);
    const std::vector<std::string> four = SplitFields(rest, ',', 4);
    TrackActivity& activity = gTrackActivity[relay.track];
    const bool isNews = fields.count > 0 && TakeAsLatestAboutDriver(relay);
    if (isNews && four.size() == 4 && Scan(four[1], "%ld", activity.listNumber) == 1) {
        activity.driverNumber = fields.number;
        InvalidateTrackList();
        SendToPlugins(Format("Assignment,%s,%ld", relay.vehicle, activity.listNumber));
    } else if (isNews) {
        LogIn(relay, fields);
    }
    RequestDriverLogIn(relay, rest);
}

void LogOutDriver(const RelayText& relay, std::string_view) {
    if (!TakeAsLatestAboutDriver(relay)) return;
    gTrackActivity[relay.track].listNumber = 0;
    if (!gBusLineSetupDone) gTrackActivity[relay.track].lineName.clear();
    LogOut(relay);
}

void RequestDriverLogIn(const RelayText& relay, std::string_view) {
    SendGatewayCommand("Client,LogInRequest," + relay.vehicle);
}

void RequestGatewayPosition(const RelayText& relay, std::string_view) {
    SendGatewayPacket19(relay.track);
}

void AcceptSegment(const RelayText& relay, std::string_view) {
    gTrackActivity[relay.track].segmentAccepted = true;
}

void ResetTrip(const RelayText& relay, std::string_view) {
    if (IsOfEarlierRun(relay.track, relay.time)) return;
    TrackActivity& activity = gTrackActivity[relay.track];
    EndTrip(activity);
    activity.lineName.clear();
    activity.lateLineText.clear();
    activity.segmentAccepted = false;
    activity.routeDirection = 0;
    activity.routeDepartureTime = 0;
    InvalidateTrackList();
    RedrawDiagramRow(activity.routeName);
}

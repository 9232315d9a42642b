// The service, its topics, and what is poked into them.
#include "requests/dde/server.h"

#include <algorithm>
#include <utility>

#include "base/byte_reader.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/fields.h"
#include "integration/companion.h"
#include "mapobjects/tables/object_tables.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "requests/dde/companion_commands.h"
#include "shell/main_window/main_window.h"
#include "tracks/history/reports.h"
#include "tracks/list/list.h"
#include "tracks/position.h"

namespace {

constexpr char kService[] = "KTZ-Map";
constexpr size_t kLongestCommand = 200, kLongestPokedName = 8;
constexpr DWORD kFarewellMilliseconds = 5000;

void MoveTrack(const std::string& name, const PositionFix& fix) {
    const int known = gTrackCount;
    const int track = name.empty() ? -1 : AddTrack(name, kGatewayTrack, kGatewaySource);
    if (track < 0) return;
    if (gTrackCount != known) RefillTrackList();
    UpdateTrackPosition(track, fix.latitude, fix.longitude, fix.time);
}

void PokeTrackRecord(const std::string& name, const std::string& data) {
    ByteReader reader(data);
    if (data.size() >= sizeof(PositionFix)) MoveTrack(name, {reader.U32(), reader.I32(), reader.I32()});
}

void PokeTrack(const std::string& name, const std::string& data) {
    CalendarTime at;
    double latitude = 0, longitude = 0;
    if (Scan(data, "%2d/%2d/%2d,%2d:%2d:%2d,%lf,%lf", at.month, at.day, at.year, at.hour, at.minute, at.second,
             latitude, longitude) < 8)
        return;
    const GeoPoint point = PointOfDms(latitude, longitude);
    MoveTrack(name.substr(0, kLongestPokedName), {at.Seconds(gTimeZoneOffset), point.lat, point.lon});
}

void PokeFromCompanion(const std::string& item, const std::string& data) {
    if (!EqualsNoCase(item, kCompanionService)) return HandleDdeExecute(data.c_str());
    if (data.starts_with('+')) CompanionDbConnected();
    if (data.starts_with('-')) DisconnectCompanionDb();
}

void PokeReportRequest(const std::string& item, const std::string& data) {
    const std::string text = data.c_str();  // up to the zero
    if (EqualsNoCase(item, "Reports") && StartsWithNoCase(text, "Log"))
        QueueLogReportRequest(text.substr(std::min<size_t>(4, text.size())));
}

struct Topic {
    const char* name;
    void (*poke)(const std::string& item, const std::string& data) = nullptr;
};

constexpr Topic kTopics[] = {
    {"TrackRecord", PokeTrackRecord},
    {"Track", PokeTrack},
    {"IconServer",
     [](const std::string& item, const std::string& data) { AddOrRemoveIconTable(item, data.c_str()[0]); }},
    {"ShapeServer",
     [](const std::string& item, const std::string& data) { AddOrRemoveShapeTable(item, data.c_str()[0]); }},
    {"AreaServer"},
    {"KelvoServer", PokeFromCompanion},
    {"TechnicServer"},
    {"frmSource"},
    {"Map"},
    {"Reports", PokeReportRequest},
    {"CreditValid"},
};

// Pokes and commands are acknowledged whatever they hold.
DdeAnswer DdeServerCallback(const DdeTransaction& call) {
    const auto topic =
        std::ranges::find_if(kTopics, [&](const Topic& row) { return EqualsNoCase(row.name, call.topic); });
    if (topic == std::end(kTopics) || !gMainWindow) return std::nullopt;
    const bool onMap = EqualsNoCase(call.topic, "Map");
    if (call.type == XTYP_REQUEST) return onMap ? AnswerDdeRequest(call.item) : std::nullopt;
    if (call.type == XTYP_POKE && topic->poke) topic->poke(call.item, call.data);
    if (call.type == XTYP_EXECUTE && onMap) HandleDdeExecute(call.data.substr(0, kLongestCommand));
    return "";
}

}  // namespace

void RegisterDdeServer() {
    if (!gDdeInstance) gDdeInstance = DdeInitialize(DdeServerCallback);
    DdeNameService(gDdeInstance, kService, DNS_REGISTER);
}

void UnregisterDdeServer() {
    const DWORD instance = std::exchange(gDdeInstance, 0);
    if (!instance) return;
    Sleep(kFarewellMilliseconds);
    DdeNameService(instance, "", DNS_UNREGISTER);
    DdeUninitialize(instance);
}

void StartCompanion() {
    if (!gCompanionEnabled) return;
    RegisterDdeServer();
    LaunchCompanionDb();
}

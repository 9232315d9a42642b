// The requests about the organisation: its vehicles, groups, drivers and settings, and notifications for its people.
#include "model/organisation.h"

#include <algorithm>

#include "alerts/events/unit_events.h"
#include "gateway/services.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/reports.h"
#include "integration/clients/server.h"
#include "integration/plugins/host.h"
#include "model/field_escape.h"
#include "model/track_tables.h"
#include "requests/clients/handlers.h"
#include "routes/schedules/line_schedule.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "tracks/setup/server_tracks.h"
#include "unitcommands/dispatch/notices.h"

namespace {

constexpr size_t kLongestDriverName = 29, kLongestUserName = 12;

std::string CountAndNames(const std::vector<NamedId>& entries) {
    std::string text = std::to_string(entries.size());
    for (const NamedId& entry : entries) text += ',' + entry.name;
    return text;
}

const NamedId* FindByName(const std::vector<NamedId>& entries, const std::string& name) {
    const auto found = std::ranges::find(entries, name, &NamedId::name);
    return found == entries.end() ? nullptr : &*found;
}

template <class Test>
int FirstGatewayTrack(Test fits) {
    for (int track = 0; track < gTrackCount; ++track)
        if (gTracks[track].kind == kGatewayTrack && fits(track)) return track;
    return -1;
}

void SetDriverName(int track, const std::string& name) {
    gTrackActivity[track].driverName = name.substr(0, kLongestDriverName);
    InvalidateTrackList();
}

}  // namespace

std::string HandleUnitNumberQuery(const DbRequest&) {
    int count = 0;
    std::string rows;
    for (const TrackRecord& track : gTracks) {
        if (track.kind != kGatewayTrack) continue;
        rows += Format("%s,%ld,", track.name, static_cast<int32_t>(track.unitNumber));
        ++count;
    }
    return DbLine("$Q,Serial,%d,%s", count, rows);
}

std::string HandleAccountTreeQuery(const DbRequest&) {
    std::string territories;
    for (const Territory& territory : gTerritories)
        territories += Format(",%s,%s", territory.name, CountAndNames(territory.subTerritories));
    return DbLine("$Q-Tree-Client,%s,%d%s", CountAndNames(gTruckTypes), gTerritories.size(), territories);
}

std::string HandleClientTreeQuery(const DbRequest&) {
    BroadcastDbMessage(DbLine("$Q,%s", WholeClientTree()));
    return DbAnswer("Q", "ClientTree");
}

std::string HandleClientTreeUpdate(const DbRequest& request) {
    std::string name, territoryName, partName, typeName;
    if (Scan(request.line, "$Q,ClientTreeUpdate,%16[^,],%[^,],%[^,],%[^,]", name, territoryName, partName, typeName) <
        4)
        return DbAnswer("Q", "ClientTreeUpdate,S");
    for (const Territory& territory : gTerritories) {
        const NamedId* part =
            territory.name == territoryName ? FindByName(territory.subTerritories, partName) : nullptr;
        if (!part) continue;
        const NamedId* type = FindByName(gTruckTypes, typeName);
        SendTrackGroup(FindTrackByName(name, kGatewayTrack), type ? type->id : 0, part->id);
        break;
    }
    return DbAnswer("Q", "ClientTreeUpdate");
}

std::string HandleGetSwitchText(const DbRequest&) {
    std::string texts;
    for (const SwitchText& entry : gSwitchTexts) texts += entry.text + ',';
    return DbLine("$Send-Switch-Text,%s", texts);
}

std::string HandleGetRegionSettings(const DbRequest&) {
    return RegionSettingsLine();
}

std::string HandleVehicleRename(const DbRequest& request) {
    std::string name;
    int32_t unit = 0;
    ScanWithRest(request.line, "$VehicleRename,%ld, %n", name, unit);
    if (name.empty()) return DbAnswer("$VehicleRename", "S");
    const int track =
        FirstGatewayTrack([&](int other) { return unit != 0 && gTracks[other].unitNumber == uint32_t(unit); });
    AppendLogLine(TrackLogWindow(track), DbLine("$VehicleRename,%ld,%s", unit, name));
    if (track < 0 || gTracks[track].name == name || SendTrackRename(gTracks[track].name, name).empty())
        return "$A,$VehicleRename\r\n";
    return DbAnswer("$VehicleRename", "S");
}

std::string HandleDriverInfo(const DbRequest& request) {
    const std::vector<std::string> fields = SplitFields(request.fields, ',', 3);
    if (fields.size() < 3 || fields[0].empty()) return DbAnswer("$DriverExInfo", "S");
    const std::string &name = fields[0], &number = fields[1], &driver = fields[2];
    const int track = FindTrackByName(name, kGatewayTrack);
    if (track < 0) return DbAnswer("$DriverExInfo", "T");
    if (number.empty() || driver.empty()) return {};

    AppendLogLine(TrackLogWindow(track), DbLine("DriverExInfo,%s, %s,%s", name, number, driver));
    TrackActivity& activity = gTrackActivity[track];
    Scan(number, "%ld", activity.driverNumber);
    SetDriverName(track, driver);
    SendGatewayTextMessage(name, kDriverKind, Format("%ld,%s,", activity.driverNumber, activity.driverName));
    return "$A,$DriverExInfo\r\n";
}

std::string HandleDallasKey(const DbRequest& request) {
    int32_t driver = 0, key = 0;
    if (Scan(request.line, "$DallasKey,%ld,%ld", driver, key) < 2) return DbAnswer("$DallasKey", "S");
    const int track =
        FirstGatewayTrack([&](int other) { return driver != 0 && gTrackActivity[other].driverNumber == driver; });
    AppendLogLine(TrackLogWindow(track), DbLine("DallasKey,%ld,%ld", driver, key));
    if (track >= 0) SetDriverName(track, std::to_string(key));
    return "$A,$DallasKey\r\n";
}

std::string HandleShopNumberResponse(const DbRequest& request) {
    constexpr char kWord[] = "ShopNumber-Response";
    std::string name, shop;
    int32_t emergency = 0;
    if (Scan(request.line, "$ShopNumber-Response,%[^,],%[^,],%ld", name, shop, emergency) < 3)
        return DbAnswer(kWord, "S");
    if (FindTrackByName(name, kGatewayTrack) < 0) return DbAnswer(kWord, "A");
    return DbAnswer(kWord, SetEmergencyShopNumber(name, emergency, shop) ? "" : "O");
}

std::string HandleGetEntryInfo(const DbRequest& request) {
    std::string name;
    int32_t entry = 0;
    if (Scan(request.line, "$GetEntryInfo,%ld, %[^,]", entry, name) < 2) return DbAnswer("GetEntryInfo", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbLine("$GetEntryInfo,%s", code);
    SendEntryInfo(entry, track);
    return DbAnswer("GetEntryInfo");
}

std::string HandleDbNotification(const DbRequest& request) {
    if (!HasFields(request)) return DbAnswer("DBNotification", "S");
    SendGatewayCommand(UnescapeField(request.fields));
    return DbAnswer("DBNotification");
}

std::string HandleSubmitNotification(const DbRequest& request) {
    constexpr std::string_view kSchedule = "ExpLineSched,";
    if (!HasFields(request)) return DbAnswer("SubmitNotification", "S");
    const std::string text(request.fields);
    SendToPlugins(text);
    SendGatewayTextMessage(kServerItself, kNotificationKind, text);
    if (const size_t at = text.find(kSchedule); at != text.npos)
        HandleExpLineSchedText(text.substr(at + kSchedule.size()));
    return DbAnswer("SubmitNotification");
}

std::string HandleSubmitUserNotification(const DbRequest& request) {
    if (!HasFields(request)) return DbAnswer("SubmitUserNotification", "S");
    std::string user;
    Scan(request.fields, "User:%[^,]", user);
    if (const size_t comma = request.fields.find(',');
        comma != std::string_view::npos && user.size() <= kLongestUserName)
        SendGatewayTextMessage53(kServerItself, kUserNotificationKind, request.fields.substr(comma + 1), user);
    return DbAnswer("SubmitUserNotification");
}

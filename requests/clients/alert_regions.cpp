// The requests about alert regions: those of the map, and those that a unit is to watch by itself.
#include <algorithm>

#include "alerts/regions/regions.h"
#include "alerts/regions/sets.h"
#include "base/files.h"
#include "integration/clients/server.h"
#include "model/track_tables.h"
#include "model/zone.h"
#include "requests/clients/handlers.h"
#include "unitcommands/entities/entity_commands.h"

namespace {

// A line is "name,latitude,longitude,display name". False when it does not fit.
bool DrawAlert(const std::string& line, std::vector<AlertRegion>& regions) {
    constexpr double kRadiusMetres = 25;
    constexpr uint8_t kStoreAndTransmit = 0x55;  // both on entry and on exit
    std::string name, displayName;
    double latitude = 0, longitude = 0;
    if (Scan(line, "%8[^,],%lf,%lf,%[^,]", name, latitude, longitude, displayName) < 3) return false;
    displayName = displayName.substr(0, kMaxRegionDisplayName);

    const auto old = std::ranges::find(regions, name, &AlertRegion::Name);
    if (old == regions.end() && !ObjectionToRegionName(name).empty()) return false;
    if (old != regions.end()) old->displayName = displayName;
    const auto centre = PointOfTypedAngles(Format("%lf", latitude), Format("%lf", longitude));
    if (!centre) return old != regions.end();
    AlertRegion region = MakeAlertRegion(name, 'C', CirclePoints(*centre, kRadiusMetres));
    region.displayName = displayName;
    region.record.actions = kStoreAndTransmit;
    region.record.days = kWeekDays;
    (old != regions.end() ? *old : regions.emplace_back()) = region;
    return true;
}

}  // namespace

std::string HandleGetAlertList(const DbRequest&) {
    const std::vector<std::string> names = BuildSortedAlertNameList();
    if (names.empty()) return DbAnswer("Get-L-Alert-List", "N");
    std::string list;
    for (const std::string& name : names) list += name + ',';
    return DbLine("$Alert-List-Response,%s,,%d,%s", FileNamePart(gAlertTablePath), names.size(), list);
}

std::string HandleAlertTest(const DbRequest& request) {
    std::string first, second, name;
    double latitude = 0, longitude = 0;
    if (Scan(request.line, "$Alert,%[^,],%[^,],%[^,],%lf,%lf", first, second, name, latitude, longitude) < 5)
        return DbAnswer("Alert", "S");
    const GeoPoint point = PointOfDms(latitude, longitude);
    return DbLine("$Alert-Response,%s,%s,%s,%d", first, second, name,
                  HitTestCurrentAlertRegion(name, point.lat, point.lon));
}

// Only what was stored is acknowledged.
std::string HandleDrawAlerts(const DbRequest& request) {
    std::string file;
    if (Scan(request.line, "$DrawAlerts,%s", file) < 1) return DbAnswer("DrawAlerts", "S");
    const auto lines = ReadTextLines(ClientFilePath(file));
    if (!lines || !AreAlertRegionsOpen()) return {};
    std::vector<AlertRegion> regions = AlertRegions();
    bool anyFits = false;
    for (const std::string& line : *lines) anyFits |= DrawAlert(line, regions);
    if (!anyFits) return DbAnswer("DrawAlerts", "S");
    return StoreAlertRegions(std::move(regions)) ? "$A,DrawAlerts\r\n" : "";
}

std::string HandleActivateUnitAlert(const DbRequest& request) {
    constexpr char kWord[] = "ZPU-Alert-Activate";
    std::string name, region;
    EntityActions entry, exit;
    if (Scan(request.line, "$ZPU-Alert-Activate,%16[^,],%8[^,],%d,%d,%d,%d,%d,%d", name, region, entry.storeEvent,
             entry.storePosition, entry.transmit, exit.storeEvent, exit.storePosition, exit.transmit) < 8)
        return DbAnswer(kWord, "S");
    if (const char* code = WhyNotServed(FindTrackByName(name, kGatewayTrack))) return DbAnswer(kWord, code);
    return DbAnswer(kWord, BuildUnitConfigCommand(name, region, entry, exit) == kEntityNoRegion ? "N" : "");
}

// A circle has its radius in place of the second corner, so the last field may be missing. Units take no other shape
// than these two.
std::string HandleSendUnitAlert(const DbRequest& request) {
    constexpr char kWord[] = "ZPU-Alert-Send";
    std::string name, weekdays;
    ClientEntity entity;
    auto& flags = entity.flags;
    auto& options = entity.options;
    CalendarTime made;
    double angles[4] = {};
    const int count = Scan(
        request.line,
        "$ZPU-Alert-Send,%16[^,],%8[^,],%d,%d,%d,%d,%d,%d,%d,%d,%02d%02d%02d%02d%02d%02d,%hd,%d,%7[^,],%hd,%hd,%d,%d,"
        "%d,%d,%d,%d,%d,%d,%d,%lf,%lf,%lf,%lf",
        name, entity.name, flags[0], flags[1], flags[2], flags[3], flags[4], flags[5], flags[6], flags[7], made.month,
        made.day, made.year, made.hour, made.minute, made.second, entity.margin, entity.delaySeconds, weekdays,
        entity.startMinute, entity.endMinute, entity.safeRegion, entity.speedLimit, options[0], options[1], options[2],
        options[3], options[4], options[5], entity.kind, angles[0], angles[1], angles[2], angles[3]);
    if (!(entity.kind == kCircleEntity && count >= 33) && !(entity.kind == kRectangleEntity && count == 34))
        return DbAnswer(kWord, "S");
    if (const char* code = WhyNotServed(FindTrackByName(name, kGatewayTrack))) return DbAnswer(kWord, code);

    entity.creationTime = std::max<int64_t>(FromLocalClock(made.Seconds()), 0);
    entity.days = BitsOfDigits(weekdays);
    const GeoPoint first = PointOfDms(angles[0], angles[1]);
    const GeoPoint second = entity.kind == kCircleEntity ? GeoPoint{-1, -1} : PointOfDms(angles[2], angles[3]);
    entity.coordinates = {first.lat, first.lon, second.lat, second.lon};
    if (entity.kind == kCircleEntity) entity.radius = TruncateInt(angles[2]);
    BuildUnitConfigCommandBits(name, entity);
    return DbAnswer(kWord);
}

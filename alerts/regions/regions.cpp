// The open set of regions: looking things up in it, changing it, and checking each fix against it.
#include "alerts/regions/regions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "alerts/regions/crossings.h"
#include "alerts/regions/map.h"
#include "alerts/regions/region_files.h"
#include "alerts/regions/sets.h"
#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/objects/shape_hits.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kNoTableText = 670;
constexpr double kDefaultLineMargin = 50;  // metres

// All that a region holds lies in its reach.
struct Reach {
    int32_t south = 0;
    uint32_t height = 0;
    int32_t west = 0;
    uint32_t width = 0;

    bool Holds(int32_t lat, int32_t lon) const {
        if (uint32_t(lat) - uint32_t(south) > height) return false;
        const int64_t east = int64_t{lon} - west;
        return (east < 0 ? east + kFullTurn : east % kFullTurn) <= width;
    }
};

bool gIsOpen = false;
std::string gBase;  // of the files that were opened
RegionSet gSet;
std::vector<Reach> gReaches;

// The earth is cut into bands of latitude, about 80 m high, that share these lists in turn. Each list names, in the
// order of the table, the regions that reach into one of its bands.
constexpr int kBandShift = 8;
std::array<std::vector<uint32_t>, 1024> gBands;

std::vector<uint32_t>& RegionsInBandOf(int32_t lat) {
    return gBands[size_t(lat >> kBandShift) % gBands.size()];
}

double LineMargin(const AlertRegion& region) {
    return region.record.margin != 0 ? region.record.margin : kDefaultLineMargin;
}

Reach ReachOf(const AlertRegion& region) {
    if (region.points.empty()) return {};
    const AlertRegionRecord& box = region.record;
    const double up = region.record.shape == 'T' ? (LineMargin(region) + 1) * kUnitsPerMetre : 0;
    const double farthest =
        std::min<double>(std::max(std::abs(box.north), std::abs(box.south)) + up, kViewLatitudeLimit);
    const int32_t dLat = NearestInt(up), dLon = NearestInt(up / std::cos(farthest * kRadiansPerUnit));
    return {box.south - dLat, uint32_t(box.north - box.south + 2 * dLat), WrapLongitude(box.west - dLon),
            uint32_t(WrapLongitude(box.east - box.west) + 2 * dLon)};
}

void TakeSet(RegionSet set) {
    gSet = std::move(set);
    gReaches.clear();
    gBands = {};
    for (const AlertRegion& region : gSet.regions) {
        const Reach reach = ReachOf(region);
        const int first = reach.south >> kBandShift, last = (reach.south + int32_t(reach.height)) >> kBandShift;
        for (int band = first; band <= last && band - first < std::ssize(gBands); ++band)
            RegionsInBandOf(band << kBandShift).push_back(uint32_t(gReaches.size()));
        gReaches.push_back(reach);
    }
    RedrawMap();
    RunSteps<RegionStep>();
}

bool Holds(size_t index, int32_t lat, int32_t lon) {
    return gReaches[index].Holds(lat, lon) && IsInAlertRegion(gSet.regions[index], lat, lon);
}

// For these users the server watches the regions, unless the organisation relays the alerts through them.
bool WatchesAlertRegions() {
    return gOrgRelayMode || !IsRouteOperator();
}

void Complain(const std::string& text) {
    PostMainWindowText(text, MB_ICONEXCLAMATION);
}

// What is stored already stays as it is.
std::string ObjectionToNewNames(const std::vector<AlertRegion>& regions) {
    std::set<std::string> stored;
    std::map<std::string, int> inUnits;
    for (const AlertRegion& region : gSet.regions) stored.insert(region.Name());
    for (const AlertRegion& region : regions) ++inUnits[NameInUnits(region.Name())];
    for (const AlertRegion& region : regions) {
        const std::string name = region.Name();
        if (stored.contains(name)) continue;
        if (name.find_first_of(",;") != name.npos) return Translate("A name cannot hold a comma or a semicolon.");
        if (name == kLockRegionName) return Translate("This name is taken.");
        if (inUnits[NameInUnits(name)] > 1)
            return Format(Translate("Units keep 8 letters of a name, and %s is taken."), NameInUnits(name));
    }
    return {};
}

// With a null `replacement` the region goes.
bool ChangeRegion(const std::string& name, const AlertRegion* replacement) {
    std::vector<AlertRegion> regions = gSet.regions;
    const auto found = std::ranges::find(regions, name, &AlertRegion::Name);
    if (found == regions.end()) return false;
    if (replacement)
        *found = *replacement;
    else
        regions.erase(found);
    return StoreAlertRegions(std::move(regions));
}

}  // namespace

void OpenAlertRegions() {
    gBase = GetFullPathName(WithoutExtension(gAlertTablePath));
    std::optional<RegionSet> set = ReadRegionSet(gBase);
    gIsOpen = set.has_value();
    TakeSet(std::move(set).value_or(RegionSet{}));
    if (!gIsOpen) Complain(Translate("Alert regions could not be opened"));
    const auto damaged =
        std::ranges::count_if(gSet.regions, [](const AlertRegion& region) { return region.points.empty(); });
    if (damaged > 0) Complain(Format(Translate("%d alert regions have lost their shape and are not watched"), damaged));
}

void CloseAlertRegions() {
    gIsOpen = false;
    TakeSet({});
}

void WatchAlertRegions(const RegionSet& set) {
    gIsOpen = true;
    TakeSet(set);
}

bool AreAlertRegionsOpen() {
    return gIsOpen;
}

const std::vector<AlertRegion>& AlertRegions() {
    return gSet.regions;
}

const RegionSet& OpenRegionSet() {
    return gSet;
}

const AlertRegion* FindAlertRegionByName(const std::string& name) {
    const auto found = std::ranges::find(gSet.regions, name, &AlertRegion::Name);
    return found == gSet.regions.end() ? nullptr : &*found;
}

bool HitTestCurrentAlertRegion(const std::string& name, int32_t latitude, int32_t longitude) {
    const AlertRegion* region = FindAlertRegionByName(name);
    if (region) gCurrentAlertRegion = name;
    return region && !region->points.empty() && IsInAlertRegion(*region, latitude, longitude);
}

const AlertRegion* AlertRegionAt(int32_t latitude, int32_t longitude) {
    for (const uint32_t i : RegionsInBandOf(latitude))
        if (Holds(i, latitude, longitude)) return &gSet.regions[i];
    return nullptr;
}

bool IsInAlertRegion(const AlertRegion& region, int32_t latitude, int32_t longitude) {
    const char shape = region.record.shape;
    if (shape == 'T') return DistanceToPolyline({latitude, longitude}, region.points) <= LineMargin(region);
    return shape != 'L' && HitTestShape(latitude, longitude, shape, region.points);
}

std::string FindAlertRegionAtPoint(int32_t latitude, int32_t longitude) {
    std::string names;
    for (const uint32_t i : RegionsInBandOf(latitude))
        if (Holds(i, latitude, longitude)) names += gSet.regions[i].ShownName() + ';';
    return names;
}

std::vector<std::string> BuildSortedAlertNameList() {
    std::vector<std::string> names;
    for (const AlertRegion& region : gSet.regions) names.push_back(region.Name());
    std::erase(names, "");
    std::ranges::sort(names);
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

std::string AlertRegionNameAt(int32_t latitude, int32_t longitude) {
    const AlertRegion* region = AlertRegionAt(latitude, longitude);
    return region ? region->ShownName() : "";
}

std::string GetAlertDisplayName(const std::string& code) {
    if (const auto found = gSet.displayNames.find(code); found != gSet.displayNames.end()) return found->second;
    const auto isMeant = [&](const AlertRegion& region) { return NameInUnits(region.Name()) == code; };
    if (code.size() != kNameLengthInUnits || std::ranges::count_if(gSet.regions, isMeant) != 1) return code;
    return std::ranges::find_if(gSet.regions, isMeant)->ShownName();
}

bool IsInParkingOrIpRegion(int32_t latitude, int32_t longitude) {
    const AlertRegion* region = AlertRegionAt(latitude, longitude);
    return region && region->record.options & (kIpRegion | kParkingArea);
}

std::optional<LongStay> LongStayOf(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    if (activity.stays.empty() || !activity.HasFix()) return {};
    const PositionFix fix = activity.CurrentFix();
    for (const uint32_t i : RegionsInBandOf(fix.latitude)) {
        const AlertRegion& region = gSet.regions[i];
        if (region.record.stillMinutes == 0 || !Holds(i, fix.latitude, fix.longitude)) continue;
        const auto stay = std::ranges::find(activity.stays, region.Name(), &RegionStay::region);
        if (stay == activity.stays.end()) continue;
        const int64_t minutes = (int64_t{CurrentUnixTime()} - stay->since) / 60;
        if (minutes >= region.record.stillMinutes) return LongStay{region.ShownName(), minutes};
    }
    return {};
}

std::string ObjectionToRegionName(const std::string& name, const std::optional<std::string>& storedName) {
    if (FindAlertRegionByName(name)) return Translate("This name is taken.");
    std::vector<AlertRegion> regions = gSet.regions;
    std::erase_if(regions, [&](const AlertRegion& region) { return region.Name() == storedName; });
    regions.push_back(MakeAlertRegion(name, 'C', {}));
    return ObjectionToNewNames(regions);
}

bool AddAlertRegion(const AlertRegion& region) {
    std::vector<AlertRegion> regions = gSet.regions;
    regions.push_back(region);
    return StoreAlertRegions(std::move(regions));
}

bool UpdateAlertRegionByName(const AlertRegion& region) {
    const AlertRegion* old = FindAlertRegionByName(region.Name());
    AlertRegion updated = region;
    if (old && updated.displayName.empty()) updated.displayName = old->displayName;
    return ChangeRegion(region.Name(), &updated);
}

bool ReplaceAlertRegion(const std::string& name, const AlertRegion& region) {
    return ChangeRegion(name, &region);
}

bool DeleteAlertRegion(const std::string& name) {
    return ChangeRegion(name, nullptr);
}

bool StoreAlertRegions(std::vector<AlertRegion> regions) {
    std::string objection = ObjectionToChange();
    if (objection.empty()) objection = ObjectionToNewNames(regions);
    if (!objection.empty() || !gIsOpen) {
        Complain(objection.empty() ? LoadResString(kNoTableText) : objection);
        return false;
    }
    const std::optional<OldBlocks> oldBlocks = KeepChangeForServer(regions);
    std::optional<RegionSet> set =
        oldBlocks ? WriteRegionSet(gBase, gSet, std::move(regions), *oldBlocks) : std::nullopt;
    if (set)
        TakeSet(std::move(*set));
    else
        Complain(Translate("The alert regions could not be saved"));
    return set.has_value();
}

void CheckTrackAgainstAlertRegions(int track, const PositionFix& fix) {
    const bool watches = WatchesAlertRegions();
    // What a vehicle crosses while the regions are on their way from the server is found when they are here.
    PositionFix& checked = gTrackActivity[track].regionCheckedFix;
    if (checked.IsNull()) checked = fix;
    if (!gIsOpen || (!watches && !gWatchStillInRegion)) return;
    const PositionFix before = std::exchange(checked, fix);

    // Copies, since a plug-in that hears of one event may change the regions.
    std::vector<std::pair<AlertRegion, RegionCrossing>> crossings;
    std::vector<RegionStay>& stays = gTrackActivity[track].stays;
    size_t staying = 0;  // those that go on are brought to the front
    std::vector<uint32_t> near;
    std::ranges::set_union(RegionsInBandOf(before.latitude), RegionsInBandOf(fix.latitude), std::back_inserter(near));
    for (const uint32_t i : near) {
        const AlertRegion& region = gSet.regions[i];
        const bool inside = Holds(i, fix.latitude, fix.longitude);
        if (inside && region.record.stillMinutes != 0) {
            auto stay = std::ranges::find(stays.begin() + staying, stays.end(), region.Name(), &RegionStay::region);
            if (stay == stays.end()) stay = stays.insert(stay, {region.Name(), CurrentUnixTime()});
            std::swap(stays[staying++], *stay);
        }
        if (watches && inside != Holds(i, before.latitude, before.longitude))
            crossings.emplace_back(region, inside ? RegionCrossing::Entry : RegionCrossing::Exit);
    }
    stays.resize(staying);
    for (const auto& [region, crossing] : crossings) RaiseAlertEvent(track, region, crossing, fix.time);
}

void CheckAllTracksAgainstAlertRegions() {
    for (int track = 0; gIsOpen && track < gTrackCount; ++track) {
        const PositionFix fix = gTrackActivity[track].CurrentFix();
        if (!fix.IsNull() && !gTrackActivity[track].regionCheckedFix.IsNull())
            CheckTrackAgainstAlertRegions(track, fix);
    }
}

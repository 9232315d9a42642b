// Regions are known by their names, and what can be set in one by its labels in the editor.
#include "alerts/regions/merge.h"

#include <algorithm>
#include <map>

#include "alerts/regions/region_files.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "platform/resource.h"

namespace {

struct RegionPart {
    const char* label;
    void (*take)(AlertRegion& to, const AlertRegion& from);
};

template <uint8_t AlertRegionRecord::*field, uint8_t bits = 0xFF>
void Take(AlertRegion& to, const AlertRegion& from) {
    to.record.*field = uint8_t((to.record.*field & ~bits) | (from.record.*field & bits));
}

template <uint32_t bits>
void TakeLook(AlertRegion& to, const AlertRegion& from) {
    to.record.colourWord = (to.record.colourWord & ~bits) | (from.record.colourWord & bits);
}

constexpr uint8_t kOnEntry = 0x0F, kOnExit = 0xF0;

const RegionPart kRegionParts[] = {
    {"Name:", [](AlertRegion& to, const AlertRegion& from) { std::ranges::copy(from.record.name, to.record.name); }},
    {"Display name:", [](AlertRegion& to, const AlertRegion& from) { to.displayName = from.displayName; }},
    {"Shape",
     [](AlertRegion& to, const AlertRegion& from) {
         static_cast<IndexedRecord&>(to.record) = from.record;
         to.record.shape = from.record.shape;
         to.record.creationTime = from.record.creationTime;
         to.points = from.points;
     }},
    {"Colour:", TakeLook<0xFFFFFF>},
    {"Pattern:", TakeLook<0xFF000000>},
    {"Sound:",
     [](AlertRegion& to, const AlertRegion& from) {
         to.soundFile = from.soundFile;
         to.record.soundPosition = from.record.soundPosition;
     }},
    {"Silent", Take<&AlertRegionRecord::flags>},
    {"Groups:",
     [](AlertRegion& to, const AlertRegion& from) { std::ranges::copy(from.record.groups, to.record.groups); }},
    {"Longest stay:",
     [](AlertRegion& to, const AlertRegion& from) { to.record.stillMinutes = from.record.stillMinutes; }},
    {"On entry", Take<&AlertRegionRecord::actions, kOnEntry>},
    {"On exit", Take<&AlertRegionRecord::actions, kOnExit>},
    {"When",
     [](AlertRegion& to, const AlertRegion& from) {
         Take<&AlertRegionRecord::days, kWeekDays>(to, from);
         to.record.startMinute = from.record.startMinute;
         to.record.endMinute = from.record.endMinute;
     }},
    {"Margin:", [](AlertRegion& to, const AlertRegion& from) { to.record.margin = from.record.margin; }},
    {"Alert delay:", Take<&AlertRegionRecord::delaySeconds>},
    {"Speed limit:", Take<&AlertRegionRecord::speedLimit>},
    {"Safe region", Take<&AlertRegionRecord::days, kSafeRegion>},
    {"IP region", Take<&AlertRegionRecord::options, kIpRegion>},
    {"Parking area", Take<&AlertRegionRecord::options, kParkingArea>},
    {"Unit options:", Take<&AlertRegionRecord::options, uint8_t(~(kIpRegion | kParkingArea))>},
};

// Where the points and the sound stand in their files may differ.
std::string ContentOf(const AlertRegion& region) {
    AlertRegionRecord record = region.record;
    record.dataPosition = 0;
    record.soundPosition = -1;
    ByteWriter content;
    content.Bytes({reinterpret_cast<const char*>(&record), sizeof record});
    for (const GeoPoint point : region.points) content.U32(point.lat).U32(point.lon);
    content.CString(region.displayName).CString(region.soundFile);
    return std::string(AsText(content.bytes));
}

std::vector<FilePart> PartsOf(const RegionSet& set) {
    std::vector<FilePart> parts;
    for (const AlertRegion& region : set.regions) parts.push_back({region.Name(), ContentOf(region)});
    return parts;
}

std::map<std::string, AlertRegion*> IndexNames(RegionSet& set) {
    std::map<std::string, AlertRegion*> names;
    for (AlertRegion& region : set.regions) names.emplace(region.Name(), &region);
    return names;
}

}  // namespace

AlertRegion MergeRegion(const AlertRegion& before, const AlertRegion& ours, const AlertRegion& theirs,
                        Disputes& disputes) {
    const std::string was = ContentOf(before);
    if (ContentOf(ours) == was) return theirs;
    AlertRegion merged = theirs;
    for (const auto& [label, take] : kRegionParts) {
        const auto with = [&](const AlertRegion& version) {
            AlertRegion region = before;
            take(region, version);
            return ContentOf(region);
        };
        const std::string our = with(ours), their = with(theirs);
        if (our == was || our == their) continue;
        const std::string text = Translate(label), name = before.Name() + ": " + text.substr(0, text.find(':'));
        if (their == was || disputes.TakeOurs(name, their)) take(merged, ours);
    }
    return merged;
}

bool MergeRegionSets(const std::string& table, const FileVersions& versions, Disputes& disputes) {
    const std::string name = WithoutExtension(table);
    auto before = ReadRegionSet(versions.before + name), ours = ReadRegionSet(versions.ours + name);
    const auto theirs = ReadRegionSet(versions.theirs + name);
    if (!before || !ours || !theirs) return false;

    // Of a region that all have, only our changes remain, and they are made to their version.
    const auto oldRegions = IndexNames(*before), ourRegions = IndexNames(*ours);
    for (const AlertRegion& region : theirs->regions) {
        const auto old = oldRegions.find(region.Name()), our = ourRegions.find(region.Name());
        if (old == oldRegions.end() || our == ourRegions.end()) continue;
        *our->second = MergeRegion(*old->second, *our->second, region, disputes);
        *old->second = region;
    }
    std::vector<AlertRegion> merged;
    for (const auto [isOurs, i] :
         MergeParts(PartsOf(*before), PartsOf(*ours), PartsOf(*theirs), Namesakes::Forbidden, disputes))
        merged.push_back((isOurs ? ours : theirs)->regions[i]);
    return WriteRegionSet(versions.theirs + name, *theirs, std::move(merged)).has_value();
}

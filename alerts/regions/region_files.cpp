// Reads and writes a set of regions. No file is changed in place: new blocks are added to a copy of a heap file, and
// then the table is replaced. The blocks that only the old table named stay until a later change.
#include "alerts/regions/region_files.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/streets/geometry.h"

namespace {

constexpr char kTable[] = ".adb", kPoints[] = ".crd", kNames[] = ".nam", kSounds[] = ".dat";
constexpr char kOwnSounds[] = "alerts.dat";
constexpr size_t kSoundField = 180;

using Positions = std::set<uint32_t>;

// A heap file that is changed as a copy, made at the first need. With `inUse` all other blocks are free in the copy.
class HeapCopy {
public:
    HeapCopy(std::string path, std::optional<Positions> inUse)
        : path_(std::move(path)), copy_(path_ + ".work~"), inUse_(std::move(inUse)) {}
    ~HeapCopy() {
        if (file_) DeleteFile(copy_);
    }

    File& Open() {
        if (std::exchange(wanted_, true)) return file_;
        DeleteFile(copy_);
        if (!FileExists(path_) || CopyFile(path_, copy_)) file_ = OpenOrCreateDataFile(copy_);
        if (file_ && inUse_) FreeDataBlocksExcept(file_, *inUse_);
        return file_;
    }

    bool IsChanged() const { return wanted_; }

    bool PutInPlace() {
        if (!wanted_) return true;
        if (!file_.Sync() || !MoveFile(copy_, path_)) return false;
        file_.Close();
        return true;
    }

private:
    std::string path_, copy_;
    std::optional<Positions> inUse_;
    File file_;
    bool wanted_ = false;
};

bool IsOnEarth(GeoPoint point) {
    return point.lat >= -kPoleLatitude && point.lat <= kPoleLatitude && point.lon >= 0 && point.lon <= kFullTurn;
}

bool HasSoundEntry(const AlertRegion& region) {
    return region.record.soundPosition >= 0;
}

std::map<std::string, std::string> ReadNames(const std::string& path) {
    std::map<std::string, std::string> names;
    for (const std::string& line : LinesOf(path)) {
        const std::vector<std::string> fields = SplitFields(line);
        if (fields.size() >= 2 && !fields[1].empty())
            names.emplace(fields[0], fields[1].substr(0, kMaxRegionDisplayName));
    }
    return names;
}

bool WriteNames(const std::string& path, const std::map<std::string, std::string>& names) {
    std::vector<std::string> lines;
    for (const auto& [name, displayName] : names) lines.push_back(Format("%s,%s,", name, displayName));
    return WriteTextLines(path, lines);
}

// Without what would end its field in the file, or in a line to a client.
std::string PlainDisplayName(std::string name) {
    std::ranges::replace_if(
        name, [](char c) { return c == ',' || c == ';' || uint8_t(c) < ' '; }, ' ');
    return Trimmed(name.substr(0, kMaxRegionDisplayName));
}

void TakeOverNames(RegionSet& set, const RegionSet& stored) {
    set.displayNames = stored.displayNames;
    for (const AlertRegion& region : stored.regions) set.displayNames.erase(region.Name());
    for (AlertRegion& region : set.regions) {
        region.displayName = PlainDisplayName(region.displayName);
        if (!region.displayName.empty()) set.displayNames[region.Name()] = region.displayName;
    }
    for (AlertRegion& region : set.regions)
        if (const auto known = set.displayNames.find(region.Name()); known != set.displayNames.end())
            region.displayName = known->second;
}

uint32_t PointsBlock(const AlertRegion& region) {
    return region.points.empty() ? 0 : region.record.dataPosition;
}

uint32_t SoundBlock(const AlertRegion& region) {
    return region.soundFile.empty() ? 0 : region.record.soundPosition;
}

std::optional<Positions> BlocksInUse(const RegionSet& stored, OldBlocks oldBlocks,
                                     uint32_t (*blockOf)(const AlertRegion&)) {
    if (oldBlocks == OldBlocks::Keep) return std::nullopt;
    Positions positions;
    for (const AlertRegion& region : stored.regions) positions.insert(blockOf(region));
    return positions;
}

// A position in a caller's record counts only when the stored set has the same content there, and so has the file:
// another program may have replaced it since it was read.
bool StoreNewBlocks(const std::string& base, std::vector<AlertRegion>& regions, const RegionSet& stored,
                    OldBlocks oldBlocks) {
    std::map<uint32_t, const AlertRegion*> byPoints, bySound;
    for (const AlertRegion& region : stored.regions) {
        byPoints.emplace(uint32_t{region.record.dataPosition}, &region);
        if (HasSoundEntry(region)) bySound.emplace(uint32_t(region.record.soundPosition), &region);
    }
    HeapCopy points(base + kPoints, BlocksInUse(stored, oldBlocks, PointsBlock));
    HeapCopy sounds(base + kSounds, BlocksInUse(stored, oldBlocks, SoundBlock));
    const File oldPoints(base + kPoints, FileMode::Read), oldSounds(base + kSounds, FileMode::Read);
    for (AlertRegion& region : regions) {
        AlertRegionRecord& record = region.record;
        if (!std::ranges::all_of(region.points, IsOnEarth)) return false;
        if (!region.points.empty()) DescribePoints(record, region.points);
        record.alwaysZero = 0;
        const auto samePoints = byPoints.find(uint32_t{record.dataPosition});
        const bool kept = samePoints != byPoints.end() && samePoints->second->points == region.points &&
                          ReadRecordPoints(oldPoints, record) == region.points;
        if (!kept && !StoreRecordPoints(points.Open(), record, region.points)) return false;
        const auto sameSound = bySound.find(uint32_t(record.soundPosition));
        if (sameSound != bySound.end() && sameSound->second->soundFile == region.soundFile &&
            ReadDataText(oldSounds, record.soundPosition, kSoundField - 1) == region.soundFile)
            continue;
        record.soundPosition = -1;
        if (region.soundFile.empty()) continue;
        record.soundPosition =
            int32_t(StoreDataBlock(sounds.Open(), AsText(ByteWriter().Text(region.soundFile, kSoundField).bytes)));
        if (record.soundPosition == 0) return false;
    }
    // The place that a region without points names may have been given to another's just now.
    for (AlertRegion& region : regions)
        if (region.points.empty() && points.IsChanged()) region.record.pointCount = 0;
    return points.PutInPlace() && sounds.PutInPlace();
}

// Points that were stored for another table are unlikely to lie where this one says.
bool FitBox(const std::vector<GeoPoint>& points, const AlertRegionRecord& record) {
    IndexedRecord box = record;
    DescribePoints(box, points);
    const auto inBox = [&](GeoPoint point) {
        return BoxesOverlap(record.Box(), {point.lat, point.lat, point.lon, point.lon});
    };
    return box.Box() == record.Box() || std::ranges::all_of(points, inBox);
}

}  // namespace

std::optional<RegionSet> ReadRegionSet(const std::string& base) {
    const auto records = LoadRecordTable<AlertRegionRecord>(base + kTable, TableLength::MustMatch);
    if (!records || (FileExists(base + kTable) && !File(base + kTable, FileMode::Read))) return std::nullopt;
    const File points(base + kPoints, FileMode::Read);
    // A set without a sound file of its own may have entries in that of the user's set.
    const File sounds(FileExists(base + kSounds) ? base + kSounds : FolderPart(base) + kOwnSounds, FileMode::Read);
    RegionSet set{{}, ReadNames(base + kNames)};
    for (const AlertRegionRecord& record : *records) {
        AlertRegion region{record, ReadRecordPoints(points, record), {}, {}};
        if (!std::ranges::all_of(region.points, IsOnEarth) || !FitBox(region.points, record)) region.points.clear();
        if (!region.points.empty()) DescribePoints(region.record, region.points);
        if (HasSoundEntry(region)) region.soundFile = ReadDataText(sounds, record.soundPosition, kSoundField - 1);
        if (const auto name = set.displayNames.find(region.Name()); name != set.displayNames.end())
            region.displayName = name->second;
        set.regions.push_back(std::move(region));
    }
    return set;
}

std::optional<RegionSet> WriteRegionSet(const std::string& base, const RegionSet& stored,
                                        std::vector<AlertRegion> regions, OldBlocks oldBlocks) {
    RegionSet set{std::move(regions), {}};
    TakeOverNames(set, stored);
    if (!StoreNewBlocks(base, set.regions, stored, oldBlocks)) return std::nullopt;

    // Until the table is replaced the names of both tables must be there.
    auto names = set.displayNames;
    names.insert(stored.displayNames.begin(), stored.displayNames.end());
    if (names != stored.displayNames && !WriteNames(base + kNames, names)) return std::nullopt;
    RecordTable<AlertRegionRecord> records;
    for (const AlertRegion& region : set.regions) records.push_back(region.record);
    if (!SaveRecordTable(records, base + kTable)) return std::nullopt;

    if (names != set.displayNames) WriteNames(base + kNames, set.displayNames);
    return set;
}

void DeleteRegionSet(const std::string& base) {
    for (const char* extension : {kTable, kPoints, kNames, kSounds}) DeleteFile(base + extension);
}

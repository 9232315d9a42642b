// Reads the two lists of maps, and says which of their maps a view shows.
#include "shell/view/map_sets.h"

#include <array>
#include <cctype>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/draw/raster_map.h"
#include "mapengine/legend.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/version2/map_files2.h"
#include "mapengine/version3/map_files3.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "shell/view/street_finder.h"

namespace {

// Up to these map widths streets are bands with casings.
constexpr double kWideStreetsScaleHebrew = 100000;

constexpr int kLoadingMapText = 698;
constexpr char kEndOfFileMark = 0x1A;

// A line of either list: path ["from"] ["-" "to"] [legend or name]. A path with blanks stands in quotes.
struct ListLine {
    std::string path;
    int showFrom = 0;
    int showTo = kNoScaleLimit;
    std::string rest;
};

void SkipBlanks(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
}

void TakeNumber(std::string_view& text, int& number) {
    SkipBlanks(text);
    for (bool first = true; !text.empty() && std::isdigit(static_cast<uint8_t>(text[0])); first = false) {
        number = std::min((first ? 0 : number * 10) + (text[0] - '0'), kNoScaleLimit);
        text.remove_prefix(1);
    }
    SkipBlanks(text);
}

ListLine ParseListLine(std::string_view text) {
    text = text.substr(0, text.find(kEndOfFileMark));
    SkipBlanks(text);
    const bool quoted = text.starts_with('"');
    text.remove_prefix(quoted);

    ListLine line;
    line.path = text.substr(0, text.find_first_of(quoted ? "\"" : " \t"));
    text.remove_prefix(std::min(line.path.size() + 1, text.size()));
    TakeNumber(text, line.showFrom);
    if (text.starts_with('-')) {
        text.remove_prefix(1);
        TakeNumber(text, line.showTo);
    }
    line.rest = Trimmed(text);
    return line;
}

std::vector<ListLine> ReadList(const char* file) {
    std::vector<ListLine> lines;
    for (const std::string& text : LinesOf(file)) {
        if (ListLine line = ParseListLine(text); !line.path.empty()) lines.push_back(std::move(line));
    }
    return lines;
}

bool IsForScale(int showFrom, int showTo, double metresPerUnit, double scale) {
    return showFrom * metresPerUnit <= scale && (showTo == kNoScaleLimit || scale <= showTo * metresPerUnit);
}

double RasterScaleUnit() {
    return gDistanceUnit == 'K' ? 1000 : kMetresPerScaleMile;
}

bool ZoomIntoRange(int showFrom, int showTo, double metresPerUnit, double widest = INFINITY) {
    if (showTo != kNoScaleLimit) widest = std::min(widest, showTo * metresPerUnit);
    const double scale = std::max(std::min(gMapScale, widest), showFrom * metresPerUnit);
    if (scale == gMapScale) return false;
    ZoomMapTo(scale);
    return true;
}

}  // namespace

void LookAtMapFiles(MapListEntry& map) {
    map.box = kNoMapBounds;
    map.driveReady = IsDriveReady(map.path);
    if (!map.driveReady) return;
    map.version3 = FileExists(map.path + ".index");
    map.box = (map.version3 ? MapBoundsFromBnd(map.path) : MapBoundsFromIdx(map.path)).value_or(kNoMapBounds);
}

void SwapRasterMaps(size_t first, size_t second) {
    if (std::max(first, second) < gRasterMapList.size()) std::swap(gRasterMapList[first], gRasterMapList[second]);
}

bool LoadVectorMapList() {
    constexpr char kFile[] = "combomap.lst";
    gVectorMapList.clear();
    ForgetFoundStreets();
    const std::vector<ListLine> lines = ReadList(kFile);
    std::string legend = "def.lgd";
    for (const ListLine& line : lines) {
        ShowProgressPercent(Format(LoadResString(kLoadingMapText), line.path),
                            static_cast<int>(gVectorMapList.size() * 10 / (lines.size() + 1)));
        if (!line.rest.empty()) legend = line.rest;
        MapListEntry map{line.path, legend, kNoMapBounds, line.showFrom, line.showTo};
        LookAtMapFiles(map);
        gVectorMapList.push_back(std::move(map));
    }
    for (int command : {kCmdGoToAddress, kCmdGoToCity, kCmdGoToSite, kCmdStreetLegend, kCmdStreetNameThreshold}) {
        EnableCommand(command, !lines.empty());
    }
    return FileExists(kFile);
}

bool LoadRasterMapList() {
    constexpr char kFile[] = "rastmaps.lst";
    const std::vector<RasterMapEntry> before = std::exchange(gRasterMapList, {});
    for (const ListLine& line : ReadList(kFile)) {
        const auto known = std::ranges::find(before, line.path, &RasterMapEntry::path);
        const auto box = IsDriveReady(line.path) ? RasterMapBounds(line.path) : std::nullopt;
        gRasterMapList.push_back({line.path, line.rest.empty() ? FileNamePart(line.path) : line.rest,
                                  box.value_or(kNoMapBounds), line.showFrom, line.showTo});
        if (known != before.end()) gRasterMapList.back().shown = known->shown;
    }
    return FileExists(kFile);
}

void FreeMapLists() {
    gVectorMapList.clear();
    ForgetFoundStreets();
    gRasterMapList.clear();
}

MapBounds MainViewBox() {
    return BoxOfPixels(gMainView, gViewWidth, gViewHeight, {0, 0, gViewWidth, gViewHeight});
}

bool MapMeetsView(const MapBounds& box, const MapBounds& view) {
    return box.north != kNoMapBox && BoxIntersectsView(box, view);
}

bool VectorMapVisible(const MapListEntry& map, double scale, const MapBounds& view) {
    return map.drawn && IsForScale(map.showFrom, map.showTo, kMetresPerScaleMile, scale) && MapMeetsView(map.box, view);
}

const std::string& LegendInForce(int map) {
    const auto shown = std::ranges::find_if(gVectorMapList, [&](const MapListEntry& entry) {
        return entry.path == gVectorMapList[map].path && VectorMapVisible(entry, gMapScale, MainViewBox());
    });
    return shown == gVectorMapList.end() ? gVectorMapList[map].legend : shown->legend;
}

bool RasterMapVisible(const RasterMapEntry& map, const MapBounds& view) {
    return IsForScale(map.showFrom, map.showTo, RasterScaleUnit(), gMapScale) && MapMeetsView(map.box, view);
}

bool ZoomToShowMap(const MapListEntry& map) {
    double widest = INFINITY;
    if (const auto street = FindNearestStreet(gMapCentreLat, gMapCentreLon)) {
        const StreetStyleRecord style = Legend(map.legend).Style(StyleIndex(street->styleHigh, street->styleLow));
        if (style.visibility == kVisibleBelowLimit && style.switchOffLimit > 0)
            widest = (style.switchOffLimit - 1.0) * gViewWidth;
    }
    return map.driveReady && ZoomIntoRange(map.showFrom, map.showTo, kMetresPerScaleMile, widest);
}

bool ZoomToShowMap(const RasterMapEntry& map) {
    return ZoomIntoRange(map.showFrom, map.showTo, RasterScaleUnit());
}

bool IsDriveReady(const std::string& path) {
    constexpr uint32_t kRestSeconds = 2;
    static std::array<uint32_t, 26> failedAt{};
    if (path.size() < 2 || path[1] != ':') return true;
    const size_t drive = std::toupper(static_cast<uint8_t>(path[0])) - 'A';
    if (drive >= failedAt.size()) return false;

    const uint32_t now = CurrentUnixTime();
    const bool ready = now - failedAt[drive] >= kRestSeconds && FolderExists(path.substr(0, 2) + "\\");
    failedAt[drive] = ready ? 0 : now;
    return ready;
}

bool HasWideStreets(double scale) {
    return scale <= (gHebrew ? kWideStreetsScaleHebrew : kWideStreetsScale);
}

void ExcludeRasterMaps(HDC dc) {
    const MapBounds view = MainViewBox();
    for (const RasterMapEntry& map : gRasterMapList) {
        if (!map.shown || !RasterMapVisible(map, view) || !CanDrawRasterMap(map.path)) continue;
        const POINT from = MapPixelOf(map.box.north, map.box.west);
        const POINT to = MapPixelOf(map.box.south, map.box.east);
        ExcludeClipRect(dc, std::max(from.x, 0), std::max(from.y, 0), std::min(to.x, gViewWidth),
                        std::min(to.y, gViewHeight));
    }
}

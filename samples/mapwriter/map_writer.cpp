// Writes the cities and areas of a map, and puts a whole map into a data folder.
#include "samples/mapwriter/map_writer.h"

#include <stdexcept>

#include "base/files.h"
#include "mapengine/city_codes.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"
#include "samples/mapwriter/street_pieces.h"

namespace {

constexpr const char* kMapList = "combomap.lst";
constexpr size_t kAreasInBlock = 50;

void WriteCities(const std::vector<std::string>& cities, const std::string& basePath) {
    ByteWriter file;
    for (uint32_t code = 1; const std::string& name : cities)
        file.U32(code++).Text(name, kCityRecordSize - sizeof code);
    SaveMapFile(CityFilePath(basePath, FileNamePart(basePath)), file);
}

// The record goes to ".ply", points and name to ".pnm". Returns the box of the area.
MapBounds WriteArea(const TownArea& area, ByteWriter& records, ByteWriter& data) {
    if (area.ring.size() > UINT16_MAX) throw std::runtime_error("an area has too many points: " + area.name);
    const size_t pointOffset = data.Size();
    MapBounds box = kNoMapBounds;
    for (GeoPoint point : area.ring) {
        box.Widen(point);
        data.U32(point.lat).U32(point.lon);
    }
    const int style = AreaStyle(area.kind);
    WriteBounds(records, box);
    records.U32(pointOffset).U16(area.ring.size()).U32(area.name.empty() ? 0 : data.Size()).U8(style >> 8).U8(style);
    data.CString(area.name);
    return box;
}

void WriteAreas(const std::vector<TownArea>& areas, const std::string& basePath) {
    ByteWriter blocks, records, data;
    data.U32(0);  // so that no name lies at offset 0
    MapBounds layer = kNoMapBounds;
    for (size_t first = 0; first < areas.size(); first += kAreasInBlock) {
        const size_t offset = records.Size();
        MapBounds box = kNoMapBounds;
        for (size_t i = first; i < std::min(first + kAreasInBlock, areas.size()); ++i)
            box.Widen(WriteArea(areas[i], records, data));
        WriteBounds(blocks, box);
        blocks.U32(offset);
        layer.Widen(box);
    }
    WriteBounds(blocks, {});
    blocks.U32(records.Size());

    ByteWriter index;
    WriteBounds(index, layer);
    SaveMapFile(basePath + ".pnm", data);
    SaveMapFile(basePath + ".ply", records);
    SaveMapFile(basePath + ".bnd", index.Bytes(blocks.bytes));
}

void AddToMapList(const std::string& basePath) {
    std::vector<std::string> lines = ReadTextLines(kMapList).value_or(std::vector<std::string>{});
    if (std::ranges::any_of(lines, [&](const std::string& line) { return line.starts_with(basePath + '\t'); })) return;
    lines.push_back(basePath + "\t0 -\t65535\t" + kInstalledLegend);
    if (!WriteTextLines(kMapList, lines)) throw std::runtime_error("cannot write the map list");
}

}  // namespace

std::string InstallMap(const Town& town, const std::string& name, int version) {
    if (!PlainFileName(name) || name.find_first_of(". ") != name.npos)
        throw std::runtime_error("no name for a map: " + name);
    const std::string folder = FolderPart(kInstalledLegend), basePath = folder + name;
    const StreetPieces streets = CutIntoPieces(town);
    CreateDirectory(folder);
    (version == 2 ? WriteStreetsVersion2 : WriteStreetsVersion3)(streets, basePath);
    DeleteFile(basePath + (version == 2 ? ".index" : ".idx"));  // the index tells the version
    WriteCities(streets.cities, basePath);
    WriteAreas(town.areas, basePath);
    WriteLegend(kInstalledLegend, StandardLegend());
    AddToMapList(basePath);
    return basePath;
}

// Reads and writes the landmark types, and draws the landmarks on the main map.
#include "mapobjects/places/landmarks.h"

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/draw/colours.h"
#include "mapengine/streets/geometry.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/register.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/options.h"
#include "platform/draw.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kNameFontHeight = -10;
constexpr int kReach = 50;  // pixels from which a landmark's symbol or name may reach into view

bool AreLandmarksShown() {
    return gShowLandmarks == kOptionOn && !gLandmarkTypes.empty();
}

void DrawLandmark(HDC dc, const LandmarkRecord& landmark) {
    auto type = std::ranges::find(gLandmarkTypes, landmark.type, &LandmarkTypeEntry::type);
    if (type == gLandmarkTypes.end()) type = gLandmarkTypes.begin();
    const int width = TruncateInt(gMapScale / (gDistanceUnit == 'K' ? 1000 : kMetresPerScaleMile));
    if (width >= type->displayRange) return;
    const bool reduced = width >= type->sizeRange;
    const POINT pixel = MapPixelOf(landmark.latitude, landmark.longitude);
    DrawLandmarkSymbol(dc, pixel.x, pixel.y, reduced ? type->colour2 : type->colour,
                       reduced ? type->symbol2 : type->symbol,
                       width < type->nameRange && gObjectNamesShown ? FieldText(landmark.name) : "");
}

void DrawLandmarks(const RecordTable<LandmarkRecord>& landmarks, HDC dc, RECT update) {
    InflateRect(&update, kReach, kReach);
    const MapBounds box = BoxOfPixels(gMainView, gViewWidth, gViewHeight, update);
    const ScopedDCState state(dc);
    const ScopedObject font(dc, CreateFont(kNameFontHeight, FW_BOLD));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, RGB(31, 41, 55));
    SetTextHalo(dc, kWhite);
    SetSmoothing(dc, true);
    ForEachRecordInRange(landmarks, box.south, box.west, box.north, box.east,
                         [&](const LandmarkRecord& landmark, int) { DrawLandmark(dc, landmark); });
}

}  // namespace

void LoadLandmarkTypes() {
    const auto lines = ReadTextLines(kLandmarkTypesFile);
    if (!lines) return;
    gLandmarkTypes.clear();
    for (const std::string& line : *lines) {
        if (line.empty() || uint8_t(line[0]) <= ' ') continue;
        LandmarkTypeEntry entry;
        size_t rest = line.size();
        if (Scan(line, "%hd %hd %hd %hd %lx %hd %hd %lx%n", entry.type, entry.displayRange, entry.nameRange,
                 entry.symbol, entry.colour, entry.sizeRange, entry.symbol2, entry.colour2, rest) < 8)
            continue;
        entry.description = Trimmed(line.substr(rest));
        gLandmarkTypes.push_back(entry);
    }
}

bool SaveLandmarkTypes(const std::vector<LandmarkTypeEntry>& types) {
    std::vector<std::string> lines;
    for (const LandmarkTypeEntry& entry : types) {
        lines.push_back(Format("%hu %hu %hu %hu %lx %hu %hu %lx %s", entry.type, entry.displayRange, entry.nameRange,
                               entry.symbol, entry.colour, entry.sizeRange, entry.symbol2, entry.colour2,
                               entry.description));
    }
    return WriteTextLines(kLandmarkTypesFile, lines);
}

std::string LandmarkFileOfMap(const std::string& mapPath) {
    return FolderPart(mapPath) + kLandmarkFile;
}

RecordTable<LandmarkRecord> LoadMapLandmarks(const std::string& mapPath) {
    return LoadRecordTable<LandmarkRecord>(LandmarkFileOfMap(mapPath)).value_or(RecordTable<LandmarkRecord>());
}

void DrawMapFileLandmarks(const std::string& mapPath, HDC dc, const RECT& update) {
    if (AreLandmarksShown()) DrawLandmarks(LoadMapLandmarks(mapPath), dc, update);
}

void RegisterLandmarks() {
    SetPaintLayer(Layer::Landmarks, [](HDC dc, const RECT& update) {
        if (AreLandmarksShown()) DrawLandmarks(gLandmarks, dc, update);
    });
    RegisterDialog("POINTLEGEND", LandmarkTypesDialogProc);
    RegisterDialog("GOTOPOINTLANDMARK", GoToPointLandmarkDialogProc);
}

// Reads the stop list, draws the stops, and switches their layer.
#include "mapobjects/points/stops.h"

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "mapengine/draw/colours.h"
#include "mapobjects/points/named_points.h"
#include "mapobjects/register.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "platform/draw.h"
#include "shell/main_window/paint_layers.h"
#include "shell/main_window/toggles.h"
#include "shell/settings/record.h"

namespace {

constexpr char kStopFile[] = "stopList.txt";
constexpr int kMarkedSymbol = 67, kPlainSymbol = 21;
constexpr size_t kMaxStopName = 49, kMaxLines = 50, kMaxLineCode = 9;

RecordTable<StopRecord> gStops;

// number, latitude, longitude, name, mark, and the lines with ';' between them
std::optional<StopRecord> ParseStop(const std::string& line) {
    const std::vector<std::string> fields = SplitFields(line);
    if (fields.size() < 4) return std::nullopt;
    StopRecord stop{ParseLatitudeText(fields[1]), ParseLongitudeText(fields[2]), fields[3].substr(0, kMaxStopName)};
    Scan(fields[0], "%ld", stop.number);
    const auto isRead = [](int32_t angle) { return angle != 0 && angle != kNoCoordinate; };
    if (stop.number <= 0 || !isRead(stop.latitude) || !isRead(stop.longitude)) return std::nullopt;

    const auto behindComma = [&](size_t count) {
        size_t start = 0;
        for (size_t field = 0; field < std::min(count, fields.size()); ++field) start += fields[field].size() + 1;
        return line.substr(std::min(start, line.size()));
    };
    stop.marked = behindComma(4).find("YES") != std::string::npos;
    if (const std::string tail = behindComma(5); !tail.empty())
        for (const std::string& code : SplitFields(tail, ';', kMaxLines))
            stop.lines.push_back(code.substr(0, kMaxLineCode));
    return stop;
}

bool IsHidden(const StopRecord& stop) {
    return gMarkedStopsShown == kOptionOn && !stop.marked;
}

std::string LabelOf(const StopRecord& stop) {
    if (gStopNamesRemoved == kOptionOn) return {};
    return gStopNumbersOnly == kOptionOn ? std::to_string(stop.number) : stop.name;
}

void DrawStops(HDC dc, const RECT& update) {
    if (!AreStopsShown()) return;
    const ScopedObject font(dc, CreateObjectFont());
    ForEachRecordIn(gStops, BoxToDraw(update), [&](const StopRecord& stop, int) {
        if (IsHidden(stop)) return;
        DrawPointObject(dc, {stop.latitude, stop.longitude}, kRed, stop.marked ? kMarkedSymbol : kPlainSymbol,
                        LabelOf(stop));
    });
}

// The highest levels keep the list and give it to the server; the others take it from there.
void ExchangeAndLoad() {
    const bool keeper = gUserLevel == 999 || gUserLevel == 998, present = FileIsNotEmpty(kStopFile) == 0;
    if (!keeper && !present) RequestServerFile(kStopFile);
    LoadStopList();
    if (keeper && present) QueueFileUploadAs(kStopFile, "");
}

void ToggleLayer(uint8_t& option, int command, uint8_t& other, int otherCommand) {
    if (ToggleOption(option, command)) {
        other = kOptionOff;
        CheckCommand(otherCommand, false);
        ExchangeAndLoad();
    }
    NoteSettingsChanged();
    RedrawMap();
}

void ResetStopsLayer() {
    gStops.clear();
}

}  // namespace

void ShowStoredLayers() {
    if (gAllStopsStored) {
        gAllStopsShown = kOptionOff;
        ToggleAllStopsLayer();
    }
    if (gMarkedStopsStored) {
        gMarkedStopsShown = kOptionOff;
        ToggleMarkedStopsLayer();
    }
    if (!gAllStopsStored && !gMarkedStopsStored && AreStopsShown()) ExchangeAndLoad();
}

const std::vector<StopRecord>& Stops() {
    return gStops;
}

bool AreStopsShown() {
    return gAllStopsShown == kOptionOn || gMarkedStopsShown == kOptionOn;
}

void LoadStopList() {
    if (!gGatewayLoggedIn) return;
    gStops.clear();
    for (const std::string& line : LinesOf(kStopFile))
        if (const auto stop = ParseStop(line)) gStops.push_back(*stop);
    std::ranges::stable_sort(gStops, {},
                             [](const StopRecord& stop) { return std::pair(stop.latitude, stop.longitude); });
    RedrawMap();
}

void ToggleAllStopsLayer() {
    ToggleLayer(gAllStopsShown, kCmdAllStops, gMarkedStopsShown, kCmdMarkedStops);
}

void ToggleMarkedStopsLayer() {
    ToggleLayer(gMarkedStopsShown, kCmdMarkedStops, gAllStopsShown, kCmdAllStops);
}

std::optional<StopRecord> FindStopAtScreenPoint(int x, int y) {
    const auto stop = FirstRecordIn(gStops, BoxAroundPixel({x, y}, kPointReach));
    return stop && !IsHidden(*stop) ? stop : std::nullopt;
}

void RegisterStops() {
    SetStep(LinkDownStep::ClearStops, ResetStopsLayer);
    SetServerFileReader(kStopFile, LoadStopList);
    SetPaintLayer(Layer::Stops, DrawStops);
    SetCommand(kCmdAllStops, ToggleAllStopsLayer);
    SetCommand(kCmdMarkedStops, ToggleMarkedStopsLayer);
}

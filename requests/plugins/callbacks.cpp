// What plug-ins may ask of the program: tracks, the map, and being called back.
#include "requests/plugins/callbacks.h"

#include <algorithm>
#include <set>

#include "alerts/regions/regions.h"
#include "base/text.h"
#include "integration/plugins/host.h"
#include "mapobjects/places/location_text.h"
#include "model/track_tables.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/replay/server_history.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr int32_t kFailed = -1;
constexpr char kLineShape = 'T';

int32_t Store(int32_t* place, int32_t value) {
    if (place) *place = value;
    return value;
}

// Applies the change to the module's record and returns its index; the count when it has none.
template <class Change>
int32_t ChangeRecord(PluginModule module, Change change) {
    const auto found = std::ranges::find(gPluginTable, static_cast<HMODULE>(module), &PluginRecord::module);
    if (found != gPluginTable.end()) change(*found);
    return found - gPluginTable.begin();
}

PluginModule PluginGetModuleByName(const char* name) {
    const PluginRecord* plugin = FindPlugin(TextArg(name).chars);
    return plugin ? plugin->module : nullptr;
}

int32_t PluginRegisterDraw(PluginModule module, uint8_t layer) {
    decltype(&plugin_exports::NewView) newView = nullptr;
    const int32_t index = ChangeRecord(module, [&](PluginRecord& plugin) {
        plugin.draw = PLUGIN_EXPORT(plugin, Draw);
        plugin.drawLayer = layer;
        newView = PLUGIN_EXPORT(plugin, NewView);
    });
    return newView ? newView(gViewWidth, gViewHeight) : index;
}

template <auto Field, auto Value>
int32_t PluginSet(PluginModule module) {
    return ChangeRecord(module, [](PluginRecord& plugin) { plugin.*Field = Value; });
}
constexpr auto PluginUnregisterDraw = PluginSet<&PluginRecord::draw, nullptr>;
constexpr auto PluginUnregisterContextInfo = PluginSet<&PluginRecord::contextInfo, nullptr>;

void PluginRegisterContextInfo(PluginModule module) {
    ChangeRecord(module, [](PluginRecord& plugin) { plugin.contextInfo = PLUGIN_EXPORT(plugin, ContextInfo); });
}

int32_t PluginControlsClosed(const char* name) {
    const int order = CompareNoCase(TextArg(name).chars, "Dashboard");
    if (order == 0) gDashboardShown = false;
    return order;
}

const char* PluginDescribeLocation(int32_t lat, int32_t lon) {
    static std::string text;
    text = DescribeLocation(lat, lon);
    return text.find_first_not_of(',') == std::string::npos ? "Unknown Address" : text.c_str();
}

int32_t PluginShowPoint(int32_t lat, int32_t lon) {
    if (gMainWindow) ShowMapPoint(lat, WrapLongitude(lon), MarkedBy::Program);
    return 0;
}

int32_t PluginShowAlertRegion(const char* name) {
    const AlertRegion* region = gMainWindow ? FindAlertRegionByName(TextArg(name).chars) : nullptr;
    if (!region) return kFailed;
    // The middle of a line's box need not be near the line.
    const bool isLine = region->record.shape == kLineShape && !region->points.empty();
    const GeoPoint point = isLine ? region->points.front() : region->Centre();
    return ShowMapPoint(point.lat, point.lon, MarkedBy::Program);
}

void PluginInvalidateMap(const PluginRect* part) {
    if (!gMainWindow) return;
    if (!part) return RedrawMap();
    if (std::max({part->left, part->top, part->right, part->bottom}) < 0) return RedrawBaseMap();
    const RECT rect{part->left, part->top, part->right, part->bottom};
    InvalidateRect(gMainWindow, &rect, true);
}

void PluginGeoToScreen(int32_t lat, int32_t lon, int32_t* x, int32_t* y) {
    const POINT pixel = MapPixelOf(lat, lon);
    Store(x, pixel.x);
    Store(y, pixel.y);
}

void PluginScreenToGeo(int32_t x, int32_t y, int32_t* lat, int32_t* lon) {
    const GeoPoint point = MapPointAt({x, y});
    Store(lat, point.lat);
    Store(lon, point.lon);
}

int32_t PluginPixelsToMetres(int32_t pixels, int32_t* metres) {
    return Store(metres, PixelsToMetres(gMainView, gViewWidth, gViewHeight, pixels));
}

int32_t PluginMetresToPixels(int32_t metres, int32_t* pixels) {
    return Store(pixels, MetresToPixels(gMainView, gViewWidth, gViewHeight, metres));
}

int32_t PluginGetMarkedPoint(int32_t* lat, int32_t* lon) {
    Store(lat, gMapCentreLat);
    Store(lon, gMapCentreLon);
    return 0;
}

// The track table moves when it grows, so the plug-in gets a copy that stays.
const char* PluginGetTrackName(int32_t track) {
    static std::set<std::string> handedOut;
    return IsTrack(track) ? handedOut.insert(gTracks[track].name).first->c_str() : nullptr;
}

void PluginLocateTrack(const char* name) {
    const int track = GatewayTrackNamed(name);
    if (track < 0 || !gTrackActivity[track].HasFix()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    GoAlongTo({fix.latitude, fix.longitude});
    RequestUnitPosition(track);
}

int32_t PluginFetchTrackHistory(const char* trackName, uint32_t from, uint32_t until) {
    const std::string name = TextArg(trackName).chars;
    if (GatewayTrackNamed(name) < 0) return kFailed;
    ShowFetchedHistory(TrackFileName(name, ".bin"));
    RequestTrackHistory(name, from, until);

    const int history = FindTrackByName(name, kHistoryTrack);
    if (history < 0) return kFailed;
    gTrackActivity[history].fetchFrom = from;
    gTrackActivity[history].fetchTo = until;
    return FindRowByData(TrackListItem(kTrackListBox), history);
}

}  // namespace

static_assert(sizeof(PluginHost) == kPluginHostSlots * sizeof(void (*)()));

const PluginHost kPluginHost = {
    .AllowRubberband = [] {},
    .HostMessage = PluginHostMessage,
    .Reserved = [] {},
    .GetTrackCount = [] { return gTrackCount > 0 ? gTrackCount : kFailed; },
    .GetTrackName = PluginGetTrackName,
    .GetModuleByName = PluginGetModuleByName,
    .DescribeLocation = PluginDescribeLocation,
    .ShowPoint = PluginShowPoint,
    .SendRelayText = PluginSendRelayText,
    .RegisterDraw = PluginRegisterDraw,
    .UnregisterDraw = PluginUnregisterDraw,
    .RegisterContextInfo = PluginRegisterContextInfo,
    .UnregisterContextInfo = PluginUnregisterContextInfo,
    .InvalidateMap = PluginInvalidateMap,
    .GeoToScreen = PluginGeoToScreen,
    .ScreenToGeo = PluginScreenToGeo,
    .SendFreeMessage = PluginSendFreeMessage,
    .SendListEntry = PluginSendListEntry,
    .SendGatewayBlock = PluginSendGatewayBlock,
    .SendEmergencyMessage = PluginSendEmergencyMessage,
    .SendResponseListEntry = PluginSendResponseListEntry,
    .PixelsToMetres = PluginPixelsToMetres,
    .MetresToPixels = PluginMetresToPixels,
    .GetMarkedPoint = PluginGetMarkedPoint,
    .AddressToLatLon = PluginAddressToLatLon,
    .LocateTrack = PluginLocateTrack,
    .ShowAlertRegion = PluginShowAlertRegion,
    .ControlsClosed = PluginControlsClosed,
    .EnableReplayUpdates = PluginSet<&PluginRecord::replayUpdates, true>,
    .DisableReplayUpdates = PluginSet<&PluginRecord::replayUpdates, false>,
    .FetchTrackHistory = PluginFetchTrackHistory,
    .FindHistoryTrack = [](const char* name) { return FindTrackByName(TextArg(name).chars, kHistoryTrack); },
    .CloseTrackControls =
        [] {
            if (gMainWindow) EndReplayMode();
        },
};

// Tracks for tests, without a gateway.
#include "tests/support/tracks.h"

#include <algorithm>

#include "model/login_state.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/windows.h"
#include "tracks/position.h"

int AddActiveTrack(const std::string& name, char kind, int port) {
    gGatewayTracksReady = gTruckTypesLoaded = true;
    const int track = AddTrack(name, kind, port);
    TrackActivity& activity = gTrackActivity[track];
    activity.listed = true;
    activity.linkState = kLinkOnLine;
    activity.lastHeard = GetTickCount();
    activity.sensorDisplay = kShowNoReadings;
    return track;
}

int Live(const char* name) {
    return FindTrackByName(name, kGatewayTrack);
}

PositionFix FixAtPixel(int x, int y, uint32_t time) {
    const GeoPoint point = MapPointAt({x, y});
    return {time, point.lat, point.lon};
}

PositionFix MoveTrackTo(int track, int x, int y, uint32_t time) {
    const PositionFix fix = FixAtPixel(x, y, time);
    UpdateTrackPosition(track, fix.latitude, fix.longitude, time);
    return fix;
}

void WriteHistory(const std::string& name, const std::vector<PositionFix>& fixes) {
    ReplaceFile(name + ".bin", {reinterpret_cast<const char*>(fixes.data()), fixes.size() * sizeof(PositionFix)});
}

std::vector<PositionFix> ReadHistory(const std::string& name) {
    File file(name + ".bin", FileMode::Read);
    std::vector<PositionFix> fixes(file.Size() / sizeof(PositionFix));
    file.Read(fixes.data(), fixes.size() * sizeof(PositionFix));
    return fixes;
}

static std::vector<COLORREF> PixelsIn(const RECT& rect) {
    PumpMessages();
    const HDC dc = GetDC(gMainWindow);
    std::vector<COLORREF> pixels;
    for (int y = rect.top; y < rect.bottom; ++y)
        for (int x = rect.left; x < rect.right; ++x) pixels.push_back(GetPixel(dc, x, y));
    ReleaseDC(gMainWindow, dc);
    return pixels;
}

std::vector<COLORREF> MapPixels() {
    return PixelsIn({0, 0, gViewWidth, gViewHeight});
}

bool IsShownNear(COLORREF colour, POINT pixel, int distance) {
    const RECT near{pixel.x - distance, pixel.y - distance, pixel.x + distance + 1, pixel.y + distance + 1};
    return std::ranges::count(PixelsIn(near), colour) > 0;
}

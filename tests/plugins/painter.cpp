// A plug-in that paints a magenta square on the marked point, with the functions of the platform layer.
#include "integration/plugins/api.h"
#include "platform/draw.h"

namespace {

const PluginHost* gHost = nullptr;
int32_t gLat = 0, gLon = 0;

}  // namespace

void plugin_exports::Initialize(const PluginHost* host) {
    gHost = host;
    host->GetMarkedPoint(&gLat, &gLon);
    host->RegisterDraw(host->GetModuleByName("Painter"), kPluginOverMap);
}

void plugin_exports::Draw(PluginDc, PluginDc map, const PluginRect*) {
    int32_t x = 0, y = 0;
    gHost->GeoToScreen(gLat, gLon, &x, &y);
    FillSolidRect(static_cast<HDC>(map), {x - 40, y - 40, x + 40, y + 40}, RGB(255, 0, 255));
}

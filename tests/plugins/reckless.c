// A plug-in that calls every slot, with good arguments and with the worst, at the worst moments.
#include <stddef.h>
#include <string.h>

#include "integration/plugins/api.h"

static const PluginHost* gHost;
static int gWantsToDraw;

static void CallEverySlot(const char* text, int32_t number) {
    const PluginHost* host = gHost;
    const PluginModule module = text ? host->GetModuleByName("Reckless") : (PluginModule)&gHost;
    const PluginRect part = {number, number, INT32_MAX, INT32_MIN};
    host->AllowRubberband();
    host->HostMessage(text);
    host->Reserved();
    host->GetTrackCount();
    host->GetTrackName(number);
    host->GetModuleByName(text);
    host->DescribeLocation(number, number);
    host->ShowPoint(number, number);
    host->SendRelayText(text, NULL);
    host->UnregisterDraw(module);
    host->RegisterDraw(module, kPluginInMap);
    host->UnregisterContextInfo(module);
    host->RegisterContextInfo(module);
    host->InvalidateMap(&part);
    host->InvalidateMap(NULL);
    host->GeoToScreen(number, number, NULL, NULL);
    host->ScreenToGeo(number, number, NULL, NULL);
    host->SendFreeMessage(text, 0, NULL);
    host->SendFreeMessage(text, 0, "\n");
    host->SendListEntry(text, 0, 0, NULL);
    host->SendGatewayBlock(text, NULL, 5);
    host->SendEmergencyMessage(text, 0, NULL);
    host->SendResponseListEntry(text, 0, 0, 0, NULL);
    host->PixelsToMetres(number, NULL);
    host->MetresToPixels(number, NULL);
    host->GetMarkedPoint(NULL, NULL);
    host->AddressToLatLon(text);
    host->LocateTrack(text);
    host->ShowAlertRegion(text);
    host->ControlsClosed(text);
    host->DisableReplayUpdates(module);
    host->EnableReplayUpdates(module);
    host->FetchTrackHistory(text, (uint32_t)number, 0);
    host->FindHistoryTrack(text);
    host->CloseTrackControls();
}

static void Rampage(const char* track) {
    CallEverySlot(track, INT32_MAX);
    CallEverySlot(NULL, INT32_MIN);
    CallEverySlot(track, 0);
}

const char* GetPrefix(void) {
    return NULL;
}

void Initialize(const PluginHost* host) {
    gHost = host;
    Rampage("Car1");
}

uint8_t DeliverCmdFromZPU(const char* track, const uint8_t* message, int32_t length) {
    Rampage(track);
    gWantsToDraw = 1;
    return message[length - 1] == 0xFF;
}

// Moves the map while it is being drawn.
void Draw(PluginDc window, PluginDc map, const PluginRect* part) {
    if (!gWantsToDraw || !window || !map || !part) return;
    gWantsToDraw = 0;
    Rampage("Car1");
}

// Leaves no room for the zero at the end.
void ContextInfo(const PluginPoint* pointer, char* text, int32_t size) {
    memset(text, pointer->x ? 'x' : 'y', (size_t)size);
}

void Reset(void) {
    Rampage("Car1");
}

void Cleanup(void) {
    Rampage("Car1");
}

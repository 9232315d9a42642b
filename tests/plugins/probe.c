// A plug-in with every export. It notes each call in "calls.txt" under the name of its file, which is its prefix too.
#define _GNU_SOURCE
#include <dlfcn.h>
#include <stdarg.h>
#include <stdio.h>
#include <string.h>

#include "integration/plugins/api.h"

static const PluginHost* gHost;
static char gName[64];

// Through this the tests call the program as the plug-in would.
__attribute__((visibility("default"))) const PluginHost* ProbeHost(void) {
    return gHost;
}

static void Note(const char* format, ...) {
    FILE* file = fopen("calls.txt", "a");
    va_list arguments;
    va_start(arguments, format);
    fprintf(file, "%s ", gName);
    vfprintf(file, format, arguments);
    fputc('\n', file);
    va_end(arguments);
    fclose(file);
}

const char* GetPrefix(void) {
    Dl_info info;
    dladdr(gName, &info);
    sscanf(strrchr(info.dli_fname, '/') + 1, "%63[^.]", gName);
    return gName;
}

void Initialize(const PluginHost* host) {
    gHost = host;
    Note("Initialize %s", host->GetModuleByName(gName) ? "known" : "unknown");
}

// Takes the messages that end in the first letter of its name.
uint8_t DeliverCmdFromZPU(const char* track, const uint8_t* message, int32_t length) {
    Note("DeliverCmdFromZPU %s %d %d", track, message[0], length);
    return message[length - 1] == gName[0] ? 1 : 2;
}

void ContextInfo(const PluginPoint* pointer, char* text, int32_t size) {
    Note("ContextInfo %u %u %d '%s'", pointer->x, pointer->y, size, text);
    strcat(text, gName);
}

int32_t NewView(int32_t width, int32_t height) {
    Note("NewView %d %d", width, height);
    return 77;
}

// clang-format off
void Cleanup(void) { Note("Cleanup"); }
void DBLogin(const char* organisation, const char* user, int32_t level) { Note("DBLogin %s %s %d", organisation, user, level); }
void SetParentWindow(PluginWindow window) { Note("SetParentWindow %u", (unsigned)(uintptr_t)window); }
void Reset(void) { Note("Reset"); }
void SetGMTOffset(int32_t hours) { Note("SetGMTOffset %d", hours); }
void UseMiles(int32_t miles) { Note("UseMiles %d", miles); }
void DeliverMessageFromPlugin(const char* text) { Note("Message %s", text); }
void SendClientTree(const char* tree) { Note("Tree %s", tree); }
uint8_t HasControls(void) { return 1; }
void ShowControls(const char* track) { Note("ShowControls '%s'", track); }
uint8_t HasStatus(void) { return 1; }
void ShowStatus(const char* track) { Note("ShowStatus %s", track); }
void Query(const char* track) { Note("Query %s", track); }
void ShowList(void) { Note("ShowList"); }
void Draw(PluginDc window, PluginDc map, const PluginRect* part) { Note("Draw %s %d", window == map ? "over" : "in", part->right); }
void UpdateReplay(const char* track, uint32_t time) { Note("UpdateReplay %s %u", track, time); }
void SetTempException(const char* track, int32_t sensor, int32_t code, double value, int32_t zero) {
    Note("SetTempException %s %d %d %.1f %d", track, sensor, code, value, zero);
}
void ShowTruckLine(const char* text) { Note("ShowTruckLine %s", text); }
void ShowTempStatus(const char* track, int32_t count, PluginTempStatus* sensors) {
    Note("ShowTempStatus %s %d %u %.1f", track, count, sensors[count - 1].sensor, sensors[count - 1].degrees);
}
void ShowTempHumiStatus(const char* track, int32_t count, PluginTempStatus* sensors) {
    Note("ShowTempHumiStatus %s %d %u %.1f %u", track, count, sensors[0].sensor, sensors[0].degrees, sensors[0].humidity);
}
void SetTempHumiRange(const char* track, int32_t count, PluginTempRange* sensors) {
    Note("SetTempHumiRange %s %d %u %.1f %.1f", track, count, sensors[0].sensor, sensors[0].cold, sensors[0].heat);
}
void ShowTempHumiRegions(const char* track, int32_t count, PluginTempRegion* regions) {
    Note("ShowTempHumiRegions %s %d %d", track, count, regions[count - 1].zeros[43]);
}
// clang-format on

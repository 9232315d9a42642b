// The whole interface between the program and its plug-ins, for C and C++.
//
// A plug-in is a shared library named "<Name>.dll", without a further dot, in the data folder that exports Initialize:
//
//     cc -I REPOSITORY -shared -fPIC -fvisibility=hidden -o Name.dll name.c
//     c++ -std=c++20 -I REPOSITORY -shared -fPIC -fvisibility=hidden -o Name.dll name.cpp
//
// In C++ the exports are in a namespace: void plugin_exports::Initialize(...), as in samples/plugin/fastest.cpp. An
// exception that leaves an export ends the program.
//
// A new version is used from the next start. While the program runs, put it in place with mv or install: writing into
// the old file, as cp and scp do, ends the program.
//
// All calls, both ways, are made on the program's one thread. Texts are code page 1255 and end with a zero; what a call
// is handed is valid until it returns. Positions count 1/100 arc-second, longitudes eastward from 0 to 129,599,999;
// times are seconds since 1970. Windows and device contexts are handles of the program's platform layer, whose
// functions (platform/draw.h, platform/window.h) the program exports to plug-ins written in C++. One that uses them has
// to be built anew for each version of the program.
#pragma once

#include <stdint.h>

typedef void* PluginModule;
typedef void* PluginWindow;
typedef void* PluginDc;

typedef struct PluginRect {
    int32_t left, top, right, bottom;
} PluginRect;

typedef struct PluginPoint {
    uint32_t x, y;
} PluginPoint;

// The tables of these have room for kPluginSensors entries, that of the ranges for kPluginRanges. Degrees are Celsius,
// humidity is per cent.
#pragma pack(push, 1)
typedef struct PluginTempStatus {
    uint32_t sensor;
    double degrees;
    uint32_t humidity;
} PluginTempStatus;

typedef struct PluginTempRange {
    uint32_t sensor;
    double cold, heat;
    uint32_t dry, humid;
} PluginTempRange;

typedef struct PluginTempRegion {
    uint8_t zeros[44];
} PluginTempRegion;
#pragma pack(pop)
enum { kPluginSensors = 7, kPluginRanges = 15 };

enum { kPluginOverMap = 0, kPluginInMap = 1 };  // drawn at every paint, or into the kept picture of the streets
enum { kPluginHostSlots = 33, kPluginContextSize = 500 };

// What a plug-in may ask of the program, at any time from Initialize to Cleanup. The order is fixed. A null text counts
// as empty, and nothing is stored through a null pointer. A `track` is the exact name of a vehicle of the gateway; for
// any other name nothing happens and the result is -1.
typedef struct PluginHost {
    // 0: no effect.
    void (*AllowRubberband)(void);
    // 1: a command in words; the list stands below this table.
    void (*HostMessage)(const char* text);
    // 2: no effect.
    void (*Reserved)(void);
    // 3: -1 while there are no tracks.
    int32_t (*GetTrackCount)(void);
    // 4: null outside 0 to count - 1. The text stays valid.
    const char* (*GetTrackName)(int32_t index);
    // 5: by its file name without ".dll", in any letter case; null when it is not loaded.
    PluginModule (*GetModuleByName)(const char* name);
    // 6: "area,number,street,city,map" or "Unknown Address", valid until the next such call.
    const char* (*DescribeLocation)(int32_t lat, int32_t lon);
    // 7: puts the red cross there, and selects nothing; the map moves only when the point lies outside.
    // Returns 0.
    int32_t (*ShowPoint)(int32_t lat, int32_t lon);
    // 8: for the terminal in the vehicle; a text above 1,400 characters is not sent.
    void (*SendRelayText)(const char* track, const char* text);
    // 9: has Draw called from now on, and NewView at once. Returns what NewView does; without NewView, as slot 10.
    int32_t (*RegisterDraw)(PluginModule module, uint8_t layer);
    // 10: returns the plug-in's place in the order of loading, or the number of plug-ins for an unknown module.
    int32_t (*UnregisterDraw)(PluginModule module);
    // 11, 12: the same for ContextInfo.
    void (*RegisterContextInfo)(PluginModule module);
    int32_t (*UnregisterContextInfo)(PluginModule module);
    // 13: has a part of the map painted again; null for all of it, four negative values for the streets too.
    void (*InvalidateMap)(const PluginRect* part);
    // 14, 15: between positions and the pixels of the map.
    void (*GeoToScreen)(int32_t lat, int32_t lon, int32_t* x, int32_t* y);
    void (*ScreenToGeo)(int32_t x, int32_t y, int32_t* lat, int32_t* lon);
    // 16: a text for the driver. One line of up to 30 characters is repeated until the unit acknowledges `number`.
    // Anything longer is sent once, as a list of at most 31 lines of 37 characters. A text that holds "\n" is such a
    // list too, in which "\r" ends a line and "\n" escapes the next character: 'c' comma, 'd' dollar sign, 'n' end of
    // the line, 'r' nothing, any other itself. In one line, only what follows "MessageResponse->" is sent; the same
    // with "ResponseMessage->", of which the other operators are told too.
    void (*SendFreeMessage)(const char* track, uint8_t number, const char* text);
    // 17: one of the unit's fixed messages; an empty text closes the list. 1 when queued, 0 above 30 characters.
    int32_t (*SendListEntry)(const char* track, uint8_t value, uint8_t index, const char* text);
    // 18: any message for the unit, sent once. 1 when it left for the gateway, else 0.
    int32_t (*SendGatewayBlock)(const char* track, const void* data, uint32_t length);
    // 19: a distress text of up to 30 characters; a longer one goes as a list as in slot 16, of at most 29 lines.
    void (*SendEmergencyMessage)(const char* track, uint8_t number, const char* text);
    // 20: one of the unit's fixed answers, as slot 17.
    int32_t (*SendResponseListEntry)(const char* track, uint8_t index, uint8_t first, uint8_t second, const char* text);
    // 21, 22: at the map's scale. The result is also stored.
    int32_t (*PixelsToMetres)(int32_t pixels, int32_t* metres);
    int32_t (*MetresToPixels)(int32_t metres, int32_t* pixels);
    // 23: where the red cross is. Returns 0.
    int32_t (*GetMarkedPoint)(int32_t* lat, int32_t* lon);
    // 24: "0,map,city,street,cross street,house number,id", where fields may be empty, is answered
    // "$DllLATLON-Response,0,lat,lon,id\r\n" in DDMMSS.ss, or with a refusal. "StringToScreenOrder:text" gives the text
    // in display order. The answer is valid until the next such call.
    const char* (*AddressToLatLon)(const char* request);
    // 25: centres the map on the vehicle and asks it where it is; nothing while it has no position.
    void (*LocateTrack)(const char* track);
    // 26: puts the cross on the region of exactly this name. 0 when it is in view, 1 when the map moved, -1 when there
    // is none.
    int32_t (*ShowAlertRegion)(const char* name);
    // 27: the plug-in's window has closed. Only "Dashboard" need say so, and only for it the result is 0.
    int32_t (*ControlsClosed)(const char* name);
    // 28, 29: whether UpdateReplay is called. Results as slot 10.
    int32_t (*EnableReplayUpdates)(PluginModule module);
    int32_t (*DisableReplayUpdates)(PluginModule module);
    // 30: asks the server for that span and opens the vehicle in the history view. Returns its row there, or -1.
    int32_t (*FetchTrackHistory)(const char* track, uint32_t from, uint32_t until);
    // 31: the index of the history track of this name, or -1.
    int32_t (*FindHistoryTrack)(const char* name);
    // 32: leaves the history view and closes its windows.
    void (*CloseTrackControls)(void);
} PluginHost;

// The commands of slot 1. The first of these words that occurs anywhere in the text counts; a text without any goes to
// the gateway as it is. Files are plain names in the data folder.
//
//     RequestAlertList                     every plug-in gets "Alerts:name-display name;..."
//     SendPsnMsg2Sign:track,text           for the passenger sign in the vehicle
//     RequestScheduleFromDB                asks the gateway for the schedules of all bus lines
//     SendSuperNotification:text           for the supervisor
//     TriggerStartOfRoute:track,route      the route begins now
//     TriggerEndOfRoute:track
//     Manual_Status:track,number           also passed to every plug-in and to the gateway
//     StatusColors:ten numbers             the colours of those states
//     FilterListOn:track;track;            hides all other vehicles, until FilterListOff:
//     MT-Status:track,status,line,text,number,from,to     the states 1, 3 and 5 begin a trip; 2, 4 and 6 end it
//     SendMessageToVB:text                 "$text" for the database clients and the plug-ins
//     FetchUserFileFromUser:user,user      FetchFileFromServer:file or *.ext      FetchUserFileFromServer:file
//     SendFileToServer:file                SendUserFileToServer:file
//     RtMgr,Hello and RtMgr,Goodbye        go to the gateway without the rest of the text

// What the program calls. Only Initialize is required; without it the library is not a plug-in.
#ifdef __cplusplus
namespace plugin_exports {
extern "C" {
#endif
#pragma GCC visibility push(default)

// Once each. The table stays valid until Cleanup has returned. The tracks whose names begin with the prefix (9
// characters, any case) are this plug-in's: of their buttons the operator keeps only "Query", "Status", "Settings" and
// "Alert list". The first three call Query, ShowStatus and ShowControls.
const char* GetPrefix(void);
void Initialize(const PluginHost* host);
void Cleanup(void);  // the program's windows are gone by then

// The operator's log-in, in this order.
void DBLogin(const char* organisation, const char* user, int32_t level);
void SetParentWindow(PluginWindow window);
void Reset(void);  // logged out, or the link to the gateway is lost

void SetGMTOffset(int32_t hours);  // local time less universal time, cut toward zero
void UseMiles(int32_t miles);

// Every line that goes to the database clients (docs/clients.md), some of them twice, and texts meant for this plug-in.
// So it learns of positions, with the speed in m/s, the heading in degrees (510 when unknown) and no place:
//     "$S,Taxi 1,0405239.52,-0735752.47,14,122726051444,P,4294967295,,,,,,260\r\n"
void DeliverMessageFromPlugin(const char* text);
// Every message of a unit, before the program handles it. 1 takes it away from later plug-ins and from the program.
uint8_t DeliverCmdFromZPU(const char* track, const uint8_t* message, int32_t length);
// "ClientTree,<count>," and for each vehicle "<name>,<territory>,<sub-territory>,<type>,".
void SendClientTree(const char* tree);

// A load has left or regained its range of degrees Celsius, or of per cent humidity. The sensors count from 1.
void SetTempException(const char* track, int32_t sensor, int32_t eventCode, double value, int32_t zero);
void SetTempHumiException(const char* track, int32_t sensor, int32_t eventCode, double value, int32_t zero);
// A unit's readings; and its limits, which only two plug-ins are told: "Refrigerator" when new ones are sent to the
// unit, "Bractoni" when the unit has them. The latter counts the sensors from 1 and gets no humidity.
void ShowTempStatus(const char* track, int32_t count, PluginTempStatus* sensors);
void ShowTempHumiStatus(const char* track, int32_t count, PluginTempStatus* sensors);
void SetTempHumiRange(const char* track, int32_t count, PluginTempRange* sensors);

// Notifications of the gateway.
void ShowTempHumiRegions(const char* track, int32_t count, PluginTempRegion* regions);
void ShowTruckLine(const char* text);

// The operator's buttons. HasControls and HasStatus may refuse with 0; without them the window opens.
// ShowControls has a button only for tracks with the plug-in's prefix, and in plug-ins with one of the names that the
// program knows (kPluginButtons). Any other may open a window of its own in SetParentWindow. SendClientTree has a
// button in the tool bar, which calls that of every plug-in.
uint8_t HasControls(void);
void ShowControls(const char* track);  // empty when no track is meant
uint8_t HasStatus(void);
void ShowStatus(const char* track);
void Query(const char* track);
void ShowList(void);

// The map. NewView follows every new drawing of the streets; the others need their registration above.
int32_t NewView(int32_t width, int32_t height);
void Draw(PluginDc window, PluginDc map, const PluginRect* part);
// All plug-ins write into the one text, which is shown beside the pointer unless it stays empty.
void ContextInfo(const PluginPoint* pointer, char* text, int32_t size);
void UpdateReplay(const char* track, uint32_t time);

// The name HideControls is reserved; the program does not call it.

#pragma GCC visibility pop
#ifdef __cplusplus
}
}
#endif

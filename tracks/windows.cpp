// Chooses and opens the windows that work on tracks.
#include "tracks/windows.h"

#include "base/scan.h"
#include "integration/clients/reports.h"
#include "integration/clients/server.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/process.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "tracks/messages.h"
#include "tracks/replay/replay.h"
#include "tracks/unit_requests.h"
#include "unitcomm/network/config.h"
#include "unitcomm/ports/table.h"

namespace {

const char* LocationsWindowName() {
    switch (gTempSensorCount) {
        case 2: return gOrvelLogin ? "LOCATIONSINFOORVEL" : "LOCATIONSINFO2";
        case 4: return "LOCATIONSINFO4";
        case 7: return "LOCATIONSINFO7";
    }
    return gHebrew ? "LOCATIONS" : "LOCATIONSENG";
}

// The areas window has eight columns for each step of its size.
int AreasWindowSize() {
    return gAreaCount == 0 ? 1 : gAreaCount;
}

std::string AreasWindowName() {
    return Format("AREAS%d", 8 * AreasWindowSize());
}

struct ControlWindow {
    const char* name;
    bool modal = false;
};

ControlWindow ControlWindowOf(int track) {
    const char kind = gTracks[track].kind;
    const char model = kind == kDataLinkTrack ? gTracks[track].subKind : '\0';
    const int device = kind == kGpsTrack ? PortDeviceCode(gTracks[track].port) : +kDeviceNeverSet;
    if (kind == kHistoryTrack) return {"TRACKREPLAY"};
    if (model == 'g') return {"CDPDCTL", true};
    if (device == kDeviceTsip || device == kDeviceRockwell) return {"GPSCTL", true};
    if (kind == kGatewayTrack || model == 's' || model == 'V' || IsWiredUnitDevice(device)) return {"ZPUCTL"};
    return {""};
}

}  // namespace

bool HasTrackControl(int track) {
    return IsDialogRegistered(ControlWindowOf(track).name);
}

void OpenTrackControl(HWND owner, int track) {
    if (!IsTrack(track)) return;
    const auto [name, modal] = ControlWindowOf(track);
    if (gTracks[track].kind == kHistoryTrack) {
        if (!gTrackReplayDialog) CreateRegisteredDialog(name, gMainWindow);
        ShowWindow(gTrackReplayDialog, SW_SHOWNORMAL);  // it hides behind its mini controls and for the area tool
        BringWindowToTop(gTrackReplayDialog);
        SendMessage(gTrackReplayDialog, kShowTrackMessage, track);
    } else if (gTrackActivity[track].window) {
        BringWindowToTop(gTrackActivity[track].window);
    } else if (modal) {
        RegisteredDialogBox(name, owner, track);
    } else {
        CreateRegisteredDialog(name, gMainWindow, track);
    }
}

HWND FindUnitConfigWindow() {
    for (const char* name : {"ZPUCONFIG", "TEMPCONFIG", "TEMPHUMICONFIG", "Q57CONFIG", "ZPUVREMCONFIG"}) {
        if (const HWND window = FindDialog(name)) return window;
    }
    return nullptr;
}

bool HasLocationsWindow() {
    return IsDialogRegistered(LocationsWindowName());
}

void OpenLocationsWindow() {
    if (FindDialog(LocationsWindowName())) return;
    if (CreateRegisteredDialog(LocationsWindowName(), gMainWindow)) RequestListedPositions();
}

bool HasAreasWindow() {
    return IsDialogRegistered(AreasWindowName());
}

void OpenAreasWindow() {
    if (FindDialog(AreasWindowName())) return;
    if (CreateRegisteredDialog(AreasWindowName(), gMainWindow, AreasWindowSize())) RequestListedPositions();
}

void OpenReportsProgram() {
    if (AnyDbClientLoggedIn()) {
        SetWindowPos(gMainWindow, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        ShowWindow(gMainWindow, SW_MINIMIZE);
        BroadcastDbMessage("$Active-Window,\r\n");
        return;
    }
    const std::string& program = gNetworkConfig.importPath;
    if (program.empty()) ChooseImportFile();
    if (!program.empty() && StartProgram(program, {std::to_string(gDbListenPort)}))
        ShowWindow(gMainWindow, SW_MINIMIZE);
}

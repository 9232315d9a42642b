// Chooses and opens the windows that work on tracks.
#include "tracks/track_windows.h"

#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "model/network_config.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "tracks/track_messages.h"
#include "unitcomm/ports/port_table.h"

namespace {

struct ControlWindow {
    const char* name;  // empty when the track has none
    bool modal = false;
};

ControlWindow ControlWindowOf(int track) {
    const char kind = gTracks[track].kind;
    const char model = kind == kDataLinkTrack ? gTracks[track].subKind : '\0';
    const int device = kind == kGpsTrack ? PortDeviceCode(gTracks[track].port) : +kDeviceNeverSet;
    if (kind == kHistoryTrack) return {"TRACKREPLAY"};
    if (model == kRemoteGpsUnit) return {"CDPDCTL", true};
    if (device == kDeviceTsip || device == kDeviceRockwell) return {"GPSCTL", true};
    if (kind == kGatewayTrack || model == kZpuUnit || model == kSecondZpuUnit || IsWiredUnitDevice(device))
        return {"ZPUCTL"};
    return {""};
}

}  // namespace

bool HasTrackControl(int track) {
    return *ControlWindowOf(track).name;
}

void OpenTrackControl(HWND owner, int track) {
    if (!IsTrack(track)) return;
    const auto [name, modal] = ControlWindowOf(track);
    if (gTracks[track].kind == kHistoryTrack) {
        if (!FindDialog(name)) CreateRegisteredDialog(name, gMainWindow);
        const HWND dialog = FindDialog(name);
        ShowWindow(dialog, SW_SHOWNORMAL);  // it hides behind its mini controls and for the area tool
        BringWindowToTop(dialog);
        SendMessage(dialog, kShowTrackMessage, track);
    } else if (gTrackActivity[track].window) {
        BringWindowToTop(gTrackActivity[track].window);
    } else if (modal) {
        RegisteredDialogBox(name, owner, track);
    } else {
        CreateRegisteredDialog(name, gMainWindow, track);
    }
}

HWND FindUnitConfigWindow() {
    for (const char* name : {"ZPUCONFIG", "Q57CONFIG", "ZPUVREMCONFIG", "TEMPCONFIG", "TEMPHUMICONFIG"}) {
        if (const HWND window = FindDialog(name)) return window;
    }
    return nullptr;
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
    if (!program.empty() && StartOrComplain(program, {std::to_string(gDbListenPort)}))
        ShowWindow(gMainWindow, SW_MINIMIZE);
}

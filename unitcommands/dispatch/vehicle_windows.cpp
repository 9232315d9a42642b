// Small windows about one vehicle: the data and the settings of its transit terminal, and its odometer.
// The terminal's answers fill the fields of COMDATA and CONFIGTRANSIT.
#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/packet_relay.h"

namespace {

constexpr int kFirstRequestButton = 1085, kSendButton = 226, kFirstValueField = 1706, kSecondValueField = 2079;
constexpr int kOdometerText = 1009;
constexpr UINT kRefreshMs = 250;

UnitButton Request(int button, const char* dataSet) {
    return {button, [dataSet](HWND, int track) { QueuePacketRelayText(track, Format("CoM,%s", dataSet)); }};
}

void SendTransitSettings(HWND window, int track) {
    std::string text = "CoM,TransitCfg";
    for (const int field : {kFirstValueField, kSecondValueField}) {
        bool valid = false;
        text += Format(",%d", GetDlgItemInt(window, field, &valid));
        if (!valid) return RefuseField(window, field, Translate("This value cannot be used."));
    }
    QueuePacketRelayText(track, text);
}

// The unit has only just been asked when the window opens.
void ShowOdometer(HWND window, int track) {
    const double metres = gTrackActivity[track].odometer;
    SetDlgItemText(window, kOdometerText,
                   !gTrackActivity[track].inputsKnown && metres == 0 ? Translate("Waiting for the vehicle...")
                   : gDistanceUnit == 'K'                            ? Format(Translate("%.1lf km"), metres / 1000)
                                          : Format(Translate("%.1lf miles"), metres / kMetresPerMile));
}

void OpenOdometer(HWND window, int track) {
    ShowOdometer(window, track);
    SetTimer(window, 0, kRefreshMs);
}

bool OnOdometerMessage(HWND window, int track, UINT message, WPARAM, LPARAM) {
    if (message == WM_TIMER) ShowOdometer(window, track);
    return message == WM_TIMER;
}

}  // namespace

void RegisterDispatchVehicleWindows() {
    using enum UnitDialogScope;
    RegisterUnitDialog(
        {.name = "COMDATA",
         .scope = OneUnit,
         .buttons = {Request(kFirstRequestButton, "InfoDevData"), Request(kFirstRequestButton + 1, "RwData"),
                     Request(kFirstRequestButton + 2, "DjData"), Request(kFirstRequestButton + 3, "SpreadData")}});
    RegisterUnitDialog({.name = "CONFIGTRANSIT",
                        .scope = OneUnit,
                        .buttons = {Request(kFirstRequestButton, "TransitCfg"), {kSendButton, SendTransitSettings}}});
    RegisterUnitDialog({.name = "GETMILAGE", .open = OpenOdometer, .other = OnOdometerMessage});
}

// ZPUCTL: the short service commands of a unit, and the way to the pages of its links.
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/startup/config.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/ports/port_table.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/register.h"
#include "unitcommands/status/gps_health.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr int kGpsResetButton = 390, kGsmButton = 1082, kMptButton = 1083, kSmsButton = 1084, kSettingsButton = 1085,
              kHistoryButton = 1086, kCaptureButton = 1107, kMessagesButton = 1158, kGpsStateButton = 1190,
              kGpsCycleButton = 1191, kTrunkedButton = 1257, kExternalButton = 1259, kIpButton = 1295,
              kSatelliteButton = 1297, kGprsButton = 1298, kKtzModemButton = 1305, kDownloadButton = 1645;

// A unit on a wire may be prepared for any link; one that is reached by radio only for that one.
void Fill(HWND panel, int track) {
    SetWindowText(panel, Format("%s ZPU controls", gTracks[track].name));
    for (const int button : {kDownloadButton, kExternalButton}) ShowDlgItem(panel, button, gClientMode != 0);
    const int device = PortDeviceCode(gTrackActivity[track].sourcePort);
    const bool wired = IsWiredUnitDevice(device);
    EnableDlgItem(panel, kGsmButton, wired || device == kDeviceModem);
    EnableDlgItem(panel, kSmsButton, wired || device == kDeviceModem || IsSmsDevice(device));
    EnableDlgItem(panel, kKtzModemButton, wired || device == kDeviceKtzModem);
    EnableDlgItem(panel, kTrunkedButton, wired || device == kDeviceMap27 || device == kDeviceTetra);
    if (device == kDeviceTetra) SetDlgItemText(panel, kTrunkedButton, "Tetra");
}

void AskSettings(HWND, int track) {
    if (!ShowOpenUnitConfig(track)) SendShortUnitCommand(track, kAskConfigurationType);
}

void Capture(HWND, int track) {
    QueueUnitMessage(BlankUnitMessage(kCaptureType), AckPattern(kCaptureType), track);
}

void FetchMessages(HWND, int track) {
    SendDlgItemMessage(FindUnitWindow(track, "MESSAGELIST"), 155, LB_RESETCONTENT);
    AskMessagePage(track, 0);
}

void OpenTrunkedPage(HWND, int track) {
    SetActiveWindow(OpenUnitWindow(track, gTracks[track].linkType == kTetraLink ? "TETRASETTINGS" : "MAP27SETTINGS"));
}

void Download(HWND panel, int track) {
    CloseUnitWindow(panel);
    IsDownloadActive() ? OpenDownloadWindow(track) : ChooseUnitApplicationFile(track);
}

}  // namespace

void RegisterUnitControlPanel() {
    RegisterUnitDialog({.name = "ZPUCTL",
                        .open = Fill,
                        .buttons = {{kSettingsButton, AskSettings},
                                    {kHistoryButton, OpeningPage("POSITIONHISTORY")},
                                    {kGpsResetButton, Asking(kCycleGpsType)},
                                    {kGpsStateButton, [](HWND, int track) { RequestGpsHealth(track); }},
                                    {kCaptureButton, Capture},
                                    {kGpsCycleButton, Asking(kResetGpsType)},
                                    {kMessagesButton, FetchMessages},
                                    {kExternalButton, Asking(kExternalDevicesType)},
                                    {kDownloadButton, Download},
                                    {kGsmButton, OpeningPage("PHONECTL")},
                                    {kKtzModemButton, OpeningPage("ZPUKTZMODEMSET")},
                                    {kSmsButton, OpeningPage("SMSSETTINGS")},
                                    {kTrunkedButton, OpenTrunkedPage},
                                    {kMptButton, OpeningPage("MPTCTL")},
                                    {kIpButton, OpeningPage("CDPDSETTINGS")},
                                    {kSatelliteButton, OpeningPage("INMARSATSETTINGS")},
                                    {kGprsButton, Asking(kAskSmsGprsSetupType)}}});
}

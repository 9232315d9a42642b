// Three small windows: VOICECALLING has a unit dial a number, FINDCLOSEST asks the units on the radio modem where they
// are, and CAPTUREALLWINDOW confirms that all units are to report here.
#include "base/scan.h"
#include "model/lifetime.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/controls.h"
#include "tracks/drawing/radius_circles.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

const BelongsToOperator kOwner{gCaptureAllConfirmed};

namespace {

constexpr Field kNumber[] = {TextField(157, 10, 30).Between(0, 30)};

void Dial(HWND window, int track) {
    const UnitMessage command = FormCommand(window, kNumber, kVoiceCallType, 40);
    if (command[kUnitMessageHead]) SendNow(track, command);
    CloseUnitWindow(window);
}

constexpr int kSearchButton = 208, kRadius = 1409, kSecondsPerKilometre = 1411, kCaptureButton = 1107;
constexpr std::pair<int, const char*> kRadiusChoices[] = {
    {1403, "0.1"}, {1405, "0.2"}, {1406, "0.3"}, {1407, "0.5"}, {1408, "1"}};

GeoPoint gSearchPlace;  // what the program marks while the window is open is not meant

void KeepSearchPlace() {
    gSearchPlace = MarkedPoint();
}

void OpenSearch(HWND window, int) {
    KeepSearchPlace();
    CheckDlgButton(window, std::end(kRadiusChoices)[-1].first, true);
    for (const int field : {kRadius, kSecondsPerKilometre}) SetDlgItemText(window, field, "1");
}

void Search(HWND window, int) {
    double kilometres = 0;
    if (Scan(GetDlgItemText(window, kRadius), "%lf", kilometres) != 1)
        return PostIncomingMessage("The radius is missing !!!", kTransientMessage);
    for (int track = 0; track < gTrackCount; ++track) {
        if (IsLinkedUnit(gTracks[track]) && gTracks[track].linkType == kKtzModemLink &&
            gTrackActivity[track].IsOnLine())
            RequestUnitPosition(track);
    }
    AddRadiusCircle({gSearchPlace.lat, gSearchPlace.lon, RGB(255, 0, 0), kilometres * 1000});
    gRadiusCirclesShown = true;
    RedrawMap();
    CloseUnitWindow(window);
}

void ConfirmCapture(HWND window, int) {
    gCaptureAllConfirmed = true;
    CloseUnitWindow(window);
}

}  // namespace

void RegisterCallWindows() {
    RegisterUnitDialog({.name = "VOICECALLING",
                        .open = [](HWND window, int) { LimitForm(window, kNumber); },
                        .buttons = {{IDOK, Dial}}});

    std::vector<UnitButton> buttons = {{kSearchButton, Search}};
    for (const auto& [id, kilometres] : kRadiusChoices)
        buttons.push_back({id, [text = kilometres](HWND window, int) { SetDlgItemText(window, kRadius, text); }});
    RegisterUnitDialog(
        {.name = "FINDCLOSEST", .scope = UnitDialogScope::Fleet, .open = OpenSearch, .buttons = buttons});
    SetStep(PlaceStep::OfferToSearch, KeepSearchPlace);

    RegisterUnitDialog(
        {.name = "CAPTUREALLWINDOW", .scope = UnitDialogScope::Fleet, .buttons = {{kCaptureButton, ConfirmCapture}}});
}

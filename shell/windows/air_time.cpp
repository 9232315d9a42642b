// AIRTIME and PURGEWARNING.
#include "shell/windows/air_time.h"

#include <bitset>

#include "model/lifetime.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/sound.h"
#include "shell/main_window/main_window.h"

namespace {

constexpr int kNotAgainBox = 186, kPlainLines[] = {1241, 1242, 1243}, kHeavyLine = 1244;
constexpr int kPurgeWarning = 18;

std::bitset<kPurgeWarning + 1> gSilenced;
const BelongsToOperator kOwner{gSilenced};

void Open(HWND dialog) {
    static const HFONT plain = CreateFont(17, FW_BOLD), heavy = CreateFont(25, 900);
    for (const int line : kPlainLines) SendDlgItemMessage(dialog, line, WM_SETFONT, plain);
    SendDlgItemMessage(dialog, kHeavyLine, WM_SETFONT, heavy);
    sndPlaySound("ding.wav", SND_ASYNC | SND_NODEFAULT | SND_NOSTOP);  // it must not silence an alarm
    MessageBeep();
    MessageBeep();
}

INT_PTR WarningDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        Open(dialog);
        return TRUE;
    }
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    const bool goOn = LOWORD(wParam) == IDOK;
    if (goOn && IsDlgButtonChecked(dialog, kNotAgainBox)) gSilenced.set(GetWindowLong(dialog, DWL_USER));
    return EndDialog(dialog, goOn);
}

bool Confirm(const char* name, int index) {
    if (gSilenced[index]) return true;
    if (FindDialog(name)) return false;
    // The window that asks must rest meanwhile, or it could change under the question.
    const HWND asking = GetActiveWindow();
    return DialogBoxParam(name, asking ? asking : gMainWindow, WarningDialogProc, index) == TRUE;
}

}  // namespace

bool ConfirmAirTimeCost(AirTimeWarning warning) {
    return warning == AirTimeWarning::None || Confirm("AIRTIME", int(warning));
}

bool ConfirmAirTimeCost(AirTimeWarning warning, int track) {
    return IsTrack(track) && (gTracks[track].kind != kGatewayTrack || ConfirmAirTimeCost(warning));
}

bool ConfirmPurge() {
    return Confirm("PURGEWARNING", kPurgeWarning);
}

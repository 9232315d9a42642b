// The dialog that says how wide the reference map is, what it shows and whether it follows a track.
#include <algorithm>

#include "base/scan.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/factor_field.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/reference_map.h"

namespace {

enum Control { kByRatio = 141, kFixed = 272, kWidths = 273, kFollows = 1335 };

constexpr std::pair<int, uint8_t> kKindButtons[] = {
    {1331, kScannedReferenceMap}, {1333, kVectorReferenceMap}, {1334, kReferenceMapAsMain}};
constexpr uint16_t kFixedMiles[] = {1, 5, 10, 25, 50, 100, 250, 500, 1000};
constexpr double kFallbackMiles = 10;
constexpr double kDefaultRatio = 2, kSmallestStep = 0.25;
constexpr int kRatioLength = 9;

void UseRatio(HWND dialog, double ratio) {
    gReferenceRatio = ratio;
    SetDlgItemText(dialog, kFactorField, Format("%.2lf", ratio));
    CheckDlgButton(dialog, kByRatio, ratio > 0);
    CheckDlgButton(dialog, kFixed, ratio <= 0);
    for (const int id : {kFactorField, kFactorUp, kFactorDown}) EnableDlgItem(dialog, id, ratio > 0);
    EnableDlgItem(dialog, kWidths, ratio <= 0);
}

double StepRatio(double ratio, bool up) {
    const double larger = ratio < 1 ? ratio * 2 : ratio + 1, smaller = ratio > 1 ? ratio - 1 : ratio / 2;
    return std::max(up ? larger : smaller, kSmallestStep);
}

void Fill(HWND dialog) {
    for (const auto& [id, kind] : kKindButtons) CheckDlgButton(dialog, id, gRefMapKind == kind);
    CheckDlgButton(dialog, kFollows, gRefMapFollows);
    SendDlgItemMessage(dialog, kFactorField, EM_LIMITTEXT, kRatioLength);
    for (const int miles : kFixedMiles)
        SendDlgItemMessage(dialog, kWidths, CB_ADDSTRING, 0,
                           Format(Translate(miles == 1 ? "%d Mile" : "%d Miles"), miles));
    const ptrdiff_t notWider = std::ranges::upper_bound(kFixedMiles, gRefMapFixedMiles) - kFixedMiles;
    SendDlgItemMessage(dialog, kWidths, CB_SETCURSEL, std::max<ptrdiff_t>(notWider - 1, 0));
    UseRatio(dialog, gRefMapSavedRatio);
    if (gReferenceRatio <= 0) gReferenceScale = gRefMapFixedMiles * kMetresPerScaleMile;
}

bool Store(HWND dialog) {
    Scan(GetDlgItemText(dialog, kFactorField), "%lf", gReferenceRatio);
    const LRESULT row = SendDlgItemMessage(dialog, kWidths, CB_GETCURSEL);
    if (gReferenceRatio > 0) {
        gRefMapSavedRatio = gReferenceRatio;
        gReferenceScale = gMapScale * gReferenceRatio;
    } else if (row == CB_ERR) {
        gReferenceScale = kFallbackMiles * kMetresPerScaleMile;
    } else {
        gRefMapSavedRatio = 0;
        gRefMapFixedMiles = kFixedMiles[row];
        gReferenceScale = gRefMapFixedMiles * kMetresPerScaleMile;
    }
    gRefMapFollows = IsDlgButtonChecked(dialog, kFollows);
    for (const auto& [id, kind] : kKindButtons)
        if (IsDlgButtonChecked(dialog, id)) gRefMapKind = kind;
    SetReferenceView(gMapCentreLat, gMapCentreLon);
    NoteSettingsChanged();
    return true;
}

}  // namespace

INT_PTR ReferenceMapSettingsDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (HandleFactorField(dialog, message, wParam, lParam, StepRatio)) return TRUE;
    if (message == WM_COMMAND && LOWORD(wParam) == kByRatio) UseRatio(dialog, kDefaultRatio);
    if (message == WM_COMMAND && LOWORD(wParam) == kFixed) UseRatio(dialog, 0);
    return OptionDialogProc<Fill, Store>(dialog, message, wParam, lParam);
}

// The dialog that says how wide the reference map is, what it shows and whether it follows a track.
#include <algorithm>

#include "mapengine/draw/primitives.h"
#include "mapengine/referencemap.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/scan.h"
#include "shell/settings/options.h"
#include "shell/ui/toolbar.h"
#include "shell/ui/winhelp.h"

namespace {

enum Control { kRatio = 102, kUp = 106, kDown = 107, kByRatio = 141, kFixed = 272, kWidths = 273, kFollows = 1335 };

constexpr std::pair<int, uint8_t> kKindButtons[] = {{1331, kScannedReferenceMap}, {1333, kVectorReferenceMap}, {1334, kReferenceMapAsMain}};
constexpr uint16_t kFixedMiles[] = {1, 5, 10, 25, 50, 100, 250, 500, 1000};
constexpr double kMetresPerMile = 1600, kFallbackMiles = 10;
constexpr double kDefaultRatio = 2, kSmallestStep = 0.25;
constexpr int kRatioLength = 9;
constexpr UINT kRepeatInterval = 250;

// The arrow button that is held down, whose id is also that of its timer, and whether the timer has stepped.
int gHeldButton = 0;
bool gRepeated = false;

double TypedRatio(HWND dialog) {
    double ratio = gReferenceRatio;
    Scan(GetDlgItemText(dialog, kRatio), "%lf", ratio);
    return ratio;
}

void ShowRatio(HWND dialog, double ratio) {
    SetDlgItemText(dialog, kRatio, Format("%.2lf", ratio));
}

void UseRatio(HWND dialog, double ratio) {
    gReferenceRatio = ratio;
    ShowRatio(dialog, ratio);
    CheckDlgButton(dialog, kByRatio, ratio > 0);
    CheckDlgButton(dialog, kFixed, ratio <= 0);
    for (const int id : {kRatio, kUp, kDown}) EnableDlgItem(dialog, id, ratio > 0);
    EnableDlgItem(dialog, kWidths, ratio <= 0);
}

void Step(HWND dialog, int button) {
    const double ratio = TypedRatio(dialog);
    const double up = ratio < 1 ? ratio * 2 : ratio + 1, down = ratio > 1 ? ratio - 1 : ratio / 2;
    ShowRatio(dialog, std::max(button == kUp ? up : down, kSmallestStep));
}

void DrawArrowButton(HWND dialog, const DRAWITEMSTRUCT& item) {
    DrawBitmapSymbol(item, item.CtlID == kUp ? "32753" : "32752");
    const bool pressed = item.itemState & ODS_SELECTED;
    if (pressed == (gHeldButton == item.CtlID)) return;
    KillTimer(dialog, gHeldButton);
    gHeldButton = pressed ? item.CtlID : 0;
    if (!pressed) return;
    gRepeated = false;
    SetTimer(dialog, gHeldButton, kRepeatInterval);
}

void Fill(HWND dialog) {
    gHeldButton = 0;
    gRepeated = false;
    for (const auto& [id, kind] : kKindButtons) CheckDlgButton(dialog, id, gRefMapKind == kind);
    CheckDlgButton(dialog, kFollows, gRefMapFollows);
    SendDlgItemMessage(dialog, kRatio, EM_LIMITTEXT, kRatioLength);
    for (const int miles : kFixedMiles)
        SendDlgItemMessage(dialog, kWidths, CB_ADDSTRING, 0, Format(Translate(miles == 1 ? "%d Mile" : "%d Miles"), miles));
    const ptrdiff_t notWider = std::ranges::upper_bound(kFixedMiles, gRefMapFixedMiles) - kFixedMiles;
    SendDlgItemMessage(dialog, kWidths, CB_SETCURSEL, std::max<ptrdiff_t>(notWider - 1, 0));
    UseRatio(dialog, gRefMapSavedRatio);
    if (gReferenceRatio <= 0) gReferenceScale = gRefMapFixedMiles * kMetresPerMile;
}

void Apply(HWND dialog) {
    gReferenceRatio = TypedRatio(dialog);
    const LRESULT row = SendDlgItemMessage(dialog, kWidths, CB_GETCURSEL);
    if (gReferenceRatio > 0) {
        gRefMapSavedRatio = gReferenceRatio;
        gReferenceScale = gMapScale * gReferenceRatio;
    } else if (row == CB_ERR) {
        gReferenceScale = kFallbackMiles * kMetresPerMile;
    } else {
        gRefMapSavedRatio = 0;
        gRefMapFixedMiles = kFixedMiles[row];
        gReferenceScale = gRefMapFixedMiles * kMetresPerMile;
    }
    gRefMapFollows = IsDlgButtonChecked(dialog, kFollows);
    for (const auto& [id, kind] : kKindButtons)
        if (IsDlgButtonChecked(dialog, id)) gRefMapKind = kind;
    SetReferenceView(gMapCentreLat, gMapCentreLon);
}

void OnCommand(HWND dialog, int id, int notification) {
    switch (id) {
        case kUp:
        case kDown:
            if (!std::exchange(gRepeated, false)) Step(dialog, id);
            break;
        case kByRatio: UseRatio(dialog, kDefaultRatio); break;
        case kFixed: UseRatio(dialog, 0); break;
        case kRatio:
            if (notification == EN_CHANGE) FilterNumericField(dialog, kRatio);
            break;
        case IDOK: Apply(dialog); [[fallthrough]];
        case IDCANCEL: EndDialog(dialog, id);
    }
}

}  // namespace

INT_PTR ReferenceMapSettingsDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Fill(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawArrowButton(dialog, *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_TIMER:
            gRepeated = true;
            Step(dialog, static_cast<int>(wParam));
            SendDlgItemMessage(dialog, kRatio, EM_SETSEL, 0, -1);
            return TRUE;
        default: return FALSE;
    }
}

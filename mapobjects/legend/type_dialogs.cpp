// STREETTYPE, STREETLOOK and STREETTHRESHOLD.
#include "mapobjects/legend/type_dialogs.h"

#include <algorithm>

#include "base/text.h"
#include "mapobjects/legend/legend_file.h"
#include "mapobjects/symbols/picker.h"
#include "model/language.h"
#include "platform/draw.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/colours.h"
#include "shell/ui/list_window.h"
#include "shell/ui/relay.h"
#include "shell/ui/scale.h"
#include "shell/ui/subclass.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kNameField = 118;
constexpr int kWidthField = 119, kWiderButton = 120, kNarrowerButton = 121, kSample = 122;
constexpr int kLineColours = 308, kCentreColours = 1447, kAllLineColours = 1445, kAllCentreColours = 1446;
constexpr int kFirstClassRadio = 133, kLastClassRadio = 140;
constexpr int kRadioOfClass[] = {133, 134, 135, 136, 139, 138, 0, 140};
constexpr int kPresentScaleButton = 124, kAlwaysRadio = 125, kLimitRadio = 126, kNeverRadio = 131;
constexpr int kMilesField = 127, kUpButton = 129, kDownButton = 130;
constexpr int kWidestLine = 3, kMostMiles = 9999, kTooWideText = 597;
constexpr int kRepeatDelay = 400, kRepeatPeriod = 80;

// What the open window changes.
std::string gName;
StreetStyleRecord gStyle;

void FillName(HWND dialog) {
    SendDlgItemMessage(dialog, kNameField, EM_LIMITTEXT, kMaxTypeName);
    SetDlgItemText(dialog, kNameField, gName);
}

bool TakeName(HWND dialog) {
    gName = Trimmed(GetDlgItemText(dialog, kNameField));
    return true;
}

void Step(HWND dialog, int field, int by, int most) {
    SetDlgItemInt(dialog, field, std::clamp<i64>(i64{GetDlgItemInt(dialog, field)} + by, 0, most));
}

void ShowColours(HWND dialog) {
    const bool noCentre =
        gStyle.centreColour == NoLegendColour() && !std::ranges::count(gCustomColours, gStyle.centreColour);
    FillColourList(dialog, kLineColours, gStyle.hollow ? CLR_INVALID : gStyle.lineColour, true);
    FillColourList(dialog, kCentreColours, noCentre ? CLR_INVALID : gStyle.centreColour, true);
}

void TakeColour(int list, COLORREF colour) {
    if (list == kLineColours) gStyle.hollow = colour == CLR_INVALID;
    (list == kLineColours ? gStyle.lineColour : gStyle.centreColour) =
        colour == CLR_INVALID ? NoLegendColour() : colour;
}

void OnLookCommand(HWND dialog, int id, int code) {
    if (id == kWiderButton || id == kNarrowerButton)
        Step(dialog, kWidthField, id == kWiderButton ? 1 : -1, kWidestLine);
    if (id == kWidthField && code == EN_CHANGE && GetDlgItemInt(dialog, id) != gStyle.widthCode)
        gStyle.widthCode = std::clamp(GetDlgItemInt(dialog, id), 0, kWidestLine);
    if (const auto* radio = std::ranges::find(kRadioOfClass, id); id != 0 && radio != std::end(kRadioOfClass))
        gStyle.streetClass = radio - kRadioOfClass;
    if ((id == kLineColours || id == kCentreColours) && code == LBN_SELCHANGE)
        if (const auto row = SelectedRow(dialog, id)) TakeColour(id, COLORREF(row->data));
    if (id == kAllLineColours || id == kAllCentreColours) {
        COLORREF colour = id == kAllLineColours ? gStyle.lineColour : gStyle.centreColour;
        if (ChooseColor(dialog, &colour, gCustomColours.data()))
            TakeColour(id == kAllLineColours ? kLineColours : kCentreColours, colour);
        ShowColours(dialog);
    }
    RedrawDlgItem(dialog, kSample);
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id);
}

INT_PTR StreetLookDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetDlgItemInt(dialog, kWidthField, gStyle.widthCode);
        CheckRadioButton(dialog, kFirstClassRadio, kLastClassRadio, kRadioOfClass[gStyle.streetClass]);
        ShowColours(dialog);
    }
    if (message == WM_COMMAND) OnLookCommand(dialog, LOWORD(wParam), HIWORD(wParam));
    if (message == WM_DRAWITEM) {
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
        item.CtlID == kSample ? DrawLookSample(item.hDC, item.rcItem, gStyle) : DrawColourListItem(item);
    }
    return message == WM_INITDIALOG || message == WM_COMMAND || message == WM_DRAWITEM;
}

void CheckMode(HWND dialog, int radio) {
    for (const int id : {kAlwaysRadio, kLimitRadio, kNeverRadio}) CheckDlgButton(dialog, id, id == radio);
}

void FillThreshold(HWND dialog) {
    SendDlgItemMessage(dialog, kMilesField, EM_LIMITTEXT, 4);
    SetDlgItemInt(dialog, kMilesField, ThresholdMiles(gStyle));
    CheckMode(dialog, gStyle.visibility == kNeverVisible        ? kNeverRadio
                      : gStyle.visibility == kVisibleBelowLimit ? kLimitRadio
                                                                : kAlwaysRadio);
    for (const int id : {kUpButton, kDownButton})
        for (const WNDPROC relay : {NotifyParentOnClick, RelayButtonUpToParent})
            SubclassWindow(GetDlgItem(dialog, id), relay);
}

void TakePresentScale(HWND dialog) {
    const int miles = NearestInt(gMapScale / kMetresPerScaleMile);
    if (miles > kMostMiles && MessageBox(dialog, LoadResString(kTooWideText), GetWindowText(dialog), MB_YESNO) != IDYES)
        return;
    SetDlgItemInt(dialog, kMilesField, std::min(miles, kMostMiles));
}

// Whole miles are coarser than the limit, which therefore stays unless the number was changed.
bool TakeThreshold(HWND dialog) {
    const int miles = std::clamp(GetDlgItemInt(dialog, kMilesField), 0, kMostMiles);
    gStyle.visibility = IsDlgButtonChecked(dialog, kNeverRadio)   ? kNeverVisible
                        : IsDlgButtonChecked(dialog, kLimitRadio) ? kVisibleBelowLimit
                                                                  : kAlwaysVisible;
    if (gStyle.visibility != kVisibleBelowLimit || miles == ThresholdMiles(gStyle)) return true;
    const int limit = NearestInt(miles * kMetresPerScaleMile / std::max(gViewWidth, 1));
    gStyle.switchOffLimit = miles == kMostMiles ? UINT16_MAX : std::min(limit, UINT16_MAX - 1);
    return true;
}

// An arrow button steps when it goes down, and on a timer of its own id for as long as it is held.
INT_PTR StreetThresholdDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const int id = LOWORD(wParam);
    const bool pressed = message == WM_COMMAND && HIWORD(wParam) == kNotifyLeftClick;
    if (pressed || (message == WM_TIMER && GetCapture() == GetDlgItem(dialog, id))) {
        Step(dialog, kMilesField, id == kUpButton ? 1 : -1, kMostMiles);
        SetTimer(dialog, id, pressed ? kRepeatDelay : kRepeatPeriod);
    }
    if (message == WM_PARENTNOTIFY)
        for (const int timer : {kUpButton, kDownButton}) KillTimer(dialog, timer);
    if (message == WM_DRAWITEM) DrawShadedButton(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    if (message == WM_COMMAND && id == kPresentScaleButton) TakePresentScale(dialog);
    if (message == WM_COMMAND && wParam == MAKEWPARAM(kMilesField, EN_CHANGE)) CheckMode(dialog, kLimitRadio);
    return message == WM_DRAWITEM ||
           OptionDialogProc<FillThreshold, TakeThreshold, Fields::Text>(dialog, message, wParam, lParam);
}

template <class Value>
bool Edit(const char* templateName, HWND owner, DLGPROC procedure, Value& edited, Value& value) {
    edited = value;
    if (DialogBoxParam(templateName, owner, procedure) != IDOK) return false;
    value = edited;
    return true;
}

}  // namespace

bool EditTypeName(HWND owner, std::string& name) {
    return Edit("STREETTYPE", owner, OptionDialogProc<FillName, TakeName, Fields::Text>, gName, name);
}

bool EditTypeLook(HWND owner, StreetStyleRecord& style) {
    return Edit("STREETLOOK", owner, StreetLookDialogProc, gStyle, style);
}

bool EditTypeThreshold(HWND owner, StreetStyleRecord& style) {
    return Edit("STREETTHRESHOLD", owner, StreetThresholdDialogProc, gStyle, style);
}

int ThresholdMiles(const StreetStyleRecord& style) {
    if (style.switchOffLimit == UINT16_MAX) return kMostMiles;
    return std::min(NearestInt(double(gViewWidth) * style.switchOffLimit / kMetresPerScaleMile), kMostMiles);
}

void DrawLookSample(HDC dc, RECT room, const StreetStyleRecord& style) {
    constexpr int kTieGap = 8;
    FillSolidRect(dc, room, kMapBackground);
    const int middle = (room.top + room.bottom) / 2, half = style.widthCode + 1;
    const auto band = [&](int reach, COLORREF colour) {
        FillSolidRect(dc, {room.left, middle - reach, room.right, middle + reach}, colour);
    };
    band(half + 1, style.hollow ? style.centreColour : style.lineColour);
    band(half, style.hollow ? kMapBackground : style.centreColour);
    for (int x = room.left + kTieGap / 2; x < room.right && style.streetClass == kRailwayClass; x += kTieGap)
        FillSolidRect(dc, {x, middle - half - 3, x + 1, middle + half + 3}, style.lineColour);
}

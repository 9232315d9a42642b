// The dialogs DLGADDRESS and DlgLatLon.

#include <cstdlib>

#include "base/geo/angles.h"
#include "base/geo/datum.h"
#include "base/text.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/options.h"
#include "search/map_combo.h"
#include "search/planning/planned_route.h"
#include "search/street_combo.h"
#include "search/typed_address.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kClearAll = 101, kClearStreet = 102;
constexpr int kExample = 307, kLatitudeField = 501, kLongitudeField = 504;
constexpr int kNoMapNoStreetText = 568, kNoStreetText = 569, kNoMapText = 570, kNoCrossStreetText = 571,
              kBadLatitudeText = 573, kBadLongitudeText = 574;
constexpr UINT kMsgComplain = WM_USER + 100;  // wParam: field; lParam: text of the string table
constexpr int kMaxFieldText = 79, kMaxPostalText = 11, kMaxLocationName = 19, kMaxLocationNameV2 = 3;
constexpr int kNameCombos[] = {kStreetField, kCrossStreetField, kCityField};

// From one opening to the next.
std::string gLastHouse, gLastCrossStreet, gLastCity, gLastMap;
bool gLastZoomToMap = false;
const BelongsToOperator kOwner{gLastHouse, gLastCrossStreet, gLastCity, gLastMap, gLastZoomToMap};
const std::pair<int, std::string*> kRememberedTexts[] = {{kHouseField, &gLastHouse},
                                                         {kStreetField, &gAddressStreet},
                                                         {kCrossStreetField, &gLastCrossStreet},
                                                         {kCityField, &gLastCity}};

std::optional<StreetScope> ScopeOf(HWND dialog) {
    const auto map = ChosenMap(GetDlgItem(dialog, kMapField));
    if (!map) return std::nullopt;
    return StreetScope{*map, Trimmed(GetDlgItemText(dialog, kCityField)), Trimmed(GetDlgItemText(dialog, kPostalField)),
                       IsDlgButtonChecked(dialog, kPartialNamesField)};
}

void EnableHouseField(HWND dialog) {
    EnableDlgItem(dialog, kHouseField, Trimmed(GetDlgItemText(dialog, kCrossStreetField)).empty());
}

// Only the fields that the map's version takes are offered.
void FitFieldsToMap(HWND dialog) {
    const auto map = ChosenMap(GetDlgItem(dialog, kMapField));
    const bool version2 = map && !map->version3;
    EnableDlgItem(dialog, kPostalField, !version2);
    ShowDlgItem(dialog, kHouseListHint, !version2);
    EnableDlgItem(dialog, kZoomToMapField, version2);
    const int longestName = version2 ? kMaxLocationNameV2 : kMaxLocationName;
    SendDlgItemMessage(dialog, kLocationNameField, EM_LIMITTEXT, longestName);
    for (int combo : kNameCombos) EmptyComboList(GetDlgItem(dialog, combo));
}

// An only map needs no choosing.
void SelectMapAndFocus(HWND dialog, const std::string& name) {
    const HWND maps = GetDlgItem(dialog, kMapField);
    const LRESULT row = SendMessage(maps, CB_GETCOUNT) == 1 ? 0 : SendMessage(maps, CB_FINDSTRINGEXACT, -1, name);
    SendMessage(maps, CB_SETCURSEL, row);
    FitFieldsToMap(dialog);
    EnableHouseField(dialog);
    SetFocus(row < 0 ? maps : GetDlgItem(dialog, kStreetField));
}

void FillAddressDialog(HWND dialog) {
    CloseRoutePlanning();
    FillMapCombo(GetDlgItem(dialog, kMapField));
    for (int combo : kNameCombos) SendDlgItemMessage(dialog, combo, CB_LIMITTEXT, kMaxFieldText);
    SendDlgItemMessage(dialog, kHouseField, EM_LIMITTEXT, kMaxFieldText);
    SendDlgItemMessage(dialog, kPostalField, EM_LIMITTEXT, kMaxPostalText);
    for (const auto& [field, text] : kRememberedTexts) SetDlgItemText(dialog, field, *text);
    CheckDlgButton(dialog, kPartialNamesField, true);
    CheckDlgButton(dialog, kZoomToMapField, gLastZoomToMap);
    SelectMapAndFocus(dialog, gLastMap);
}

void CloseAddressDialog(HWND dialog) {
    for (const auto& [field, text] : kRememberedTexts) *text = GetDlgItemText(dialog, field);
    gLastMap = GetDlgItemText(dialog, kMapField);
    gLastZoomToMap = IsDlgButtonChecked(dialog, kZoomToMapField);
    EndDialog(dialog, 0);
}

void CityComboHandler(HWND dialog) {
    const auto map = ChosenMap(GetDlgItem(dialog, kMapField));
    if (!map)
        PostMessage(dialog, kMsgComplain, kMapField, kNoMapText);
    else if (!FillCityCombo(GetDlgItem(dialog, kCityField), *map, Trimmed(GetDlgItemText(dialog, kStreetField)),
                            Trimmed(GetDlgItemText(dialog, kCrossStreetField))))
        PostMessage(dialog, kMsgComplain, kCrossStreetField, kNoCrossStreetText);
}

void GoToAddress(HWND dialog) {
    const auto map = ChosenMap(GetDlgItem(dialog, kMapField));
    const bool hasStreet = !Trimmed(GetDlgItemText(dialog, kStreetField)).empty();
    if (!map)
        ComplainAboutField(dialog, kMapField, LoadResString(hasStreet ? kNoMapText : kNoMapNoStreetText));
    else if (!hasStreet)
        ComplainAboutField(dialog, kStreetField, LoadResString(kNoStreetText));
    else if (FindTypedAddress(dialog, *map))
        CloseAddressDialog(dialog);
}

void ClearAll(HWND dialog) {
    for (int field : {kHouseField, kStreetField, kCrossStreetField, kCityField, kPostalField, kLocationNameField})
        SetDlgItemText(dialog, field, "");
    SelectMapAndFocus(dialog, "");
}

void OnAddressCommand(HWND dialog, int id, int notification) {
    const HWND control = GetDlgItem(dialog, id);
    if (id == kStreetField || id == kCrossStreetField) StreetComboHandler(control, notification, ScopeOf(dialog));
    if (id == kCrossStreetField) EnableHouseField(dialog);
    if (id == kCityField && notification == CBN_DROPDOWN) CityComboHandler(dialog);
    if (id == kMapField && notification == CBN_SELCHANGE) FitFieldsToMap(dialog);
    if (id == kClearAll) ClearAll(dialog);
    if (id == kClearStreet) {
        SendDlgItemMessage(dialog, kStreetField, CB_RESETCONTENT);
        SetFocus(GetDlgItem(dialog, kStreetField));
    }
    if (id == IDOK) GoToAddress(dialog);
    if (id == IDCANCEL) CloseAddressDialog(dialog);
}

INT_PTR AddressDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: FillAddressDialog(dialog); return FALSE;
        case WM_COMMAND: OnAddressCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawNameComboItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case kMsgComplain: ComplainAboutField(dialog, int(wParam), LoadResString(int(lParam))); return TRUE;
    }
    return FALSE;
}

void FillLatLonDialog(HWND dialog) {
    constexpr const char* kExamples[] = {"e.g.: DDMMSSH", "e.g.: DDMMSS.SSH", "e.g.: DDMM.MMH", "e.g.: DD.DDH"};
    const size_t style = gCoordinateFormat.style;
    SetDlgItemText(dialog, kExample, kExamples[style < std::size(kExamples) ? style : 0]);
}

// Nothing, with a complaint, unless the field ends in one of the hemisphere letters and lies within the limit.
std::optional<int32_t> CoordinateInField(HWND dialog, int field, std::string_view letters, int32_t limit,
                                         int complaint) {
    const std::string text = ToUpperCase(Trimmed(GetDlgItemText(dialog, field)));
    const int32_t angle = ParseCoordinateWithHemisphere(text);
    if (angle != kNoCoordinate && letters.find(text.back()) != letters.npos && std::abs(angle) <= limit) return angle;
    ComplainAboutField(dialog, field, LoadResString(complaint));
    return std::nullopt;
}

bool GoToLatLon(HWND dialog) {
    const auto lat = CoordinateInField(dialog, kLatitudeField, "NS", kHalfTurn / 2, kBadLatitudeText);
    if (!lat) return false;
    const auto lon = CoordinateInField(dialog, kLongitudeField, "EW", kFullTurn - 1, kBadLongitudeText);
    if (!lon) return false;
    const GeoPoint point = ApplyDatumShiftByIndex(*lat, *lon, gCoordinateFormat.datum);
    ShowMapPoint(point.lat, point.lon);
    return true;
}

}  // namespace

void RegisterAddressDialogs() {
    RegisterDialog("DLGADDRESS", AddressDialogProc);
    RegisterDialog("DlgLatLon", OptionDialogProc<FillLatLonDialog, GoToLatLon, Fields::Text>);
}

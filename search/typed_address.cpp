// The search of the address dialog on maps of both versions, and the list of a street's house numbers.
#include "search/typed_address.h"

#include <tuple>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/draw/symbol_library.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/lookup.h"
#include "mapobjects/places/location_text.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "search/geocode.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kRangeList = 155;
constexpr int kNotFoundText = 585, kCityUnknownText = 1233;  // the texts of the further errors follow the latter
constexpr double kUserLocationMetres = 75;
constexpr uint8_t kStoreEventAndPositionOnEntry = 3;

std::string Typed(HWND dialog, int field) {
    return Trimmed(GetDlgItemText(dialog, field));
}

void SaveUserLocation(std::string name, GeoPoint point) {
    AlertRegion region = MakeAlertRegion(name, 'C', CirclePoints(point, kUserLocationMetres));
    region.record.actions = kStoreEventAndPositionOnEntry;
    region.record.days = kWeekDays;
    region.record.colourWord = uint32_t{kHollowPatternCode} << 24 | region.Colour();  // the address stays readable
    std::ranges::replace(name, ',', ' ');  // behind what the region keeps of it
    AppendTextLine("custom.loc", Format("%s,%ld,%ld,%s,", name, point.lat, point.lon,
                                        DescribeLocationShort(point.lat, point.lon, LocationForm::PassedOn)));
    AddAlertRegion(region);
    RedrawMap();
}

std::optional<GeoPoint> FindOnVersion2(HWND dialog, const MapListEntry& map) {
    const auto firstStreet = [&](int field) -> std::optional<MergedNameEntry> {
        const StreetMatch match = MatchStreetName(Typed(dialog, field), map.path);
        if (match.count > 0) return match.first;
        ComplainAboutField(dialog, field, "No streets by that name");
        return std::nullopt;
    };
    std::optional<MergedNameEntry> street = firstStreet(kStreetField), cross;
    if (!street) return std::nullopt;
    if (!Typed(dialog, kCrossStreetField).empty() && !(cross = firstStreet(kCrossStreetField))) return std::nullopt;
    const std::string city = Typed(dialog, kCityField);
    if (!city.empty() && !ConfineToCity(city, *street, cross ? &*cross : nullptr)) {
        ComplainAboutField(dialog, kCityField, "The streets don't go through a city by that name");
        return std::nullopt;
    }
    const auto point = cross ? LocateIntersectionV2(*street, *cross)
                             : LocateAddressV2(PlainHouseNumber(Typed(dialog, kHouseField)), *street);
    if (!point) ComplainAboutField(dialog, cross ? kCrossStreetField : kHouseField, LoadResString(kNotFoundText));
    return point;
}

std::optional<GeoPoint> FindOnVersion3(HWND dialog, const MapListEntry& map) {
    const std::string city = Typed(dialog, kCityField), postal = Typed(dialog, kPostalField);
    const std::string street = Typed(dialog, kStreetField), cross = Typed(dialog, kCrossStreetField);
    const auto point = cross.empty() ? LocateAddress(map.path, city, postal, street, Typed(dialog, kHouseField))
                                     : LocateIntersection(map.path, city, postal, street, cross);
    if (!point) PostIncomingMessage(GeocodeErrorText(gGeocodeError), MB_OK);
    return point;
}

struct BuildingRanges {
    std::string map;
    std::vector<BuildingRangeEntry> ranges;
};

auto RangeOrder(const BuildingRangeEntry& range) {
    return std::tuple(int32_t(range.cities[0]), int32_t(range.cities[1]), int32_t(range.postalCodes[0]),
                      int32_t(range.postalCodes[1]), range.prefix, range.first, range.suffix);
}

void FillRanges(HWND dialog, const BuildingRanges& street) {
    constexpr int kTabStops[] = {67, 184, 301, 340};
    SendDlgItemMessage(dialog, kRangeList, LB_SETTABSTOPS, std::size(kTabStops), kTabStops);
    for (const BuildingRangeEntry& range : street.ranges) {
        SendDlgItemMessage(dialog, kRangeList, LB_ADDSTRING, 0,
                           Format("%s%lu%s-%s%lu%s\t%s\t%s\t%s\t%s", range.prefix, range.first, range.suffix,
                                  range.prefix, range.second, range.suffix, LookupCityName(street.map, range.cities[0]),
                                  LookupCityName(street.map, range.cities[1]), FormatPostalCode(range.postalCodes[0]),
                                  FormatPostalCode(range.postalCodes[1])));
    }
    SendDlgItemMessage(dialog, kRangeList, LB_SETCURSEL, 0);
    PlaceOverMap(dialog, MapPlace::TopRight);
}

INT_PTR BuildingRangesDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(dialog, GWL_USERDATA, lParam);
    const auto* street = reinterpret_cast<const BuildingRanges*>(GetWindowLong(dialog, GWL_USERDATA));
    if (message == WM_INITDIALOG) FillRanges(dialog, *street);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    const LRESULT row = SendDlgItemMessage(dialog, kRangeList, LB_GETCURSEL);
    if (row >= 0 && (id == IDOK || (id == kRangeList && HIWORD(wParam) == LBN_DBLCLK)))
        ShowMapPoint(street->ranges[row].start.lat, street->ranges[row].start.lon);
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id == IDOK);
    return TRUE;
}

// The address dialog makes room for the map meanwhile.
bool ChooseBuildingRange(HWND dialog, const MapListEntry& map) {
    BuildingRanges street{map.path, CollectBuildingRanges(map.path, Typed(dialog, kCityField),
                                                          Typed(dialog, kPostalField), Typed(dialog, kStreetField))};
    if (street.ranges.empty()) {
        PostIncomingMessage("There is no building number information\nfor the specified street.", MB_OK);
        return false;
    }
    std::ranges::stable_sort(street.ranges, {}, RangeOrder);
    ShowWindow(dialog, SW_HIDE);
    if (DialogBoxParam("BUILDINGRANGES", gMainWindow, BuildingRangesDialogProc, &street) == 1) return true;
    ShowWindow(dialog, SW_SHOW);
    return false;
}

}  // namespace

bool FindTypedAddress(HWND dialog, const MapListEntry& map) {
    const std::string name = Typed(dialog, kLocationNameField);
    if (const std::string objection = ObjectionToRegionName(name.substr(0, kMaxRegionName));
        !name.empty() && !objection.empty()) {
        ComplainAboutField(dialog, kLocationNameField, objection);
        return false;
    }
    if (map.version3 && Typed(dialog, kCrossStreetField).empty() && Typed(dialog, kHouseField) == "*")
        return ChooseBuildingRange(dialog, map);
    const auto point = map.version3 ? FindOnVersion3(dialog, map) : FindOnVersion2(dialog, map);
    if (!point) return false;
    ShowMapPoint(point->lat, point->lon);
    if (!map.version3 && IsDlgButtonChecked(dialog, kZoomToMapField)) ZoomToShowMap(map);
    if (!name.empty()) SaveUserLocation(name, *point);
    return true;
}

std::string GeocodeErrorText(int error) {
    if (error == kMapFileMissing) return "One or more files are missing for this map";
    return LoadResString(error < kStreetsDoNotCross ? kNotFoundText : kCityUnknownText + kCityUnknown - error);
}

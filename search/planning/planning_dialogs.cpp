// ROUTEPLANNING, for the way between two places, and ROUTEPLANNINGHEB, for the way along a list of them.
#include <set>

#include "base/scan.h"
#include "base/text.h"
#include "mapengine/version3/lookup.h"
#include "mapobjects/map_places.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/places/tags.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "search/geocode.h"
#include "search/map_combo.h"
#include "search/planning/planned_route.h"
#include "search/street_combo.h"
#include "search/typed_address.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

// A place is given as a position, as an address, or as the name of a place tag in the city's field.
struct PlaceFields {
    int map, city, street, house, position;
    int markButton;
    bool numberedStreets;  // the list of streets also has those whose name begins with a number

    // Give it every message of the dialog.
    void Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) const;

    // Without a place the operator has been told what is wrong; of empty fields by `missing`, when there is such a
    // text.
    std::optional<GeoPoint> Read(HWND dialog, const char* missing) const;
};

constexpr char kTwoPointTemplate[] = "ROUTEPLANNING", kListTemplate[] = "ROUTEPLANNINGHEB";
constexpr PlaceFields kOrigin{2098, 2099, 2100, 2101, 2102, 2103, true};
constexpr PlaceFields kDestination{207, 209, 208, 204, 217, 280, true};
constexpr PlaceFields kNextPoint{172, 156, 2355, 1009, 216, 279, false};
constexpr int kClearOrigin = 2104, kClearDestination = 2105;
constexpr int kPointList = 155, kAddButton = 278, kResetButton = 2104, kRemoveButton = 2358;
constexpr int kNoMapText = 570, kBadPositionText = 609;
constexpr UINT kMsgNoMap = WM_USER + 100;  // wParam: the map's field

std::string Typed(HWND dialog, int field) {
    return Trimmed(GetDlgItemText(dialog, field));
}

void FillCitiesAndTags(HWND combo, const MapListEntry& map, const std::string& street) {
    FillCityCombo(combo, map, street, "");
    std::set<std::string> listed;
    for (int row = 0; row < SendMessage(combo, CB_GETCOUNT); ++row) listed.insert(ToUpperCase(GetItemText(combo, row)));
    for (const PlaceTagRecord& tag : gPlaceTags) {
        const std::string name = PlaceTagName(tag);
        if (!name.empty() && listed.insert(ToUpperCase(name)).second) AddComboItem(combo, name, 0);
    }
}

std::string Numbered(size_t index, const std::string& text) {
    return Format("%d:%s", int(index) + 1, text);
}

void ShowPoints(HWND dialog) {
    SendDlgItemMessage(dialog, kPointList, LB_RESETCONTENT);
    for (size_t index = 0; PlannedRoutePoint & point : gPlannedRoutePoints) {
        point.text = Numbered(index++, point.text.substr(point.text.find(':') + 1));
        AddListRow(dialog, kPointList, point.text, 0);
    }
    EnableDlgItem(dialog, kRemoveButton, false);
    RedrawMap();
}

void ResetFields(HWND dialog) {
    for (const int field : {kNextPoint.city, kNextPoint.street, kNextPoint.house, kNextPoint.position})
        SetDlgItemText(dialog, field, "");
}

void AddPoint(HWND dialog) {
    const bool isPosition = !Typed(dialog, kNextPoint.position).empty();
    const auto point = kNextPoint.Read(dialog, nullptr);
    if (!point || point->lat <= 0 || point->lon <= 0) return;
    const std::string place = isPosition ? DescribeLocationShort(point->lat, point->lon)
                                         : Format("%s, %s, %s", Typed(dialog, kNextPoint.city),
                                                  Typed(dialog, kNextPoint.street), Typed(dialog, kNextPoint.house));
    gPlannedRoutePoints.push_back({*point, ": " + place});
    ShowPoints(dialog);
    SetDlgItemText(dialog, kNextPoint.position, "");  // it would go before the next address
}

void OnListCommand(HWND dialog, int id, int code) {
    auto row = SelectedRow(dialog, kPointList);
    if (row && row->index >= std::ssize(gPlannedRoutePoints)) row.reset();  // the route was deleted meanwhile
    if (id == kAddButton) AddPoint(dialog);
    if (id == kResetButton) ResetFields(dialog);
    if (id == kPointList) EnableDlgItem(dialog, kRemoveButton, row.has_value());
    if (id == kPointList && code == LBN_DBLCLK && row)
        ShowMapPoint(gPlannedRoutePoints[row->index].position.lat, gPlannedRoutePoints[row->index].position.lon);
    if (id == kRemoveButton) {
        DeleteRecord(gPlannedRoutePoints, row ? row->index : -1);
        SetFocus(GetDlgItem(dialog, kPointList));
        ShowPoints(dialog);
    }
    if (id == IDOK && gPlannedRoutePoints.size() >= 2) {
        std::vector<GeoPoint> points;
        for (const PlannedRoutePoint& point : gPlannedRoutePoints) points.push_back(point.position);
        if (RequestRoute(dialog, points)) DestroyWindow(dialog);
    }
    if (id == IDCANCEL) DestroyWindow(dialog);
}

// An only map is chosen already.
void FocusFirstField(HWND dialog, const PlaceFields& fields) {
    SetFocus(GetDlgItem(dialog, ChosenMap(GetDlgItem(dialog, fields.map)) ? fields.street : fields.map));
}

void RequestTwoPointRoute(HWND dialog) {
    const auto origin = kOrigin.Read(dialog, "Missing Origin Location");
    const auto destination = origin ? kDestination.Read(dialog, "Missing Destination Location") : std::nullopt;
    if (destination && RequestRoute(dialog, {*origin, *destination})) DestroyWindow(dialog);
}

void PlaceFields::Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) const {
    const HWND maps = GetDlgItem(dialog, map);
    if (message == WM_INITDIALOG) {
        FillMapCombo(maps);
        if (SendMessage(maps, CB_GETCOUNT) == 1) SendMessage(maps, CB_SETCURSEL, 0);
    }
    if (message == kMsgNoMap && int(wParam) == map) ComplainAboutField(dialog, map, LoadResString(kNoMapText));
    const auto* item = reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
    if (message == WM_DRAWITEM && (item->CtlID == city || item->CtlID == street)) DrawNameComboItem(*item);
    if (message != WM_COMMAND) return;

    const int id = LOWORD(wParam), code = HIWORD(wParam);
    const auto chosen = ChosenMap(maps);
    if (id == markButton) SetDlgItemText(dialog, position, PositionText(MarkedPoint()));
    if (id == street) {
        std::optional<StreetScope> scope;
        if (chosen)
            scope = {.map = *chosen, .city = Typed(dialog, city), .postalCode = {}, .numberedNames = numberedStreets};
        StreetComboHandler(GetDlgItem(dialog, street), code, scope);
    }
    if (id == city && code == CBN_DROPDOWN) {
        if (chosen)
            FillCitiesAndTags(GetDlgItem(dialog, city), *chosen, Typed(dialog, street));
        else
            PostMessage(dialog, kMsgNoMap, map);
    }
}

std::optional<GeoPoint> PlaceFields::Read(HWND dialog, const char* missing) const {
    std::optional<GeoPoint> point;
    if (const std::string text = Typed(dialog, position); !text.empty()) {
        if (!(point = ParsePositionText(text))) ComplainAboutField(dialog, position, LoadResString(kBadPositionText));
    } else if (Typed(dialog, street).empty()) {
        if (const PlaceTagRecord* tag = FindPlaceTagByName(Typed(dialog, city)))
            point = {tag->latitude, tag->longitude};
        if (!point && missing) PostIncomingMessage(missing, kTransientMessage);
    } else if (const auto chosen = ChosenMap(GetDlgItem(dialog, map))) {
        point = LocateHouse(*chosen, Typed(dialog, city), Typed(dialog, street), Typed(dialog, house));
        if (!point) PostIncomingMessage(GeocodeErrorText(gGeocodeError), MB_OK);
    } else {
        ComplainAboutField(dialog, map, LoadResString(kNoMapText));
    }
    return point;
}

INT_PTR RoutePlanningDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    for (const PlaceFields& fields : {kOrigin, kDestination}) fields.Handle(dialog, message, wParam, lParam);
    if (message == WM_INITDIALOG) FocusFirstField(dialog, kOrigin);
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (id == kClearOrigin) SetDlgItemText(dialog, kOrigin.position, "");
    if (id == kClearDestination) SetDlgItemText(dialog, kDestination.position, "");
    if (id == IDOK) RequestTwoPointRoute(dialog);
    if (id == IDCANCEL) DestroyWindow(dialog);
    return message == WM_COMMAND || message == WM_DRAWITEM;
}

INT_PTR RoutePlanningDialogProcAlt(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    kNextPoint.Handle(dialog, message, wParam, lParam);
    if (message == WM_INITDIALOG) {
        ShowPoints(dialog);
        FocusFirstField(dialog, kNextPoint);
    }
    if (message == WM_COMMAND) OnListCommand(dialog, LOWORD(wParam), HIWORD(wParam));
    if (const auto* item = reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
        message == WM_DRAWITEM && item->CtlType == ODT_BUTTON)
        DrawShadedButton(*item);
    return message == WM_COMMAND || message == WM_DRAWITEM;
}

}  // namespace

void OpenRoutePlanning() {
    const char* name = gHebrew ? kListTemplate : kTwoPointTemplate;
    HWND dialog = FindDialog(name);
    if (!dialog) {
        dialog = CreateDialogParam(name, gMainWindow, gHebrew ? RoutePlanningDialogProcAlt : RoutePlanningDialogProc);
        PlaceOverMap(dialog, MapPlace::TopRight);
    }
    ShowWindow(dialog, SW_SHOW);
    SetActiveWindow(dialog);
}

void CloseRoutePlanning() {
    for (const char* name : {kTwoPointTemplate, kListTemplate}) DestroyWindow(FindDialog(name));
}

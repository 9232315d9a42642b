// The three descriptions of a point, put together from its area, its street, its city and its map.
#include "mapobjects/places/location_text.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "mapengine/legend.h"
#include "mapobjects/places/overlays.h"
#include "mapobjects/places/tags.h"
#include "model/field_escape.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/street_finder.h"

namespace {

constexpr int kUnnamedStreetText = 1015;
constexpr int kStreetInAreaPixels = 5;      // inside an area a street is named only this near
constexpr double kStreetInAreaMetres = 30;  // the same for signs and tips

using Area = std::optional<AreaAtPoint>;
using Street = std::optional<PointAddressRecord>;

std::string UpToComma(const std::string& text) {
    return {text.begin(), std::ranges::find(text, ',')};
}

// An area without a name goes by its kind.
std::string AreaText(const Area& area) {
    if (!area) return {};
    if (!area->name.empty() && gStreetTypeOn != kOptionOn) return area->name;
    const auto kind = ReadAreaLegendText(area->type, area->subtype, LegendInForce(area->map));
    if (!kind) return area->name;
    return area->name.empty() ? *kind : area->name + " (" + *kind + ")";
}

std::string MapName(const Street& street, const Area& area) {
    return street || area ? FileNamePart(gVectorMapList[street ? street->map : area->map].path) : "";
}

// A slash would begin the next switch of a request.
std::string ReplaceSlashes(std::string text) {
    std::ranges::replace(text, '/', '\\');
    return text;
}

// Both forms of a description, built side by side.
struct Description {
    std::string display;
    std::string request = {};

    void AddSwitch(const char* name, const std::string& value) {
        request += Format(" %s %s", name, ReplaceSlashes(value));
    }
    void AddNumber(uint32_t number) {
        display += std::to_string(number);
        request = Format("/# %lu", number);
    }
    void AddStreet(const std::string& name) {
        display += name.empty() ? LoadPassedOnString(kUnnamedStreetText) : name;
        if (name.empty())
            request = display;
        else
            AddSwitch("/S", name);
    }
    std::string In(LocationForm form) const {
        if (form == LocationForm::Request) return request + " /";
        return form == LocationForm::Display ? ShownLocation(display) : display;
    }
};

void AddShortAddress(Description& text, const PointAddressRecord& street) {
    const bool numbered = street.houseNumber != 0 && !street.street.empty();
    if (numbered) {
        text.AddNumber(street.houseNumber);
        text.display += ' ';
    }
    text.AddStreet(street.street);
    if (street.CityOrSecond().empty()) return;
    if (gHebrew && numbered) text.display = Format("%s %lu", street.street, street.houseNumber);
    text.display += ", " + street.CityOrSecond();
    if (street.HasTwoCities()) text.display += "(" + street.secondCity + ")";
}

void AddFullAddress(Description& text, const PointAddressRecord& street) {
    if (street.houseNumber != 0) text.AddNumber(street.houseNumber);
    text.display += ';';
    text.AddStreet(street.street);
    text.display += ';';
    if (street.CityOrSecond().empty()) {
        text.display += "Unknown city";
    } else {
        text.display += (gHebrew ? "" : ", ") + street.CityOrSecond();
        text.AddSwitch("/C", street.CityOrSecond());
    }
    text.display += "; ";
}

// House number, street and city, each behind a comma.
std::string AddressFields(const PointAddressRecord& street, int32_t latitude, int32_t longitude) {
    std::string text = ",";
    if (street.houseNumber != 0) text += EscapeText(street.prefix + std::to_string(street.houseNumber) + street.suffix);
    text += ',' + EscapeText(street.street) + ',' + EscapeText(street.CityOrSecond());
    if (street.HasTwoCities()) text += ';' + EscapeText(street.secondCity);
    if (street.CityOrSecond().empty())
        if (const PlaceTagRecord* tag = FindNearestPlaceTag(latitude, longitude))
            text += ',' + EscapeText(PlaceTagName(*tag));
    return text;
}

}  // namespace

std::string ShownLocation(const std::string& passedOn) {
    return WithShownStrings(passedOn, {kUnnamedStreetText});
}

std::string DescribeLocation(int32_t latitude, int32_t longitude) {
    Street street = FindNearestStreet(latitude, longitude);
    std::string text;
    if (!street && (street = FindNearestStreetFixed(latitude, longitude))) text = "*";
    if (gHideAreaInLocation) return text;

    const Area area = FindAreaForPoint(latitude, longitude);
    text += EscapeText(AreaText(area));
    text += street ? AddressFields(*street, latitude, longitude) : ",,,";
    return text + ',' + EscapeText(MapName(street, area));
}

std::string DescribeLocationShort(int32_t latitude, int32_t longitude, LocationForm form) {
    const Area area = FindAreaForPoint(latitude, longitude);
    const Street street = FindStreetPointedAt(latitude, longitude);
    if (!area && !street) return {};

    Description text{AreaText(area)};
    if (street && !text.display.empty()) text.display += ": ";
    if (street) AddShortAddress(text, *street);
    if (!gHebrew) {
        text.display += ", " + MapName(street, area);
        text.AddSwitch("/T", MapName(street, area));
    }
    if (street) text.display += ' ' + street->postalCode;
    return text.In(form);
}

std::string DescribeLocationFull(int32_t latitude, int32_t longitude, LocationForm form) {
    const Area area = FindAreaForPoint(latitude, longitude);
    Street street = FindNearestStreet(latitude, longitude, kOnStreetMetres, true);
    const bool approximate = !street;
    if (approximate) street = FindNearestStreetFixed(latitude, longitude);

    Description text{UpToComma(area ? AreaText(area) : GetStreetNameAt(latitude, longitude).value_or(""))};
    if (street &&
        (!area || street->distance < PixelsToMetres(gMainView, gViewWidth, gViewHeight, kStreetInAreaPixels))) {
        if (area || !text.display.empty()) text.display += ": ";
        AddFullAddress(text, *street);
    } else {
        text.display += ";;;";
        if (!area) text.request = text.display;
    }
    if (street || area) text.AddSwitch("/T", MapName(street, area));
    text.display += MapName(street, area) + ';';
    return (approximate ? "*" : "") + text.In(form);
}

std::string StreetNameAtPoint(int32_t latitude, int32_t longitude, bool withNumber) {
    const Area area = FindAreaForPoint(latitude, longitude);
    const Street street = FindNearestStreet(latitude, longitude);
    if (!street || street->street.empty() || (area && street->distance >= kStreetInAreaMetres)) return AreaText(area);

    std::string_view name = street->street;
    if (constexpr std::string_view kHighway = "ST HWY "; name.starts_with(kHighway))
        name.remove_prefix(kHighway.size());
    for (const std::string_view ending : {" AV", " St", " Ave"}) {
        if (!name.ends_with(ending)) continue;
        name.remove_suffix(ending.size());
        break;
    }
    return withNumber && street->houseNumber != 0 ? Format("%lu %s", street->houseNumber, name) : std::string(name);
}

// Completes street names and fills the lists of streets and cities.
#include "search/street_combo.h"

#include <deque>
#include <functional>
#include <set>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/name_order.h"
#include "mapengine/version2/cities.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/lookup.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "search/geocode.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_window.h"
#include "shell/ui/subclass.h"

namespace {

constexpr int kFillTimer = 1, kFillPeriod = 25;
constexpr uint32_t kSlice = 20;  // milliseconds
constexpr LPARAM kFits = 1;      // item data

// Each call gives the next name.
using NameWalk = std::function<std::optional<MergedNameEntry>()>;

// The names of a map of either version, in their order. Those of version 3 are entries with a name only.
NameWalk WalkNames(const MapListEntry& map, const std::string& start) {
    if (!map.version3) return [walk = WalkStreetsOfMap(map.path, start)]() mutable { return walk.Next(); };
    return [walk = StreetNameWalk(map.path, start)]() mutable {
        const auto name = walk.Next();
        return name ? std::optional(MergedNameEntry{0, {}, *name}) : std::nullopt;
    };
}

struct StreetSearch {
    StreetScope scope;
    std::string text;
    NameWalk walk;
    std::deque<std::string> aliases;  // the texts to search for afterwards
    std::vector<uint32_t> cityCodes;
    int inCityCount = 0;
};

// Only one combo at a time has the focus.
std::optional<StreetSearch> gSearch;
std::string gTypedText;  // without what was added to it

// A line of "aliases" is a key, a blank, and what stands for the key at the start of a text; '_' is a blank inside
// either. The lines with an empty key serve the texts that have no line of their own.
std::deque<std::string> AliasesOf(const std::string& typed) {
    if (typed.empty()) return {};
    const std::string text = ToUpperCase(typed);
    std::deque<std::string> own, general;
    std::string file = ToUpperCase(ReadWholeFile("aliases").value_or(""));
    std::ranges::replace(file, '\r', '\n');
    for (std::string& line : SplitFields(file, '\n')) {
        const size_t blank = line.find_first_of(" \t");
        if (blank == line.npos) continue;
        std::ranges::replace(line, '_', ' ');
        const std::string key = line.substr(0, blank), replacement = Trimmed(line.substr(blank));
        if (replacement.empty()) continue;
        if (key.empty())
            general.push_back(replacement + ' ' + text);
        else if ((text + ' ').starts_with(key + ' '))
            own.push_back(replacement + text.substr(key.size()));
    }
    return own.empty() ? general : own;
}

std::vector<uint32_t> CityCodesOf(const StreetScope& scope) {
    if (scope.city.empty()) return {};
    if (scope.map.version3) return FindCityCodes(scope.map.path, scope.city);
    return FindCityCodesByName(scope.map.path, FindStateCode(FileNamePart(scope.map.path)), scope.city);
}

bool IsInCity(const StreetSearch& search, const MergedNameEntry& street) {
    const StreetScope& scope = search.scope;
    if (search.cityCodes.empty()) return false;
    if (!scope.map.version3) return StreetInCitiesV2(street, search.cityCodes);
    return StreetInCities(scope.map.path, street.name, search.cityCodes, ParsePostalCode(scope.postalCode));
}

// False when the search is over.
bool FillSlice(HWND combo, StreetSearch& search) {
    const bool partial = search.scope.partialNames;
    const uint32_t start = GetTickCount();
    const ScopedSteadyMapFiles steadyMap;
    while (GetTickCount() - start < kSlice) {
        const auto street = search.walk();
        if (!street || (!partial && ComparePrimaryNoCase(street->name, search.text) != 0)) {
            if (search.aliases.empty()) return false;
            search.text = search.aliases.front();
            search.aliases.pop_front();
            search.walk = WalkNames(search.scope.map, search.text);
            continue;
        }
        if (partial && FindTextNoCase(street->name, search.text) == std::string::npos) continue;
        if (int32_t number = 0; !search.scope.numberedNames && Scan(street->name, "%ld", number) == 1 && number >= 0)
            continue;
        const bool inCity = IsInCity(search, *street);
        AddComboItem(combo, street->name, inCity ? kFits : 0, inCity ? search.inCityCount++ : -1);
    }
    return true;
}

LRESULT StreetFillTimerProc(HWND combo, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_TIMER || wParam != kFillTimer)
        return CallSavedWindowProc(combo, StreetFillTimerProc, message, wParam, lParam);
    if (!gSearch || !FillSlice(combo, *gSearch)) KillTimer(combo, kFillTimer);
    return 0;
}

void StartSearch(HWND combo, const StreetScope& scope) {
    const bool partial = scope.partialNames;
    gSearch = {scope, gTypedText, WalkNames(scope.map, partial ? "" : gTypedText),
               partial ? std::deque<std::string>() : AliasesOf(gTypedText), CityCodesOf(scope)};
    SubclassWindow(combo, StreetFillTimerProc);
    SetTimer(combo, kFillTimer, kFillPeriod);
}

void EndSearch(HWND combo) {
    KillTimer(combo, kFillTimer);
    RemoveSubclass(combo, StreetFillTimerProc);
    gSearch.reset();
    const std::string text = GetWindowText(combo);
    gTypedText = text.substr(0, text.find(','));
    SetWindowText(combo, gTypedText);
    SendMessage(combo, CB_SETEDITSEL, 0, MAKELPARAM(0, -1));
}

// Neither a deletion nor typing in the middle of the text is completed.
void TakeTypedText(HWND combo, const StreetScope& scope) {
    const std::string before = std::exchange(gTypedText, GetWindowText(combo));
    const bool atEnd = LOWORD(SendMessage(combo, CB_GETEDITSEL)) == gTypedText.size();
    if (scope.partialNames || !atEnd || StartsWithNoCase(before, gTypedText)) return;
    const auto street = WalkNames(scope.map, gTypedText)();
    if (!street || !StartsWithNoCase(street->name, gTypedText)) return;
    SetWindowText(combo, street->name);
    SendMessage(combo, CB_SETEDITSEL, 0, MAKELPARAM(gTypedText.size(), -1));
}

// Sorted so that the cities of the streets come first.
struct CityItem {
    bool elsewhere;
    std::string name;

    auto operator<=>(const CityItem&) const = default;
};

std::set<CityItem> CitiesOfVersion3(const std::string& map, const std::string& street, const std::string& crossStreet) {
    const std::vector<uint32_t> own = FindStreetSegments(map, street);
    const std::vector<uint32_t> crossed = crossStreet.empty() ? own : FindStreetSegments(map, crossStreet);
    std::set<CityItem> cities;
    for (const CityCodeRecord& city : ReadCityRecords(OpenCityFile(map).Bytes())) {
        const bool fits = std::ranges::binary_search(own, city.code) && std::ranges::binary_search(crossed, city.code);
        cities.insert({!fits, city.name});
    }
    return cities;
}

std::optional<std::set<CityItem>> CitiesOfVersion2(const std::string& map, const std::string& street,
                                                   const std::string& crossStreet) {
    const auto exactly = [&](const std::string& name) {
        const auto entry = WalkStreetsOfMap(map, name).Next();
        return entry && EqualsNoCase(entry->name, name) ? entry : std::nullopt;
    };
    const auto entry = exactly(street);
    if (!entry || !FindStreetCities(*entry)) {
        SelectCityCodeFile({map}, FileNamePart(map));
    } else if (!crossStreet.empty()) {
        const auto crossEntry = exactly(crossStreet);
        if (!crossEntry) return std::nullopt;
        MarkStreetCities(*crossEntry);
    }
    std::set<CityItem> cities;
    while (const auto city = NextStreetMatch()) cities.insert({false, city->name});
    while (const auto city = NextMapCity()) cities.insert({true, city->name});
    return cities;
}

}  // namespace

void StreetComboHandler(HWND combo, int notification, const std::optional<StreetScope>& scope) {
    if (notification == CBN_SETFOCUS) gTypedText = GetWindowText(combo);
    if (notification == CBN_CLOSEUP) EndSearch(combo);
    if (notification != CBN_EDITCHANGE && notification != CBN_DROPDOWN) return;
    EmptyComboList(combo);
    if (!scope) return;
    if (notification == CBN_EDITCHANGE) TakeTypedText(combo, *scope);
    if (notification == CBN_DROPDOWN || SendMessage(combo, CB_GETDROPPEDSTATE)) StartSearch(combo, *scope);
}

bool FillCityCombo(HWND combo, const MapListEntry& map, const std::string& street, const std::string& crossStreet) {
    EmptyComboList(combo);
    const auto cities = map.version3 ? CitiesOfVersion3(map.path, street, crossStreet)
                                     : CitiesOfVersion2(map.path, street, crossStreet);
    if (!cities) return false;
    for (const CityItem& city : *cities) AddComboItem(combo, city.name, city.elsewhere ? 0 : kFits);
    return true;
}

void EmptyComboList(HWND combo) {
    if (SendMessage(combo, CB_GETCOUNT) == 0) return;
    const std::string text = GetWindowText(combo);
    const LRESULT selection = SendMessage(combo, CB_GETEDITSEL);
    SendMessage(combo, CB_RESETCONTENT);
    SetWindowText(combo, text);
    SendMessage(combo, CB_SETEDITSEL, 0, selection);
}

void DrawNameComboItem(const DRAWITEMSTRUCT& item) {
    constexpr int kFontHeight = -13;
    const bool fromRight = GetWindowLong(item.hwndItem, GWL_EXSTYLE) & WS_EX_RTLREADING;
    const ScopedObject font(item.hDC, CreateFont(kFontHeight, item.itemData == kFits ? FW_BOLD : FW_NORMAL));
    RECT room = BeginRow(item);
    DrawText(item.hDC, GetItemText(item.hwndItem, item.itemID), -1, &room,
             DT_SINGLELINE | DT_VCENTER | (fromRight ? DT_RIGHT : DT_LEFT));
}

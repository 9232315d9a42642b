// Combo boxes for streets and cities. They are owner-drawn: the names that fit the other fields stand on top, in bold.
#pragma once

#include <optional>
#include <string>

#include "platform/controls.h"
#include "shell/view/map_sets.h"

// What the fields of a dialog say about the street that is looked for.
struct StreetScope {
    MapListEntry map;
    std::string city, postalCode;
    bool partialNames = false;   // the typed text may stand anywhere in a name
    bool numberedNames = false;  // names that begin with a number are listed too
};

// The dialog's side of a street combo: it completes what is typed, and while its list is dropped down a timer fills it.
// Without a scope (no map is chosen) it is a plain field.
void StreetComboHandler(HWND combo, int notification, const std::optional<StreetScope>& scope);

// For CBN_DROPDOWN: all cities of the map. False, with an empty list, when a version-2 map lacks the cross street.
bool FillCityCombo(HWND combo, const MapListEntry& map, const std::string& street, const std::string& crossStreet);

void EmptyComboList(HWND combo);  // the text stays
void DrawNameComboItem(const DRAWITEMSTRUCT& item);

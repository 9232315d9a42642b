// The windows of route planning, and the fields in which two of them take a place.
#pragma once

#include <optional>
#include <string>

#include "base/geo/projection.h"
#include "platform/dialog.h"

INT_PTR RoutePlanningDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR RoutePlanningDialogProcAlt(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR RouteDirectionsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
void RenameVehicleOfDirections(int track, const std::string& oldName);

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

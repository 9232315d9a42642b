// The marked point and the boxes of the main map in which objects are looked for, drawn and shown.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "mapengine/store/record_table.h"
#include "mapengine/streets/geometry.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

inline constexpr MapBounds kWholeWorld{kPoleLatitude, -kPoleLatitude, kFullTurn, 0};

inline bool IsOnEarth(GeoPoint point) {
    return kWholeWorld.Contains(point.lat, point.lon);
}

// What lies at most `reach` pixels from that one, across and down.
MapBounds BoxAroundPixel(POINT pixel, int reach);

// Where the things stand whose symbol or label may reach into the part of the view that is being painted.
MapBounds BoxToDraw(RECT update);

template <class Record, class Visit>
void ForEachRecordIn(const RecordTable<Record>& table, const MapBounds& box, Visit visit) {
    ForEachRecordInRange(table, box.south, box.west, box.north, box.east, visit);
}

template <class Record>
std::optional<Record> FirstRecordIn(const RecordTable<Record>& table, const MapBounds& box) {
    std::optional<Record> first;
    ForEachRecordIn(table, box, [&](const Record& record, int) { first = first.value_or(record); });
    return first;
}

// The index of the last record in the box that fits; -1 when there is none.
template <class Record, class Fits>
int LastRecordIn(const RecordTable<Record>& table, const MapBounds& box, Fits fits) {
    int last = -1;
    ForEachRecordIn(table, box, [&](const Record& record, int index) { last = fits(record) ? index : last; });
    return last;
}

inline MapBounds BoxOfPoint(GeoPoint point) {
    return {point.lat, point.lat, point.lon, point.lon};
}

// Also of a box across longitude 0.
GeoPoint MiddleOfBox(const MapBounds& box);

// Marks its middle and gives the map the width that holds it.
void ShowBoxOnMap(const MapBounds& box, MarkedBy by = MarkedBy::Operator);
// The same for a way, with some room around it.
void ZoomToWay(std::span<const GeoPoint> points);

// A position in a field of a dialog, as packed degrees, minutes and seconds: "405210.98, -735728.28".
std::string PositionText(GeoPoint point);
std::optional<GeoPoint> ParsePositionText(const std::string& text);

// Nothing for numbers that name no place on earth.
std::optional<GeoPoint> PlaceOfDms(double latitude, double longitude);

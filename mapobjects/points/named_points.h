// Two layers that the units and the database clients fill and no file keeps: named points, and notes, which are
// pictures from files. Each change asks for its repaint. Of several points or notes that
// fit, the last is removed.
#pragma once

#include <optional>
#include <string>

#include "mapobjects/objects/client_objects.h"

using NamedPointRecord = ClientObjectRecord;

// Both layers begin empty, at the start and at each log-in. After a log-out no point can be added.
void ResetNamedPointsAndMapNotes();
void CloseNamedPointLayer();

const RecordTable<NamedPointRecord>& NamedPoints();

// The kind is the number of the symbol. Names count with their first 19 characters.
void AddNamedPointToLayer(COLORREF colour, int kind, int32_t lat, int32_t lon, const std::string& name);
void RemoveNamedPointAt(int32_t lat, int32_t lon, const std::string& name);
void RemoveNamedPointByKindAt(int32_t lat, int32_t lon, int kind);

// The first within 10 pixels.
std::optional<NamedPointRecord> FindNamedPointAtScreenPoint(int x, int y);

struct MapNoteRecord {
    GeoPoint position;
    std::string text;  // the name of an icon file
};

const std::vector<MapNoteRecord>& MapNotes();
void AddMapNoteAt(int32_t lat, int32_t lon, const std::string& text);
void RemoveMapNoteAt(int32_t lat, int32_t lon, const std::string& text);
std::optional<MapNoteRecord> FindMapNoteAtScreenPoint(int x, int y);

// Notes are the answers to a query: a right press beside them offers the next one.
void OfferQueryMenu(int x, int y);

inline constexpr int kPointReach = 10;  // pixels

// The menu for database queries; x and y are pixels of the map.
void ShowTrackPopupMenu(int x, int y);

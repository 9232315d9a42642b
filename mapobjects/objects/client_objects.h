// The icons of the object document: the table ".idb". Nothing is found or changed while it is closed.
#pragma once

#include <optional>

#include "mapobjects/map_places.h"
#include "mapobjects/objects/database.h"
#include "mapobjects/objects/rows.h"

#pragma pack(push, 1)
struct ClientObjectRecord {
    int32_t latitude = 0;
    int32_t longitude = 0;
    uint32_t colourWord = 0;  // a COLORREF, with the symbol's number in the high byte
    char name[kMaxObjectName + 1] = {};
    uint32_t reserved = 0;

    bool IsSound(i64) const { return IsOnEarth({latitude, longitude}); }
};
#pragma pack(pop)
static_assert(sizeof(ClientObjectRecord) == 36);

ClientObjectRecord MakeClientObject(GeoPoint position, COLORREF colour, int symbol, const std::string& name);

inline ObjectDatabase<ClientObjectRecord> gClientObjects({"idb"});
inline bool gClientObjectsShown = true;
inline bool gObjectNamesShown = true;  // also those of named points and landmarks

void OpenClientObjectDb();
bool SaveClientObjectDb();  // a document "*.itx" gets them as text

// False when nothing has changed. Of equal icons the last is meant.
bool InsertClientObject(const IconRow& row);
bool UpdateClientObject(const IconRow& oldRow, const IconRow& newRow);
bool DeleteClientObject(const IconRow& row);

// A red flag where a driver's message was written.
void AddMessagePointToClientDb(GeoPoint position, const std::string& label);

std::vector<std::string> ListClientObjectNames();
std::vector<IconRow> FindClientObjectsByName(const std::string& name);  // in any letter case
std::vector<IconRow> ListClientObjectsInRange(const MapBounds& box);
std::optional<GeoPoint> FindNearestClientObject();  // to the marked point

// The font of the labels of all point objects, which the caller selects and deletes.
HFONT CreateObjectFont();
void DrawPointObject(HDC dc, GeoPoint position, COLORREF colour, int symbol, const std::string& label);
void DrawPointObjects(HDC dc, const RECT& update, const RecordTable<ClientObjectRecord>& records);
void DrawClientObjects(HDC dc, const RECT& update);

void ToggleClientObjectsShown();
void ToggleClientObjectNames();

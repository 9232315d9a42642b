// Named points with a symbol: the tables "LandMark.poi" of the data folder and beside the maps, and their types.
#pragma once

#include <string>
#include <vector>

#include "mapengine/store/record_table.h"
#include "platform/dialog.h"

#pragma pack(push, 1)
struct LandmarkRecord {
    int32_t latitude = 0;
    int32_t longitude = 0;
    char name[31] = {};
    uint8_t type = 0;
};
#pragma pack(pop)
static_assert(sizeof(LandmarkRecord) == 40);

// The ranges are widths of the map in the distance unit; each holds for widths below it.
struct LandmarkTypeEntry {
    uint8_t type = 0;
    uint16_t displayRange = 0;
    uint16_t nameRange = 0;
    uint8_t symbol = 0;
    COLORREF colour = 0;
    uint16_t sizeRange = 0;  // beyond it the second symbol and colour are drawn
    uint8_t symbol2 = 0;
    COLORREF colour2 = 0;
    std::string description{};
};

inline constexpr char kLandmarkFile[] = "LandMark.poi", kLandmarkTypesFile[] = "types.poi";

inline std::vector<LandmarkTypeEntry> gLandmarkTypes;
inline RecordTable<LandmarkRecord> gLandmarks;  // of the data folder

// A missing file leaves the present types.
void LoadLandmarkTypes();
bool SaveLandmarkTypes(const std::vector<LandmarkTypeEntry>& types);

// The table in the folder of a map; empty when there is none.
std::string LandmarkFileOfMap(const std::string& mapPath);
RecordTable<LandmarkRecord> LoadMapLandmarks(const std::string& mapPath);
void DrawMapFileLandmarks(const std::string& mapPath, HDC dc, const RECT& update);

INT_PTR LandmarkTypesDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR GoToPointLandmarkDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Two layers of text on the main map: the names of the place tags, and the street signs, which live until the exit.
#pragma once

#include <string>
#include <vector>

#include "base/geo/projection.h"
#include "platform/dialog.h"

void DrawPlaceTags(HDC dc);

// The operator adds a tag at the marked point, or deletes the one there.
INT_PTR NewTagDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
void DeleteTagAt();

struct StreetSign {
    GeoPoint point;
    std::string text;
    bool fromClient = false;  // then it may have several lines
};

inline std::vector<StreetSign> gStreetSigns;

void DrawSignText(HDC dc);

// The operator's commands: a sign for the street at the marked point; deleting the sign there, or all; and the view
// that holds them all.
void ShowStreetSignAtPoint();
void DeleteStreetSigns(bool ask = true);
void ZoomToItemExtent();

// For database clients. Deleting takes the last of their signs at the very point whose text begins with this one.
void AddStreetSign(int32_t latitude, int32_t longitude, const std::string& text);
void DeleteStreetSignAt(int32_t latitude, int32_t longitude, const std::string& text);

// The layer can be switched only while there is a sign.
void EnableSignLayerSwitch();

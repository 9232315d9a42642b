// The reference map: a small window that shows the surroundings of the main map, with the tracks and the main map's
// frame.
#pragma once

#include <cstdint>

#include "base/geo/projection.h"
#include "platform/types.h"

inline HWND gReferenceWindow{};  // null while it is closed
inline MapView gReferenceView{};
inline int gReferenceViewWidth = 0;
inline int gReferenceViewHeight = 0;
inline double gReferenceScale = 16000;  // metres across
inline double gReferenceRatio = 2.0;    // its width as a multiple of the main map's; 0 or less: a fixed width

// The values of gRefMapKind.
constexpr uint8_t kScannedReferenceMap = 1, kVectorReferenceMap = 2, kReferenceMapAsMain = 3;

// Shows gReferenceScale around the position, or the same view drawn anew. Nothing while it is closed.
void SetReferenceView(int32_t lat, int32_t lon);
void RedrawReferenceMap();

INT_PTR ReferenceMapSettingsDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// A dialog with every kind of control, for the tests of the platform layer and for looking at them.
#pragma once

#include <utility>
#include <vector>

#include "platform/types.h"

enum GalleryItem {
    kName = 101,
    kNumber,
    kNotes,
    kCheck,
    kSlow,
    kFast,
    kList,
    kColours,
    kChoice,
    kStreet,
    kPicture,
    kProgress,
    kSlider,
    kTabs,
    kDate,
    kSwatch
};
constexpr int kGalleryAccelerator = 300;

// The template is "GALLERY"; the accelerator table "GalleryKeys" has Ctrl+G.
void AddGalleryResources();
INT_PTR GalleryProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
HWND OpenGallery();

// Every WM_COMMAND so far: the id and the notification code.
inline std::vector<std::pair<int, int>> gGalleryCommands;

// What the files of the track list panel share among themselves.
#pragma once

#include <string>
#include <vector>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "tracks/list/list.h"

INT_PTR TrackClientManagerDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam);

inline HWND TrackListItem(int id) {
    return GetDlgItem(gTrackListWindow, id);
}

// An entry of the status combo.
struct StatusEntry {
    int text;       // of the string table
    int linkState;  // that it selects, or kAnyLinkState
};
constexpr int kAnyLinkState = -1;
constexpr StatusEntry kStatusEntries[] = {{1148, kAnyLinkState}, {1149, 2}, {1150, 0}, {1151, 1}, {1152, 3}, {1153, 4},
                                          {1155, kAnyLinkState}, {1284, 5}};

// A filter combo has a new selection.
void OnFilterChosen(int combo);

// The operator has clicked, or double-clicked, the track's row.
void OnTrackSelected(int track);
void OnTrackDoubleClicked(int track);

enum InfoLine { kNameLine, kTimeLine, kSpeedLine, kPlaceLine, kFirstTemperatureLine };

// Gives the information box a line for each thing that it says about the track, and the height for them.
void FillTrackInfoBox(int track);
int TrackInfoLineCount(int track);
std::string TrackInfoLine(int track, int line);

// What a row says. Most rows are one text; some organisations have up to three columns.
std::vector<std::string> TrackRowColumns(int track);

// The answer to WM_DRAWITEM for the list, the status combo and the information box.
void DrawTrackListItem(const DRAWITEMSTRUCT& item);

// The panel around the track list: its controls, filters and switches, and what its files share.
#pragma once

#include <string>
#include <vector>

#include "model/steps.h"
#include "model/track_types.h"
#include "platform/controls.h"
#include "platform/dialog.h"

// Controls of TRACKCLIENTMANAGER.
constexpr int kTrackInfoBox = 155;
constexpr int kTrackListBox = 1349;
constexpr int kSubTerritoryCombo = 1702;
constexpr int kTruckTypeCombo = 1703;
constexpr int kTerritoryCombo = 1704;
constexpr int kStatusCombo = 1705;

// The entry of the status combo that stands for the history view.
constexpr int kHistoryStatusEntry = 6;

// What the rooms above do for the list, and for the other panels around the map.
enum class PanelStep {
    ShowSelected,  // these three when the operator clicks or double-clicks a row, or double-clicks the information box
    OpenSelected,
    CentreOnSelected,
    EnableButtons,  // another track is selected or followed, or its state has changed
    EndReplays,     // the history view ends ...
    AddHistories,   // ... or begins, and in both cases
    PlaceButtons,
    LayOutPanels,  // also when a panel has got another size
    ListByArea,    // the operator has chosen other vehicles
    Count
};

inline bool gReplayHistoryAllowed = false;  // the user may enter the history view

constexpr COLORREF kOldTextColour = RGB(120, 126, 136);  // for what was known before the link was lost

inline HWND gTrackListWindow = nullptr;
inline int gStatusFilter = 0;         // chosen entry of the status combo
inline bool gListBlinkPhase = false;  // flips every 350 ms
inline bool gTrackInfoBoxShown = false;
inline bool gTrackListStretched = false;
inline bool gTrackListScrollBarHidden = false;

// Writes the current counts into the entries of the status combo.
void FillStatusFilterCombo();

// Fills the territory and truck-type combos from gTerritories and gTruckTypes, keeping choices that still exist.
void FillTrackListFilters();

// Chooses an entry of the status combo as the operator would; kHistoryStatusEntry enters the history view and any
// other entry leaves it.
void ChooseStatusFilter(int entry);

// The operator has dragged the edge of the panel. The width is kept within limits and saved with the settings.
void SetTrackListWidth(int width);
int TrackListWidth();

// Applies gTrackListLargeRows to the rows.
void SetTrackListRowHeight();

// The three tool bar buttons that change the panel; each flips its flag above.
void ToggleTrackInfoBox();
void ToggleTrackListStretch();
void ToggleTrackListScrollBar();

// Dark or white, whichever can be read on this ground.
COLORREF TextColourOn(COLORREF ground);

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
constexpr StatusEntry kStatusEntries[] = {{1148, kAnyLinkState}, {1149, kLinkOnLine},   {1150, kLinkNotActive},
                                          {1151, kLinkOffLine},  {1152, kLinkLost},     {1153, kLinkPoweredOff},
                                          {1155, kAnyLinkState}, {1284, kLinkNoAddress}};

// Whether vehicles of this link state are chosen there. The list follows a change of it a moment later.
bool IsLinkStateChosen(int linkState);

// A filter combo has a new selection.
void OnFilterChosen(int combo);

enum InfoLine { kNameLine, kTimeLine, kSpeedLine, kPlaceLine, kFirstTemperatureLine };

// Gives the information box a line for each thing that it says about the track, and the height for them.
void FillTrackInfoBox(int track);
int TrackInfoLineCount(int track);
std::string TrackInfoLine(int track, int line);

// What a row says. Most rows are one text; some organisations have up to three columns.
std::vector<std::string> TrackRowColumns(int track);

// The answer to WM_DRAWITEM for the list, the status combo and the information box.
void DrawTrackListItem(const DRAWITEMSTRUCT& item);

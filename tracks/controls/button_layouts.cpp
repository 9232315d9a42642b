// Reads the layout files, puts their buttons in a row, and enables them for the selected track.
#include "tracks/controls/button_layouts.h"

#include <algorithm>
#include <vector>

#include "model/language.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/main_map.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/layout_files.h"
#include "tracks/controls/panel_layout.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"

namespace {

constexpr int kPanelMargin = 4;
constexpr int kButtonGap = 2;
constexpr int kSpaceWidth = 8;
constexpr int kDropDownHeight = 240;
constexpr int kCirclePickPixels = 10;

Layout gTrackLayout;
Layout gHistoryLayout;
Layout gPlacedLayout;

// A user's own layout may have been deleted since he was given it. Without buttons he could do nothing for a vehicle.
// After a lost link he keeps those that he has until the files are here again.
Layout LayoutOfUser() {
    const Layout own = ReadLayout(gCurrentLayoutFile, TrackCommandTable).value_or(Layout{});
    if (!own.empty() || gCurrentLayoutFile.empty()) return own;
    return ReadLayout(LayoutFileOfLevel(), TrackCommandTable).value_or(gTrackLayout);
}

void PlaceButtons(const Layout& layout) {
    // What stays must not lose the keyboard.
    for (const ButtonTable table : {ButtonTable(TrackCommandTable), ButtonTable(ReplayCommandTable)})
        for (const CommandButton& button : table)
            if (std::ranges::count(layout, button.id, &CommandButton::id) == 0)
                ShowDlgItem(gTrackControlsWindow, button.id, false);
    gPlacedLayout = layout;
    // Hebrew runs from the right, but "forward" in a replay points to the right in every language.
    if (gHebrew && !gTrackLayoutShown) std::ranges::reverse(gPlacedLayout);
    ShowControlsPanel(!layout.empty());
    ArrangeTrackControlButtons();
}

void EnableButton(int id, bool enable) {
    EnableDlgItem(gTrackControlsWindow, id, enable && IsTrackCommandAvailable(id));
}

template <class Rule>
void EnableButtons(const Layout& layout, Rule enabled) {
    for (const CommandButton& button : layout) {
        // What is typed into the field stays, and its Enter tells what is missing. An event is closed on the map,
        // whatever vehicle is selected.
        const bool always =
            button.id == kMessageField || (button.id == kCloseEventButton && gSelectedRadiusCircle >= 0);
        EnableButton(button.id, always || enabled(button.caption));
    }
}

bool IsAmong(std::string_view caption, std::initializer_list<std::string_view> captions) {
    return std::ranges::find(captions, caption) != captions.end();
}

bool WorksWithoutTrack(std::string_view caption) {
    return IsAmong(caption, {"Last Locations", "Locations In Areas", "Immobilizer Status", "Engine Lock",
                             "Fixed Messages", "KTZ Reports...", "Route Status", "Route Operation",
                             "Alert Group Display", "Find Track Name/Driver", "Route Management", "Task Management",
                             "Tesdor", "Engine Config DB", "Config ZPU Dll", "Event Management"});
}

void EnableButtonsWithoutSelection() {
    if (!gTrackLayoutShown) return EnableButtons(gHistoryLayout, [](auto caption) { return caption == "End Replay"; });
    EnableButtons(gTrackLayout, [](auto caption) {
        return WorksWithoutTrack(caption) ||
               IsAmong(caption, {"ActivatAll", "DeactivatAll", "Start Event", "Alerts Management"});
    });
}

void ShowOutputLamp(bool on) {
    const std::string picture = on ? "OUTPUTONBMP" : "OUTPUTOFFBMP";
    if (GetDlgItemText(gTrackControlsWindow, kOutputButton) != picture)
        SetDlgItemText(gTrackControlsWindow, kOutputButton, picture);
}

void EnableTrackButtons(int track) {
    if (!gTrackLayoutShown) return;
    const TrackActivity& activity = gTrackActivity[track];
    const bool reachable = activity.IsInService();
    if (activity.pluginIndex >= 0) {
        if (!reachable) return;
        return EnableButtons(gTrackLayout, [](auto caption) {
            return IsAmong(caption, {"Live Query", "Status", "Alarm List", "Config"});
        });
    }

    ShowOutputLamp(activity.outputs & 1);
    const bool active = activity.IsOnLine() && !activity.lineBlocked;
    EnableButtons(gTrackLayout, [&](auto caption) {
        if (WorksWithoutTrack(caption)) return true;
        if (!active) return IsAmong(caption, {"Activate", "ActivatAll"});
        if (IsAmong(caption, {"Close Event", "Send Alert"})) return reachable && gSelectedRadiusCircle >= 0;
        return reachable || IsAmong(caption, {"Deactivate", "DeactivatAll"});
    });
}

void EnableHistoryButtons(int track) {
    if (gTrackLayoutShown) return;
    const bool replaying = gTrackActivity[track].IsOnLine();
    EnableButtons(gHistoryLayout,
                  [&](auto caption) { return caption == "End Replay" || (caption == "Activate") != replaying; });
}

int FullWidth(HWND control) {
    RECT size{};
    GetWindowRect(control, &size);
    const int ofButton = int(GetProp(control, kFullButtonWidth));
    return ofButton != 0 ? ofButton : RectWidth(size);
}

// By how much each button has to be narrower than it is made, so that the last ones are not cut.
int Squeeze(int room) {
    constexpr int kMost = 16;
    int needed = 2 * kPanelMargin, buttons = 0;
    for (const CommandButton& button : gPlacedLayout) {
        const HWND control = GetDlgItem(gTrackControlsWindow, button.id);
        needed += button.id == kSpaceButton ? kSpaceWidth : FullWidth(control) + kButtonGap;
        buttons += GetProp(control, kFullButtonWidth) != 0;
    }
    return buttons == 0 ? 0 : std::clamp((needed - room + buttons - 1) / buttons, 0, kMost);
}

}  // namespace

void ArrangeTrackControlButtons() {
    RECT panel{};
    GetClientRect(gTrackControlsWindow, &panel);
    int next = kPanelMargin;
    const int squeeze = Squeeze(panel.right);
    for (const CommandButton& button : gPlacedLayout) {
        if (button.id == kSpaceButton) {
            next += kSpaceWidth;
            continue;
        }
        const HWND control = GetDlgItem(gTrackControlsWindow, button.id);
        RECT size{};
        GetWindowRect(control, &size);
        const int width = FullWidth(control) - (GetProp(control, kFullButtonWidth) ? squeeze : 0);
        const int height = RectHeight(size);
        MoveWindow(control, gHebrew ? panel.right - next - width : next, (panel.bottom - height) / 2, width,
                   button.id == kSatelliteCombo ? kDropDownHeight : height);
        ShowWindow(control, SW_SHOWNA);
        next += width + kButtonGap;
    }
}

void HideTrackControlButtons() {
    gTrackLayout.clear();
    PlaceButtons({});
}

void LayoutTrackControlButtons() {
    gTrackLayout = LayoutOfUser();
    gReplayHistoryAllowed = std::ranges::count(gTrackLayout, kReplayHistoryButton.id, &CommandButton::id) > 0 ||
                            gUserLevel == kAdministratorLevel || gUserLevel == kSupervisorLevel ||
                            gUserLevel == kServerLevel;
    if (gHistoryMode) return ShowHistoryButtonLayout();
    gTrackLayoutShown = true;
    PlaceButtons(gTrackLayout);
    EnableButtonsWithoutSelection();
    RefreshTrackControlButtons();
}

void ShowHistoryButtonLayout() {
    gHistoryLayout = ReadHistoryLayout();
    gTrackLayoutShown = false;
    PlaceButtons(gHistoryLayout);
    EnableButtonsWithoutSelection();
    RefreshTrackControlButtons();
}

void RefreshTrackControlButtons() {
    const int track = SelectedTrack();
    (IsTrack(track) && track == gFollowedTrack ? MarkFieldModified : ClearFieldMark)(gTrackControlsWindow,
                                                                                     kFollowButton);
    if (track < 0) return EnableButtonsWithoutSelection();
    gTracks[track].kind == kHistoryTrack ? EnableHistoryButtons(track) : EnableTrackButtons(track);
}

void EnableNearPointButtons() {
    if (!gTrackLayoutShown || gRadiusCircles.empty()) return;
    const int tolerance = PixelsToMetres(gMainView, gViewWidth, gViewHeight, kCirclePickPixels);
    gSelectedRadiusCircle = FindRadiusCircle(gMapCentreLat, gMapCentreLon, tolerance);
    const int track = SelectedTrack();
    EnableButton(kCloseEventButton, gSelectedRadiusCircle >= 0);
    EnableButton(kSendAlertButton, gSelectedRadiusCircle >= 0 && track >= 0 && gTrackActivity[track].IsOnLine());
}

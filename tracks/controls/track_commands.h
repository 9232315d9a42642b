// What the buttons of the controls panel do: one table from control id to action.
#pragma once

#include <functional>
#include <string>

// The controls of TRACKCONTROLS that other code presses or enables.
constexpr int kReplayHistoryButton = 111;
constexpr int kActivateButton = 171;
constexpr int kDeactivateButton = 173;
constexpr int kFollowButton = 179;
constexpr int kStatusButton = 181;
constexpr int kCloseEventButton = 1066;
constexpr int kLiveQueryButton = 1067;
constexpr int kSendAlertButton = 1069;
constexpr int kBroadcastPositionButton = 1112;
constexpr int kEndReplayButton = 1126;
constexpr int kOutputButton = 1168;
constexpr int kSatelliteCombo = 1296;
constexpr int kSendShortMessageButton = 1390;
constexpr int kMessageField = 1402;
constexpr int kGoToButton = 1437;

struct TrackCommand {
    enum Needs { Nothing, Track };

    int id = 0;
    Needs needs = Nothing;
    std::function<void(int track)> run;  // gets the selected track; -1 only when it needs none
    std::function<bool()> available{};   // when given and false, the button stays disabled
};

// Adds the row, or replaces the one with the same id.
void RegisterTrackCommand(TrackCommand command);

// Does what pressing the button does, whether or not the layout shows it. An id without a row does nothing.
void RunTrackCommand(int id);

// False when pressing the button could do nothing: it has no row, or its plug-in is missing.
bool IsTrackCommandAvailable(int id);

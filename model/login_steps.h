// What the other subsystems do when a gateway log-in begins and ends. Each fills its own steps with SetStep.
#pragma once

#include "model/steps.h"

// The server has accepted the operator; user, level and organisation are set, no track or file has arrived yet.
enum class LoginStep {
    ShowControls,
    RestoreMenus,
    AwaitAlertRegions,
    LoadSupportList,
    AwaitObjects,
    ResetNamedPoints,
    ResetStops,
    TellPlugins,
    Count
};

// At a log-out and when the link is lost, while every table still stands: changed work is written to its files.
enum class SaveWorkStep { WindowPlaces, ClientObjects, Shapes, TextLabels, Count };

// The link is lost, and every table still stands: what the operator had is kept for him, see gateway/kept_work.h.
enum class LinkLossStep { KeepOptions, KeepVehicles, KeepOrders, KeepSelection, Count };

// The log-in is over. The server's files are deleted after these.
enum class EndLoginStep {
    ResetPlugins,
    CloseDbClients,
    CloseAlertWindows,  // whatever holds a track number
    CloseUnitWindows,
    CloseRouteWindows,
    ClearTrackPanels,
    DetachUnitPopups,
    CloseAlertRegions,
    FreeOverlays,
    CloseClientObjects,
    CloseShapes,
    CloseTextLabels,
    ClearNamedPoints,
    ClearStops,
    GiveUpRouteRequest,
    RestoreMenus,
    DiscardTracks,
    EmptyPanels,  // the organisation's tables are empty too
    Count
};

// What the other subsystems do when a gateway log-in begins and ends. Each fills its own steps with SetStep.
#pragma once

#include "model/steps.h"

// The server has accepted the operator; user, level and organisation are set, no track or file has arrived yet.
enum class LoginStep {
    ShowControls,
    RestoreMenus,
    TakeUpRoutes,
    AwaitAlertRegions,
    LoadSupportList,
    AskEngineLocks,
    AwaitObjects,
    ResetNamedPoints,
    TellPlugins,
    Count
};

// At a log-out and when the link is lost, while every table still stands: changed work is written to its files.
enum class SaveWorkStep { WindowPlaces, Objects, Count };

// The link is down, by a log-out or because it was lost. What the server has told is void; the vehicles stay.
enum class LinkDownStep {
    NoteOptions,
    ResetPlugins,
    CloseDbClients,
    FadeTrackList,
    DoubtOutputs,
    EmptyEngineLists,
    StopEventFetch,
    CloseAlertRegions,
    FreeOverlays,
    CloseObjects,
    ClearNamedPoints,
    ClearStops,
    GiveUpRouteRequest,
    Count
};

// The operator has logged out, or another one logs in after a lost link. His vehicles go, and all track numbers.
enum class EndLoginStep {
    DetachAlerts,
    DetachUnitPopups,
    ClearTrackPanels,
    CloseWindows,
    RestoreMenus,
    DropOrders,
    FreeBusLines,
    DiscardTracks,
    EmptyPanels,  // the organisation's tables are empty too
    Count
};

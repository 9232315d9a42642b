// What the subsystems do when something happens to the main window. Each event has a list of named steps that run in
// the order written here; a subsystem fills its own, SetStep(TickStep::Gateway, GatewayTick). A step that nobody fills
// does nothing.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <type_traits>

// While the main window is created and the progress window is up; the map lists are read, the panels do not exist yet.
enum class LoadStep {
    RoadShields,
    StopMark,
    PlaceTags,
    Landmarks,
    SymbolLibraries,
    ClientObjects,
    Shapes,
    TextLabels,
    NamedPoints,
    AlertRegions,
    PortLines,
    Count
};

// The main window stands with its menu and tool bar. The message loop runs next.
enum class StartStep {
    CreatePanels,  // before the view gets its size; the rest runs once the window is shown
    ShowTextLabels,
    EnableObjectButtons,
    ShowShapeNames,
    ShowStreetSigns,
    LoadNetwork,
    OpenSerialPorts,
    ReadValidIps,
    LoadPlugins,
    StartCompanion,
    CreateTooltip,
    Count
};

// Every 50 ms, also while a dialog is open.
enum class TickStep {
    PollSerialPorts,
    RetryApplicationDownload,
    BlinkRadiusEvents,
    RepaintPostponedTracks,
    RepaintEveryMinute,
    AlarmBeep,
    Gateway,
    CheckLineDepartures,
    Count
};

// Every second.
enum class SecondStep { TicketClock, CloseTrackSpeedWindow, ScheduleAdherence, Count };

// In LoadSettings. The first runs in any case, the others once a file was read.
enum class SettingsStep {
    OpenDbListener,
    TellPluginsZoneOffset,
    RequestCoolingStates,
    OpenLocalAlerts,
    RequestTemperatureText,
    RequestEventManagement,
    ShowStopLayers,
    Count
};

// The view was moved or zoomed, or the base map is about to be drawn anew.
enum class ViewStep {
    EnableTrackActionButtons,  // after every RecentreMap and SetMapScale
    ForgetShapeAnswers,        // these two before the base map is drawn
    ForgetSelectedAlertRegion,
    RequestServerMap,  // before it is drawn, when no vector map is shown at this scale
    TellPlugins,       // after it is drawn
    Count
};

// In SetMarkedPoint, whoever calls it; the marked point is the new one.
enum class MarkStep { ClosePointInfo, PlaceTrailer, SelectTrack, EnableNearPointButtons, EditRoute, Count };

// A click with the left button, after it has moved the marked point. Enter runs only the last.
enum class ClickStep { ShowStop, SelectTrack, SelectAlertRegion, Count };

// The operator leaves; the main window still exists.
enum class QuitStep { LogOut, DisconnectCompanionDb, CloseObjectTables, Count };

// The main window is gone.
enum class ShutdownStep {
    CloseDbClients,
    UnregisterDdeServer,
    CloseTracks,
    CloseSerialPorts,
    CloseNetwork,
    CloseClientObjects,
    CloseShapes,
    CloseTextLabels,
    CleanUpPlugins,
    FreeBusLines,
    CloseAlertRegions,
    FreeSymbolLibraries,
    FreeRoadShields,
    FreeStopMark,
    FreeStreetSigns,
    SavePlaceTags,
    FreeLandmarks,
    DestroyNotes,
    Count
};

// In the following lists a step returns true to say "done, go no further".

// A click with the right button, after it has moved the marked point.
enum class MenuStep { ShowStop, TrailerMenu, MapMenu, StopMenu, Count };

// A double click on the map, at the marked point.
enum class DoubleClickStep { RequestTrackUpdate, ShowIconInfo, ModifyShape, AlertRegionAction, Count };

// "Edit the selected item".
enum class EditStep { Icon, Shape, AlertRegion, TextLabel, Count };

template <typename Step>
inline std::array<std::function<bool()>, static_cast<size_t>(Step::Count)> gSteps;

template <typename Step>
inline constexpr bool kStepCanEnd =
    std::is_same_v<Step, MenuStep> || std::is_same_v<Step, DoubleClickStep> || std::is_same_v<Step, EditStep>;

// The function takes no arguments; its result counts only in the lists that can be ended.
template <typename Step, typename Function>
void SetStep(Step step, Function function) {
    gSteps<Step>[static_cast<size_t>(step)] = [function]() -> bool {
        if constexpr (kStepCanEnd<Step>) {
            return function();
        } else {
            function();
            return false;
        }
    };
}

// Runs the steps from first to last. Returns whether one of them ended the list.
template <typename Step>
bool RunSteps(Step first, Step last) {
    for (auto i = static_cast<size_t>(first); i <= static_cast<size_t>(last); ++i) {
        if (gSteps<Step>[i] && gSteps<Step>[i]()) return true;
    }
    return false;
}

template <typename Step>
bool RunStep(Step step) {
    return RunSteps(step, step);
}

template <typename Step>
bool RunSteps() {
    return RunSteps(Step{}, static_cast<Step>(gSteps<Step>.size() - 1));
}

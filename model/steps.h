// What the folders above do when something happens in one below them. Each event has a list of named steps that run in
// the order written here; a folder fills its own, SetStep(ViewStep::TellPlugins, TellNewView). A step that nobody fills
// does nothing. The events of the main window need no such list: see app/events.cpp.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <utility>

// The view was moved or zoomed, or the base map is about to be drawn anew.
enum class ViewStep {
    EnableTrackActionButtons,  // after every RecentreMap and SetMapScale
    ForgetShapeAnswers,        // these two before the base map is drawn
    ForgetSelectedAlertRegion,
    RequestServerMap,  // before it is drawn, when no vector map is shown at this scale
    TellPlugins,       // after it is drawn
    Count
};

// In SetMarkedPoint, when the operator has marked a place; the marked point is the new one.
enum class MarkStep { ClosePointInfo, EnableNearPointButtons, Count };

// The marked place, or what is known of it, has changed. The last three only when the operator has marked it.
enum class PlaceStep { ShowInStatusLine, ListNearestUnits, OfferToRegionEditor, OfferToUnit, OfferToSearch, Count };

// The operator goes to the place of an alarm, and wants to see the vehicles there.
enum class AlarmStep { EndReplay, Count };

// Another set of alert regions is open, or the set has changed.
enum class RegionStep { RefreshTables, Count };

template <typename Step>
inline std::array<std::function<void()>, static_cast<size_t>(Step::Count)> gSteps;

template <typename Step>
void SetStep(Step step, std::function<void()> function) {
    gSteps<Step>[static_cast<size_t>(step)] = std::move(function);
}

// Runs the steps from first to last.
template <typename Step>
void RunSteps(Step first, Step last) {
    for (auto i = static_cast<size_t>(first); i <= static_cast<size_t>(last); ++i)
        if (gSteps<Step>[i]) gSteps<Step>[i]();
}

template <typename Step>
void RunStep(Step step) {
    RunSteps(step, step);
}

template <typename Step>
void RunSteps() {
    RunSteps(Step{}, static_cast<Step>(gSteps<Step>.size() - 1));
}

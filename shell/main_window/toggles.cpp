// The options that menu items switch on and off, with what follows from them on the map and the tool bar.
#include "shell/main_window/toggles.h"

#include <variant>

#include "model/lifetime.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

namespace {

// A recording begins with an empty file; without a file it does not begin.
void ChooseMessageLogFile() {
    if (gLogQueuedMessages != kOptionOn) return;
    const std::string path = ChooseFileToSave(gMainWindow, kMessageLogFiles);
    if (path.empty()) {
        ToggleOption(gLogQueuedMessages, kCmdLogQueuedMessages);
        return;
    }
    gMessageLogFile = path;
    DeleteFile(path);
}

// Without the option, the next repeated message of a unit counts as its first again.
void ForgetShownWarnings() {
    if (gFirstRepeatedMessageOnly == kOptionOn) return;
    for (int track = 0; track < gTrackCount; ++track)
        if (IsLinkedUnit(gTracks[track]) && gTrackActivity[track].IsActive())
            gTrackActivity[track].eventWarningShown = false;
}

struct Toggle {
    int command;
    std::variant<uint8_t*, uint16_t*, int32_t*> option;
    bool saved = false;
    void (*then)() = nullptr;
    int toolButton = 0;
};

constexpr bool kSaved = true, kNotSaved = false;

const Toggle kToggles[] = {
    {kCmdStreetNames, &gStreetNamesOn, kNotSaved, RedrawBothMaps, kToolStreetNames},
    {kCmdStreetSigns, &gStreetSignsOn, kNotSaved, RedrawMap, kToolStreetSigns},
    {kCmdPlaceTags, &gPlaceTagsOn, kNotSaved, RedrawMap, kToolPlaceTags},
    {kCmdSites, &gSitesOn, kNotSaved, RedrawBothMaps},
    {kCmdOverlayLayer, &gOverlayLayerOn, kNotSaved, RedrawMap, kToolOverlays},
    {kCmdRasterLayer, &gRasterLayerOn, kNotSaved, RedrawBothMaps, kToolRaster},
    {kCmdShowLandmarks, &gShowLandmarks, kSaved, RecentreOnMarkedPoint},
    {kCmdStreetType, &gStreetTypeOn, kNotSaved, ShowMarkedPlace},
    {kCmdStreetNameTips, &gStreetNameTipsOn},

    {kCmdAlertAliases, &gAlertNameOption, kSaved, RedrawMap},
    {kCmdWatchStillInRegion, &gWatchStillInRegion, kSaved},
    {kCmdDragAlertRegion, &gDragAlertRegion, kNotSaved},
    {kCmdNewOrganisationRegions, &gNewOrganisationRegions, kNotSaved},
    {kCmdStopNumbersOnly, &gStopNumbersOnly, kSaved, RedrawMap},
    {kCmdRemoveStopNames, &gStopNamesRemoved, kNotSaved, RedrawMap},

    {kCmdSound, &gSoundOn, kSaved},
    {kCmdSoundOnce, &gPlaySoundOnce, kSaved},
    {kCmdIncomingMessages, &gShowIncomingMessages, kSaved},
    {kCmdSpecialEvents, &gShowSpecialEvents, kSaved},
    {kCmdHidePopups, &gHidePopups, kSaved},
    {kCmdPopupsMinimised, &gShowPopupsMinimised, kSaved},
    {kCmdLogQueuedMessages, &gLogQueuedMessages, kNotSaved, ChooseMessageLogFile},

    {kCmdRecordDgps, &gRecordDgpsFiles},
    {kCmdAutoActivate, &gAutoActivateUnits},
    {kCmdCaptureAll, &gCaptureAllVehicles, kSaved},
    {kCmdFirstRepeatedOnly, &gFirstRepeatedMessageOnly, kNotSaved, ForgetShownWarnings},
    {kCmdAutoReconnect, &gAutoReconnect, kSaved},
    {kCmdManualConnection, &gManualConnection, kSaved},
    {kCmdExtendedLogin, &gExtendedLogin},
};

constexpr std::pair<int, int16_t> kSensorCounts[] = {{kCmdTwoSensors, 2}, {kCmdFourSensors, 4}, {kCmdSevenSensors, 7}};

void Show(const Toggle& toggle) {
    const bool on = std::visit([](auto* option) { return *option == kOptionOn; }, toggle.option);
    CheckCommand(toggle.command, on);
    if (toggle.toolButton == kToolRaster) SetDlgItemText(gToolBarWindow, kToolRaster, on ? "RasterYBmp" : "RasterNBmp");
    if (toggle.toolButton != 0) PressToolButton(toggle.toolButton, on);
}

void Flip(const Toggle& toggle) {
    std::visit([&](auto* option) { ToggleOption(*option, toggle.command); }, toggle.option);
    Show(toggle);
    if (toggle.saved) NoteSettingsChanged();
    if (toggle.then) toggle.then();
}

void ChooseSensorCount(int16_t count) {
    gTempSensorCount = gTempSensorCount == count ? 0 : count;
    NoteSettingsChanged();
    ShowOptionsInMenu();
}

}  // namespace

void ToggleRasterLayer103() {
    RunCommand(kCmdStreetSigns);
}

void ToggleRasterLayer104() {
    RunCommand(kCmdPlaceTags);
}

void ToggleRasterDisplay() {
    RunCommand(kCmdRasterLayer);
}

void ShowOptionsInMenu() {
    for (const Toggle& toggle : kToggles) Show(toggle);
    for (const auto& [command, count] : kSensorCounts) CheckCommand(command, gTempSensorCount == count);
    CheckCommand(kCmdStatusPanel, gStatusPanelMode > 0);
    CheckCommand(kCmdNearestSetup, gNearestTrackOption != 0);
    CheckCommand(kCmdLocalAlerts, gUseLocalAlerts != 0);
    CheckCommand(kCmdAllStops, gAllStopsShown == kOptionOn);
    CheckCommand(kCmdMarkedStops, gMarkedStopsShown == kOptionOn);
    CheckCommand(kCmdCirclesAsSymbols, gCirclesAsSymbols == kOptionOn);
}

void RegisterToggles() {
    for (const Toggle& toggle : kToggles) SetCommand(toggle.command, [&toggle] { Flip(toggle); });
    for (const auto& sensors : kSensorCounts) SetCommand(sensors.first, [&] { ChooseSensorCount(sensors.second); });

    for (const Toggle& toggle : kToggles) std::visit([](auto* option) { BelongsToOperator{*option}; }, toggle.option);
    BelongsToOperator{gMessageLogFile};
    WhenOperatorChanges(ShowOptionsInMenu);
}

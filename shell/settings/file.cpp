// Saves and loads the files "settings" and "alerts.stp", and puts what was loaded into effect.
#include <cmath>
#include <cstdlib>
#include <utility>

#include "base/byte_writer.h"
#include "mapobjects/places/location_text.h"
#include "model/language.h"
#include "model/options.h"
#include "model/steps.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/toggles.h"
#include "shell/settings/record.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/messages.h"
#include "shell/view/reference_map.h"
#include "tracks/list/list.h"
#include "tracks/panel_layout.h"
#include "tracks/status/status.h"

namespace {

constexpr int kCannotSaveText = 593, kNoSettingsText = 594;

char UsualDistanceUnit() {
    return gHebrew ? 'K' : 'M';
}

void SetDateLetter(char letter) {
    gDateOrderAmerican = letter == 'A';
    gDateLetter = gDateOrderAmerican ? 'A' : 'E';
}

void SetDefaultsOfLanguage() {
    SetDateLetter(gHebrew ? 'E' : 'A');
    gDistanceUnit = UsualDistanceUnit();
}

void SetDefaultsForMissingFile() {
    SetDefaultsOfLanguage();
    gCoordinateFormat = {};
    gZoomFactor = 2.0;
    gStreetNameMaxScale = gRegionNameMaxScale = gMapScale;
    gLandmarkMaxScale = 10000;
    gLandmarkNameMaxScale = 1500;
    gReplayDisplayFlags = gTrackDisplayFlags = 0;
    gRefMapSavedRatio = 2.0;
    gRefMapFollows = 0;
    gRefMapKind = 3;
}

// An older or damaged file may hold values that the program cannot work with.
void TakeRecord(const std::string& record) {
    const double zoomFactor = gZoomFactor;
    UnpackSettings(record);
    SetDateLetter(gDateLetter);
    if (gZoomFactor <= 0) gZoomFactor = zoomFactor;
    if (gDistanceUnit != 'K' && gDistanceUnit != 'M') gDistanceUnit = UsualDistanceUnit();
    if (gRefMapFixedMiles == 0) gRefMapFixedMiles = 10;
    if (gRefMapKind < 1 || gRefMapKind > 3) gRefMapKind = 3;
    if (gNoContactMinutes <= 0) gNoContactMinutes = 900;
    if (gTrackListSortKey != 2 && gTrackListSortKey != 3) gTrackListSortKey = 1;
    if (gTrackListBackColor == 0) gTrackListBackColor = 231;
    if (gTempSensorCount != 2 && gTempSensorCount != 4 && gTempSensorCount != 7) gTempSensorCount = 0;
}

void ApplyToWindows() {
    gReferenceRatio = gRefMapSavedRatio;
    gReferenceScale = gReferenceRatio > 0 ? gReferenceRatio * gMapScale : gRefMapFixedMiles * kMetresPerScaleMile;
    ShowOptionsInMenu();
    FillScaleList();

    if (gStatusPanelMode <= 0) DestroyWindow(gTrackStatusWindow);
    const int changed = gSettingsChanged;  // laying out by the file changes nothing in it
    LayoutMapPanels();
    gSettingsChanged = changed;

    SetTrackListRowHeight();
    RefillTrackList();
    ZoomMapTo(gMapScale);
    UpdateLocationBox();
}

void ReadOwnRadioId() {
    const std::string bytes = ReadWholeFile("vhfiduser").value_or("");
    gOwnRadioId = bytes.size() >= 2 ? ByteReader(bytes).U16() : 1;
}

}  // namespace

void InitOptions() {
    SetDefaultsOfLanguage();
    gAutoZoomScale = gDistanceUnit == 'K' ? 1000 : 1600;
    gTimeZoneOffset = LocalZoneOffset();
}

bool SaveSettings() {
    if (ReplaceFile(kSettingsFile, PackSettings())) return true;
    PostMainWindowText(LoadResString(kCannotSaveText), kTransientMessage);
    return false;
}

void LoadSettings() {
    gTimeZoneOffset = LocalZoneOffset();
    RunStep(SettingsStep::OpenDbListener);
    ReadOwnRadioId();

    const std::string record = ReadWholeFile(kSettingsFile).value_or("");
    if (record.empty()) {
        PostIncomingMessage(LoadResString(kNoSettingsText), kTransientMessage);
        SetDefaultsForMissingFile();
        ApplyToWindows();
        return;
    }

    TakeRecord(record);
    ApplyToWindows();
    RunStep(SettingsStep::TellPluginsZoneOffset);
    if (gTempSensorCount != 0) RunStep(SettingsStep::RequestCoolingStates);
    if (gUseLocalAlerts != 0) RunStep(SettingsStep::OpenLocalAlerts);
    if (gTempSensorCount != 0) RunStep(SettingsStep::RequestTemperatureText);
    RunSteps(SettingsStep::RequestEventManagement, SettingsStep::ShowStopLayers);
}

bool SaveAlertSetup() {
    ByteWriter view;
    view.U32(gMapCentreLat).U32(gMapCentreLon).F64(gMapScale);
    if (ReplaceFile(kStartViewFile, AsText(view.bytes))) return true;
    MessageBox(gMainWindow, LoadResString(kCannotSaveText), "", MB_ICONERROR);
    return false;
}

bool LoadAlertSetup() {
    const std::string bytes = ReadWholeFile(kStartViewFile).value_or("");
    ByteReader view(bytes);
    const int64_t lat = view.I32(), lon = view.I32();
    const double scale = view.F64();
    const bool sound = view.Ok() && std::abs(lat) <= kPoleLatitude && lon >= 0 && lon <= kFullTurn &&
                       std::isfinite(scale) && scale > 0;

    gMapCentreLat = sound ? static_cast<int32_t>(lat) : kDefaultCentreLat;
    gMapCentreLon = sound ? static_cast<int32_t>(lon) : kDefaultCentreLon;
    ZoomMapTo(sound ? scale : kDefaultMapScale);
    UpdateLocationBox();
    return sound;
}

// Takes over the settings of a log-in: each part of the program is told what concerns it.
#include "app/settings.h"

#include <cmath>
#include <cstdlib>
#include <utility>

#include "alerts/regions/sets.h"
#include "app/register.h"
#include "base/byte_reader.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "integration/clients/server.h"
#include "mapobjects/points/stops.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/zone.h"
#include "platform/file.h"
#include "platform/window.h"
#include "requests/plugins/lifecycle.h"
#include "shell/main_window/toggles.h"
#include "shell/settings/record.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/view/reference_map.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/panel_layout.h"
#include "tracks/status/status.h"

namespace {

constexpr int kNoSettingsText = 594;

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
    ShowMarkedPlace();
}

void ReadOwnRadioId() {
    const std::string bytes = ReadWholeFile("vhfiduser").value_or("");
    gOwnRadioId = bytes.size() >= 2 ? ByteReader(bytes).U16() : 1;
}

}  // namespace

void InitOptions() {
    SetDefaultsOfLanguage();
    gAutoZoomScale = gDistanceUnit == 'K' ? 1000 : 1600;
    TakeComputerZone();
}

void LoadSettings() {
    static std::string owner;  // of the offset, which he may have set himself
    std::exchange(owner, gUserName) == gUserName ? void(FollowComputerZone()) : TakeComputerZone();
    OpenDbListenSocket();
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
    TellPluginsZoneOffset();
    if (gTempSensorCount != 0) RequestCoolingStates();
    if (gUseLocalAlerts != 0) OpenChosenSet();
    if (gTempSensorCount != 0) RequestTemperatureText();
    RequestEventManagement();
    ShowStoredLayers();
}

bool LoadAlertSetup() {
    const std::string bytes = ReadWholeFile(kStartViewFile).value_or("");
    ByteReader view(bytes);
    const int64_t lat = view.I32(), lon = view.I32();
    const double scale = view.F64();
    const bool sound = view.Ok() && std::abs(lat) <= kPoleLatitude && lon >= 0 && lon <= kFullTurn &&
                       std::isfinite(scale) && scale > 0;

    SetMapCentre(sound ? static_cast<int32_t>(lat) : kDefaultCentreLat,
                 sound ? static_cast<int32_t>(lon) : kDefaultCentreLon);
    ZoomMapTo(sound ? scale : kDefaultMapScale);
    ShowMarkedPlace();
    return sound;
}

void RegisterSettings() {
    SetServerFileReader(kStartViewFile, [] { LoadAlertSetup(); });
    SetServerFileReader(kSettingsFile, [] {
        LoadSettings();
        gSettingsChanged = 0;
    });
}

// Takes over the settings of a log-in: each part of the program is told what concerns it.
#include "app/settings.h"

#include <cmath>
#include <cstdlib>
#include <utility>

#include "alerts/regions/sets.h"
#include "app/register.h"
#include "app/users.h"
#include "base/byte_reader.h"
#include "base/geo/angles.h"
#include "gateway/files/unsent.h"
#include "gateway/kept_work.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "integration/clients/server.h"
#include "integration/plugins/host.h"
#include "mapobjects/map_places.h"
#include "mapobjects/points/stops.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/login_steps.h"
#include "model/zone.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/window.h"
#include "routes/lines/diagram.h"
#include "routes/schedules/late_lines.h"
#include "shell/main_window/toggles.h"
#include "shell/settings/record.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/view/reference_map.h"
#include "shell/windows/time_picker.h"
#include "tracks/controls/panel_layout.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/locations/locations.h"
#include "tracks/locations/still_in_alerts.h"
#include "tracks/locations/trailers.h"

namespace {

constexpr int kNoSettingsText = 594;

char UsualDistanceUnit() {
    return gHebrew ? 'K' : 'M';
}

void SetDateLetter(char letter) {
    gDateOrderAmerican = letter == 'A';
    gDateLetter = gDateOrderAmerican ? 'A' : 'E';
}

void SetDefaultsForMissingFile() {
    RestoreFirstSettings();
    SetDateLetter(gDateLetter);
    gStreetNameMaxScale = gRegionNameMaxScale = gMapScale;
}

// An older or damaged file may hold values that the program cannot work with.
void TakeRecord(const std::string& record) {
    const double zoomFactor = gZoomFactor;
    UnpackSettings(record);
    SetDateLetter(gDateLetter);
    if (gZoomFactor <= 0) gZoomFactor = zoomFactor;
    if (gCoordinateFormat.style > kGridMetres) gCoordinateFormat.style = 0;
    if (gDistanceUnit != 'K' && gDistanceUnit != 'M') gDistanceUnit = UsualDistanceUnit();
    if (gRefMapFixedMiles == 0) gRefMapFixedMiles = 10;
    if (gRefMapKind < 1 || gRefMapKind > 3) gRefMapKind = 3;
    if (gNoContactMinutes <= 0) gNoContactMinutes = 900;
    if (gTrackListSortKey != 2 && gTrackListSortKey != 3) gTrackListSortKey = 1;
    if (gTrackListBackColor == 0) gTrackListBackColor = 231;
    if (gTempSensorCount != 2 && gTempSensorCount != 4 && gTempSensorCount != 7) gTempSensorCount = 0;
}

bool gStartViewShown = false;  // the operator's; his link may be lost before it has arrived

void ApplyToWindows() {
    gReferenceRatio = gRefMapSavedRatio;
    if (!gReferenceWindow || !gRefMapFollows)  // one that follows a track keeps its width
        gReferenceScale = gReferenceRatio > 0 ? gReferenceRatio * gMapScale : gRefMapFixedMiles * kMetresPerScaleMile;
    ShowOptionsInMenu();
    FillScaleList();

    const int changed = gSettingsChanged;  // laying out by the file changes nothing in it
    LayoutMapPanels(MiddleOfMap());        // the operator has it where he wants it
    gSettingsChanged = changed;

    SetTrackListRowHeight();
    RefillTrackList();
    ShowMarkedPlace();
}

// As they were when the link was lost. What the operator has changed since then goes into the file that comes after it.
std::string gOptionsAtLoss;
const BelongsToOperator kOwner{gOptionsAtLoss, gStartViewShown};

void KeepOptions() {
    if (gOptionsAtLoss.empty()) gOptionsAtLoss = PackSettings();
}

void TakeUpChangesSinceLoss() {
    const std::string before = std::exchange(gOptionsAtLoss, ""), now = PackSettings();
    if (!IsReturnAfterLoss() || before.empty() || AreSameSettings(before, now)) return;
    const std::string stored = ReadWholeFile(kSettingsFile).value_or("");
    const bool areOptionsChanged = gSettingsChanged || IsUnsent(kSettingsFile);
    MarkServerFileChanged(kSettingsFile);
    ReplaceFile(kSettingsFile, MergeSettings(before, now, stored.empty() ? before : stored));
    if (!areOptionsChanged) QueueFileUpload(kSettingsFile);  // the place of a window is kept without a question
}

}  // namespace

void InitOptions() {
    SetDateLetter(gHebrew ? 'E' : 'A');
    gDistanceUnit = UsualDistanceUnit();
    gAutoZoomScale = gDistanceUnit == 'K' ? 1000 : 1600;
    TakeComputerZone();
}

void LoadSettings() {
    if (HasComputerZoneChanged()) TakeComputerZone();
    OpenDbListenSocket();
    ReadOwnRadioId();

    const std::string record = ReadWholeFile(kSettingsFile).value_or("");
    if (record.empty()) {
        PostIncomingMessage(LoadResString(kNoSettingsText), kTransientMessage);
        SetDefaultsForMissingFile();
    } else {
        TakeRecord(record);
    }
    ApplyToWindows();
    TellPluginsZoneOffset();
    OpenChosenSet();
    if (record.empty()) return;
    if (gTempSensorCount != 0) {
        RequestCoolingStates();
        RequestTemperatureText();
    }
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

    const GeoPoint place{sound ? int32_t(lat) : kDefaultCentreLat, sound ? int32_t(lon) : kDefaultCentreLon};
    ZoomMapOn(place, sound ? scale : kDefaultMapScale, MarkedBy::Program);
    if (!sound) ShowFirstMapIfNoneIsInView();
    return sound;
}

// Where both stations have changed the same option, the last one counts.
bool MergeSettingsFile(const std::string& file, const FileVersions& versions, Disputes&) {
    const auto read = [&](const std::string& folder) { return ReadWholeFile(folder + file).value_or(""); };
    return ReplaceFile(versions.theirs + file,
                       MergeSettings(read(versions.before), read(versions.ours), read(versions.theirs)));
}

// Of windows that are still open.
void NoteWindowPlaces() {
    const std::pair<HWND, RECT*> places[] = {
        {gReferenceWindow, &gRefMapRect},
        {gStillInAlertsWindow, &gStillInAlertsRect},
        {FindDialog("ROUTEOPERATION"), &gRouteOperationRect},
        {FindDialog("ROUTESTATUS"), &gRouteStatusRect},
        {gTrailerInfoWindow, &gTrailerInfoRect},
        {gLateLinesWindow, &gLateLinesRect},
        {gDiagramWindow, &gDiagramRect},
        {gLocationsWindow, &gLocationsRect},
        {FindDialog("EVENTMANAGEMENTUSER"), &gEventMessagesRect},
        {FindDialog("EVENTMANAGEMENTUSERPOPUP"), &gEventPopupRect},
    };
    for (const auto& [window, place] : places)
        if (IsWindow(window) && !IsIconic(window) && !IsZoomed(window)) GetWindowRect(window, place);
}

void ShowFirstMapIfNoneIsInView() {
    const MapBounds view = MainViewBox();
    const auto inView = [&](const auto& map) { return MapMeetsView(map.box, view); };
    if (gVectorMapList.empty() || gVectorMapList[0].box == kNoMapBounds) return;
    if (std::ranges::none_of(gVectorMapList, inView) && std::ranges::none_of(gRasterMapList, inView))
        ShowBoxOnMap(gVectorMapList[0].box, MarkedBy::Program);
}

void RegisterSettings() {
    WhenOperatorChanges(InitOptions);
    WhenOperatorChanges(RestoreFirstSettings);
    SetStep(SaveWorkStep::WindowPlaces, NoteWindowPlaces);
    SetServerFileMerger(kSettingsFile, MergeSettingsFile);
    SetServerFileReader(kStartViewFile, [] {
        // After a lost link the operator has the map where he wants it.
        if (!std::exchange(gStartViewShown, true) || !IsReturnAfterLoss()) LoadAlertSetup();
    });
    SetStep(LinkDownStep::NoteOptions, KeepOptions);
    SetServerFileReader(kSettingsFile, [] {
        // Without his own, an operator has no use for those that another one has left by a crash.
        if (!HasServerFileArrived(kSettingsFile) && !IsReturnAfterLoss()) DeleteFile(kSettingsFile);
        TakeUpChangesSinceLoss();
        ChangeTimeFormat(LoadSettings);  // which he may have changed at another station
        gSettingsChanged = 0;
    });
}

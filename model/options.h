// Every option of the operator. Most are kept in the file "settings" (see shell/settings/record.cpp for its bytes).
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/types.h"

// An option that a menu item flips holds the item's check state, here and in the file.
inline constexpr int kOptionOn = 8;
inline constexpr int kOptionOff = 0;

// To be called by whoever changes a saved option: the file "settings" is then written, and offered to the server.
inline int gSettingsChanged = 0;
inline void NoteSettingsChanged() {
    gSettingsChanged = 1;
}

// Positions, times and distances.
struct CoordinateFormat {
    int8_t datum = -1;  // index into the list of datums; -1 = none
    uint8_t style = 0;  // 0 whole seconds, 1 hundredths of seconds, 2 decimal minutes, 3 decimal degrees, 4 grid
};
inline CoordinateFormat gCoordinateFormat;
inline constexpr uint8_t kTwelveHourClock = 2;  // bit of gTimeDisplayFlags
inline uint8_t gTimeDisplayFlags = 0;
inline char gDateLetter = 'A';           // 'A' month first, 'E' day first
inline uint16_t gDateOrderAmerican = 1;  // 1 exactly when gDateLetter is 'A'
inline int32_t gTimeZoneOffset = 0;      // seconds to add to universal time now; see zone.h
inline char gDistanceUnit = 'M';         // 'K' kilometres, 'M' miles

// The main map. A "max scale" is the map width in metres above which the thing is hidden.
inline double gZoomFactor = 2.0;
inline int32_t gAutoZoomScale = 1600;  // map width after "Auto Zoom"; not saved
inline double gStreetNameMaxScale = 16894.5;
inline double gLandmarkMaxScale = 10000.0;
inline double gLandmarkNameMaxScale = 1500.0;
inline double gRegionNameMaxScale = 16894.5;
inline uint16_t gShowLandmarks = kOptionOff;
inline std::string gProjectionFile;  // default projection of shape files
inline std::string gAddressStreet;   // street last typed in the address dialog

// Map layers and helps that the menu switches; not saved.
inline uint16_t gStreetNamesOn = kOptionOn;
inline uint16_t gStreetSignsOn = kOptionOff;
inline uint16_t gPlaceTagsOn = kOptionOff;  // "City names"
inline uint16_t gSitesOn = kOptionOff;      // names of polygons
inline uint16_t gOverlayLayerOn = kOptionOn;
inline uint16_t gRasterLayerOn = kOptionOff;
inline uint16_t gStreetTypeOn = kOptionOff;  // the status line names the type of the street
inline uint16_t gStreetNameTipsOn = kOptionOff;

// The reference map.
inline double gRefMapSavedRatio = 2.0;  // its width as a multiple of the main map's; 0 = gRefMapFixedMiles
inline uint16_t gRefMapFixedMiles = 10;
inline uint8_t gRefMapFollows = 0;
inline uint8_t gRefMapKind = 3;  // 1 raster maps, 2 vector maps, 3 as the main map

// Tracks on the map.
inline uint8_t gTrackDisplayFlags = 0;   // 1 direction, 2 joined points
inline uint8_t gReplayDisplayFlags = 0;  // the same, and 4 addresses in the text export
inline uint16_t gTrackTailMode = kOptionOff;
inline int32_t gMinTrailSpacing = 0;  // metres
inline std::array<uint8_t, 9> gTrackLabelItems{};
inline uint16_t gTrackColorMode = 0;            // 0 none, 1 area, 2 office, 3 vehicle type
inline std::array<int32_t, 25> gGroupColors{};  // palette indices
inline int16_t gStopMarkMinutes = 0;
inline uint8_t gNearestTrackOption = 0;
inline int32_t gNearestLimit = 0;  // in gDistanceUnit; 99999 = none
inline int32_t gNearestCount = 0;  // 0 = all

// The track list and the status strip.
inline int32_t gListBlinkEnabled = 0;
inline int16_t gNoContactMinutes = 900;
inline uint8_t gTrackListShowName = 1;
inline uint8_t gTrackListShowDriver = 0;
inline uint8_t gTrackListShowLine = 0;
inline uint8_t gTrackListShowTrailer = 0;
inline uint8_t gTrackListLargeRows = 0;
inline uint8_t gTrackListSortKey = 1;      // 1 name, 2 driver, 3 line
inline int32_t gTrackListBackColor = 231;  // palette index of white
inline int16_t gStatusPanelMode = 0;       // the status strip is open when above 0
inline int16_t gStatusInputChoice = 0;
inline int8_t gAreaCount = 0;  // columns of the areas window: 0 or 1 = 8, 2 = 16, 3 = 24, 4 = 32

// Sounds, messages and pop-up windows.
inline uint16_t gSoundOn = kOptionOn;
inline int32_t gPlaySoundOnce = kOptionOff;
inline uint16_t gShowIncomingMessages = kOptionOn;
inline int32_t gShowSpecialEvents = kOptionOn;
inline int32_t gShowPopupsMinimised = kOptionOff;
inline int32_t gHidePopups = kOptionOff;

// Alert regions. At most one of the local and the organisation set is open; with neither, the user's own.
inline int32_t gUseLocalAlerts = kOptionOff;
inline int32_t gUseOrganisationAlerts = kOptionOff;    // not saved
inline uint16_t gNewOrganisationRegions = kOptionOff;  // not saved
inline uint16_t gDragAlertRegion = kOptionOff;         // not saved
inline uint8_t gAlertNameOption = kOptionOff;          // regions show their display names
inline uint8_t gCirclesAsSymbols = kOptionOff;
inline uint16_t gWatchStillInRegion = kOptionOff;
inline std::array<std::array<std::string, 10>, 2> gAlertGroupNames;  // at most 19 bytes each
inline std::array<std::array<uint8_t, 10>, 2> gAlertGroupShown{
    {{1, 1, 1, 1, 1, 1, 1, 1, 1, 1}, {1, 1, 1, 1, 1, 1, 1, 1, 1, 1}}};

// Units.
inline int16_t gTempSensorCount = 0;  // 0, 2, 4 or 7
inline uint8_t gLogTemperatureEvents = 0;
inline uint16_t gShowEngineEvents = 0;
inline uint16_t gShowEngineFaults = 0;
inline uint16_t gAutoShowEngineReadings = 0;
inline uint8_t gUnitMileageOption = 0;
inline uint8_t gOffDelayOption = 0;
inline uint16_t gCaptureAllVehicles = kOptionOff;

// Units; not saved in "settings".
inline uint16_t gOwnRadioId = 1;  // of the file "vhfiduser"
inline uint16_t gAutoActivateUnits = kOptionOff;
inline uint16_t gAutoHistoryFetch = kOptionOff;
inline uint16_t gFirstRepeatedMessageOnly = kOptionOff;
inline uint16_t gRecordDgpsFiles = kOptionOff;
inline uint16_t gLogQueuedMessages = kOptionOff;

// The gateway and the database clients.
inline uint16_t gAutoReconnect = kOptionOn;
inline uint16_t gManualConnection = kOptionOff;
inline uint16_t gExtendedLogin = kOptionOff;  // not saved
inline uint8_t gDbTrafficLog = 0;
inline uint8_t gDbBackUp = 0;

// Bus lines, stops and schedules.
inline uint8_t gAllStopsShown = kOptionOff;
inline uint8_t gMarkedStopsShown = kOptionOff;
inline uint8_t gStopNumbersOnly = kOptionOff;
inline uint8_t gStopNamesRemoved = kOptionOff;  // not saved
inline uint8_t gShowLateEarlyWindow = 0;
inline uint8_t gShowRouteSchedAlerts = 0;
inline uint8_t gLateDepartureAlerts = 0;
inline int32_t gLateDepartureAlertSeconds = 0;
inline int32_t gNextTripDelaySeconds = 0;
inline int32_t gEarlyAlertSeconds = 0;
inline int32_t gLineClusterFilter = 0;  // 0 = all
inline int32_t gDiagramShowNames = 0;
inline int32_t gDiagramRouteOnMap = 0;

// Where windows last stood on the screen; all 0 = not known.
inline RECT gRefMapRect{};
inline RECT gSavedTrackListRect{};
inline RECT gStillInAlertsRect{};
inline RECT gRouteOperationRect{};
inline RECT gRouteStatusRect{};
inline RECT gTrailerInfoRect{};
inline RECT gLateLinesRect{};
inline RECT gDiagramRect{};
inline RECT gLocationsRect{};
inline RECT gEventMessagesRect{};
inline RECT gEventPopupRect{};

inline constexpr char kSettingsFile[] = "settings", kStartViewFile[] = "alerts.stp";

// Bits of gTrackDisplayFlags and gReplayDisplayFlags.
constexpr uint8_t kShowDirection = 1;

// Where settings commands are recorded while "Record settings" is on; empty for nowhere.
inline std::string gMessageLogFile;

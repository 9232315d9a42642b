// The commands of the main window: menu, accelerators and pop-up menus. A subsystem fills its own rows with SetCommand.
// Commands that only open a window are listed in command_windows.cpp and come alive when its template is registered.
// The menu shows a command without an owner in grey.
#pragma once

#include <functional>
#include <string>

#include "platform/types.h"

enum Command : int {
    // View
    kCmdStreetNameTips = 240,
    kCmdPrint = 157,
    kCmdCopyRegion = 155,
    kCmdCopyAll = 156,
    kCmdExit = 113,

    // Map
    kCmdSelectRaster = 106,
    kCmdPathDistance = 158,
    kCmdZoomIn = 204,
    kCmdZoomOut = 205,
    kCmdZoomToRectangle = 105,
    kCmdZoomToSigns = 207,
    kCmdCentreMap = 101,
    kCmdCentreOnMark = 241,
    kCmdStreetNames = 102,
    kCmdStreetSigns = 103,
    kCmdPlaceTags = 104,
    kCmdSites = 109,
    kCmdOverlayLayer = 200,
    kCmdReferenceMap = 121,
    kCmdRasterLayer = 214,
    kCmdStreetType = 122,
    kCmdNewTag = 130,
    kCmdDeleteTag = 131,
    kCmdAddStreetSign = 132,
    kCmdDeleteStreetSigns = 133,
    kCmdPanNorth = 261,
    kCmdPanSouth = 262,
    kCmdPanEast = 263,
    kCmdPanWest = 264,
    kCmdAutoZoom = 1511,
    kCmdSelectUnitsByArea = 2380,

    // Go to
    kCmdGoToAddress = 107,
    kCmdGoToLatLon = 108,
    kCmdGoToCity = 114,
    kCmdGoToSite = 213,
    kCmdGoToLandmark = 309,
    kCmdGoToIcon = 137,
    kCmdGoToShape = 150,
    kCmdGoToAlertRegion = 223,
    kCmdNearestIcon = 210,
    kCmdNearestShape = 211,
    kCmdNearestTrack = 212,
    kCmdNearestAlertRegion = 224,
    kCmdPlanRoute = 346,
    kCmdDeletePlannedRoute = 392,
    kCmdShowPlannedRoute = 393,

    // Tracking
    kCmdPortSetup = 127,
    kCmdTrackAction = 135,
    kCmdSelfTrack = 230,
    kCmdTrackSetup = 134,
    kCmdRenameTrack = 289,
    kCmdAssociateTrack = 373,
    kCmdMessageList = 215,
    kCmdMessages = 566,
    kCmdHistoryReports = 172,
    kCmdTravelDistance = 182,
    kCmdAirTimeUsage = 283,
    kCmdQuickStatus = 116,
    kCmdMergeHistories = 270,
    kCmdArchiveHistory = 271,
    kCmdRestoreHistory = 272,
    kCmdPurgeHistory = 273,
    kCmdWriteTrackList = 286,
    kCmdFindTrack = 379,
    kCmdFindTrackOrDriver = 948,
    kCmdTickets = 2312,
    kCmdDgpsBaseStation = 124,
    kCmdCorrectHistory = 125,
    kCmdInmarsat = 594,
    kCmdRadioId = 345,

    // Alert regions
    kCmdLocalAlerts = 291,
    kCmdImportAlertNames = 293,
    kCmdImportLocalAlertNames = 303,
    kCmdSaveOrganisationCircles = 304,
    kCmdOrganisationAlerts = 305,
    kCmdFetchOrganisationAlerts = 306,
    kCmdNewOrganisationRegions = 307,
    kCmdAnnounceAlertRegions = 395,
    kCmdNewAlertRegion = 219,
    kCmdEditAlertRegion = 220,
    kCmdDeleteAlertByName = 295,
    kCmdDeleteAlertAtMark = 296,
    kCmdMergeAlerts = 357,
    kCmdHideAlertRegions = 221,
    kCmdAlertGroups = 292,
    kCmdAlertAliases = 294,
    kCmdShapeNames = 168,
    kCmdAlertNameThreshold = 356,
    kCmdCirclesAsSymbols = 354,
    kCmdWatchStillInRegion = 301,
    kCmdStillInRegionList = 300,
    kCmdDragAlertRegion = 253,
    kCmdSaveAllOrganisationCircles = 380,

    // Other files of alert regions; these have no menu item
    kCmdNewAlertFile = 192,
    kCmdOpenAlertFile = 193,
    kCmdNewOtherAlertFile = 196,
    kCmdOpenOtherAlertFile = 198,
    kCmdImportAlertFileNames = 246,
    kCmdNewAlertFolder = 197,
    kCmdNewOtherAlertFolder = 199,

    // Routes
    kCmdNewRoute = 567,
    kCmdOpenRoute = 169,
    kCmdEditRoute = 170,
    kCmdSaveRoute = 331,
    kCmdFetchRoutes = 387,
    kCmdSendRoutes = 388,
    kCmdShowSelectedRoutes = 383,
    kCmdSelectRoutes = 384,
    kCmdAllStops = 397,
    kCmdMarkedStops = 398,
    kCmdStopNumbersOnly = 355,
    kCmdRemoveStopNames = 394,
    kCmdLineDiagram = 340,
    kCmdRuler = 400,
    kCmdCurrentSchedule = 239,
    kCmdEndSchedule = 667,

    // Overlays
    kCmdNewObjectFile = 159,
    kCmdOpenObjectFile = 160,
    kCmdSaveObjects = 161,
    kCmdSaveObjectsAs = 162,
    kCmdEditSelected = 227,
    kCmdNewIcon = 138,
    kCmdEditIcon = 139,
    kCmdIconInfo = 142,
    kCmdDeleteIcon = 136,
    kCmdIconNames = 143,
    kCmdHideIcons = 144,
    kCmdPlaceIcons = 140,
    kCmdNewShape = 147,
    kCmdEditShape = 148,
    kCmdShapeInfo = 151,
    kCmdDeleteShape = 153,
    kCmdHideShapes = 146,
    kCmdPlaceShapes = 149,
    kCmdNewText = 164,
    kCmdEditText = 165,
    kCmdDeleteText = 166,
    kCmdHideTexts = 167,
    kCmdOpenShapefile = 339,
    kCmdProjectionFile = 341,

    // Settings
    kCmdReportProgram = 308,
    kCmdTimeFormat = 229,
    kCmdTextEditor = 175,
    kCmdSwitchTexts1000 = 390,
    kCmdSwitchTexts = 216,
    kCmdVectorMaps = 201,
    kCmdRasterMaps = 202,
    kCmdAutoZoomScale = 217,
    kCmdReplaceCity = 234,
    kCmdCoordinateFormat = 208,
    kCmdShowLandmarks = 330,
    kCmdLandmarkLegend = 586,
    kCmdLandmarkThreshold = 231,
    kCmdReferenceMapScale = 209,
    kCmdDistanceUnit = 126,
    kCmdZoomFactor = 206,
    kCmdStreetLegend = 111,
    kCmdStreetNameThreshold = 218,
    kCmdTrackDisplay = 184,
    kCmdReplayDisplay = 233,
    kCmdTrackLabels = 2311,
    kCmdTrackColors = 381,
    kCmdTrackListSetup = 358,
    kCmdStatusPanel = 336,
    kCmdLostTrackTime = 2301,
    kCmdNearestSetup = 256,
    kCmdTwoSensors = 374,
    kCmdFourSensors = 375,
    kCmdSevenSensors = 376,
    kCmdSpecialEvents = 347,
    kCmdSound = 249,
    kCmdSoundOnce = 372,
    kCmdIncomingMessages = 250,
    kCmdHidePopups = 359,
    kCmdSensorNames = 360,
    kCmdPopupsMinimised = 352,
    kCmdExclusiveTracks = 353,
    kCmdDbDebug = 277,
    kCmdButtonLayouts = 183,
    kCmdLogQueuedMessages = 278,
    kCmdUsers = 187,
    kCmdChangeUser = 259,

    // Options without a menu item
    kCmdRecordDgps = 191,
    kCmdAutoActivate = 269,
    kCmdCaptureAll = 285,
    kCmdFirstRepeatedOnly = 287,
    kCmdAutoReconnect = 299,
    kCmdManualConnection = 302,
    kCmdExtendedLogin = 335,
    kCmdAutoHistoryFetch = 2261,

    // Network
    kCmdConnect = 564,
    kCmdDisconnect = 565,
    kCmdSaveOnServer = 338,
    kCmdGatewayTalk = 178,
    kCmdChangePassword = 282,
    kCmdAccounts = 572,
    kCmdValidIps = 257,
    kCmdAuthorize = 563,
    kCmdLogins = 946,
    kCmdUnitIpServer = 288,

    // Help
    kCmdAbout = 100,
    kCmdHelp = 228,
    kCmdWebSupport = 382,
    kCmdRemoteSupport = 386,

    // Pop-up menus of the map
    kCmdPickedTrackStatus = 1300,
    kCmdPickedTrackControl = 1301,
    kCmdPickedTrackPoll = 1302,
    kCmdPickedTrackMessage = 1303,
    kCmdPickedTrackShutDown = 1430,
    kCmdPickedTrackRoute = 947,
    kCmdPickedTrackInfoFile = 2309,
    kCmdPickedTrackPluginMessage = 2379,
    kCmdNearestUnits = 1618,
    kCmdUpdateQuery = 2304,
    kCmdNewQuery = 2305,
    kCmdNewCatQuery = 2306,
    kCmdNewCombinedQuery = 2308,
    kCmdClearQuery = 2307,
    kCmdMoveTrailer = 2313,
    kCmdRemoveNamedPoint = 2314,
    kCmdSignInfo = 2374,
    kCmdPlannerByVehicle = 2381,
    kCmdPlannerByBlock = 2382,
    kCmdPlannerByRoute = 2383,
    kCmdMessageUnitsInView = 2384,

    // Blocks of 1,000 ids that carry the number of a track or an item
    kCmdTrackStatusBlock = 10000,
    kCmdTrackControlBlock = 20000,
    kCmdIconBlock = 30000,
    kCmdShapeBlock = 40000,
    kCmdGoToTrackBlock = 50000,
    kCmdPortMonitorBlock = 60000,
};

void SetCommand(int command, std::function<void()> run);
void SetCommandBlock(int first, std::function<void(int number)> run);
bool HasCommand(int command);

// Runs a command now; false when it has no owner.
bool RunCommand(int command);

// Runs it from the message loop.
void PostCommand(int command);

// The state of a command's menu item.
void EnableCommand(int command, bool enabled);
void CheckCommand(int command, bool checked);
void SetCommandText(int command, const std::string& text);

// Greys or enables the whole submenu that holds the command.
void EnableSubMenuOf(int command, bool enabled);

// The menu or submenu that directly holds the command; null when none does.
HMENU FindMenuItemOwner(HMENU menu, int command);

// Finds the menu that holds a submenu, and its position there.
bool FindSubMenuParent(HMENU menu, HMENU subMenu, HMENU& parent, int& position);

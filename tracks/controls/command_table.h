// The buttons of the controls panel that do something. A button is one row here; its name stands for it everywhere
// else.
#pragma once

#include <array>

#include "tracks/replay/buttons.h"

constexpr CommandButton kConfigButton{"Config", "SettingsBmp", 447, 1060};
constexpr CommandButton kLiveQueryButton{"Live Query", "LiveQueryBmp", 1067, 1061};
constexpr CommandButton kPositionHistoryButton{"Position History", "PosHistoryBmp", 1391, 1062};
constexpr CommandButton kSendShortMessageButton{"Send Short Message", "SendShortMessageBmp", 1390, 1064};
constexpr CommandButton kSendLongMessageButton{"Send Long Message", "SendLongMessageBmp", 1399, 1087};
constexpr CommandButton kGoToTrackButton{"Go To", "GoToBmp", 1437, 1065};
constexpr CommandButton kMovementControlButton{"Movement Control", "MovementBmp", 1392, 1066};
constexpr CommandButton kFollowButton{"Follow", "FollowBmp", 179, 1067};
constexpr CommandButton kStatusButton{"Status", "StatusBmp", 181, 1068};
constexpr CommandButton kActivateButton{"Activate", "ActivateBmp", 171, 1080};
constexpr CommandButton kDeactivateButton{"Deactivate", "DeactivateBmp", 173, 1081};
constexpr CommandButton kSwitchesButton{"Switches", "SwitchesBmp", 1104, 1069};
constexpr CommandButton kGpsHealthButton{"GPS/RSSI Health", "GPSHelthBmp", 1395, 1072};
constexpr CommandButton kRoutesAndAlertsButton{"Route/Alert Management", "RouteBmp", 1396, 1073};
constexpr CommandButton kSendListButton{"Send List", "SendListBmp", 1016, 1074};
constexpr CommandButton kFetchEventsButton{"Fetch Events", "FetchEventsBmp", 1153, 1078};
constexpr CommandButton kTestDemoButton{"Test Demo", "Test1Bmp", 174, 1079};
constexpr CommandButton kActivateAllButton{"ActivatAll", "ActivateAllBmp", 1063, 1088};
constexpr CommandButton kDeactivateAllButton{"DeactivatAll", "DeactivateAllBmp", 1064, 1086};
constexpr CommandButton kMessageField{"Text Message", "ZoomAreaBmp", 1402, 1085};
constexpr CommandButton kStartEventButton{"Start Event", "StartEventBmp", 1065, 1089};
constexpr CommandButton kCloseEventButton{"Close Event", "CloseEventBmp", 1066, 1090};
constexpr CommandButton kSendAlertButton{"Send Alert", "SendAlertBmp", 1069, 1092};
constexpr CommandButton kBroadcastTextButton{"Broadcast Message", "BroadCastBmp", 1068, 1091};
constexpr CommandButton kSendMissionButton{"Send Mission", "SendMissionBmp", 1070, 1107};
constexpr CommandButton kHistoryReportButton{"History Report", "HistoryReportBmp", 1105, 1108};
constexpr CommandButton kVoiceButton{"Voice Connection", "VoiceBmp", 1406, 1109};
constexpr CommandButton kInputSettingsButton{"Input Settings", "InputSettingsBmp", 1154, 1110};
constexpr CommandButton kInputStatusButton{"Input Status", "InputStatusBmp", 1156, 1111};
constexpr CommandButton kMileageButton{"Get Mileage", "GetMilageBmp", 1157, 1113};
constexpr CommandButton kSatelliteCombo{"InMarSat D+", "ZoomAreaBmp", 1296, 1112};
constexpr CommandButton kIpSettingsButton{"IP's Settings", "IpsBmp", 1159, 1124};
constexpr CommandButton kCaptureButton{"Capture", "CaptBMP", 1160, 1134};
constexpr CommandButton kAirTimeButton{"Get Air Time Usage", "AirTimeBMP", 1162, 1138};
constexpr CommandButton kAlertsManagementButton{"Alerts Management", "AlertsBmp", 1161, 1135};
constexpr CommandButton kSmallIconsButton{"Small Icons", "SmallBmp", 1110, 1143};
constexpr CommandButton kBigIconsButton{"Big Icons", "LargeBmp", 1111, 1144};
constexpr CommandButton kBroadcastPositionButton{"Broadcast Position", "AllPosBmp", 1112, 1154};
constexpr CommandButton kReportsButton{"KTZ Reports...", "ZPUReports2Bmp", 1121, 1191};
constexpr CommandButton kLastLocationsButton{"Last Locations", "LocationsBmp", 1116, 1169};
constexpr CommandButton kLocationsInAreasButton{"Locations In Areas", "LocationsInAreasBmp", 1117, 1170};
constexpr CommandButton kAlertGroupsButton{"Alert Group Display", "AlertGroupsBmp", 1118, 1173};
constexpr CommandButton kTemperatureConfigButton{"Temp Configuration", "TempConfigBmp", 1119, 1179};
constexpr CommandButton kTemperatureLogButton{"Fetch Temp Log", "LogTempBmp", 1120, 1180};
constexpr CommandButton kEngineConfigButton{"Engine Config", "EngineConfigBmp", 1122, 1160};
constexpr CommandButton kEngineRequestButton{"Engine Request", "EngineRequestBmp", 1123, 1194};
constexpr CommandButton kRouteStatusButton{"Route Status", "RouteStatusBmp", 1124, 1195};
constexpr CommandButton kRouteOperationButton{"Route Operation", "RouteOperationBmp", 1125, 1196};
constexpr CommandButton kReplayHistoryButton{"Replay History", "ReplayBmp", 111, 1093};
constexpr CommandButton kMessageToUsersButton{"Broadcast Message To Users", "BroadcastToUsersBmp", 184, 1204};
constexpr CommandButton kOutputButton{"Output1", "OutputOnBmp", 1168, 1201};
constexpr CommandButton kTransitConfigButton{"CoM Config", "TransitConfigBmp", 1127, 1243};
constexpr CommandButton kComDataButton{"CoM Data", "ComDataBmp", 1129, 1244};
constexpr CommandButton kProbeConfigButton{"PT1000/HM1500 Config", "PT1000Bmp", 1130, 1245};
constexpr CommandButton kWiFiConfigButton{"Com WiFi Config", "ComWiFiBmp", 1131, 1246};
constexpr CommandButton kMicroBurstButton{"Micro Burst", "MicroBurstBmp", 1132, 1249};
constexpr CommandButton kTrailButton{"Exclusive Track Tail", "ExcTailBmp", 1133, 1253};
constexpr CommandButton kAllTrailsOffButton{"Exclusive Track Tail All Off", "ExcTailOffBmp", 1134, 1254};
constexpr CommandButton kLockCarButton{"Lock Car", "LockCarBmp", 1137, 1269};
constexpr CommandButton kUnlockCarButton{"UnLock Car", "UnLockCarBmp", 1139, 1270};
constexpr CommandButton kLockListButton{"Lock List", "LockListBmp", 1140, 1271};
constexpr CommandButton kEngineLockButton{"Engine Lock", "EngineLockBmp", 1141, 1276};
constexpr CommandButton kFixedMessagesButton{"Fixed Messages", "FixedMsgBmp", 1142, 1277};
constexpr CommandButton kAlarmListButton{"Alarm List", "InmarsatControlsBmp", 1144, 1278};
constexpr CommandButton kImmobilizerButton{"Immobilizer Status", "ImmobilizerBmp", 1145, 1297};
constexpr CommandButton kDashboardButton{"Dash Board", "DashBordBmp", 1128, 1299};
constexpr CommandButton kFindTrackButton{"Find Track Name/Driver", "FindTrackNameBmp", 1143, 1303};
constexpr CommandButton kEventManagementButton{"Event Management", "EventManagementBmp", 405, 1298};
constexpr CommandButton kRouteManagementButton{"Route Management", "RouteManagementBmp", 406, 1304};
constexpr CommandButton kRemoveStopListButton{"Remove Stop List", "CancelStopListBmp", 407, 1306};
constexpr CommandButton kRemoteLogoutButton{"Remote LogOut", "LogoutBmp", 392, 1308};
constexpr CommandButton kDriverListUpdateButton{"Driver List Update", "DriverListUpdateBmp", 409, 1313};
constexpr CommandButton kAlertsHideShowButton{"Alerts Hide/Show", "AlertsHideShowBmp", 393, 1319};
constexpr CommandButton kMessageListButton{"Message List Management", "MessagesDLLBmp", 411, 1315};
constexpr CommandButton kAppButton{"App", "AppBmp", 2258, 1322};
constexpr CommandButton kEnginePluginButton{"Engine Config Dll", "EngineDLLBmp", 412, 1327};
constexpr CommandButton kFileDownloadButton{"File Download Dll", "FileDownloadDllBmp", 419, 1326};
constexpr CommandButton kUkorButton{"uKOR Dll", "uKORDllBmp", 416, 1323};
constexpr CommandButton kDriverControlButton{"Driver Control Dll", "TemborDllBmp", 415, 1321};
constexpr CommandButton kPirandelButton{"Pirandel Dll", "PirandelBmp", 413, 1318};
constexpr CommandButton kFtsButton{"FTS Dll", "FTSDllBmp", 414, 1320};
constexpr CommandButton kZpuConfigButton{"Config ZPU Dll", "ConfigZPUDllBmp", 410, 1316};
constexpr CommandButton kWiFiPluginButton{"WiFi Dll", "WiFiDllBmp", 418, 1324};
constexpr CommandButton kFetchHistoryButton{"Fetch History Dll", "FetchHistoryDllBmp", 417, 1325};
constexpr CommandButton kAppAllButton{"AppAll", "AppAllBmp", 2259, 1330};
constexpr CommandButton kTowButton{"Tow Dll", "TowDLLBmp", 420, 1350};
constexpr CommandButton kMissionsButton{"Missions Dll", "MissionsDLLBmp", 421, 1360};
constexpr CommandButton kSendSoundButton{"Send Sound", "SoundBmp", 422, 1361};
constexpr CommandButton kRouteTransButton{"Route Trans Dll", "RouteTranBmp", 2261, 1363};
constexpr CommandButton kOrvelButton{"Orvel Dll", "OrvelBmp", 2262, 1364};
constexpr CommandButton kIgTimerButton{"IgTimer Dll", "IgtimerBmp", 2263, 1366};
constexpr CommandButton kInOutButton{"In Out Dll", "InOutDllBmp", 423, 1367};
constexpr CommandButton kTaskManagementButton{"Task Management", "TaskManagementBmp", 424, 1368};
constexpr CommandButton kEngineDbButton{"Engine Config DB", "EngineDBDllBmp", 425, 1369};
constexpr CommandButton kGAlertButton{"G Alert", "GDLLBmp", 426, 1370};
constexpr CommandButton kSignButton{"Sign Dll", "WMBSIGNDLLBmp", 427, 1371};
constexpr CommandButton kAppListButton{"AppList", "AppListBmp", 2264, 1372};
constexpr CommandButton kSdVersionButton{"SD Version Dll", "SDVersionBmp", 428, 1373};
constexpr CommandButton kZeroLocationsButton{"Zero Locations Dll", "ZeroBmp", 429, 1374};
constexpr CommandButton kDiagnosticButton{"Diagnostic Dll", "WMBDBmp", 430, 1375};
constexpr CommandButton kRenameTrackButton{"Rename Track", "RenameBmp", 2265, 1376};
constexpr CommandButton kMtButton{"MT Dll", "MTBmp", 2266, 1377};
constexpr CommandButton kTpmsButton{"TPMS Dll", "WheelBmp", 2267};
constexpr CommandButton kInputAlarmsButton{"Input Alarms Dll", "InputAlarms", 2268, 1380};
constexpr CommandButton kVolumeButton{"Volume Dll", "VolumeBmp", 2270, 1383};
constexpr CommandButton kTaxiXmlButton{"Taxi Xml Dll", "TaxiXmlBmp", 2271, 1384};
constexpr CommandButton kFilterListButton{"Filter List Dll", "FiltrationListBmp", 2272, 1385};
constexpr CommandButton kEarlyLateButton{"Early Late Dll", "EarlyLateBmp", 2273, 1386};
constexpr CommandButton kTesdorButton{"Tesdor", "TesdorBmp", 431, 1387};
constexpr CommandButton kReplayPluginButton{"Replay Dll", "ReplayDllBmp", 2274, 1388};
constexpr CommandButton kTalkingTestButton{"Talking Test Dll", "TalkingTestBmp", 2275, 1389};
constexpr CommandButton kLateTripsButton{"Late Trips Dll", "LateTripsBmp", 2276, 1390};
constexpr CommandButton kEndRouteButton{"End Route", "EndOfRouteBmp", 1024, 1391};
constexpr CommandButton kEndAssignmentButton{"End Assignment Dll", "EndOfRouteBmp", 1025, 1392};
constexpr CommandButton kScheduleAdherenceButton{"Schedule Adherence Dll", "ScheduleAdherenceBmp", 1026, 1393};
constexpr CommandButton kPassengerCountButton{"Passenger Count Dll", "PsngrBmp", 1027, 1394};
constexpr CommandButton kExceptionsButton{"Exceptions Dll", "ExceptionsBmp", 2277, 1395};
constexpr CommandButton kBusTemperatureButton{"Bus Temp. Dll", "BusTmprBmp", 1028, 1396};
constexpr CommandButton kRulerButton{"Ruler Dll", "RulerBmp", 1029, 1400};
constexpr CommandButton kStatusColoursButton{"Status Colors Dll", "SwitchesBmp", 1030, 1401};
constexpr CommandButton kQuillomerButton{"Quillomer Dll", "QuillomerBmp", 1031, 1420};
constexpr CommandButton kVornAreasButton{"Vorn Areas Dll", "VornBmp", 1032, 1423};
constexpr CommandButton kGarageButton{"Garage Dll", "GarageBmp", 1033, 1424};

// Of replays only, beside those that steer them.
constexpr CommandButton kLimitToAreaButton{"Limit to area", "AreaLmtBmp", 1071, 1104};
constexpr CommandButton kReplayModeButton{"Set Replay Mode", "SetReplayModeBmp", 1072, 1094};
constexpr CommandButton kToNearestButton{"To Nearest", "ToNearBmp", 1259, 1095};
constexpr CommandButton kTextLogButton{"Text Log", "TextLogBmp", 1260, 1096};
constexpr CommandButton kHistoryDateButton{"History Date", "HistoryDateBmp", 1113, 1157};
constexpr CommandButton kHistoryRouteButton{"History Show Route", "HistoryShowRouteBmp", 1115, 1159};
constexpr CommandButton kEndReplayButton{"End Replay", "ReplayEndBmp", 1126, 1211};

// Not a button: a gap in the row.
constexpr CommandButton kSpaceButton{"(Space)", "SpaceBmp", 1138};

// What a layout can hold, for live tracks and for replays. The layout files store the places in these tables, so
// nothing is ever moved or removed.
extern const std::array<CommandButton, 137> TrackCommandTable;
extern const std::array<CommandButton, 28> ReplayCommandTable;

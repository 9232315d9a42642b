// Events, emergencies and inputs, from a unit on a line and through the gateway, as operator, files and clients get
// them.
#include <gtest/gtest.h>

#include <random>

#include "alerts/events/popups.h"
#include "alerts/regions/regions.h"
#include "gateway/login.h"
#include "integration/plugins/host.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/sound.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/view/main_map.h"
#include "tests/support/gateway.h"
#include "tests/support/reports.h"
#include "tests/support/tracks.h"
#include "tracks/link.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitreports/terminal/relay_text.h"

namespace {

INSTANTIATE_TEST_SUITE_P(By, Reports, testing::Values(Road::Line, Road::Gateway),
                         [](const auto& test) { return test.param == Road::Line ? "Line" : "Gateway"; });

TEST_P(Reports, AnEventReachesTrackHistoryLogFileAndClient) {
    Send(Event(0, 15));
    const PositionFix expected{fix.time, fix.latitude, fix.longitude};
    EXPECT_EQ(Activity().CurrentFix(), expected);
    EXPECT_EQ(std::ranges::count(ReadHistory(name), expected), 1);
    EXPECT_EQ(Activity().lastEventCode, 15);
    EXPECT_TRUE(Holds(Log(), {LoadResString(1218)}));
    EXPECT_TRUE(
        Holds(Lines(), {"$S," + name + ",", ",E,0,", ",Main St,Alderford,town ," + LoadPassedOnString(1218) + ",0"}));

    fix.time += 150;
    Send(Event(0, 21));
    EXPECT_TRUE(Holds(FilesLike("eventMessage-*"),
                      {name + "\t2\t", " 50 MPH\t", "\tEnd speeding 50 MPH 2 minutes\t", "Main St"}));
    EXPECT_EQ(Activity().speedingSince, -1);

    // One from the past is recorded, once, but says nothing about now.
    fix = {fix.time - 1000, fix.latitude + 5000, fix.longitude};
    Send(Event(1, 16));
    EXPECT_EQ(Activity().CurrentFix().latitude, expected.latitude);
    EXPECT_EQ(std::ranges::count(ReadHistory(name), fix.time, &PositionFix::time), 1);
    EXPECT_EQ(Activity().lastEventCode, 21);

    UnitMessage faulty = Event(0, 18);
    faulty[20] = 1;
    Send(faulty);
    EXPECT_EQ(ReadWholeFile("Problems.txt"), "Problem in Unit:" + name + " Contact K.T.Z\r\n");
    EXPECT_EQ(Activity().lastEventCode, 21);
}

TEST_P(Reports, EachEventHasItsOwnLineInTheLog) {
    AddPlugin("Any");
    for (const UnitMessage& event : {Event(0, 15), Event(0, 21), Event(2, 4, "Depot"), Event(0, 15)}) Transmit(event);
    SetWindowText(TrackLogWindow(track), "");
    Transmit(BlankUnitMessage(210, 12));
    ASSERT_TRUE(TickUntil([&] { return Holds(Log(), {"Switch mode query"}); }));
    const std::string speeding = " :" + LoadResString(1218) + "\r\n", exit = LoadResString(1214) + " Depot\r\n";
    EXPECT_TRUE(Holds(Log(), {name + speeding, name + " :End Speeding Event ",
                              name + " :\r\nExit Event From:Depot," + name + "\r\n" + exit}));
}

TEST_P(Reports, EventsReadAsTheirCodesSay) {
    gTempSensorCount = 2;
    AddAlertRegion(MakeAlertRegion("Depot", 'C', CirclePoints({fix.latitude, fix.longitude}, 100)));
    const struct {
        uint8_t eventClass, code;
        const char* data;
        std::string text;
    } cases[] = {
        {1, 1, "Depot", "Entry Warning To: Depot"},
        {2, 4, "A\r\n$Bcdef", LoadPassedOnString(1214) + "A  $Bcde"},
        {7, 10, "", "Late Arrival At: (261) "},
        {3, 16, "", "Stolen Event In: Depot"},
        {10, 30, "-71", "On Line Event RSSI: -71 "},
        {0, 30, "-71", ""},
        {9, 25, "2:-18.5",
         LoadPassedOnString(1287) + ":Reached 2:-18.5\xB0"
                                    "C"},
        {9, 35, "1:80", LoadPassedOnString(1288)},
        {0, 200, "", ""},
    };
    for (const auto& row : cases) {
        ++fix.time;
        UnitMessage report = Event(row.eventClass, row.code, row.data);
        report[21] = 5;
        PutField<double>(report, 42, 1.0);
        Send(report);
        EXPECT_TRUE(Holds(Lines(), {"town ," + row.text + ",10\n"}));
        EXPECT_EQ(Activity().speed, row.code == 10 ? 0 : 3.6) << "there it is a part of the stop's number";
        if (row.eventClass != 2) continue;
        EXPECT_TRUE(Holds(Log(), {LoadResString(1214) + " A  $Bcde"})) << "on the screen a blank parts them";
    }
}

TEST_P(Reports, AnEmergencyIsSeenAndHeard) {
    AddPlugin("MessagesDll");
    UnitMessage report = Emergency();
    report[17] = 5;
    Send(report);
    EXPECT_TRUE(Holds(gPluginLines, {"EmergencyMessages," + name + ",", ",1,Emergency Message|"}));
    EXPECT_EQ(Lines() + RowsOf("EVENTMANAGEMENTUSERPOPUP"), "");

    report[17] = 0x81;
    report[26] = 50;
    Send(report);
    EXPECT_EQ(Activity().speed, 50);
    EXPECT_EQ(ReadHistory(name).back(), (PositionFix{fix.time, fix.latitude, fix.longitude}));
    EXPECT_TRUE(Holds(Log(), {" Reason:-127"}));
    EXPECT_TRUE(Holds(Lines(), {",9,777,", "Main St", ",MDT Emergency, 90"}));
    EXPECT_TRUE(Holds(RowsOf("EVENTMANAGEMENTUSERPOPUP"), {name, "Main St"}));
    EXPECT_TRUE(Holds(Joined(GetSoundLog().played), {"emergency.wav"}));
    DestroyWindow(FindDialog("EVENTMANAGEMENTUSERPOPUP"));

    // Without a time, a position, or any word from the organisation, it still shows, at the last known place.
    gEventManagement = kUntoldEventManagement;
    ++fix.time;
    Send(Emergency(26));
    EXPECT_EQ(Activity().speed, 0);
    fix = {};
    Send(Emergency(26));
    EXPECT_NE(Activity().CurrentFix().latitude, 0);
    EXPECT_TRUE(Holds(RowsOf("EVENTMANAGEMENTUSERPOPUP"), {name, "Main St"}));

    gOrgMessagingMode = true;
    Send(Emergency(28));
    EXPECT_TRUE(Holds(RowsOf("WMBEMERGENCY"), {name, "Main St"}));
}

TEST_P(Reports, AlarmsOpenTheirWindowsAndOutlastLesserSounds) {
    Send(Event(4, 16));
    EXPECT_TRUE(Holds(RowsOf("EMERGENCYEVENT"), {name + "\t", "Main St", LoadResString(1250)}));
    EXPECT_EQ(GetSoundLog().looping, "alert.wav");

    fix = {};  // the last known place stands in
    UnitMessage warning = Event(1, 3, "Yard");
    warning[0] = kWarningEventType;
    warning.resize(48);
    Send(warning);
    EXPECT_TRUE(Holds(ItemTexts(FindDialog("EMERGENCYEVENT"), kList).back(), {"Exit Warning From: Yard", "Main St"}));
    EXPECT_TRUE(Holds(Lines(), {",Exit Warning From: Yard,"}));
    UnitMessage door = Inputs(1, 1, true);
    door[0] = kWarningEventType;
    Send(door);
    EXPECT_TRUE(Holds(Lines(), {",S,", ",10000000999,"})) << "its inputs too";
    Screenshot(FindDialog("EMERGENCYEVENT"), "alarm-list");

    Send(Event(2, 4, "Safe999"));
    EXPECT_FALSE(FindDialog("ALARMWATCH"));
    Send(Event(2, 4, kLockRegionName));
    EXPECT_EQ(GetWindowText(FindDialog("ALARMWATCH")), "Locked Vehicle Movement");
    Send(Inputs(1 << 16, 1 << 16, false));
    Send(Emergency());
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
}

TEST_P(Reports, HiddenPopupsAndOtherWindowsTakeNoAlarmAway) {
    gHidePopups = kOptionOn;
    Send(Event(2, 4, kLockRegionName));
    Send(Event(2, 4, kLockRegionName));
    EXPECT_NE(GetActiveWindow(), FindDialog("ALARMWATCH"));
    UnitMessage warning = Event(1, 3, "Yard");
    warning[0] = kWarningEventType;
    Send(warning);
    EXPECT_TRUE(IsWindowVisible(FindDialog("EMERGENCYEVENT")));
    gSwitchTexts[0] = {"Panic", true};
    Send(Inputs(1, 1, false));
    EXPECT_TRUE(Holds(ItemTexts(FindDialog("EMERGENCYEVENT"), kList).back(), {"Panic"}));
    UnitMessage text = BlankUnitMessage(132, 84);
    PutBytes(text, 12, "Flat tyre");
    Send(text);
    EXPECT_FALSE(FindDialog("MESSAGEIN"));
    EXPECT_TRUE(Holds(FilesLike("in*.txt"), {"Flat tyre"}));
    EXPECT_TRUE(Holds(Lines(), {"Flat tyre"}));

    AdvanceClock(1000);
    ClickItem(FindDialog("ALARMWATCH"), IDCANCEL);
    EXPECT_FALSE(FindDialog("ALARMWATCH"));
    EXPECT_NE(GetSoundLog().looping, "");
    ClickItem(FindDialog("EMERGENCYEVENT"), IDCANCEL);
    EXPECT_EQ(GetSoundLog().looping, "");
}

// All that the windows of alarms show.
std::string Alarms() {
    return RowsOf("EMERGENCYEVENT") + RowsOf("EVENTMANAGEMENTUSERPOPUP") + RowsOf("TEMPEVENTLINELIST") +
           GetWindowText(FindDialog("ALARMWATCH"));
}

TEST_P(Reports, AlarmsComeThroughWhereOtherReportsAreDropped) {
    const auto text = [](std::string_view words) {
        UnitMessage report = BlankUnitMessage(kLongPinRelayType, 41 + words.size());
        PutField<uint16_t>(report, 38, words.size());
        PutBytes(report, 41, words);
        return report;
    };
    if (OnLine())
        LogoutFromGateway();
    else
        StopTrack(track);
    ASSERT_TRUE(TickUntil([] { return !OnLine() || gTrackCount == 0; }));
    gEventManagement.fill(0xFF);
    gSwitchTexts[2 * 1] = {"Panic", true};
    gSwitchTexts1000[2 * 1] = {"Button", true};
    UnitMessage warning = Event(1, 3, "Yard");
    warning[0] = kWarningEventType;
    const std::string sender = OnLine() ? "Com1" : "Car1";
    const std::pair<UnitMessage, std::string> alarms[] = {
        {Emergency(), LoadResString(1359)},
        {text("AFCT,Emergency,"), LoadResString(1359)},
        {text("x,TPMS,4,0,100.0,0,2,0,0,0"), LoadResString(5201)},
        {warning, "Exit Warning From: Yard"},
        {Event(kInputsClass, 2, std::string_view("\0\x03", 2)), "Button"},
        {Inputs(3, 2, false), "Panic"},
        {Event(4, 16), LoadResString(1250)},
        {Event(3, 33), LoadResString(1251)},
        {Event(kTemperatureClass, 26, "1:-30"), LoadResString(1294)},
        {Event(2, 4, kLockRegionName), "Locked Vehicle Movement"},
    };
    for (const UnitMessage& report : {Event(0, 15), Inputs(1, 1, true), Inputs(2, 1, true)}) Transmit(report);
    for (const auto& [report, words] : alarms) {
        const size_t before = Alarms().size();
        Transmit(report);
        EXPECT_TRUE(TickUntil([&] { return Alarms().size() > before; })) << words;
        EXPECT_TRUE(Holds(Alarms(), {words}));
    }
    EXPECT_FALSE(Holds(Alarms(), {LoadResString(1335)}));
    EXPECT_TRUE(Holds(RowsOf("EMERGENCYEVENT"), {sender + "\t"}));
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
    EXPECT_TRUE(OnLine() ? gTrackCount == 0 : !Activity().IsActive());
    if (OnLine()) return;
    EXPECT_TRUE(Holds(FilesLike("eventMessage-*"), {"Car1\t21\t", "Car1\t23\t", "Panic", "Main St"}));
    ClickItem(FindDialog("ALARMWATCH"), 1437);
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), (GeoPoint{fix.latitude, fix.longitude}))
        << "and not where it was when it was last followed";

    // Also from a vehicle that is blocked, and from one that is not set up.
    Activity().sourcePort = kGatewaySource;
    Activity().lineBlocked = true;
    const size_t emergencies = ItemTexts(FindDialog("EVENTMANAGEMENTUSERPOPUP"), kList).size();
    for (const char* name : {"Car1", "Van"})
        program->server.SendUnitMessage({.name = name}, UnitMessageView(Emergency()).bytes());
    EXPECT_TRUE(TickUntil([] { return bool(Holds(RowsOf("EMERGENCYEVENT"), {"Van\t", LoadResString(1359)})); }));
    EXPECT_EQ(ItemTexts(FindDialog("EVENTMANAGEMENTUSERPOPUP"), kList).size(), emergencies + 1);
}

TEST_P(Reports, AnAlarmThatHasJustComeIsNotClosedInAnyWindow) {
    gHidePopups = kOptionOff;
    gTempSensorCount = 1;
    UnitMessage text = BlankUnitMessage(132, 84);
    PutBytes(text, 12, "Flat tyre");
    for (const auto& [report, window] : {std::pair(Event(4, 16), "EMERGENCYEVENT"),
                                         {Emergency(), "EVENTMANAGEMENTUSERPOPUP"},
                                         {Event(kTemperatureClass, 26, "1:-30"), "TEMPEVENTLINELIST"},
                                         {Event(2, 4, kLockRegionName), "ALARMWATCH"},
                                         {text, "MESSAGEIN"}}) {
        Transmit(report);
        EXPECT_TRUE(TickUntil([&, name = window] { return FindDialog(name) != nullptr; }));
        for (const bool read : {false, true}) {
            if (read) AdvanceClock(1000);
            ClickItem(FindDialog(window), IDCANCEL);
            EXPECT_EQ(FindDialog(window) == nullptr, read) << window;
        }
    }
    EXPECT_EQ(GetSoundLog().looping, "");
}

TEST_P(Reports, AnEmergencyOnALineIsSeenWhileTheGatewayIsDown) {
    if (!OnLine()) return;
    gOrgMessagingMode = true;  // which has a window of its own for them, whatever is chosen for the other events
    gEmergencyOptions = 0;
    program->server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    Transmit(Emergency(28));
    EXPECT_TRUE(TickUntil([] { return FindDialog("WMBEMERGENCY") != nullptr; }));
}

TEST(HostileReports, ForgeNoLineAndBreakNothing) {
    InstallSampleTown();
    LoggedInProgram program;
    AddPlugin("RtMgr");
    gEventManagement.fill(kEventRecorded);
    gTempSensorCount = 7;
    gHidePopups = kOptionOn;
    gShowIncomingMessages = kOptionOff;
    const int track = FindTrackByName("Car1", kGatewayTrack);
    const std::pair<uint8_t, size_t> kinds[] = {{137, 50}, {137, 50}, {137, 48}, {195, 50}, {134, 26},
                                                {134, 32}, {199, 40}, {199, 46}, {191, 18}, {132, 84}};
    std::mt19937 random(1);
    for (int round = 0; round < 900; ++round) {
        const auto [type, length] = kinds[round % std::size(kinds)];
        UnitMessage report = BlankUnitMessage(type, length);
        for (size_t at = kUnitMessageHead; at < length; ++at)
            report[at] = uint8_t(std::array<size_t, 4>{random(), 0xFF, '\n', 0}[random() % 4]);
        report[10] = random() % 11;
        report[11] = random() % 42;
        if (length >= 48) report[20] = 0;
        DispatchUnitMessage(kGatewaySource, report, track);
    }
    for (size_t at = gPluginLines.find('\n'); at != gPluginLines.npos; at = gPluginLines.find('\n', at + 1))
        ASSERT_EQ(gPluginLines.substr(at - 1, 3), "\r\n|");
}

TEST(HostileReports, APluginMayLogOutInTheMiddleOfOne) {
    LoggedInProgram program;
    AddPlugin("MessagesDll");
    gPluginTable.back().deliverMessage = [](const char*) { DiscardAllTracks(); };
    const UnitFix fix{CurrentUnixTime(), kDefaultCentreLat, kDefaultCentreLon};
    for (const std::string& report :
         {UnitEventReport(2, 2, "A", fix), UnitEventReport(0, 16, "", fix), UnitEventReport(6, 34, "A", fix),
          UnitEventReport(5, 1, "\1\1", fix), '\x86' + std::string(25, '\0')}) {
        DispatchUnitMessage(kGatewaySource, report, AddActiveTrack("Van"));
        EXPECT_EQ(gTrackCount, 0);
    }
    EXPECT_TRUE(Holds(Alarms(), {"Van\t", LoadResString(1359)}));

    gPluginTable.back().deliverCmd = [](const char*, const uint8_t*, int32_t) -> uint8_t {
        DiscardAllTracks();
        return 0;  // and it has not taken the message
    };
    DispatchUnitMessage(kGatewaySource, '\x86' + std::string(25, '\0'), AddActiveTrack("Truck"));
    EXPECT_TRUE(Holds(Alarms(), {"Truck\t", LoadResString(1359)}));
}

}  // namespace

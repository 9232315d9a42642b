// Events, emergencies and inputs, from a unit on a line and through the gateway, as operator, files and clients get
// them.
#include <gtest/gtest.h>

#include <random>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/sound.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/view/main_map.h"
#include "shell/windows/traffic_log.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"
#include "unitreports/events/event_codes.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kList = 155;

// On Main St, whatever the house number.
GeoPoint OnMainStreet() {
    for (const TownBlock& block : SampleTown().blocks)
        if (block.name == "Main St" && block.houses[0].first != 0)
            return {std::midpoint(block.points[0].lat, block.points[1].lat),
                    std::midpoint(block.points[0].lon, block.points[1].lon)};
    return {};
}

testing::AssertionResult Holds(const std::string& text, const Texts& parts) {
    for (const std::string& part : parts)
        if (text.find(part) == text.npos)
            return testing::AssertionFailure() << '"' << part << "\" is not in \"" << text << '"';
    return testing::AssertionSuccess();
}

std::string Joined(const Texts& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + '\n';
    return text;
}

std::string FilesLike(const std::string& pattern) {
    std::string text;
    for (const std::string& name : FindFiles(pattern)) text += ReadWholeFile(name).value();
    return text;
}

std::string RowsOf(const char* dialog) {
    return FindDialog(dialog) ? Joined(ItemTexts(FindDialog(dialog), kList)) : "";
}

std::string gPluginLines;
void AddPlugin(const std::string& name) {
    PluginRecord plugin;
    plugin.name = name;
    plugin.deliverMessage = [](const char* text) { gPluginLines += text + std::string("|"); };
    gPluginTable.push_back(plugin);
}

enum class Road { Line, Gateway };

// The operator is logged in and has the vehicle's log open; a client listens. The vehicle reports by either road.
class Reports : public testing::TestWithParam<Road> {
protected:
    Reports() {
        InstallSampleTown();
        program.emplace();
        track = OnLine() ? StartOwnVehicle(unit) : FindTrackByName("Car1", kGatewayTrack);
        name = gTracks[track].name;
        ShowTrackStatusPanel(track);
        client.emplace().LogIn();
        gEventManagement[0] = gEventManagement[1] = 0x55;  // everything is recorded
        gEmergencyOptions = kEventRecorded | kEventAlerts;
        AdvanceClock(1000);
        fix = {CurrentUnixTime(), OnMainStreet().lat, OnMainStreet().lon, 80};
    }

    static bool OnLine() { return GetParam() == Road::Line; }
    TrackActivity& Activity() { return gTrackActivity[track]; }
    std::string Log() { return GetWindowText(TrackLogWindow(track)); }
    std::string Lines() { return Joined(client->TakeLines()); }

    void Transmit(UnitMessageView report) {
        if (OnLine())
            unit.Send(report);
        else if (report.type() == kUnitEventType && report.size() == 50)
            program->server.SendEvent(program->Vehicle(name), report.bytes());
        else
            program->server.SendUnitMessage(program->Vehicle(name), report.bytes());
    }

    // Returns once the program has handled the report: a marked message behind it has come out in the log.
    void Send(UnitMessageView report) {
        Transmit(report);
        Transmit(BlankUnitMessage(210, 12));
        SetWindowText(TrackLogWindow(track), "");
        ASSERT_TRUE(TickUntil([&] { return Holds(Log(), {"Switch mode query"}); }));
    }

    UnitMessage Event(uint8_t eventClass, uint8_t code, std::string_view data = {}) {
        return UnitMessageView(UnitEventReport(eventClass, code, data, fix)).copy();
    }

    UnitMessage Inputs(uint32_t changed, uint32_t active, bool of24) {
        UnitMessage report = Event(kInputsClass, 0);
        PutField<uint32_t>(report, 13, changed);
        PutField<uint32_t>(report, 16, active | of24 << 24);
        return report;
    }

    UnitMessage Emergency(size_t length = 32) {
        UnitMessage report = BlankUnitMessage(134, length);
        PutField<uint32_t>(report, 10, fix.time);
        PutField<int32_t>(report, 18, fix.latitude);
        PutField<int32_t>(report, 22, fix.longitude);
        PutField<uint8_t>(report, 27, 45);
        PutField<uint32_t>(report, 28, 777);
        return report;
    }

    StandInUnit unit;
    std::optional<LoggedInProgram> program;
    std::optional<DbClient> client;
    int track = -1;
    std::string name;
    UnitFix fix;
};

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

    // One from the past is handled and recorded, once, but does not move the vehicle back.
    fix = {fix.time - 1000, fix.latitude + 5000, fix.longitude};
    Send(Event(1, 16));
    EXPECT_EQ(Activity().CurrentFix().latitude, expected.latitude);
    EXPECT_EQ(std::ranges::count(ReadHistory(name), fix.time, &PositionFix::time), 1);
    EXPECT_EQ(Activity().lastEventCode, 99);

    UnitMessage faulty = Event(0, 18);
    faulty[20] = 1;
    Send(faulty);
    EXPECT_EQ(ReadWholeFile("Problems.txt"), "Problem in Unit:" + name + " Contact K.T.Z\r\n");
    EXPECT_EQ(Activity().lastEventCode, 99);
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
        UnitMessage report = Event(row.eventClass, row.code, row.data);
        report[21] = 5;
        PutField<double>(report, 42, 1.0);
        Send(report);
        EXPECT_TRUE(Holds(Lines(), {"town ," + row.text + ",10\n"}));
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
    Send(report);
    EXPECT_EQ(ReadHistory(name).back(), (PositionFix{fix.time, fix.latitude, fix.longitude}));
    EXPECT_TRUE(Holds(Log(), {" Reason:-127"}));
    EXPECT_TRUE(Holds(Lines(), {",9,777,", "Main St", ",MDT Emergency, 90"}));
    EXPECT_TRUE(Holds(RowsOf("EVENTMANAGEMENTUSERPOPUP"), {name, "Main St"}));
    EXPECT_TRUE(Holds(Joined(GetSoundLog().played), {"emergency.wav"}));
    DestroyWindow(FindDialog("EVENTMANAGEMENTUSERPOPUP"));

    // Without a time, a position, or any word from the organisation, it still shows, at the last known place.
    gEventManagement = {};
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

    ClickItem(FindDialog("ALARMWATCH"), IDCANCEL);
    EXPECT_FALSE(FindDialog("ALARMWATCH"));
    EXPECT_NE(GetSoundLog().looping, "");
    ClickItem(FindDialog("EMERGENCYEVENT"), IDCANCEL);
    EXPECT_EQ(GetSoundLog().looping, "");
}

TEST_P(Reports, AlarmsComeThroughWhereOtherReportsAreDropped) {
    if (OnLine())
        program->server.DropClients();
    else
        Activity().sourcePort = kNoSource;
    ASSERT_TRUE(TickUntil([] { return !OnLine() || gTrackCount == 0; }));
    UnitMessage warning = Event(1, 3, "Yard");
    warning[0] = kWarningEventType;
    for (const UnitMessage& report : {Event(0, 15), Emergency(), warning, Event(2, 4, kLockRegionName)})
        Transmit(report);
    ASSERT_TRUE(TickUntil([] { return bool(Holds(RowsOf("EMERGENCYEVENT"), {"Locked Vehicle Movement"})); }));
    const Texts rows = ItemTexts(FindDialog("EMERGENCYEVENT"), kList);
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_TRUE(Holds(rows[0], {OnLine() ? "Com1\t" : "Car1\t", OnLine() ? "Emergency message" : "Main St"}));
    EXPECT_TRUE(Holds(rows[1], {"Exit Warning From: Yard"}));
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
    EXPECT_TRUE(OnLine() ? gTrackCount == 0 : !Activity().IsActive());
}

TEST_P(Reports, InputsAreNamedKeptAndRaised) {
    gSwitchTexts[2 * 16] = {"Panic", true};
    Send(Inputs(1 << 17 | 1 << 16 | 2, 1 << 17 | 1 << 16 | 1, true));
    EXPECT_EQ(Activity().inputStates, 1u << 23 | 1 << 16 | 1);
    EXPECT_TRUE(Activity().ignition && Activity().inputsKnown);
    const std::string summary = "Input2 Off, " + LoadResString(1198) + ", Panic";
    EXPECT_EQ(TakeNote(), "INPUTS from: " + name + ":  " + summary);
    EXPECT_TRUE(Holds(Log(), {summary}));
    EXPECT_TRUE(Holds(Lines(), {",S,0,", "town,10000000999,0"}));
    EXPECT_TRUE(Holds(RowsOf("EMERGENCYEVENT"), {"ID: " + name + " Panic", "Main St"}));
    EXPECT_EQ(GetSoundLog().looping, "input.wav");
    EXPECT_TRUE(Holds(FilesLike("eventMessage-*"), {"\t10\t", "Ignition switched on", "\t12\t", "Panic"}));

    Send(Inputs(1 << 17, 1 << 17 | 1 << 8, false));
    EXPECT_EQ(Activity().inputStates, 1u << 8);
    EXPECT_EQ(ItemTexts(FindDialog("EMERGENCYEVENT"), kList).size(), 1u);

    // Eight inputs, from a unit that masks its positions: the alarm must not unmask them a second time.
    gSwitchTexts1000[2 * 2] = {"Door open", true};
    UnitMessage report = Event(kInputsClass, 0b10000101, std::string_view("\0\x05", 2));
    if (OnLine()) {
        Activity().unitMask = {0x123456, 0};
        PutField<int32_t>(report, 26, fix.latitude ^ 0x123456);
    }
    Send(report);
    EXPECT_EQ(Activity().CurrentFix().latitude, fix.latitude);
    EXPECT_EQ(Activity().inputStates, 0b10000101u);
    const Texts alarms = ItemTexts(FindDialog("EMERGENCYEVENT"), kList);
    ASSERT_EQ(alarms.size(), 2u);
    EXPECT_TRUE(Holds(alarms[0] + alarms[1], {"Door open"}));
    EXPECT_TRUE(Holds(Lines(), {"town,10100001999,"}));
}

TEST_P(Reports, InputStatesAndSettingsFillTheirWindows) {
    gTrackActivity[track].messageQueue.clear();
    UnitMessage status = BlankUnitMessage(199, 44);
    PutField<uint32_t>(status, 10, 4 << 24 | 1 << 16 | 1 << 7);
    PutField<uint32_t>(status, 16, fix.time);
    PutField<int32_t>(status, 20, fix.latitude);
    PutField<int32_t>(status, 24, fix.longitude);
    PutField<double>(status, 28, 12'340);
    unit.silent = true;
    RequestUnitInputs(track);
    DispatchUnitMessage(Activity().sourcePort, status, track);
    const HWND window = FindDialog("INPUT4000STATUS");
    EXPECT_TRUE(Activity().messageQueue.empty() && Activity().engineLocked);
    EXPECT_EQ(Activity().CurrentFix().time, fix.time);
    EXPECT_TRUE(IsDlgButtonChecked(window, 2077) && IsDlgButtonChecked(window, 1337) &&
                !IsDlgButtonChecked(window, 1329));
    EXPECT_TRUE(Holds(Lines(), {",S,12340,", "town,00000001999,0"}));
    ClickItem(window, 1553);
    EXPECT_EQ(TakeNote(), "Odometer from Unit " + name + ": 12.34 KM");
    Send(Inputs(1, 1 << 16 | 1, false));
    EXPECT_EQ(GetDlgItemText(window, 2097), "Input1 On");
    Screenshot(window, "input-status");

    // What was read goes back as it came, and another unit's answer does not slip in between.
    for (const auto& [dialog, bytes] : {std::pair{"INPUTSETTINGS", "03 40 04 00"},
                                        {"INPUT4000SETTINGS", "1B 00 00 C0 0E 00"},
                                        {"INPUT4500SETTINGS", "00 00 00 00 E4 9B 05 00"}}) {
        const std::string settings = '\xBF' + std::string(9, '\0') + HexBytes(bytes);
        Send(settings);
        DispatchUnitMessage(kGatewaySource, BlankUnitMessage(191, settings.size()),
                            FindTrackByName("Car2", kGatewayTrack));
        Screenshot(FindDialog(dialog), dialog);
        if (!OnLine()) WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
        ClickItem(FindDialog(dialog), IDOK);
        EXPECT_TRUE(TickUntil([&] {
            unit.Serve();
            return bool(
                Holds(Joined(OnLine() ? unit.commands : program->Received(PacketType::UnitMessage)), {settings}));
        })) << dialog;
    }
}

TEST_P(Reports, ATemperatureAlarmSoundsUntilItsListIsClosed) {
    Send(Event(kTemperatureClass, 26, "1:-30"));
    EXPECT_FALSE(FindDialog("TEMPEVENTLINELIST"));
    EXPECT_EQ(GetSoundLog().played.back() + GetSoundLog().looping, "emergency.wav");

    gTempSensorCount = 2;
    gLogTemperatureEvents = 1;
    gTemperatureNames[1] = "Freezer";
    Send(Event(kTemperatureClass, 23, "2:-8.5"));
    fix = {};
    Send(Event(kTemperatureClass, 24, "9:1"));
    EXPECT_TRUE(Holds(ItemTexts(FindDialog("TEMPEVENTLINELIST"), kList)[0],
                      {EventTimeText(CurrentUnixTime()).substr(0, 8), ": 9 Main St, "}))
        << "without a clock and a position: now, and where it was last";
    EXPECT_EQ(Activity().temperatures[1].value, -8.5);
    EXPECT_EQ(Activity().coolingAlarmLetter, 'H');
    EXPECT_TRUE(Holds(RowsOf("TEMPEVENTLINELIST"), {name, "Freezer:  -8.5\xB0 ", "Too hot", "Main St"}));
    EXPECT_TRUE(
        Holds(FilesLike("*-EventTemp.log"), {name, "Freezer:  -8.5\xB0 ", LoadPassedOnString(1285), "Main St"}));
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
    Screenshot(FindDialog("TEMPEVENTLINELIST"), "temperature-events");
    ClickItem(FindDialog("TEMPEVENTLINELIST"), IDCANCEL);
    EXPECT_EQ(GetSoundLog().looping, "");
}

TEST_P(Reports, ADriversTextIsShownKeptAndPassedOn) {
    const auto text = [&](std::string_view words) {
        UnitMessage report = BlankUnitMessage(132, 84);
        PutBytes(report, 12, words);
        PutField<uint32_t>(report, 52, fix.time);
        PutField<int32_t>(report, 56, fix.latitude);
        PutField<int32_t>(report, 60, fix.longitude);
        return report;
    };
    const auto rows = [] { return ItemTexts(FindDialog("MESSAGEIN"), 221); };
    Send(text("x 6 INPUT EVENTS"));
    EXPECT_TRUE(Holds(Log(), {"(132) " + name + " x 6 INPUT EVENTS"}));
    EXPECT_FALSE(FindDialog("MESSAGEIN"));

    // It fills its field, forges no line, takes no keyboard and ends no alarm.
    Send(Event(4, 16));
    const std::string filler(28, '.');
    Send(text("On my way\r\n$" + filler));
    ASSERT_EQ(rows().size(), 1u);
    EXPECT_TRUE(rows()[0].starts_with(name + "->") && rows()[0].ends_with("  On my way  $" + filler));
    EXPECT_EQ(FilesLike("in*.txt"), rows()[0] + "\r\n");
    EXPECT_TRUE(Holds(Lines(), {",M,0,", "Main St", ",On my way  $" + filler + ",0,"}));
    EXPECT_NE(GetActiveWindow(), FindDialog("MESSAGEIN"));
    EXPECT_EQ(GetSoundLog().looping, "alert.wav");

    fix = {};
    Send(text("OK"));
    EXPECT_EQ(rows().size(), 2u);
    EXPECT_EQ(Activity().CurrentFix().latitude, OnMainStreet().lat);

    AddPlugin("MessagesDll");
    Send(text("Flat tyre"));
    EXPECT_EQ(gPluginLines, "DriverMessages," + name + ",0,0,0,0,,1,Flat tyre,0,|");
    EXPECT_EQ(rows().size(), 2u);
}

TEST_P(Reports, RouteEventsKeepTheRouteAndItsLog) {
    AddPlugin("RtMgr");
    gUserLevel = kSupervisorLevel;
    gBusLines.emplace_back();
    gOrgMessagingMode = true;
    Activity().manualStatus = 9;
    Activity().driverNumber = 7;
    Activity().driverName = "Noa";
    WriteTextLines("com.ini", {"3", "10"});
    Send(Event(6, 34, "12-110"));
    Send(Event(6, 5, "12-110"));
    EXPECT_EQ(Activity().routeName, "12-110");
    EXPECT_TRUE(Activity().routeActive == 1 && Activity().offScheduleFlag == 3 && Activity().manualStatus == 0);
    Send(Inputs(1 << 5, 1 << 5, true));
    EXPECT_TRUE(TickUntil([&] {
        return bool(Holds(Joined(program->Received(PacketType::TextMessage)), {"RouteSched,5,12-110, " + name}));
    }));
    Send(Event(6, 32, "12-110"));
    EXPECT_TRUE(Activity().routeActive == 0 && Activity().offScheduleFlag == 0);
    EXPECT_NEAR(Activity().nextRouteTime, CurrentUnixTime() + 600, 30);
    EXPECT_TRUE(Holds(FilesLike("*.sel"),
                      {" ==> Start Of Route ", " ==> Leave Event ", " ==> End Of Route ", " ==> 12-110\r\n"}));
    EXPECT_TRUE(Holds(gPluginLines, {"LogInLine," + name + ",7,12-110,Noa|Start Of Route:" + name + ",12-110|",
                                     "End Of Route:" + name + "|", ",Leave Event From: 12-110,0\r\n|"}));
    EXPECT_TRUE(TickUntil([&] {
        return bool(Holds(Joined(program->Received(PacketType::TextMessage)), {"RouteSched,7,12-110, " + name}));
    }));

    Send(Event(6, 34, "99901099"));
    EXPECT_TRUE(TickUntil([&] {
        unit.Serve();
        return bool(Holds(Joined(OnLine() ? unit.commands : program->Received(PacketType::UnitMessage)),
                          {"WMB,ENDROUTE,999,1"}));
    }));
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
    EXPECT_TRUE(Holds(RowsOf("EMERGENCYEVENT"), {"Van\t", "Emergency message"}));
}

}  // namespace

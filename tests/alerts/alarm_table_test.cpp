// Every alarm in every circumstance: it is seen, heard and on file, or the tables name what takes it away. A new alarm
// is a row of the first table, a new option or state of the program one of the second.
//
// With KTZ_ALARM_PAIRS=1 the circumstances also come in pairs, which takes a minute.
#include <gtest/gtest.h>

#include <cstdlib>
#include <span>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/sound.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/alarm_desk.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "unitcomm/ports/port_table.h"
#include "unitreports/events/event_codes.h"

namespace {

// What an option or a rule takes away together.
enum Kind : uint32_t {
    kEmergency = 1 << 0,
    kTerminalEmergency = 1 << 1,
    kWarning = 1 << 2,  // warning events, flagged inputs, broken locks
    kDriver = 1 << 3,   // is missing, or lets the engine idle
    kExcursion = 1 << 4,
    kReading = 1 << 5,  // the rest of what temperature sensors tell
    kTyre = 1 << 6,
    kIgnition = 1 << 7,  // that nobody has authorised
    kEvent = 1 << 8,
    kCrossing = 1 << 9,
    kStay = 1 << 10,
    kRoute = 1 << 11,
    kDeparture = 1 << 12,
    kRouteReport = 1 << 13,  // these two come from the bus itself
    kDepartureReport = 1 << 14,
    kLateness = 1 << 15,
    kDriversText = 1 << 16,
    kDriversPlace = 1 << 17,
    kColleague = 1 << 18,
    kDriversCall = 1 << 19,
    kAll = (1 << 20) - 1,

    kEmergencies = kEmergency | kTerminalEmergency,
    kListed = kTyre | kIgnition | kEvent | kRoute | kDeparture | kRouteReport | kDepartureReport,
    // Not heeded of a vehicle that nobody follows here.
    kNews = kReading | kEvent | kCrossing | kStay | kRouteReport | kDepartureReport | kLateness | kDriversText |
            kDriversPlace | kDriversCall,
};

struct Alarm {
    uint32_t kind;  // two when it stands in two lists
    const char* name;
    std::vector<Road> roads;
    std::string message;
    std::string words;
    int traces;
    void (*then)() = [] {};
};

std::string Event(uint8_t eventClass, uint8_t code, std::string_view data = "") {
    return UnitEventReport(eventClass, code, data, {});
}

std::string Warning(uint8_t eventClass, uint8_t code, std::string_view data = "") {
    return char(kWarningEventType) + Event(eventClass, code, data).substr(1);
}

// One of so many has come on.
std::string Inputs(int count, int input = 0) {
    if (count == 8) return Event(kInputsClass, 1 << input, AsText(ByteWriter().U8(0).U8(1 << input).bytes));
    return Event(kInputsClass, 0, AsText(ByteWriter().U8(0).U24(1 << input).U24(1 << input).U8(count == 24).bytes));
}

std::string Blank(uint8_t type, size_t length) {
    return std::string(AsText(BlankUnitMessage(type, length)));
}

std::string DriversText(uint8_t code, const std::string& text) {
    std::string report = Blank(kFreeTextType, 84);
    report[11] = char(code);
    return report.replace(12, text.size(), text);
}

std::string TerminalText(const std::string& text) {
    ByteWriter report{BlankUnitMessage(kLongPinRelayType, 38)};
    return std::string(AsText(report.U16(text.size()).U8(0).Bytes(text).bytes));
}

// From a stop, and when it was planned.
std::string Departure(int stop, const char* time) {
    return TerminalText(Format("StDp,01201000,F,%d,a,b,0,1,4711,0,c,123124%s00,%d", stop, time, 101 + stop));
}

std::string EngineEvent(uint8_t code, size_t length) {
    std::string report = Blank(kEngineType, length);
    report[24] = char(code);
    return report;
}

std::string RouteChoice(const std::string& route) {
    return std::string(AsText(SelectionAnswer({route, 0, ClockAt(7, 0), 0, -1}, 0)));
}

void PassTwoMinutes() {
    for (int minute = 0; minute < 2; ++minute) {
        SetUnixTime(CurrentUnixTime() + 60);
        RunTicks();
    }
}

// clang-format off
std::vector<Alarm> Alarms() {
    constexpr int kFull = kSeen | kHeard | kFiled, kUnfiled = kSeen | kHeard, kSilent = kSeen | kFiled;
    const std::vector<Road> unit{Road::Line, Road::Gateway}, event{Road::Line, Road::Gateway, Road::Event},
        bus{Road::Gateway}, busEvent{Road::Gateway, Road::Event}, colleague{Road::Colleague};
    const auto text = [](int id) { return LoadResString(id); };
    const std::string inYard = UnitPositionReport({0, InYard().lat, InYard().lon});
    return {
        {kEmergency, "emergency", unit, Blank(kEmergencyType, 32), text(1359), kFull},
        {kEmergency, "emergency without speed", unit, Blank(kEmergencyType, 26), text(1359), kFull},
        {kTerminalEmergency, "terminal's emergency", unit, TerminalText("AFCT,Emergency,1"), text(1359), kFull},
        {kWarning, "panic, 8 inputs", event, Inputs(8), "Panic", kFull},
        {kWarning, "panic, 17 inputs", event, Inputs(17), "Panic", kFull},
        {kWarning, "panic, 24 inputs", event, Inputs(24), "Panic", kFull},
        {kWarning, "warning of inputs", unit, Warning(kInputsClass, 1, {"\0\1", 2}), "Panic", kUnfiled},
        {kWarning, "warning of an exit", unit, Warning(1, 3, "Dock"), "Exit Warning From: Dock", kUnfiled},
        {kWarning, "warning of speed", unit, Warning(0, kSpeeding), text(1218), kUnfiled},
        {kWarning, "short warning", unit, Warning(1, 1, "Dock").substr(0, 48), "Entry Warning To: Dock", kUnfiled},
        {kWarning, "broken lock", event, Event(2, kRegionExit, kLockRegionName), text(1275), kFull},
        {kDriver, "no driver", event, Event(kNoDriverLogIn, kStillFamily), text(1250), kUnfiled},
        {kDriver, "idling of class 3", event, Event(3, kIdleFamily), text(1251), kUnfiled},
        {kDriver, "idling of class 7", event, Event(7, kIdleFamily), text(1251), kUnfiled},
        {kExcursion, "heat", event, Event(kTemperatureClass, kHeat, "1:80"), text(1285), kUnfiled},
        {kExcursion, "cold", event, Event(kTemperatureClass, kCold, "1:-30"), text(1294), kUnfiled},
        {kReading, "heat goes on", event, Event(kTemperatureClass, kHeat + 1, "1:81"), text(1286), kSeen},
        {kReading, "heat ends", event, Event(kTemperatureClass, kHeatEnd, "1:8"), text(1287), kSeen},
        {kReading, "humidity", event, Event(kTemperatureClass, kHumidity, "1:90"), text(1288), kSeen},
        {kReading, "dryness", event, Event(kTemperatureClass, kDryness, "1:9"), text(1291), kSeen},
        {kTyre, "tyre monitor", unit, TerminalText("PressurePro,1,0*35*0*80*10*23*0"), "Low Pressure1", kFull},
        {kTyre, "tyre sensor", unit, TerminalText("x,TPMS,4,0,100.0,0,2,0,0,0"), text(5201), kFull},
        {kTyre, "silent tyre sensor", unit, TerminalText("x,TPMS,4,0,100.0,0,0,0,0,1"), text(5201), kFull},
        {kIgnition, "unauthorised ignition", unit, TerminalText("UnauthorizedIgnition"), text(5200), kSilent},
        {kEvent, "ignition", event, Inputs(24, 16), text(1341), kSilent},
        {kEvent, "input without a flag", event, Inputs(24, 1), "Door open", kSilent},
        {kEvent, "speeding", event, Event(0, kSpeeding), text(1335), kSilent},
        {kEvent, "speeding ends", event, Event(0, kSpeedingEnd), "End Speeding", kSilent},
        {kEvent, "idling", event, Event(kIdle, kIdleFamily), text(1337), kSilent},
        {kEvent, "idling goes on", event, Event(kIdleGoesOn, kIdleFamily), text(1352), kSilent},
        {kEvent, "idling ends", event, Event(kIdleEnd, kIdleFamily), text(1338), kSilent},
        {kEvent, "lost antenna", event, Event(0, kLostAntenna), text(1339), kSilent},
        {kEvent, "antenna is back", event, Event(0, kHaveAntenna), text(1340), kSilent},
        {kEvent, "entry that the unit saw", event, Event(2, kRegionEntry, "Dock"), "Dock", kSilent},
        {kEvent, "exit that the unit saw", event, Event(2, kRegionExit, "Dock"), "Dock", kSilent},
        {kEvent, "engine", unit, EngineEvent(5, 46), "Hard Brake", kSilent},
        {kEvent, "engine, in full", unit, EngineEvent(20, 112), "Engine Hot", kSilent},
        {kCrossing, "region", unit, inYard, "Yard", kUnfiled},
        {kStay, "long stay", unit, inYard, "(00:0", kSeen, PassTwoMinutes},
        {kRouteReport, "bus off its route", busEvent, Event(0, kRouteLeft, kHomeward), kHomeward, kSeen},
        {kRouteReport, "driver's microphone", busEvent, Inputs(17, 5), kOutward, kSeen | kFiled},
        {kRouteReport, "driver's unscheduled line", bus, RouteChoice(kHomeward), kHomeward, kSeen},
        {kRouteReport, "early bus", bus, Departure(1, "0745"), "7:45:00", kSeen},
        {kRouteReport | kDepartureReport, "late bus", bus, Departure(0, "0645"), "6:45:00", kSeen},
        {kLateness, "late line", bus, TerminalText("x,Late Arrival,01201000,F,1,a,b,0,12"), "12 minutes", kSeen},
        {kRoute, "late for next run", colleague, "<RouteSched,1,01201000, %s, 7:01:00, (9)", "7:01:00", kSeen},
        {kRoute, "late departure", colleague, "<RouteSched,2,01201000, %s, 7:02:00, (9)", "7:02:00", kSeen},
        {kRoute, "unscheduled line", colleague, "<RouteSched,3,01201000, %s,  07:03:00", "07:03:00", kSeen},
        {kRoute, "other line", colleague, "<RouteSched,4,01201000, 01202000, %s,  07:04:00", "07:04:00", kSeen},
        {kRoute, "microphone", colleague, "<RouteSched,5,01201000, %s  07:05:00", "07:05:00", kSeen},
        {kRoute, "early departure", colleague, "<RouteSched,6,01201000, %s, 7:06:00, (90)", "7:06:00", kSeen},
        {kRoute, "off the route", colleague, "<RouteSched,7,01201000, %s,  07:07:00", "07:07:00", kSeen},
        {kRoute, "idling on the route", colleague, "<RouteSched,8,%s, Engine Idle  07:08:00", "07:08:00", kSeen},
        {kDeparture, "waited for elsewhere", colleague, "LRouteSched,1,01201000, %s, 7:09:00, (9)", "7:09:00", kSeen},
        {kDeparture, "waited for", colleague, "LRouteSched,2,01201000, %s, 7:10:00, (9)", "7:10:00", kSeen},
        {kDriversText, "driver's text", unit, DriversText(0, "Flat tyre"), "Flat tyre", kUnfiled},
        {kDriversText, "air time", unit, DriversText(200, "Air time"), "Air time", kSeen},
        {kDriversPlace, "wrong customer", unit, DriversText(2, "Here"), "No Customer", kUnfiled},
        {kDriversCall, "call for help", unit, TerminalText("WMB,Maint,"), "Maintenance", kSeen},
        {kColleague, "talk", colleague, std::string("\0%s needs help", 14), "needs help", kSeen},
        {kColleague, "notice", {Road::Notice}, "\x40%s needs help", "needs help", kSeen},
    };
}
// clang-format on

// One alarm on one road.
struct Case {
    AlarmDesk& desk;
    const Alarm& alarm;
    Road road;

    std::string Name() const {
        constexpr const char* kRoads[] = {"line", "gateway", "event", "colleague", "notice"};
        return Format("%s (%s)", alarm.name, kRoads[int(road)]);
    }
    const std::string& Sender() const { return desk.Sender(road); }
    TrackActivity& Vehicle() const { return gTrackActivity[FindVehicle(Sender())]; }
    void Raise(Road by, const std::string& sender) const {
        desk.Raise(by, sender, alarm.message);
        alarm.then();
    }
    int Traces() const { return desk.TracesOf(Sender(), alarm.words); }
};

using Step = void (*)(const Case& now);

struct Circumstance {
    const char* name;
    Step before;
    // The kinds that it takes away on purpose.
    uint32_t unseen = 0, unheard = 0, unfiled = 0;
    Step after = [](const Case&) {};
    bool ofGateway = false;  // the own vehicle cannot come into it
};

void Nothing(const Case&) {}

template <auto& option, auto value>
void Set(const Case&) {
    option = value;
}

template <auto& filter, auto choice>
void List(const Case&) {
    filter = choice;
    RefillTrackList();
}

// Another vehicle has raised the same, some time ago.
void RaiseEarlier(const Case& now) {
    now.Raise(now.road == Road::Line ? Road::Gateway : now.road, "Car2");
    AdvanceClock(2000);
    GetSoundLog() = {};
}

void MinimiseProgram(const Case&) {
    gShowPopupsMinimised = kOptionOn;
    ShowWindow(gMainWindow, SW_MINIMIZE);
}

template <int button>
void Press(const Case& now) {
    for (const HWND window : now.desk.NewWindows())
        if (button == IDCANCEL || GetDlgItem(window, button)) SendMessage(window, WM_COMMAND, button);
}

const Circumstance kCircumstances[] = {
    {"sounds off", Set<gSoundOn, kOptionOff>, 0, kAll & ~kCrossing},  // whose beep is no sound
    {"sounds once", Set<gPlaySoundOnce, kOptionOn>},
    {"pop-ups hidden", Set<gHidePopups, kOptionOn>, kReading | kDriversText | kDriversPlace},
    {"incoming messages off", Set<gShowIncomingMessages, kOptionOff>, kDriversText},
    {"special events off", Set<gShowSpecialEvents, kOptionOff>, kDriver, kDriver},
    {"no sensors", Set<gTempSensorCount, 0>, kReading},
    {"events only recorded", [](const Case&) { gEventManagement.fill(0x55); },
     kEmergencies | kTyre | kIgnition | kEvent, kEmergencies | kTyre},
    {"events not recorded", [](const Case&) { gEventManagement = {}; }, kEmergencies | kTyre | kIgnition | kEvent,
     kEmergencies | kTyre, kAll},
    {"nothing known of events", [](const Case&) { gEventManagement = kUntoldEventManagement; },
     kTyre | kIgnition | kEvent, kTyre, kAll & ~kEmergencies},
    {"route alerts off", Set<gShowRouteSchedAlerts, 0>, kRoute | kRouteReport},
    {"departure alerts off", Set<gLateDepartureAlerts, 0>, kDeparture | kDepartureReport},
    {"late lines off", Set<gShowLateEarlyWindow, 0>, kLateness},
    {"alerts of another line", Set<gLineClusterFilter, 34>, kRoute | kRouteReport},
    {"messaging mode", Set<gOrgMessagingMode, true>, kDriversPlace, 0, kEmergency},
    {"relay mode", Set<gOrgRelayMode, true>, kCrossing},
    {"server's level", Set<gUserLevel, kServerLevel>, kEmergency | kCrossing | kDriversText | kDriversPlace,
     kEmergency | kCrossing | kDriversText | kDriversPlace, kEmergency},

    {"those on line listed",
     [](const Case& now) {
         now.Vehicle().linkState = kLinkPoweredOff;
         List<gStatusFilter, 1>(now);
     }},
    {"those switched off listed", List<gStatusFilter, 5>},
    {"histories listed", List<gHistoryMode, true>},
    {"another territory listed", List<gTerritoryFilter, 2>, kListed, kTyre, kAll & ~kEmergencies},
    {"another kind listed", List<gTruckTypeFilter, 2>, kListed, kTyre, kAll & ~kEmergencies},
    {"hidden by a plug-in",
     [](const Case& now) {
         now.Vehicle().pluginFilterMatch = 1;
         RefillTrackList();
     },
     kListed, kTyre, kAll & ~kEmergencies},

    {"switched off",
     [](const Case& now) {
         now.Vehicle().linkState = kLinkPoweredOff;
         now.Vehicle().poweredOff = true;
     }},
    {"parked",
     [](const Case& now) {
         now.Vehicle().stopStartTime = CurrentUnixTime() - 3600;
         now.Vehicle().speed = 0;
     }},
    {"silent", [](const Case& now) { now.Vehicle().linkState = kLinkLost; }},
    {"larger unit before", [](const Case& now) { now.Vehicle().unitModel = 3; }},
    {"smaller unit before", [](const Case& now) { now.Vehicle().unitModel = 1; }},
    {"inactive",
     [](const Case& now) {
         ResetTrackActivity(FindVehicle(now.Sender()));
         gPortLines[0].boundTrack = -1;
     },
     kNews, kNews, kNews},
    {.name = "followed elsewhere alone",
     .before = [](const Case& now) { now.Vehicle().lineBlocked = true; },
     .ofGateway = true},
    {"not set up",
     [](const Case& now) {
         gTracks[gSelfTrack].port = 1;
         gPortLines[0].boundTrack = -1;
         now.desk.vehicle = "Van";
         now.desk.ownVehicle = "Com1";
     },
     kNews | kRoute | kDeparture, kNews, kAll},

    {"window covered",
     [](const Case& now) {
         RaiseEarlier(now);
         now.desk.cover = CreateRegisteredDialog("ALERTSMANAGEMENT", gMainWindow);
         ShowWindow(now.desk.cover, SW_SHOW);
         BringWindowToTop(now.desk.cover);
     }},
    {"window minimised",
     [](const Case& now) {
         RaiseEarlier(now);
         for (const HWND window : now.desk.NewWindows()) ShowWindow(window, SW_MINIMIZE);
     }},
    {"program minimised", MinimiseProgram},
    {"program minimised later",
     [](const Case& now) {
         RaiseEarlier(now);
         MinimiseProgram(now);
     }},
    {"closed in that moment", Nothing, kDriversPlace, 0, 0, Press<IDCANCEL>},
    {"deleted in that moment", Nothing, 0, 0, 0, Press<144>},
    {"another siren", [](const Case&) { sndPlaySound("emergency.wav", SND_ASYNC | SND_LOOP); }},
};

std::string Names(int traces) {
    std::string names;
    for (const auto& [trace, name] : {std::pair(kSeen, " seen"), {kHeard, " heard"}, {kFiled, " on file"}})
        if (traces & trace) names += name;
    return names;
}

// What the circumstances take from an alarm.
int TakenBy(std::span<const Circumstance* const> circumstances, uint32_t kind) {
    uint32_t unseen = 0, unheard = 0, unfiled = 0;
    for (const Circumstance* one : circumstances) {
        unseen |= one->unseen;
        unheard |= one->unheard;
        unfiled |= one->unfiled;
    }
    const auto holds = [](uint32_t kinds, uint32_t wanted) { return (wanted & ~kinds) == 0; };
    const bool isUnseen = holds(unseen, kind);
    // What alerts nobody is filed as other events are.
    const bool isUnfiled = holds(unfiled, kind) || (isUnseen && holds(unfiled, kEvent));
    return isUnseen * kSeen | holds(unheard, kind) * kHeard | isUnfiled * kFiled;
}

// What is wrong; empty when nothing is.
std::string FaultIn(const Case& now, std::initializer_list<const Circumstance*> circumstances) {
    now.desk.ClearUp();
    if (now.alarm.kind == kCrossing) gUserLevel = kAdministratorLevel;  // route operators watch no regions
    for (const Circumstance* one : circumstances) one->before(now);
    const std::string siren = GetSoundLog().looping;
    const HWND focus = GetFocus();
    now.Raise(now.road, now.Sender());
    const bool keyboardTaken = GetFocus() != focus;
    for (const Circumstance* one : circumstances) one->after(now);

    const int traces = now.Traces(), taken = TakenBy(circumstances, now.alarm.kind);
    std::string fault;
    if (const int missing = now.alarm.traces & ~taken & ~traces) fault += " is not" + Names(missing);
    if (const int surplus = taken & traces; surplus && circumstances.size() == 1) fault += " is" + Names(surplus);
    if (!siren.empty() && GetSoundLog().looping.empty()) fault += " ends the siren";
    if (keyboardTaken) fault += " takes the keyboard";
    return fault;
}

TEST(AlarmTable, EveryAlarmArrivesInEveryCircumstance) {
    AlarmDesk desk;
    std::string faults;
    for (const Alarm& alarm : Alarms())
        for (const Road road : alarm.roads) {
            const Case now{desk, alarm, road};
            const std::string always = FaultIn(now, {});
            if (!always.empty()) faults += now.Name() + always + "\n";
            const auto check = [&](std::initializer_list<const Circumstance*> circumstances) {
                const std::string fault = FaultIn(now, circumstances);
                if (fault.empty() || fault == always) return;
                faults += now.Name();
                for (const Circumstance* one : circumstances) faults += Format(", %s", one->name);
                faults += ":" + fault + "\n";
            };
            for (const Circumstance& one : kCircumstances) {
                if (one.ofGateway && road == Road::Line) continue;
                check({&one});
                if (!std::getenv("KTZ_ALARM_PAIRS")) continue;
                for (const Circumstance& other : std::span(&one + 1, std::end(kCircumstances)))
                    if (!other.ofGateway || road != Road::Line) check({&one, &other});
            }
        }
    EXPECT_TRUE(faults.empty()) << faults;
}

struct Moment {
    const char* name;
    void (*come)(AlarmDesk& desk);
    bool isLinked;
    uint32_t closes = 0;  // of the alarms that are in sight
    Circumstance after = {"", Nothing};
};

const Moment kMoments[] = {
    {"the link is lost",
     [](AlarmDesk& desk) {
         desk.program.server.DropClients();
         ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
     },
     false,
     0,
     {"", Nothing, kCrossing | kStay, kCrossing}},  // these are found when the regions are here again
    {"the link is back",
     [](AlarmDesk&) {
         RunFor(30'000, 500);
         ASSERT_TRUE(TickUntil(IsLoginComplete));
         RunTicks();
     },
     true},
    {"he logs out",
     [](AlarmDesk&) { GiveCommand(kCmdDisconnect); },
     false,
     kListed | kLateness | kStay,
     {"", Nothing, kNews | kTyre | kIgnition, kNews | kTyre, kAll}},
    {"another logs in", [](AlarmDesk& desk) { desk.LogIn("omer"); }, true},
};

TEST(AlarmTable, AlarmsStayAndOthersComeWhenTheLinkGoes) {
    AlarmDesk desk;
    std::vector<Case> cases;
    const std::vector<Alarm> alarms = Alarms();
    for (const Alarm& alarm : alarms)
        for (const Road road : alarm.roads) cases.push_back({desk, alarm, road});
    std::string faults;
    bool wasLinked = true;
    for (const Moment& moment : kMoments) {
        desk.ClearUp();
        for (const Case& one : cases)
            if (wasLinked || one.road == Road::Line) one.Raise(one.road, one.Sender());
        std::vector<std::pair<Case, std::string>> inSight;  // and who has sent them
        for (const Case& one : cases)
            if (one.Traces() & kSeen) inSight.emplace_back(one, one.Sender());
        desk.PutBack();
        ASSERT_NO_FATAL_FAILURE(moment.come(desk));
        for (const auto& [one, sender] : inSight)
            if (!(desk.TracesOf(sender, one.alarm.words) & kSeen) && !(one.alarm.kind & moment.closes))
                faults += one.Name() + " is gone when " + moment.name + "\n";

        if (!IsTrack(gSelfTrack)) desk.ownVehicle = "Com1";
        desk.TakeStock();
        wasLinked = moment.isLinked;
        for (const Case& one : cases) {
            if (!wasLinked && one.road != Road::Line) continue;
            if (const std::string fault = FaultIn(one, {&moment.after}); !fault.empty())
                faults += one.Name() + fault + " after " + moment.name + "\n";
        }
    }
    EXPECT_TRUE(faults.empty()) << faults;
}

TEST(AlarmTable, ALongNightPushesNoAlarmOut) {
    constexpr int kOthers = 1000;
    AlarmDesk desk;
    const std::string heat = Event(kTemperatureClass, kHeat, "1:80");
    desk.Raise(Road::Line, desk.ownVehicle, heat);
    for (int other = 0; other < kOthers; ++other) desk.Raise(Road::Gateway, "Car2", heat);
    EXPECT_TRUE(desk.TracesOf(desk.ownVehicle, LoadResString(1285)) & kSeen);
}

}  // namespace

// Every alarm in every circumstance: it is seen, heard and on file, or this table names what takes it away.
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
#include "shell/main_window/main_window.h"
#include "tests/support/alarm_desk.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "unitreports/events/event_codes.h"

namespace {

// What an option or a rule may take away together.
enum Kind : uint32_t {
    kEmergency = 1 << 0,
    kTerminalEmergency = 1 << 1,
    kWarning = 1 << 2,  // warning events, flagged inputs, broken locks
    kDriver = 1 << 3,   // is missing, or lets the engine idle
    kExcursion = 1 << 4,
    kReading = 1 << 5,  // the rest of what temperature sensors tell
    kTyre = 1 << 6,
    kEvent = 1 << 7,
    kCrossing = 1 << 8,
    kRoute = 1 << 9,
    kDeparture = 1 << 10,
    kLateness = 1 << 11,
    kDriverText = 1 << 12,
    kColleague = 1 << 13,
    kRouteReport = 1 << 14,  // by the unit itself
    kDriversPlace = 1 << 15,
    kStay = 1 << 16,
    kIgnition = 1 << 17,  // that nobody has authorised
    kLateBus = 1 << 18,   // stands in two lists
    kAll = (1 << 19) - 1,
};

struct Alarm {
    Kind kind;
    const char* name;
    std::vector<Road> roads;
    std::string message;
    std::string words;
    int traces;
    void (*then)() = [] {};
};

const std::vector<Road> kByUnit{Road::Line, Road::Gateway}, kByEvent{Road::Line, Road::Gateway, Road::Event},
    kByBus{Road::Gateway}, kByColleague{Road::Colleague};

std::string Event(uint8_t eventClass, uint8_t code, std::string_view data = "") {
    return UnitEventReport(eventClass, code, data, {});
}

std::string Warning(uint8_t eventClass, uint8_t code, std::string_view data = "") {
    std::string report = Event(eventClass, code, data);
    report[0] = char(kWarningEventType);
    return report;
}

// One of so many has come on.
std::string Inputs(int count, int input = 0) {
    const char bit = char(1 << input), eight[] = {0, bit}, more[] = {0, bit, 0, 0, bit, 0, 0, count == 24};
    return count == 8 ? Event(kInputsClass, bit, {eight, 2}) : Event(kInputsClass, 0, {more, 8});
}

std::string Emergency(size_t length) {
    return char(kEmergencyType) + std::string(length - 1, '\0');
}

std::string DriversText(uint8_t code, const std::string& text) {
    std::string report = char(kFreeTextType) + std::string(83, '\0');
    report[11] = char(code);
    return report.replace(12, text.size(), text);
}

std::string TerminalText(const std::string& text) {
    ByteWriter report{BlankUnitMessage(kLongPinRelayType, 38)};
    return std::string(AsText(report.U16(text.size()).U8(0).Bytes(text).bytes));
}

std::string EngineEvent(uint8_t code, size_t length) {
    std::string report = char(kEngineType) + std::string(length - 1, '\0');
    report[24] = char(code);
    return report;
}

void PassTwoMinutes() {
    for (int minute = 0; minute < 2; ++minute) {
        SetUnixTime(CurrentUnixTime() + 60);
        RunTicks();
    }
}

std::vector<Alarm> Alarms() {
    constexpr int kSilent = kSeen | kFiled, kUnfiled = kSeen | kHeard, kAllTraces = kSeen | kHeard | kFiled;
    const auto text = [](int id) { return LoadResString(id); };
    return {
        {kEmergency, "emergency", kByUnit, Emergency(32), text(1359), kAllTraces},
        {kEmergency, "short emergency", kByUnit, Emergency(26), text(1359), kAllTraces},
        {kTerminalEmergency, "terminal's emergency", kByUnit, TerminalText("AFCT,Emergency,1"), text(1359), kAllTraces},
        {kWarning, "panic, 8 inputs", kByEvent, Inputs(8), "Panic", kAllTraces},
        {kWarning, "panic, 17 inputs", kByEvent, Inputs(17), "Panic", kAllTraces},
        {kWarning, "panic, 24 inputs", kByEvent, Inputs(24), "Panic", kAllTraces},
        {kWarning, "warning of an exit", kByUnit, Warning(1, 3, "Dock"), "Exit Warning From: Dock", kUnfiled},
        {kWarning, "warning of speed", kByUnit, Warning(0, kSpeeding), text(1218), kUnfiled},
        {kWarning, "broken lock", kByEvent, Event(2, kRegionExit, kLockRegionName), text(1275), kAllTraces},
        {kDriver, "no driver", kByEvent, Event(kNoDriverLogIn, kStillFamily), text(1250), kUnfiled},
        {kDriver, "idling of class 3", kByEvent, Event(3, kIdleFamily), text(1251), kUnfiled},
        {kExcursion, "heat", kByEvent, Event(kTemperatureClass, kHeat, "1:80"), text(1285), kUnfiled},
        {kExcursion, "cold", kByEvent, Event(kTemperatureClass, kCold, "1:-30"), text(1294), kUnfiled},
        {kReading, "heat ends", kByEvent, Event(kTemperatureClass, kHeatEnd, "1:8"), text(1287), kSeen},
        {kReading, "humidity", kByEvent, Event(kTemperatureClass, kHumidity, "1:90"), text(1288), kSeen},
        {kTyre, "tyre monitor", kByUnit, TerminalText("PressurePro,1,0*35*0*80*10*23*0"), "Low Pressure1", kAllTraces},
        {kTyre, "tyre sensor", kByUnit, TerminalText("x,TPMS,4,0,100.0,0,2,0,0,0"), text(5201), kAllTraces},
        {kIgnition, "unauthorised ignition", kByUnit, TerminalText("UnauthorizedIgnition"), text(5200), kSilent},
        {kEvent, "speeding", kByEvent, Event(0, kSpeeding), text(1335), kSilent},
        {kEvent, "idling", kByEvent, Event(kIdle, kIdleFamily), text(1337), kSilent},
        {kEvent, "idling goes on", kByEvent, Event(kIdleGoesOn, kIdleFamily), text(1352), kSilent},
        {kEvent, "lost antenna", kByEvent, Event(0, kLostAntenna), text(1339), kSilent},
        {kEvent, "entry that the unit saw", kByEvent, Event(2, kRegionEntry, "Dock"), "Dock", kSilent},
        {kEvent, "exit that the unit saw", kByEvent, Event(2, kRegionExit, "Dock"), "Dock", kSilent},
        {kEvent, "engine", kByUnit, EngineEvent(5, 46), "Hard Brake", kSilent},
        {kEvent, "full engine event", kByUnit, EngineEvent(5, 112), "Hard Brake", kSilent},
        {kCrossing, "region", kByUnit, UnitPositionReport({0, InYard().lat, InYard().lon}), "Yard", kUnfiled},
        {kStay, "long stay", kByUnit, UnitPositionReport({0, InYard().lat, InYard().lon}), "(00:0", kSeen,
         PassTwoMinutes},
        {kRouteReport, "route left", {Road::Gateway, Road::Event}, Event(0, kRouteLeft, kHomeward), kHomeward, kSeen},
        {kLateBus, "late departure of its bus", kByBus,
         TerminalText("StDp,01201000,F,0,a,b,0,1,4711,0,c,123124064500,101"), "6:45:00", kSeen},
        {kRouteReport, "early departure of its bus", kByBus,
         TerminalText("StDp,01201000,F,1,a,b,0,1,4711,0,c,123124074500,102"), "7:45:00", kSeen},
        {kRouteReport, "driver's microphone", {Road::Gateway, Road::Event}, Inputs(17, 5), kOutward, kSeen | kFiled},
        {kRouteReport, "driver's unscheduled line", kByBus,
         std::string(AsText(SelectionAnswer({kHomeward, 0, ClockAt(7, 0), 0, -1}, 0))), kHomeward, kSeen},
        {kRoute, "late for next run", kByColleague, "<RouteSched,1,01201000, %s, 7:01:00, (9)", "7:01:00", kSeen},
        {kRoute, "late departure", kByColleague, "<RouteSched,2,01201000, %s, 7:02:00, (9)", "7:02:00", kSeen},
        {kRoute, "unscheduled line", kByColleague, "<RouteSched,3,01201000, %s,  07:03:00", "07:03:00", kSeen},
        {kRoute, "other line", kByColleague, "<RouteSched,4,01201000, 01202000, %s,  07:04:00", "07:04:00", kSeen},
        {kRoute, "microphone", kByColleague, "<RouteSched,5,01201000, %s  07:05:00", "07:05:00", kSeen},
        {kRoute, "early departure", kByColleague, "<RouteSched,6,01201000, %s, 7:06:00, (90)", "7:06:00", kSeen},
        {kRoute, "off the route", kByColleague, "<RouteSched,7,01201000, %s,  07:07:00", "07:07:00", kSeen},
        {kRoute, "idling on the route", kByColleague, "<RouteSched,8,%s, Engine Idle  07:08:00", "07:08:00", kSeen},
        {kDeparture, "waited for elsewhere", kByColleague, "LRouteSched,1,01201000, %s, 7:09:00, (9)", "7:09:00",
         kSeen},
        {kDeparture, "waited for", kByColleague, "LRouteSched,2,01201000, %s, 7:10:00, (9)", "7:10:00", kSeen},
        {kLateness,
         "late line",
         {Road::Gateway},
         TerminalText("x,Late Arrival,01201000,F,1,a,b,0,12"),
         "12 minutes",
         kSeen},
        {kDriverText, "driver's text", kByUnit, DriversText(0, "Flat tyre"), "Flat tyre", kUnfiled},
        {kDriversPlace, "wrong customer", kByUnit, DriversText(2, "Here"), "No Customer", kUnfiled},
        {kDriverText, "air time", kByUnit, DriversText(200, "Air time"), "Air time", kSeen},
        {kColleague, "talk", kByColleague, std::string("\0%s needs help", 14), "needs help", kSeen},
        {kColleague, "notice", {Road::Notice}, "\x40%s needs help", "needs help", kSeen},
    };
}

// One alarm on one road, in one circumstance.
struct Case {
    AlarmDesk& desk;
    const Alarm& alarm;
    Road road;

    TrackActivity& Vehicle() const { return gTrackActivity[FindVehicle(desk.Sender(road))]; }
    // Another vehicle has raised the same, some time ago.
    void RaiseEarlier() const {
        desk.Raise(road == Road::Line ? Road::Gateway : road, "Car2", alarm.message);
        alarm.then();
        AdvanceClock(2000);
        GetSoundLog() = {};
    }
};

using Step = void (*)(const Case& now);
void Nothing(const Case&) {}

struct Circumstance {
    const char* name;
    Step before;
    // The kinds that it takes away on purpose.
    uint32_t unseen = 0, unheard = 0, unfiled = 0;
    Step after = Nothing;
    bool ofGateway = false;  // the own vehicle cannot come into it
};

constexpr uint32_t kEmergencies = kEmergency | kTerminalEmergency, kNoAlarms = kReading | kEvent | kCrossing |
                                                                               kLateness | kRouteReport | kDriverText |
                                                                               kDriversPlace | kStay | kLateBus;

template <auto& option, auto value>
void Set(const Case&) {
    option = value;
}

template <auto& filter, auto choice>
void List(const Case&) {
    filter = choice;
    RefillTrackList();
}

void PressInAllWindows(const Case& now, int button) {
    for (const HWND window : now.desk.NewWindows())
        if (GetDlgItem(window, button) || button == IDCANCEL) SendMessage(window, WM_COMMAND, button);
}

const Circumstance kCircumstances[] = {
    {"sounds off", Set<gSoundOn, kOptionOff>, 0, kAll & ~kCrossing},
    {"sounds once", Set<gPlaySoundOnce, kOptionOn>},
    {"pop-ups hidden", Set<gHidePopups, kOptionOn>, kReading | kDriverText | kDriversPlace},
    {"incoming messages off", Set<gShowIncomingMessages, kOptionOff>, kDriverText},
    {"special events off", Set<gShowSpecialEvents, kOptionOff>, kDriver, kDriver},
    {"no sensors", Set<gTempSensorCount, 0>, kReading},
    {"events only recorded", [](const Case&) { gEventManagement.fill(0x55); },
     kEmergencies | kTyre | kIgnition | kEvent, kEmergencies | kTyre},
    {"events not recorded",
     [](const Case&) {
         gEventManagement = {};
         gEventManagement.back() = 1;
     },
     kEmergencies | kTyre | kIgnition | kEvent, kEmergencies | kTyre, kAll},
    {"nothing known of events", [](const Case&) { gEventManagement = {}; }, kTyre | kIgnition | kEvent, kTyre,
     kAll & ~kEmergencies},
    {"route alerts off", Set<gShowRouteSchedAlerts, 0>, kRoute | kRouteReport},
    {"departure alerts off", Set<gLateDepartureAlerts, 0>, kDeparture},
    {"late lines off", Set<gShowLateEarlyWindow, 0>, kLateness},
    {"alerts of another line", Set<gLineClusterFilter, 34>, kRoute | kRouteReport},
    {"messaging mode", Set<gOrgMessagingMode, true>, kDriversPlace, 0, kEmergency},
    {"relay mode", Set<gOrgRelayMode, true>, kCrossing},
    {"server's level", Set<gUserLevel, kServerLevel>, kEmergency | kCrossing | kDriverText | kDriversPlace,
     kEmergency | kCrossing | kDriverText | kDriversPlace, kEmergency},

    {"on line listed",
     [](const Case& now) {
         now.Vehicle().linkState = kLinkPoweredOff;
         gStatusFilter = 1;
         RefillTrackList();
     }},
    {"switched off listed", List<gStatusFilter, 5>},
    {"history view", List<gHistoryMode, true>},
    {"another territory", List<gTerritoryFilter, 2>,
     kTyre | kIgnition | kEvent | kRoute | kDeparture | kRouteReport | kLateBus, kTyre, kAll & ~kEmergencies},
    {"another kind", List<gTruckTypeFilter, 2>,
     kTyre | kIgnition | kEvent | kRoute | kDeparture | kRouteReport | kLateBus, kTyre, kAll & ~kEmergencies},

    {"switched off",
     [](const Case& now) {
         now.Vehicle().linkState = kLinkPoweredOff;
         now.Vehicle().poweredOff = true;
     }},
    {"silent", [](const Case& now) { now.Vehicle().linkState = kLinkLost; }},
    {"inactive",
     [](const Case& now) {
         ResetTrackActivity(FindVehicle(now.desk.Sender(now.road)));
         gPortLines[0].boundTrack = -1;
     },
     kNoAlarms, kNoAlarms, kNoAlarms},
    {"not set up",
     [](const Case& now) {
         gTracks[gSelfTrack].port = 1;
         gPortLines[0].boundTrack = -1;
         now.desk.vehicle = "Van";
         now.desk.ownVehicle = "Com1";
     },
     kNoAlarms | kRoute | kDeparture, kNoAlarms, kAll},
    {"followed elsewhere alone", [](const Case& now) { now.Vehicle().lineBlocked = true; }, kNoAlarms, kNoAlarms,
     kNoAlarms, Nothing, true},
    {"larger unit before", [](const Case& now) { now.Vehicle().unitModel = 3; }},
    {"smaller unit before", [](const Case& now) { now.Vehicle().unitModel = 1; }},

    {"window covered",
     [](const Case& now) {
         now.RaiseEarlier();
         now.desk.cover = CreateRegisteredDialog("ALERTSMANAGEMENT", gMainWindow);
         ShowWindow(now.desk.cover, SW_SHOW);
         BringWindowToTop(now.desk.cover);
     }},
    {"window minimised",
     [](const Case& now) {
         now.RaiseEarlier();
         for (const HWND window : now.desk.NewWindows()) ShowWindow(window, SW_MINIMIZE);
     }},
    {"program minimised",
     [](const Case&) {
         gShowPopupsMinimised = kOptionOn;
         ShowWindow(gMainWindow, SW_MINIMIZE);
     },
     kDriversPlace},
    {"closed in that moment", Nothing, kDriversPlace, 0, 0, [](const Case& now) { PressInAllWindows(now, IDCANCEL); }},
    {"deleted in that moment", Nothing, 0, 0, 0, [](const Case& now) { PressInAllWindows(now, 144); }},
    {"another siren", [](const Case&) { sndPlaySound("emergency.wav", SND_ASYNC | SND_LOOP); }},
};

std::string Names(int traces) {
    std::string text;
    for (const auto& [trace, name] : {std::pair(kSeen, " seen"), {kHeard, " heard"}, {kFiled, " on file"}})
        if (traces & trace) text += name;
    return text;
}

// What is wrong; empty when nothing is.
std::string FaultIn(const Case& now, std::initializer_list<const Circumstance*> circumstances) {
    now.desk.ClearUp();
    if (now.alarm.kind == kCrossing) gUserLevel = kAdministratorLevel;  // route operators watch no regions
    int takenAway = 0;
    for (const Circumstance* circumstance : circumstances) {
        circumstance->before(now);
        for (const auto& [kinds, trace] :
             {std::pair(circumstance->unseen, kSeen), {circumstance->unheard, kHeard}, {circumstance->unfiled, kFiled}})
            if (kinds & now.alarm.kind) takenAway |= trace;
    }
    const std::string siren = GetSoundLog().looping;
    const HWND focus = GetFocus();
    now.desk.Raise(now.road, now.desk.Sender(now.road), now.alarm.message);
    now.alarm.then();
    const bool keyboardTaken = GetFocus() != focus;
    for (const Circumstance* circumstance : circumstances) circumstance->after(now);
    const int traces = now.desk.TracesOf(now.desk.Sender(now.road), now.alarm.words);

    std::string fault;
    if (const int missing = now.alarm.traces & ~takenAway & ~traces) fault += " is not" + Names(missing);
    if (const int surplus = takenAway & traces; surplus && circumstances.size() == 1) fault += " is" + Names(surplus);
    if (!siren.empty() && GetSoundLog().looping.empty()) fault += " ends the siren";
    if (keyboardTaken) fault += " takes the keyboard";
    return fault;
}

TEST(AlarmTable, EveryAlarmArrivesInEveryCircumstance) {
    constexpr const char* kRoads[] = {"line", "gateway", "event", "colleague", "notice"};
    AlarmDesk desk;
    std::string faults;
    for (const Alarm& alarm : Alarms())
        for (const Road road : alarm.roads) {
            const Case now{desk, alarm, road};
            const std::string always = FaultIn(now, {}), name = Format("%s (%s)", alarm.name, kRoads[int(road)]);
            if (!always.empty()) faults += name + always + "\n";
            const auto check = [&](std::initializer_list<const Circumstance*> circumstances) {
                const std::string fault = FaultIn(now, circumstances);
                if (fault.empty() || fault == always) return;
                faults += name;
                for (const Circumstance* one : circumstances) faults += Format(", %s", one->name);
                faults += ":" + fault + "\n";
            };
            for (const Circumstance& one : kCircumstances) {
                if (one.ofGateway && road == Road::Line) continue;
                check({&one});
                if (!std::getenv("KTZ_ALARM_PAIRS")) continue;
                for (const Circumstance& other : std::span(&one + 1, std::end(kCircumstances))) check({&one, &other});
            }
        }
    EXPECT_TRUE(faults.empty()) << faults;
}

}  // namespace

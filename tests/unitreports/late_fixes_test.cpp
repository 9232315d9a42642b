// Whatever report brings a fix, and whatever carries it: only the latest place moves the vehicle.
#include <gtest/gtest.h>

#include <numbers>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/socket.h"
#include "receivers/differential/base_station.h"
#include "receivers/differential/solution.h"
#include "receivers/tsip.h"
#include "tests/support/devices.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit_line.h"
#include "tracks/locations/still_in_alerts.h"
#include "tracks/position.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/short_messages.h"

namespace {

int AddTextUnit(char kind) {
    const int track = AddTrack(std::string("Text ") + kind, kDataLinkTrack, kGatewaySource);
    gTracks[track].subKind = kind;
    gTracks[track].remoteLink = kRemoteIp;
    gTracks[track].address = FormatIpAddress(kLoopbackAddress) + ":1";
    gTracks[track].unitText = "5551234";
    return track;
}

class LateFixes : public ReportingUnit {
public:
    using ReportingUnit::Send;
    using ReportingUnit::track;

    GeoPoint East(int metres) const { return {fix.latitude, fix.longitude + int32_t(metres * kUnitsPerMetre)}; }

    // In tens of units: a short message tells no more.
    UnitFix At(int metres, int secondsAgo, uint8_t speed) const {
        const GeoPoint place = East(metres);
        return {CurrentUnixTime() - secondsAgo, place.lat / 10 * 10, place.lon / 10 * 10, speed, 30};
    }

    void SendByGateway(const UnitFix& at) {
        program->server.SendEvent(program->Vehicle("Car1"), UnitEventReport(0, 17, "", at));
        Settle();
    }

    void MoveByGateway(const UnitFix& at) {
        program->server.MoveTrack(program->Vehicle("Car1"), at);
        Settle();
    }

    // By the kind of their texts; 0: the vehicle of the gateway.
    std::map<char, int> tracks{
        {'\0', track}, {kBenefonUnit, AddTextUnit(kBenefonUnit)}, {kRemoteGpsUnit, AddTextUnit(kRemoteGpsUnit)}};
};

using FixSender = std::function<void(LateFixes& unit, const UnitFix& fix)>;

FixSender Message(UnitMessage (*build)(const UnitFix& fix)) {
    return [build](LateFixes& unit, const UnitFix& fix) { unit.Send(build(fix)); };
}

UnitMessage WithFix(uint8_t type, size_t length, size_t time, size_t latitude, const UnitFix& fix) {
    UnitMessage report = BlankUnitMessage(type, length);
    PutField<uint32_t>(report, time, fix.time);
    PutField<int32_t>(report, latitude, fix.latitude);
    PutField<int32_t>(report, latitude + 4, fix.longitude);
    return report;
}

FixSender Message(uint8_t type, size_t length, size_t time, size_t latitude) {
    return [=](LateFixes& unit, const UnitFix& fix) { unit.Send(WithFix(type, length, time, latitude, fix)); };
}

UnitMessage WarningEvent(const UnitFix& fix) {
    UnitMessage report = UnitMessageView(UnitEventReport(1, 3, "Yard", fix)).copy();
    report[0] = 195;
    return report;
}

UnitMessage RelayedText(const UnitFix& fix) {
    UnitMessage report = WithFix(216, 45, 10, 14, fix);
    PutField<uint16_t>(report, 38, 4);
    PutBytes(report, 41, "Beep");
    return report;
}

UnitMessage EngineReadings(const UnitFix& fix) {
    UnitMessage report = WithFix(234, 34, 20, 12, fix);
    report[10] = 1;
    return report;
}

void SendByMap27(LateFixes& unit, const UnitFix& fix) {
    gPortSetup[1].deviceCode = kDeviceMap27;
    DispatchUnitMessage(1, WithFix(110, 18, 2, 10, fix), unit.track);
}

void SendBySms(LateFixes&, const UnitFix& fix) {
    const auto angle = [](int32_t units) {
        return Format("%d.%d.%d,%d", units / 360000, units / 6000 % 60, units / 100 % 60, units / 10 % 10);
    };
    const std::tm time = ClockParts(fix.time);
    HandleSmsLine(
        0, SmsDeliver("5551234", Format("!LOC\021 01/01\021norm\02180%%\021gps\021 1\021N%s\021E%s\021%d.%d.%d\021"
                                        "%d:%d:%d\021%dkm/h\02160deg",
                                        angle(fix.latitude), angle(fix.longitude), time.tm_mday, time.tm_mon + 1,
                                        time.tm_year + 1900, time.tm_hour, time.tm_min, time.tm_sec, fix.speed)));
}

// Its fixes tell the second of the day, here always the same one.
void SendByIp(LateFixes& unit, const UnitFix& fix) {
    constexpr uint32_t kSecond = 7200;
    static const SOCKET socket = OpenUdpSocket({kLoopbackAddress, 0});
    TrackActivity& activity = gTrackActivity[unit.track];
    if (activity.unitSocket < 0) activity.unitSocket = OpenUdpSocket({kLoopbackAddress, 0});
    activity.unitDateAskedAt = CurrentUnixTime();
    activity.unitDayStart = fix.time - kSecond;
    const auto angle = [](int32_t units) { return (int64_t{units} * 1000 + 35) / 36; };
    SendOnSocket(socket, Format(">RLN%05d000%+010ld%+011ld<", kSecond, angle(fix.latitude), angle(fix.longitude)),
                 LocalSocketAddress(activity.unitSocket));
    RunTicks(2);
}

// The ranges that a unit there measures to satellites over the poles and around the equator.
void SendPseudoRanges(LateFixes& unit, const UnitFix& fix) {
    using std::numbers::pi;
    constexpr int kSatellites = 7, kCorrection = 1;
    const uint32_t gpsTime = fix.time - kGpsEpoch;
    gBaseStation.position = GeodeticToEcef(fix.latitude, fix.longitude);
    UnitMessage report = BlankUnitMessage(kPseudoRangeType, 86);
    PutField<uint32_t>(report, 10, fix.time | 1u << 31);  // in centimetres
    PutField<uint32_t>(report, 18, (1 << kSatellites) - 1);
    for (int satellite = 1; satellite <= kSatellites; ++satellite) {
        const Ephemeris orbit{.satellite = uint8_t(satellite),
                              .week = uint16_t(gpsTime / kSecondsPerWeek),
                              .m0 = satellite * pi / 2,
                              .sqrtA = 5153.7,
                              .referenceTime = float(gpsTime % kSecondsPerWeek),
                              .i0 = satellite > 4 ? pi / 2 : 0};
        gBaseStation.binary.ephemerides[satellite] = orbit;
        gBaseStation.binary.corrections[satellite] = kCorrection;
        const double metres = Distance(UsableSatellite(orbit, gpsTime)->position, gBaseStation.position);
        PutField<uint32_t>(report, 18 + 4 * satellite, uint32_t(std::lround((metres - kCorrection) * 100)));
    }
    unit.Send(report);
}

const struct {
    const char* name;
    FixSender send;
    char textUnit = 0;
} kReports[] = {
    {"live position", Message([](const UnitFix& fix) { return UnitMessageView(UnitPositionReport(fix)).copy(); })},
    {"position off schedule", Message(110, 26, 10, 18)},
    {"loaded position", Message(231, 36, 10, 18)},
    {"event", Message([](const UnitFix& fix) { return UnitMessageView(UnitEventReport(0, 17, "", fix)).copy(); })},
    {"warning event", Message(WarningEvent)},
    {"position from the gateway", [](LateFixes& unit, const UnitFix& fix) { unit.MoveByGateway(fix); }},
    {"event from the gateway", [](LateFixes& unit, const UnitFix& fix) { unit.SendByGateway(fix); }},
    {"emergency", Message(134, 32, 10, 18)},
    {"driver's text", Message(132, 84, 52, 56)},
    {"inputs", Message(199, 42, 14, 18)},
    {"analogue readings", Message(199, 52, 12, 16)},
    {"relayed record", Message(215, 120, 92, 96)},
    {"terminal's text", Message(RelayedText)},
    {"stop list", Message(169, 42, 16, 20)},
    {"answer to a ticket", Message(213, 46, 16, 20)},
    {"text about a ticket", Message(213, 90, 16, 20)},
    {"engine event", Message(234, 46, 18, 10)},
    {"engine fault", Message(234, 38, 18, 10)},
    {"engine readings", Message(EngineReadings)},
    {"pseudo ranges", SendPseudoRanges},
    {"MAP27 radio", SendByMap27},
    {"short message", SendBySms, kBenefonUnit},
    {"text over IP", SendByIp, kRemoteGpsUnit},
};

}  // namespace

TEST_F(LateFixes, MoveNeitherADrivingNorAParkedVehicle) {
    gWatchStillInRegion = gAutoShowEngineReadings = kOptionOn;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints(East(0), 300));
    yard.record.stillMinutes = 10;
    AddAlertRegion(yard);
    for (const auto& [speed, quietSeconds] : {std::pair<uint8_t, int>{60, 1}, {0, 20}})
        for (const auto& [name, send, textUnit] : kReports) {
            SCOPED_TRACE(std::string(name) + (speed > 0 ? ", driving" : ", parked"));
            track = tracks[textUnit];
            const UnitFix before = At(0, 0, speed);
            UpdateTrackPosition(track, before.latitude, before.longitude, before.time, speed, before.heading);
            AdvanceClock(quietSeconds * 1000);
            const UnitFix newer = At(100, 0, speed);
            send(*this, newer);
            const PositionFix current = Activity().CurrentFix();
            EXPECT_EQ(current, (PositionFix{newer.time, newer.latitude, newer.longitude}));
            ASSERT_EQ(Activity().stays.size(), 1u);

            std::tie(Activity().speed, Activity().heading) = std::pair(77, 44);
            const uint32_t since = Activity().stays[0].since;
            const size_t alerts = ItemTexts(FindDialog("TRACKALERT"), 402).size();
            const UnitFix late = At(5000, 3600, 90);
            UnitFix lost = At(0, 0, 90);
            lost.latitude = lost.longitude = 0;
            for (const UnitFix& fix : {late, lost}) {
                send(*this, fix);
                EXPECT_EQ(Activity().CurrentFix(), current);
                EXPECT_TRUE(Activity().speed == 77 && Activity().heading == 44);
                ASSERT_EQ(Activity().stays.size(), 1u);
                EXPECT_EQ(Activity().stays[0].since, since);
                EXPECT_EQ(ItemTexts(FindDialog("TRACKALERT"), 402).size(), alerts);
            }
            EXPECT_GT(std::ranges::count(ReadHistory(gTracks[track].name), late.time, &PositionFix::time), 0)
                << "but they are kept";
            AdvanceClock(2000);
        }
}

TEST_F(LateFixes, MoveAVehicleWhoseClockHasBeenSetBack) {
    gAutoShowEngineReadings = kOptionOn;
    for (const auto& [name, send, textUnit] : kReports) {
        SCOPED_TRACE(name);
        track = tracks[textUnit];
        const UnitFix ahead = At(0, -3600, 0);
        UpdateTrackPosition(track, ahead.latitude, ahead.longitude, ahead.time);
        PositionFix last;
        for (int minute = 0; minute <= 6; ++minute) {
            AdvanceClock(60'000);
            Settle();
            const UnitFix fix = At(100 * minute, 0, 0);
            send(*this, fix);
            last = {fix.time, fix.latitude, fix.longitude};
        }
        EXPECT_EQ(Activity().CurrentFix(), last);
    }
}

TEST_F(LateFixes, OfAClockThatHasBeenSetBackTellTheInputsAsSoonAsThePlace) {
    for (const uint8_t type : {kUnitEventType, kWarningEventType}) {
        // Whether the inputs and the place have been taken.
        const auto tell = [&](int states, int secondsAgo) {
            const UnitFix now = At(0, secondsAgo, 0);
            const std::string_view changed("\0\xFF", 2);
            UnitMessage report = UnitMessageView(UnitEventReport(kInputsClass, uint8_t(states), changed, now)).copy();
            report[0] = type;
            Send(report);
            return std::pair(Activity().inputStates == uint32_t(states), Activity().CurrentFix().time == now.time);
        };
        EXPECT_EQ(tell(100, -3600), std::pair(true, true));
        for (int minute = 0; minute <= 6; ++minute) {
            AdvanceClock(60'000);
            Settle();
            const auto [inputs, place] = tell(minute, 0);
            EXPECT_EQ(inputs, place) << minute;
            EXPECT_TRUE(place || minute < 6);
        }
    }
}

// An event behind a newer position is still the latest of its kind.
TEST_F(LateFixes, LeaveWhatLaterEventsHaveTold) {
    constexpr int kEventFamily = 16, kStill = 0, kMoving = 1, kInputs = 5;
    const auto send = [this](int eventClass, int code, std::string_view data, int secondsAgo) {
        Send(UnitEventReport(uint8_t(eventClass), uint8_t(code), data, At(0, secondsAgo, 0)));
    };
    const UnitFix now = At(0, 0, 0);
    UpdateTrackPosition(track, now.latitude, now.longitude, now.time);
    send(kMoving, kEventFamily, "", 2);
    send(kInputs, 1, std::string_view("\0\x01", 2), 1);
    const auto state = [this] {
        return std::tuple(Activity().inputStates, Activity().stopStartTime, Activity().lastEventCode,
                          Activity().lastEventTime);
    };
    const auto told = state();
    EXPECT_EQ(told, std::tuple(1u, 0u, 99, now.time - 2));
    ClientLines();
    send(kStill, kEventFamily, "", 3600);
    send(kInputs, 2, std::string_view("\0\x02", 2), 3500);
    EXPECT_EQ(state(), told);
    const Texts lines = ClientLines();
    EXPECT_EQ(lines.size(), 2u) << "clients hear of them";
    EXPECT_NE(lines.back().find(",01000000999,"), std::string::npos)
        << "with the states of that time: " << lines.back();
}

// Each kind of event has its own order: what comes behind news of something else is still the latest of its kind.
TEST_F(LateFixes, AreNewsOfWhatNothingLaterHasTold) {
    const auto send = [this](int eventClass, int code, std::string_view data, int secondsAgo) {
        Send(UnitEventReport(uint8_t(eventClass), uint8_t(code), data, At(0, secondsAgo, 0)));
    };
    send(kStill, kStillFamily, "", 0);
    send(kInputsClass, 1, std::string_view("\0\x01", 2), 600);
    EXPECT_EQ(Activity().inputStates, 1u);

    for (const auto& [code, secondsAgo] : {std::pair(kHeatEnd, 100), {kHeat, 200}})
        send(kTemperatureClass, code, "1:7", secondsAgo);
    EXPECT_EQ(Activity().coolingAlarmLetter, 0);
    send(kTemperatureClass, kHeat, "1:7", 99);
    EXPECT_EQ(Activity().coolingAlarmLetter, 'H');
    for (const auto& [code, secondsAgo] : {std::pair(kRouteRegained, 300), {kRouteLeft, 400}})
        send(0, code, "Line", secondsAgo);
    EXPECT_NE(Activity().offScheduleFlag, kOffRoute);
    send(0, kRouteLeft, "Line", 299);
    EXPECT_EQ(Activity().offScheduleFlag, kOffRoute);
}

TEST_F(LateFixes, OfTextsLeaveWhatLaterOnesHaveTold) {
    const struct {
        const char *latest, *late;
        std::function<std::string(const TrackActivity& vehicle)> shown;
    } cases[] = {
        {"x,LogIn,8,Beta", "x,LogOut,", [](auto& vehicle) { return vehicle.driverName; }},
        {"x,LogIn,8,Beta", "x,02,", [](auto& vehicle) { return vehicle.driverName; }},
        {"x,LogIn,8,Beta", "x,01,7,Alpha,B", [](auto& vehicle) { return vehicle.driverName; }},
        {"x,02,", "x,LogIn,7,Alpha", [](auto& vehicle) { return vehicle.driverName; }},
        {"WMB,x,NewAsmtAccept,41,12", "JZR,x,LogIn,a,,,7",
         [](auto& vehicle) { return Format("%d", vehicle.listNumber); }},
        {"Brenvok,Distribution,5", "WMB,Schedule,12,0,A", [](auto& vehicle) { return vehicle.lineName; }},
        {"WMB,Schedule,12,0,A", "Brenvok,Distribution,5", [](auto& vehicle) { return vehicle.lineName; }},
        {"WMB,PassengerCount,3", "JZR,PassengerCount,1,2,57",
         [](auto& vehicle) { return Format("%d", vehicle.passengerCount); }},
        {"x,On Time Arrival,10522000,R,1,a,b,0,0", "x,Late Arrival,10521000,F,1,a,b,0,12",
         [](auto& vehicle) { return vehicle.routeName + Format(" %d", vehicle.minutesOffSchedule); }},
    };
    for (const auto& [latest, late, shown] : cases) {
        SCOPED_TRACE(late);
        AdvanceClock(10'000);
        fix.time = CurrentUnixTime();
        SendText(latest);
        const std::string before = shown(Activity());
        fix.time -= 600;
        SendText(late);
        EXPECT_EQ(shown(Activity()), before);
        fix.time = CurrentUnixTime();
        SendText(late);
        EXPECT_NE(shown(Activity()), before);
    }
}

// A unit that has lost the satellites still knows the time, but not always the right one.
TEST_F(LateFixes, OfTextsLeaveALaterOneWithoutAPlaceAloneUntilItsClockProvesWrong) {
    const auto tell = [this](const char* driver, int secondsAgo, GeoPoint place) {
        fix = {CurrentUnixTime() + 1000 - secondsAgo, place.lat, place.lon};  // behind the place where it stands
        SendText(std::string("x,LogIn,8,") + driver);
        return Activity().driverName;
    };
    const GeoPoint here = East(0);
    tell("First", 900, here);
    EXPECT_EQ(tell("Latest", 0, {}), "Latest");
    EXPECT_EQ(tell("Late", 600, here), "Latest");
    EXPECT_EQ(tell("Late", 500, here), "Latest");

    EXPECT_EQ(tell("Ahead", -3600, {}), "Ahead");
    SendText("WMB,PassengerCount,3");
    for (int minute = 0; minute <= 6; ++minute) {
        AdvanceClock(60'000);
        Settle();
        tell("Corrected", 0, here);
    }
    EXPECT_EQ(Activity().driverName, "Corrected");
    fix.time -= 3600;
    SendText("WMB,PassengerCount,7");
    EXPECT_EQ(Activity().passengerCount, 3) << "that was told before the clock was set";
}

TEST_F(LateFixes, LeaveTheInputsAloneThatTheUnitHasToldWhenAsked) {
    UnitMessage answer = WithFix(kInputStatusType, 42, 14, 18, At(0, 0, 0));
    answer[10] = 4;
    Send(answer);
    Send(UnitEventReport(kInputsClass, 1, std::string_view("\0\1", 2), At(0, 600, 0)));
    EXPECT_EQ(Activity().inputStates, 4u);
}

TEST_F(LateFixes, AreNoNewsWhenTheirBlockIsRepeated) {
    ByteWriter live = Report(110);
    for (const int seconds : {20, 10}) live.U32(fix.time - seconds).U32(fix.latitude).U32(fix.longitude).U8(0).U8(0);
    for (const UnitMessage& block : {live.bytes, WithFix(231, 36, 10, 18, At(0, 0, 0))})
        for (int repeat = 0; repeat < 2; ++repeat) Send(block);
    EXPECT_TRUE(HoldInOrder({Log()}, {"New Loaded position", "Old Loaded position"}));
    const std::vector<PositionFix> history = ReadHistory("Car1");
    for (const int seconds : {20, 10, 0})
        EXPECT_EQ(std::ranges::count(history, fix.time - seconds, &PositionFix::time), 1) << seconds;
}

TEST_F(LateFixes, LeaveTheTemperatureAndTheLinkAlone) {
    gNoContactMinutes = 30;
    for (const auto& [secondsAgo, tenths] : {std::pair(0, -180), {3600, 50}}) {
        UnitMessage block = WithFix(231, 36, 10, 18, At(0, secondsAgo, 0));
        PutField<int32_t>(block, 14, secondsAgo);
        PutField<int16_t>(block, 34, int16_t(tenths));
        Send(block);
        EXPECT_EQ(Activity().temperatures[0].value, -18);
        EXPECT_EQ(Activity().linkState, kLinkOnLine);
    }
}

TEST_F(LateFixes, AClockOfThisComputerThatIsWrongChangesNothing) {
    gWatchStillInRegion = kOptionOn;
    gNoContactMinutes = 10;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints(East(0), 300));
    yard.record.stillMinutes = 30;
    AddAlertRegion(yard);
    uint32_t now = CurrentUnixTime();
    const auto report = [&](int metres, int secondsAgo) {
        Send(UnitPositionReport({now - secondsAgo, East(metres).lat, East(metres).lon, 60, 30}));
        return ItemTexts(FindDialog("TRACKALERT"), 402).size();
    };
    for (const int secondsAhead : {0, -360, 900, 3600, -3600}) {
        SCOPED_TRACE(secondsAhead);
        SetUnixTime(now + secondsAhead);
        RunFor(2000, 500);
        EXPECT_EQ(Activity().linkState, kLinkOnLine) << "it has not been silent";
        const size_t alerts = report(5000, 0);
        for (const auto& [metres, secondsAgo, expected] : {std::tuple(0, 0, 1u), {5000, 60, 1u}, {10, 0, 1u}}) {
            AdvanceClock(10'000);
            now += 10;
            EXPECT_EQ(report(metres, secondsAgo), alerts + expected) << metres;
        }
        EXPECT_FALSE(LongStayOf(track));
        Activity().linkState = kLinkLost;
        AdvanceClock(10'000);
        report(20, -10);
        now += 10;
        EXPECT_EQ(Activity().linkState, kLinkOnLine);
    }
}

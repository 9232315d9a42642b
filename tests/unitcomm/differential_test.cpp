// A base station and a vehicle under a made-up sky. Both measure every range wrong by the same error, some tens of
// metres, and the vehicle's place is found all the same.
#include <gtest/gtest.h>

#include <numbers>

#include "base/byte_writer.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "receivers/differential/base_station.h"
#include "receivers/differential/solution.h"
#include "receivers/differential/subframes.h"
#include "receivers/tsip.h"
#include "shell/main_window/commands.h"
#include "shell/view/main_map.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/io.h"

namespace {

using std::numbers::pi;

constexpr GeoPoint kBase{11'520'000, 12'600'000}, kVehicle{11'545'524, 12'519'000};
constexpr int kWeek = 2303, kReferenceTime = 302'400, kTimeOfWeek = 303'000;
constexpr uint32_t kTime = kGpsEpoch + kWeek * kSecondsPerWeek + kTimeOfWeek;
constexpr double kLightMillisecond = 299'792.458;

// Six planes with five satellites each, as the satellite would broadcast them: angles in 2^-31 semicircles.
std::array<Subframe, 3> Broadcast(int satellite) {
    std::array<Subframe, 3> subframes{};
    const auto put = [&](int subframe, int word, int bit, int count, int64_t value) {
        for (int at = (word - 1) * 24 + bit - 1; count-- > 0; ++at)
            subframes[subframe - 1][at / 24] |= (value >> count & 1) << (23 - at % 24);
    };
    for (const int subframe : {1, 2, 3}) {
        put(subframe, 2, 1, 17, kReferenceTime / 6);
        put(subframe, 2, 20, 3, subframe);
    }
    put(1, 3, 1, 10, kWeek % 1024);
    put(1, 8, 9, 16, kReferenceTime / 16);
    put(1, 10, 1, 22, -20'000 * satellite);               // clock
    put(2, 4, 17, 32, satellite * (1ll << 32) / 30 * 7);  // mean anomaly
    put(2, 6, 17, 32, 1 << 26);                           // eccentricity
    put(2, 8, 17, 32, int64_t(5153.7 * (1 << 19)));       // root of the axis
    put(2, 10, 1, 16, kReferenceTime / 16);
    put(3, 3, 17, 32, satellite % 6 * (1ll << 32) / 6);    // node
    put(3, 5, 17, 32, int64_t(55.0 / 180 * (1ll << 31)));  // inclination
    put(3, 9, 1, 24, -22'000);                             // the node's drift
    return subframes;
}

Ephemeris Orbit(int satellite) {
    return DecodeSubframes(satellite, Broadcast(satellite), kWeek + 3).value();
}

SatelliteState Satellite(int satellite, double timeOfWeek = kTimeOfWeek) {
    return SatellitePosition(Orbit(satellite), timeOfWeek - 0.075).value();
}

std::vector<int> SatellitesInView() {
    std::vector<int> found;
    for (int satellite = 1; satellite <= 30; ++satellite)
        if (Distance(Satellite(satellite).position, GeodeticToEcef(kBase.lat, kBase.lon)) < 25e6)
            found.push_back(satellite);
    return found;
}

double MeasuredRange(int satellite, GeoPoint place, double clockBias, double timeOfWeek = kTimeOfWeek) {
    const SatelliteState state = Satellite(satellite, timeOfWeek);
    return Distance(state.position, GeodeticToEcef(place.lat, place.lon)) - state.clockCorrection * kSpeedOfLight +
           clockBias + 17 * (satellite % 5);
}

// The mask and the values of a report or a record.
std::string VehicleRanges(bool whole, size_t count, double timeOfWeek = kTimeOfWeek) {
    uint32_t mask = 0;
    ByteWriter values;
    for (const int satellite : SatellitesInView()) {
        if (values.Size() / 4 == count) break;
        mask |= 1u << (satellite - 1);
        const double range = MeasuredRange(satellite, kVehicle, 4321, timeOfWeek);
        whole ? values.U32(uint64_t(range * 100)) : values.F32(float(std::fmod(range, kLightMillisecond)));
    }
    return std::string(AsText(ByteWriter().U32(mask).Bytes(values.bytes).bytes));
}

UnitMessage VehicleReport(bool whole, int figure = 3, size_t count = 16) {
    UnitMessage report = BlankUnitMessage(kPseudoRangeType, 86);
    PutField<uint32_t>(report, 10, kTime | uint32_t(whole) << 31);
    PutField<int32_t>(report, 14, figure);
    PutBytes(report, 18, VehicleRanges(whole, count));
    return report;
}

double MetresFromVehicle(const PositionFix& fix) {
    return GeoDistance(fix.latitude, fix.longitude, kVehicle.lat, kVehicle.lon);
}

struct Station {
    explicit Station(DeviceCode code) : receiver(0, code) {
        SetUnixTime(kTime);
        BringTrackOnLine(1, van = AddActiveTrack("LongTrackName", kGpsTrack, -1));
        GiveCommand(kCmdRecordDgps);
        const HWND dialog = OpenDialog("");
        TypeInto(dialog, 150, "Roof");
        TypeInto(dialog, 501, "north");
        TypeInto(dialog, 504, "0350000.00E");
        ClickItem(dialog, IDOK);
        EXPECT_EQ(MessageBoxTexts().back(), "Don't understand latitude");
        TypeInto(dialog, 501, "320000.00N");
        ClickItem(dialog, IDOK);
    }

    static HWND OpenDialog(const std::string& file) {
        AnswerNextFileDialog(file);
        GiveCommand(kCmdDgpsBaseStation);
        return FindDialog("DGPSbaseStation");
    }

    bool Moves(const UnitMessage& report) {
        unit.Send(report);
        RunTicks();
        return gTrackActivity[van].HasFix();
    }

    SerialDevice receiver;
    StandInUnit unit{1};
    RunningProgram program;
    int van;
};

TEST(Differential, TheEllipsoidAndAnOrbitThatCanBeWorkedOutByHand) {
    EXPECT_NEAR(GeodeticToEcef(kPoleLatitude, 0).z, 6'356'752.314, 0.001);
    EXPECT_EQ(EcefToGeodetic({0, 0, -6'356'752.3}), (GeoPoint{-kPoleLatitude, 0}));
    for (const GeoPoint place : {kBase, GeoPoint{-20'000'001, kFullTurn - 7}})
        EXPECT_EQ(EcefToGeodetic(GeodeticToEcef(place.lat, place.lon)), place);

    // Over the poles, a quarter of the eccentric anomaly on: the minor axis above the centre of the ellipse.
    const Ephemeris polar{.satellite = 1, .m0 = pi / 2 - 0.6, .eccentricity = 0.6, .sqrtA = 5000, .i0 = pi / 2};
    const SatelliteState state = SatellitePosition(polar, 0).value();
    EXPECT_LT(Distance(state.position, {-15e6, 0, 20e6}), 0.001);
    EXPECT_NEAR(state.clockCorrection, -4.442807633e-10 * 3000, 1e-15);

    const Ephemeris decoded = Orbit(7);
    EXPECT_EQ(decoded.week, kWeek);
    EXPECT_NEAR(decoded.i0, 55 * pi / 180, 1e-8);
    EXPECT_EQ(decoded.eccentricity, 1.0 / 128);
    EXPECT_FLOAT_EQ(decoded.af0, -140'000 / 2147483648.0);
    EXPECT_EQ(EphemerisBytes(decoded).size(), 167u);

    const CorrectedRange same{state.position, 2e7};
    EXPECT_FALSE(SolvePosition(std::vector(5, same), {1, 2, 3}));
}

TEST(Differential, ATsipBaseCorrectsLiveAndRecordedRanges) {
    Station station(kDeviceTsip);
    EXPECT_TRUE(station.receiver.ReadRaw().ends_with(TsipPacket(0x35, HexBytes("11 0 0 1"))));
    OpenSerialPort(0);
    EXPECT_TRUE(station.receiver.ReadRaw().ends_with(TsipPacket(0x35, HexBytes("11 0 0 1"))));
    EXPECT_FALSE(station.Moves(VehicleReport(false)));

    constexpr double kBias = 98'765;
    ASSERT_GE(SatellitesInView().size(), 6u);
    for (const int satellite : SatellitesInView()) {
        Ephemeris told = Orbit(satellite);
        told.week = kWeek % 1024;  // as older receivers count
        const std::string orbit =
            TsipPacket(0x58, std::string{2, 6, char(satellite), char(167)} + EphemerisBytes(told, ByteOrder::Big));
        const double phase = std::fmod(MeasuredRange(satellite, kBase, -kBias), kLightMillisecond) / 18.3158;
        Hear(station.receiver, orbit + orbit +
                                   TsipPacket(0x5A, BigEndianBytes(uint8_t(satellite), 1.f, 9.f, float(phase), 0.f,
                                                                   double{kTimeOfWeek})));
    }
    const Ecef found = GeodeticToEcef(kBase.lat + 100, kBase.lon - 100);
    Hear(station.receiver, TsipPacket(0x83, BigEndianBytes(found.x, found.y, found.z, kBias, float{kTimeOfWeek})));
    EXPECT_EQ(ReadWholeFile("Roof.eph")->size(), 167 * SatellitesInView().size());
    EXPECT_EQ(ReadWholeFile("Roof.dif")->size(), 24 + 9 * SatellitesInView().size());

    EXPECT_FALSE(station.Moves(VehicleReport(false, 20)));
    EXPECT_FALSE(station.Moves(VehicleReport(false, 3, 3)));
    ASSERT_TRUE(station.Moves(VehicleReport(false)));
    EXPECT_LT(MetresFromVehicle(gTrackActivity[station.van].CurrentFix()), 1);

    const auto correct = [](std::initializer_list<int> secondsLater) {
        ByteWriter file;
        for (const int seconds : secondsLater)
            file.U32(kTime + seconds).Bytes(VehicleRanges(false, 16, kTimeOfWeek + seconds));
        ReplaceFile("LongTrackName.psr", AsText(file.U32(kTime).U32(-1).bytes));
        AnswerNextFileDialog("LongTrackName.psr");
        GiveCommand(kCmdCorrectHistory);
        return ReadHistory("LongTrackName");
    };
    EXPECT_EQ(correct({21}), std::vector{gTrackActivity[station.van].CurrentFix()});
    EXPECT_EQ(MessageBoxTexts().back(), "The history could not be corrected.");
    MessageBoxTexts().clear();
    const std::vector<PositionFix> history = correct({-1, 1, 20, 21});
    ASSERT_EQ(history.size(), 2u);
    EXPECT_EQ(history[1].time, kTime + 20);
    EXPECT_LT(MetresFromVehicle(history[0]) + MetresFromVehicle(history[1]), 1);
    EXPECT_TRUE(MessageBoxTexts().empty());

    // The next day the station is set up from its file.
    gBaseStation = {};
    const HWND dialog = Station::OpenDialog("Roof.dif");
    EXPECT_EQ(GetDlgItemText(dialog, 150) + GetDlgItemText(dialog, 501) + GetDlgItemText(dialog, 504),
              "Roof320000.00N0350000.00E");
    EXPECT_EQ(gMapCentreLon, kBase.lon);
    ClickItem(dialog, IDOK);
    const int first = SatellitesInView()[0];
    EXPECT_EQ(gBaseStation.tsip.ephemerides[first].m0, Orbit(first).m0);
}

TEST(Differential, ABinaryBaseLearnsTheOrbitsFromTheBroadcast) {
    Station station(kDeviceBaseReceiver);
    for (int count = 0; count < 10; ++count)
        Hear(station.receiver, "\xFF\x81\xFF" + BaseReceiverMessage(1001, UnitMessage(14)));
    EXPECT_EQ(station.receiver.ReadRaw(), "");
    Hear(station.receiver, BaseReceiverMessage(1002, UnitMessage(10)));
    EXPECT_EQ(station.receiver.ReadRaw(), HexBytes("FF 81 EA 03 0 0 0 80 17 FA"
                                                   " FF 81 E8 03 3 0 0 60 16 1A 0 0 1 0 0 0 FF FF"
                                                   " FF 81 4E 04 3 0 0 60 B0 19 0 0 1 0 0 0 FF FF"));

    constexpr double kBias = 1234.56;
    const std::vector<int> satellites = SatellitesInView();
    for (size_t word = 6; word < 60; word += 2) {
        UnitMessage message(506);
        for (size_t channel = 0; channel < std::min<size_t>(satellites.size(), 12); ++channel) {
            const size_t at = 48 + 38 * channel;
            const Subframe subframe = Broadcast(satellites[channel])[word / 10 % 3];
            PutField<uint16_t>(message, at, uint16_t(word % 50));
            PutField<uint16_t>(message, at + 6, uint16_t(satellites[channel]));
            PutField<uint64_t>(
                message, at + 10,
                uint64_t(MeasuredRange(satellites[channel], kBase, kBias) / 5'995'849.16 * (1ull << 45)));
            for (const size_t slot : {0, 1})
                PutField<uint32_t>(message, at + 30 + 4 * slot, subframe[word % 10 + slot] | 1 << 30);
        }
        Hear(station.receiver, BaseReceiverMessage(1102, message));
    }
    UnitMessage solution(110);
    PutField<uint16_t>(solution, 26, kWeek);
    PutField<uint32_t>(solution, 28, kTimeOfWeek - 1);
    PutField<uint32_t>(solution, 32, 999'999'999);
    PutField<int32_t>(solution, 92, int32_t(kBias * 100));
    Hear(station.receiver, BaseReceiverMessage(1000, solution));

    EXPECT_EQ(ReadWholeFile("Roof.eph")->size(), 167 * std::min<size_t>(satellites.size(), 12));
    EXPECT_EQ(UnitMessageView(*ReadWholeFile("Roof.dif")).u32(24), kTime - kGpsEpoch);
    ASSERT_TRUE(station.Moves(VehicleReport(true)));
    EXPECT_LT(MetresFromVehicle(gTrackActivity[station.van].CurrentFix()), 1);
    EXPECT_EQ(gTrackActivity[station.van].CurrentFix().time, kTime);

    const PositionFix later = MoveTrackTo(station.van, 300, 200, kTime + 60);
    station.Moves(VehicleReport(true));
    EXPECT_EQ(gTrackActivity[station.van].CurrentFix(), later);
}

}  // namespace

// GPS receivers on a port move the own vehicle.
#include <gtest/gtest.h>

#include "base/geo/projection.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "receivers/tsip.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/chosen_track.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/status/status.h"
#include "unitcomm/ports/binding.h"

namespace {

using Fixes = std::vector<PositionFix>;

constexpr uint32_t kMidnight = 1'709'251'200;  // 1 March 2024
constexpr uint32_t kNoon = kMidnight + 43'200;
constexpr int32_t kLatitude = 11'545'524, kLongitude = 12'519'000;  // 32 04.254 N, 34 46.500 E

struct Receiver {
    explicit Receiver(DeviceCode code) : device(0, code) {
        SetUnixTime(kNoon);
        gTimeZoneOffset = 7200;
        track = StartOwnReceiver();
    }

    // The fixes that the bytes add to the history.
    Fixes Read(std::string_view bytes) {
        const size_t before = ReadHistory(gTracks[track].name).size();
        Hear(device, bytes);
        const Fixes all = ReadHistory(gTracks[track].name);
        return {all.begin() + before, all.end()};
    }

    SerialDevice device;
    RunningProgram program;
    int track;
};

TEST(Nmea, SentencesOfAnyTalkerBecomeFixesInUniversalTime) {
    Receiver receiver(kDeviceNmea);
    const auto at = [](uint32_t time) { return Fixes{{time, kLatitude, kLongitude}}; };
    const std::string place = "3204.254,N,03446.500,E";
    const std::pair<std::string, Fixes> cases[] = {
        {NmeaSentence("GPRMC,115900,A," + place + ",0,0,010324,,"), at(kNoon - 60)},
        {NmeaSentence("GNGGA,115900.00," + place + ",1,08") + NmeaSentence("GLGLL," + place + ",115900,A"), {}},
        {NmeaSentence("GNGGA,115901.00," + place + ",2,08"), at(kNoon - 59)},
        {"noise$GPGG$GPGLL," + place + ",115902,A\n", at(kNoon - 58)},
        {"$GPGLL,3204.254,S,03446.500,W\r\n", {{kNoon - 59, -kLatitude, kFullTurn - kLongitude}}},
        {NmeaSentence("GPRMC,000000,A," + place + ",0,0,010199,,"),
         at(915'148'800 + 1024 * 7 * 86'400)},                                           // its weeks began again
        {NmeaSentence("GPRMC,000000,A," + place + ",0,0,010110,,"), at(1'262'304'000)},  // an era later is to come
        {"$GPRMC,115903,A," + place + ",0,0,010324,,*00\r\n", {}},
        {NmeaSentence("PXRMC,115903,A," + place + ",0,0,010324,,"), {}},
        {NmeaSentence("GPRMC,115903,A," + place + ",0,0,0103124,,"), {}},
        {NmeaSentence("GPRMC,115903,A," + place + ",0,0,011324,,"), {}},
        {NmeaSentence("GPRMC,,A," + place + ",0,0,010324,,"), {}},
        {NmeaSentence("GPRMC,115903,A,3204.254,N,,,0,0,010324,,"), {}},
        {NmeaSentence("GPGGA,115903,x,N,03446.500,E,1"), {}},
        {NmeaSentence("GPGGA,245903," + place + ",1"), {}},
        {NmeaSentence("GPGGA,115903," + place + ",8"), {}},
        {"$" + std::string(700, 'G') + NmeaSentence("GPGGA,115904," + place + ",1"), at(kNoon - 56)},
    };
    for (const auto& [bytes, fixes] : cases) EXPECT_EQ(receiver.Read(bytes), fixes) << bytes;

    SetUnixTime(kMidnight + 86'403);
    EXPECT_EQ(receiver.Read(NmeaSentence("GPGGA,235958," + place + ",1")), at(kMidnight + 86'398));
}

TEST(Nmea, AReceiverThatServesNoVehicleComplainsOfNothing) {
    SerialDevice device(0, kDeviceNmea);
    RunningProgram program;
    Hear(device, "$GPGLL,3204.2,N,03446.5,E,120000,V\r\n");
    EXPECT_EQ(TakeNote(), "");
}

TEST(Nmea, TheVehicleIsShownAndTheOperatorHearsOfALostView) {
    Receiver receiver(kDeviceNmea);
    ShowTrackStatusPanel(receiver.track);
    const PositionFix fix = FixAtPixel(300, 200, kNoon);
    receiver.Read(NmeaRmc(fix));
    EXPECT_EQ(gTrackActivity[receiver.track].CurrentFix(), fix);
    EXPECT_NE(GetDlgItemText(gSensorStatusPanel, 221).find("$GPRMC,120000,A"), std::string::npos);
    DestroyWindow(gSensorStatusPanel);
    EXPECT_TRUE(IsShownNear(gTracks[receiver.track].color, {300, 200}));

    const auto noteAfter = [&](const std::string& bytes) { return receiver.Read(bytes), TakeNote(); };
    const std::string searching = NmeaSentence("GPRMC,,V,,,,,,,,,");
    EXPECT_EQ(noteAfter(searching), LoadResString(506));
    EXPECT_EQ(gTrackActivity[receiver.track].fixSource, kReceiverNoFix);
    EXPECT_EQ(receiver.Read("$GPGLL,3204.254,N,03446.500,E\r\n" + searching), Fixes{});
    EXPECT_EQ(TakeNote(), "");
    RunFor(32'000, 1000);
    EXPECT_EQ(gTrackActivity[receiver.track].fixSource, kReceiverSilent);
    EXPECT_EQ(noteAfter(searching), LoadResString(504));
    EXPECT_EQ(noteAfter(NmeaRmc(FixAtPixel(350, 200, kNoon + 40))), LoadResString(505));
    EXPECT_EQ(gTrackActivity[receiver.track].fixSource, kReceiverTracking);

    EXPECT_EQ(noteAfter("garbage"), "");
    RunFor(31'000, 1000);
    EXPECT_EQ(noteAfter("garbage"), "Bad GPS data: NMEA-183 expected");
}

TEST(Taip, RecordsCarryTheSpeedAndTheDeviceOutlivesThePortSetUp) {
    Receiver receiver(kDeviceTaip);
    EXPECT_EQ(receiver.Read("\r\n>RP>RPV43199-3212345-1220348905012612;*78<"), Fixes{});
    EXPECT_EQ(receiver.Read(">RPV43199-3212345-1220348905012612;*79<"),
              (Fixes{{kNoon - 1, -11'564'442, kFullTurn - 43'932'560}}));
    EXPECT_EQ(gTrackActivity[receiver.track].speed, 80);

    WhenDialogOpens("PORTCONFIG", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 137)[0], "Com1\tTAIP GPS\t9600");
        EXPECT_EQ(ItemTexts(dialog, 306).size(), 25u);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdPortSetup);
    EXPECT_EQ(ReadWholeFile("ports")->front(), kDeviceTaip);
}

TEST(Sony, ColumnsGiveThePlaceAndAMonthCountedFromOne) {
    Receiver receiver(kDeviceSony);
    const std::string record = "SONY800000000000000N3204254w03446500+00400000002403015115958X";
    EXPECT_EQ(receiver.Read(record.substr(0, 60) + "\r\n"), Fixes{});
    EXPECT_EQ(receiver.Read("?" + record + "\r\n"), (Fixes{{kNoon - 2, kLatitude, kFullTurn - kLongitude}}));
}

TEST(Magellan, PacketsMayHoldLineFeedsAndFollowDamagedOnes) {
    Receiver receiver(kDeviceMagellan);
    const std::string good = MagellanPacket(kNoon + 74, 0x130A0A0A, -347'750'000);
    const Fixes fix{{kNoon + 74, 11'499'301, kFullTurn - kLongitude}};
    std::string cut = MagellanPacket(kNoon, 1, 2), stretched = cut;
    EXPECT_EQ(receiver.Read(stretched.insert(17, 1, '\0') + cut.erase(17, 1) + good), fix);

    // A receiver whose clock stands still goes on sending.
    for (int second = 0; second < 4; ++second) {
        EXPECT_EQ(gTrackActivity[receiver.track].fixSource, kReceiverTracking);
        RunFor(1000);
        receiver.Read(good);
    }
    EXPECT_EQ(gTrackActivity[receiver.track].fixSource, kReceiverNoFix);
}

TEST(Tsip, PositionsAreDatedByTheLastTimeReport) {
    Receiver receiver(kDeviceTsip);
    EXPECT_TRUE(receiver.device.ReadRaw().starts_with(HexBytes("10 03 10 35 0E 00 00 00 10 03")));
    constexpr int kWeek = 0x0810;  // its low byte is doubled on the line
    constexpr uint32_t kWeekStart = kGpsEpoch + kWeek * kSecondsPerWeek - 18;
    const auto at = [](uint32_t time) { return Fixes{{time, 11'520'000, kFullTurn - 12'600'000}}; };
    const auto position = [](float time) { return TsipPosition(32.000001, -35.000001, time); };
    EXPECT_EQ(receiver.Read(position(5)), Fixes{});
    EXPECT_EQ(receiver.Read(TsipTime(kWeek - 1024, 604'790) + position(604'795)), at(kWeekStart + 604'795));
    EXPECT_EQ(receiver.Read(TsipTime(kWeek, 604'790) + position(-1) + position(604'799.5)), at(kWeekStart + 604'799));
    const std::string damagedTime = TsipTime(kWeek, 1, -1e30f);
    EXPECT_EQ(receiver.Read(damagedTime + "\x10\x84lost" + position(1)), at(kWeekStart + 604'801));
    EXPECT_EQ(receiver.Read(TsipPacket(0x4A, BigEndianBytes(0.5f, 0.25f, 0.f, 0.f, 2.f))),
              (Fixes{{kWeekStart + 604'802, 10'313'240, 5'156'620}}));

    ShowTrackStatusPanel(receiver.track);
    receiver.Read(TsipPacket(0x46, HexBytes("09 00")) + TsipPacket(0x4B, HexBytes("C8 08 00")) +
                  TsipPacket(0x44, HexBytes("04 07 00 0C 1F") + std::string(16, '\0')));
    EXPECT_EQ(gTrackActivity[receiver.track].fixSource, kReceiverNoFix);
    std::string log = GetDlgItemText(gSensorStatusPanel, 221);
    std::erase(log, '\r');
    EXPECT_TRUE(log.ends_with("Only 1 usable satellite\nUnknown\nAlmanac not complete and current\n3D: 7 12 31 \n"))
        << log;

    receiver.device.ReadRaw();
    SendTsipGpsTime(0, kGpsEpoch + kWeek * kSecondsPerWeek + 2);
    SendTsipInitialPosition(0, 0, kFullTurn - 10'313'240);
    EXPECT_EQ(receiver.device.ReadRaw(),
              HexBytes("10 2E 40 0 0 0 08 10 10 10 03  10 2B 0 0 0 0 BE FF FF FF 42 20 0 0 10 03"));
    RunFor(7000);
    EXPECT_NE(receiver.device.ReadRaw().find(TsipPacket(0x27)), std::string::npos);

    // Started again after weeks, it must first tell the time.
    ConnectGpsTrack(receiver.track);
    EXPECT_EQ(receiver.Read(position(9)), Fixes{});
}

// Answers each request for satellite data, or the one for `wrongAt` with the next satellite's.
void ServeAlmanac(SerialDevice& device, int wrongAt = -1) {
    constexpr size_t kLengths[] = {0, 0, 66, 37, 40, 39};
    for (int round = 0; round < 40; ++round) {
        std::string bytes = device.ReadRaw();
        const size_t at = bytes.find("\x10\x38\x01");
        if (at == bytes.npos) return;
        const char type = bytes[at + 3], satellite = bytes[at + 4], length = char(kLengths[size_t(type)]);
        Hear(device, TsipPacket(0x58, std::string{2, type, char(satellite + (satellite == wrongAt)), length} +
                                          std::string(length, satellite)));
    }
}

TEST(Tsip, TheAlmanacGoesToAFileAndBack) {
    Receiver receiver(kDeviceTsip);
    AnswerNextMessageBox(IDYES);
    StartTsipAlmanacRead(gMainWindow, 0);
    EXPECT_EQ(GetWindowText(FindDialog("ALMPROG")), "Almanac Com 1");
    ServeAlmanac(receiver.device);
    EXPECT_EQ(TakeNote(), "Successfully stored new almanac file.");
    const std::string file = ReadWholeFile("TSIPALM.DAT").value_or("");
    ASSERT_EQ(file.size(), 2403u);

    for (const bool byOperator : {false, true}) {
        AnswerNextMessageBox(IDYES);
        StartTsipAlmanacRead(gMainWindow, 0);
        byOperator ? ClickItem(FindDialog("ALMPROG"), 287) : ServeAlmanac(receiver.device, 4);
        EXPECT_EQ(TakeNote(), "Almanac file not updated!");
        EXPECT_FALSE(FileExists("TSIPALM.TMP") || FindDialog("ALMPROG"));
        EXPECT_EQ(ReadWholeFile("TSIPALM.DAT"), file);
    }

    receiver.device.ReadRaw();
    LoadTsipAlmanac(gMainWindow, 0);
    EXPECT_EQ(TakeNote(), "Almanac successfully loaded from file...");
    EXPECT_NE(receiver.device.ReadRaw().find(TsipPacket(0x38, HexBytes("02 02 10 42") + std::string(66, 0x10))),
              std::string::npos);
    ReplaceFile("TSIPALM.DAT", file.substr(0, 2402) + '?');
    LoadTsipAlmanac(gMainWindow, 0);
    EXPECT_EQ(TakeNote(), "Bad data in almanac file! Aborting load.");
    ReplaceFile("TSIPALM.DAT", file.substr(1));
    LoadTsipAlmanac(gMainWindow, 0);
    EXPECT_EQ(MessageBoxTexts().back(), "Almanac file is the wrong size! Aborting load.");
    EXPECT_EQ(receiver.device.ReadRaw(), "");
}

}  // namespace

// Units behind radios and modems.
#include <gtest/gtest.h>

#include "model/options.h"
#include "model/organisation.h"
#include "model/switches.h"
#include "shell/main_window/commands.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/radios/modem_line.h"
#include "unitcomm/sms/senders.h"

namespace {

using namespace std::string_literals;

const std::string kStx = "\x02", kEtx = "\x03";

TEST(Radios, RadioModemFramesCarryTheStation) {
    SerialDevice radio(2, kDeviceKtzModem);
    RunningProgram program;
    gOwnRadioId = 0x1234;
    const int track = AddLinkedUnit("Van", 'I');
    for (const char* frame : {"FF 35 12 65 00 FE", "FF 34 12 FE", "FF 00 FE"}) Hear(radio, HexBytes(frame));
    EXPECT_FALSE(gTrackActivity[track].IsActive());
    Hear(radio, HexBytes("FF 34 12 65 00 FE"));
    EXPECT_EQ(gTrackActivity[track].sourcePort, 2);

    // A pending message is repeated every two seconds on this link, a history request every five.
    TrackActivity& activity = gTrackActivity[track];
    activity.resendMessage = {'A'};
    activity.resendsLeft = 2;
    activity.eventTimeA = activity.resendTime = CurrentUnixTime();
    radio.ReadRaw();
    RunFor(6500);
    const std::string head = "FF 0F 00 00 00 34 12 ";
    EXPECT_EQ(radio.ReadRaw(), HexBytes(head + "41 FE " + head + "41 FE " + head + "78 FC 0D 00 FE"));
}

// Else the answer to another station, hours later, would open a window here.
TEST(Radios, ARepeatedHistoryRequestLeavesOtherQuestionsToRunOut) {
    SerialDevice radio(2, kDeviceKtzModem);
    RunningProgram program;
    const int track = AddLinkedUnit("Van", 'I');
    Hear(radio, HexBytes("FF 00 00 65 00 FE"));
    ASSERT_TRUE(SendForOperator(track, BlankUnitMessage(kOutputsType)));
    SendHistoryRequest(track, 0);
    RunFor(6 * 60'000, 1000);
    EXPECT_FALSE(AwaitedFrom(track).questions[kOutputsType]);
}

TEST(Radios, TheDelaysOfARadioModemAreKeptInItsFile) {
    SerialDevice radio(0, kDeviceKtzModem);
    SaveModemInitText(0, "ATM0");
    RunningProgram program;
    WhenDialogOpens("PORTCONFIG", [](HWND ports) {
        WhenDialogOpens("KTZMODEMSTP", [](HWND dialog) {
            EXPECT_EQ(GetDlgItemText(dialog, 1206), "15");
            TypeInto(dialog, 1207, "7");
            for (const char* delay : {"70000", "300"}) {
                TypeInto(dialog, 1206, delay);
                ClickItem(dialog, IDOK);
            }
        });
        ClickItem(ports, 378);
        ClickItem(ports, IDCANCEL);
    });
    GiveCommand(kCmdPortSetup);
    EXPECT_EQ(MessageBoxTexts(), std::vector{"The Xmit Delay is not valid"s});
    gPortLines[0].transmitDelay = 0;
    OpenSerialPort(0);
    SendUnitMessage(0, AddLinkedUnit("Van", 'I'), "A"s);
    EXPECT_TRUE(radio.ReadRaw().starts_with(HexBytes("FF 2C 01 07 00")));
}

// Of the orders the operator has been told that they have failed.
TEST(Radios, ADeviceThatIsSwitchedOnLateGetsItsStartUpButNoOldOrders) {
    for (const DeviceCode code : {kDeviceUnitLine, kDeviceMpt220, kDeviceModem}) {
        SerialDevice device(0, code);
        RunningProgram program;
        EndDialogues();
        device.ReadRaw();
        size_t taken = 0;
        const auto takesMore = [&] {
            const int count = WritePortString(0, std::string(130, 'x'));
            taken += count;
            return count > 0;
        };
        while (RunUntil(takesMore, 50)) {
        }
        RunFor(49'000, 1000);
        EXPECT_EQ(WritePortString(0, "x"), 0);
        RunFor(3000, 1000);
        std::string arrived;
        RunUntil([&] {
            RunTicks();
            const std::string more = device.ReadRaw();
            arrived += more;
            return more.empty();
        });
        EXPECT_EQ(arrived.size() >= taken, code == kDeviceModem) << DeviceName(code);
        EXPECT_EQ(arrived.ends_with(kStx + "#" + kEtx), code == kDeviceMpt220);
    }
}

TEST(Radios, PacCommSpeaksHexadecimalLines) {
    SerialDevice radio(0, kDevicePacComm);
    RunningProgram program;
    EndDialogues();
    EXPECT_EQ(radio.ReadRaw(), kEtx + "restart\r");
    const int ofGateway = AddActiveTrack("Truck");
    gTracks[ofGateway].linkType = 'C';
    Hear(radio, HexDigits(UnitPositionReport({0x01000041, 0x100, 0x100000})) + "\r");
    EXPECT_FALSE(gTrackActivity[ofGateway].HasFix()) << "it is not known who sent this";
    const int track = AddLinkedUnit("Van", 'C');
    BindTrackToPacCommPort(track);
    EXPECT_EQ(radio.ReadRaw(), "64000000000000000000\r");
    Hear(radio, "cmd:\r\n640000zz000000000000\r" + std::string(2000, 'g') + "\r");
    EXPECT_FALSE(gTrackActivity[track].IsOnLine());
    Hear(radio, "64000000000000000000\r\n");
    EXPECT_EQ(radio.ReadRaw(), "6c000000000000000000\r70000000000000000000\r");

    BindTrackToMpt1327Port(track);
    EXPECT_EQ(TakeNote(), "No KWM port available...");
}

TEST(Radios, Mpt1327PacksPositionsIntoSixBitCharacters) {
    SerialDevice radio(0, kDeviceMpt220);
    RunningProgram program;
    const int track = AddLinkedUnit("Van", 'k', "7");
    gTracks[track].unitNumber = 12;
    BindTrackToMpt1327Port(track);
    EXPECT_EQ(radio.ReadRaw(), kStx + "#" + kEtx + kStx + "C001201" + kEtx);

    // 0x01000041, 0x00000100 and 0x00100000, six bits at a time from the lowest.
    const std::string packed = "\"\"!!\"!1!!!!!!!\"!";
    Hear(radio, kStx + "B00126e" + packed.substr(1) + kEtx);
    EXPECT_FALSE(gTrackActivity[track].HasFix());
    Hear(radio, "noise" + kStx + "lost" + kStx + "B00126e" + packed + "ignored" + kEtx);
    EXPECT_EQ(gTrackActivity[track].CurrentFix(), (PositionFix{0x01000041, 0x100, 0x100000}));

    gEmergencyOptions = kEventRecorded | kEventAlerts;
    Hear(radio, kStx + "B001286short" + kEtx);
    EXPECT_TRUE(FindDialog("EVENTMANAGEMENTUSERPOPUP")) << "also without a position";
    Hear(radio, kStx + "C001207" + kEtx);
    EXPECT_EQ(TakeNote(), "The new settings have been successfully loaded into the ZPU!!");
    Hear(radio, kStx + "B009986" + packed + kEtx);
    EXPECT_EQ(TakeNote(), "Emergency from ID number:  99!!");
    const std::vector<std::string> alarms = ItemTexts(FindDialog("EMERGENCYEVENT"), 155);
    EXPECT_TRUE(alarms.size() == 1 && alarms[0].starts_with("ID 99")) << "and it stays until somebody has seen it";

    SendUnitMessage(0, track, "\x01\xAB"s);
    SendUnitMessage(0, track, std::string(12, '\x11'));
    gTracks[track].address = "none";
    gTracks[track].unitNumber = 10000;
    SendUnitMessage(0, track, "x"s);
    SendUnitPollCommand(0, track);
    EXPECT_EQ(radio.ReadRaw(), kStx + "B000701ab" + kEtx + kStx + "T0007" + std::string(24, '1') + kEtx);
}

TEST(Radios, TheInfraRedStationFetchesHistoriesByItself) {
    StandInUnit unit(0, kDeviceInfraRed);
    RunningProgram program;
    gInfraRedAutoFetch = true;
    AddTrack("Van", kGpsTrack, kNoSource);
    unit.Run(6000);
    EXPECT_EQ(unit.commands.back(), HexBytes("78 0 0 0 0 0 0 0 0 0 FF FF FF FF")) << "nobody has started it";
    StartOwnVehicle(unit);
    EXPECT_EQ(unit.commands.back(), HexBytes("78 0 0 0 0 0 0 0 0 0 FF FF FF FF"));
}

TEST(Modems, SendersAreMatchedInEitherFormOfTheirNumber) {
    RunningProgram program;
    AddLinkedUnit("Empty", 'S');
    const int van = AddLinkedUnit("Van", 'S', "+972521234567"), bus = AddLinkedUnit("Bus", 'S', "054-7654321");
    const std::pair<const char*, int> cases[] = {{"0521234567", van},    {"972521234567", van}, {"44521234567", -1},
                                                 {"+972547654321", bus}, {"567", -1},           {"", -1}};
    for (const auto& [number, track] : cases) EXPECT_EQ(FindTrackBySmsSender(number), track) << number;
}

TEST(Modems, AreLeftAtTheRateAtWhichTheyAnswer) {
    SerialDevice modem(0, kDeviceModem);
    LoadPortSetup();
    SaveModemInitText(0, "ATM0");
    OpenSerialPort(0);  // no driver is registered yet
    std::string line, heard;
    StopClock();
    for (ModemInitialise(0); IsPortInDialogue(0); Sleep(1)) {
        ContinuePortDialogue(0);
        line += modem.ReadRaw();
        if (line.ends_with("ATM0\r")) heard = line;
        if (!line.ends_with("X4\r")) continue;
        if (modem.BaudRate() == 19200) modem.SendRaw("\r\r\nO\r\nOK\r\n");
        line.clear();
    }
    EXPECT_EQ(modem.BaudRate(), 19200u);
    EXPECT_EQ(heard, "ATM0\r");
}

TEST(Modems, DialOnlyNumbersAndHangUpIdleCalls) {
    SerialDevice first(0, kDeviceModem), callOnly(1, kDeviceModemCallOnly), last(2, kDeviceModemNoFlow);
    RunningProgram program;
    EndDialogues();
    EXPECT_EQ(callOnly.BaudRate(), 38400u);
    EXPECT_TRUE(callOnly.ReadRaw().ends_with("X4\rATS0=0\r"));
    const int track = AddLinkedUnit("Van", 'P');
    gTracks[track].unitText = "03;H\rATZ";
    EXPECT_EQ(DialTrack(track), -1);
    gTracks[track].unitText = "9,03-5551234";
    DialTrack(track);
    EXPECT_EQ(callOnly.ReadRaw(), "ATDT9,03-5551234\r");
    EXPECT_EQ(FindModemPort(), 2);

    gModemIdleSetting = 56;
    gPortLines[1].dataCall = true;
    Hear(callOnly, "data");
    RunFor(65000, 1000);
    EXPECT_EQ(callOnly.ReadRaw(), "");
    RunFor(2000, 1000);
    EndDialogues();
    EXPECT_EQ(callOnly.ReadRaw(), "+++ATH\r");

    ReleaseModemLine(1);
    ResetPortLink(1);
    EndDialogues();
    EXPECT_EQ(callOnly.ReadRaw(), "+++ATH\r");
    EXPECT_EQ(FindModemPort(), 1);
}

TEST(Modems, DoNotDialWhatWasCancelledWhileTheyStarted) {
    SerialDevice modem(0, kDeviceModem);
    RunningProgram program;
    const int track = AddLinkedUnit("Van", 'P');
    gTracks[track].unitText = "5551234";
    ASSERT_GT(DialTrack(track), 0);
    ResetPortLink(0);
    EndDialogues();
    EXPECT_EQ(modem.ReadRaw().find("ATDT"), std::string::npos);
}

TEST(Modems, AGsmModemGetsTheOperatorsCommandsOneByOne) {
    SerialDevice modem(0, kDeviceSmsOem);
    SaveModemInitText(0, "at+cpin=1234; at+csca=5");
    RunningProgram program;
    EndDialogues();
    EXPECT_EQ(modem.ReadRaw().find("at+csca"), std::string::npos) << "one that says nothing is asked no more";
    std::string heard;
    for (OpenSerialPort(0); IsPortInDialogue(0); RunTicks()) {
        heard += modem.ReadRaw();
        modem.SendRaw("\r\nOK\r\n");
    }
    EXPECT_EQ(heard, "at+cpin=1234\rat+csca=5\rat+cnmi=1,1,0,0,0\rat+cmgf=0\r");
}

}  // namespace

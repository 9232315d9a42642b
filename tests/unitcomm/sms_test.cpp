// Units that are reached by short messages, through a GSM modem.
#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <utility>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/sms/gsm_modem.h"
#include "unitcomm/sms/pdu.h"
#include "unitcomm/sms/settings.h"
#include "unitcommands/texts/text_commands.h"
#include "unitreports/events/event_codes.h"

namespace {

const std::string kNumber = "972521234567";

// With one binary unit behind it.
class GsmModem : public SerialDevice {
public:
    explicit GsmModem(DeviceCode code, int port = 0) : SerialDevice(port, code), eightBit_(code == kDeviceSmsM1) {}

    void Store(const std::string& pdu, bool announce = true) {
        stored[++lastPlace_] = pdu;
        if (announce) SendRaw(Format("\r\n+CMTI: \"SM\",%d\r\n", lastPlace_));
    }

    void Run(int milliseconds) {
        for (const DWORD start = GetTickCount(); GetTickCount() - start < DWORD(milliseconds); RunTicks())
            for (const char byte : ReadRaw()) Take(byte);
    }

    std::map<int, std::string> stored;
    std::vector<std::string> commands, sent;
    UnitState unit;
    bool deaf = false, slowNetwork = false, refuses = false, refusesPin = false, refusesReading = false;
    bool cardIsBusy = false;

private:
    void Take(char byte) {
        if (byte != '\r' && byte != '\x1A') return line_.push_back(byte);
        const std::string line = std::exchange(line_, {});
        (byte == '\r' ? commands : sent).push_back(line);
        if (deaf || (slowNetwork && byte != '\r')) return;
        if (line.starts_with("AT+CMGS")) return SendRaw("\r\n> ");
        if (cardIsBusy && line.starts_with("at+cpin"))
            return SendRaw(line.ends_with('?') ? "\r\n+CPIN: NOT READY\r\n\r\nOK\r\n" : "\r\nERROR\r\n");
        if (refusesPin && line.starts_with("at+cpin"))
            return SendRaw(line.ends_with('?') ? "\r\n+CPIN: SIM PIN\r\n\r\nOK\r\n" : "\r\nERROR\r\n");
        if (refusesReading && line.starts_with("at+cmgr")) return SendRaw("\r\n+CMS ERROR: 314\r\n");
        int place = 0;
        if (Scan(line, "at+cmgr=%d", place)) SendRaw("\r\n+CMGR: 0,,99\r\n" + stored[place] + "\r\n");
        if (Scan(line, "at+cmgd=%d", place)) stored.erase(place);
        if (line == "AT+CMGL=4")
            for (const auto& [at, pdu] : stored) SendRaw(Format("\r\n+CMGL: %d,0,,99\r\n%s\r\n", at, pdu));
        if (refuses && byte != '\r') return SendRaw("\r\n+CMS ERROR: 38\r\n");
        SendRaw("\r\nOK\r\n");
        if (byte != '\r') Answer(FromHexDigits(line).value());
    }

    void Answer(UnitMessageView pdu) {
        const size_t addressAt = 1 + pdu.u8(0) + 2;
        const std::string_view command = pdu.bytes(addressAt + 2 + (pdu.u8(addressAt) + 1) / 2 + 3);
        const std::string answer = UnitAnswer(command[0] == kHelloType ? command.substr(0, 2) : command, unit);
        if (answer.empty()) return;
        Store(eightBit_ ? SmsDeliver(kNumber, answer) : SmsDeliver(kNumber, answer, 0, answer.size() * 8 / 7));
    }

    bool eightBit_;
    int lastPlace_ = -1;
    std::string line_;
};

std::string TextFromUnit(const std::string& text) {
    const UnitMessage pdu = TextSmsPdu("1", text).value();
    return SmsDeliver(kNumber, UnitMessageView(pdu).bytes(8), 0, text.size());
}

TEST(Sms, PdusFollowTheStandard) {
    const auto digits = [](const std::optional<UnitMessage>& pdu) { return pdu ? HexDigits(*pdu) : "refused"; };
    const std::pair<std::optional<UnitMessage>, const char*> cases[] = {
        {TextSmsPdu("+46708251358", "hellohello"), "01000b916407281553f800000ae8329bfd4697d9ec37"},
        {TextSmsPdu("052-1234567", "?LOC"), "01000a8150123254760000043fe67308"},
        {BinarySmsPdu("12345", HexBytes("64 00"), true), "010005812143f500f6026400"},
        {BinarySmsPdu("12345", std::string(7, 1), false), "010005812143f500000801010101010101"},
        {TextSmsPdu("12345", "@$_a"), "010005812143f50000040041240c"},
        {TextSmsPdu("12345", "[a"), "010005812143f5000804005b0061"},
        {TextSmsPdu("12345", "a\xE0"), "010005812143f5000804006105d0"},
        {TextSmsPdu("1", std::string(71, '\xE0')), "refused"},
        {TextSmsPdu("none", "x"), "refused"},
        {TextSmsPdu("1", std::string(161, 'x')), "refused"},
        {BinarySmsPdu("1", std::string(141, 'x'), true), "refused"}};
    for (const auto& [pdu, expected] : cases) EXPECT_EQ(digits(pdu), expected);
    EXPECT_EQ(TextSmsPdu("1", std::string(160, 'x'))->size(), 8u + 140);

    const std::string deliver = "040BC87238880900F10000993092516195800AE8329BFD4697D9EC37";
    for (const char* centre : {"07917283010010F5", "00", ""}) {
        const ReceivedSms sms = DecodeSmsLine(centre + deliver).value();
        EXPECT_EQ(sms.sender + sms.text, "27838890001hellohello");
        EXPECT_FALSE(DecodeSmsLine(centre + deliver + "00"));
        EXPECT_FALSE(DecodeSmsLine(centre + deliver.substr(0, deliver.size() - 2)));
    }
}

// Hebrew, and what the program's code page lacks. A long text comes in parts, each with a header.
TEST(Sms, TextsInOtherLettersAreUnderstood) {
    const std::string letters = HexBytes("05 D0 00 21 04 16 D8 3D DE 00 05 EA"), header = HexBytes("05 00 03 07 02 01");
    for (const int coding : {0x08, 0x18, 0x48, 0xE0}) {
        const std::string line = SmsDeliver(kNumber, letters, coding, letters.size());
        EXPECT_EQ(DecodeSmsLine(line)->text, "\xE0!??\xFA") << coding;
        EXPECT_FALSE(DecodeSmsLine(line + "00"));
    }
    std::string part = SmsDeliver(kNumber, header + letters, 8, header.size() + letters.size());
    part.replace(16, 2, "44");
    EXPECT_EQ(DecodeSmsLine(part)->text, "\xE0!??\xFA");
}

class SmsUnits : public testing::TestWithParam<DeviceCode> {};
INSTANTIATE_TEST_SUITE_P(Modems, SmsUnits, testing::Values(kDeviceSmsM1, kDeviceSmsOem, kDeviceSmsGm12));

TEST_P(SmsUnits, SayHelloReportAndAcknowledgeAText) {
    GsmModem modem(GetParam());
    RunningProgram program;
    WhenDialogOpens("PORTCONFIG", [](HWND ports) {
        WhenDialogOpens("SMSINI", [](HWND dialog) {
            TypeInto(dialog, 1052, "+97254120032");
            ClickItem(dialog, IDOK);
        });
        ClickItem(ports, 378);
        ClickItem(ports, IDOK);
    });
    GiveCommand(kCmdPortSetup);
    EXPECT_EQ(ReadWholeFile("modem1.ini"), GetParam() == kDeviceSmsGm12 ? "at+cpin=\"7394\"; at+csca=\"+97254120032\""
                                                                        : "at+cpin=7394; at+csca=+97254120032");
    const int van = AddLinkedUnit("Van", 'S', "0521234567");
    const PositionFix fix = FixAtPixel(300, 200, CurrentUnixTime());
    modem.unit.fix = {fix.time, fix.latitude, fix.longitude};
    ActivateTrack(van);
    modem.Run(20'000);
    ASSERT_FALSE(modem.sent.empty());
    EXPECT_TRUE(modem.sent[0].starts_with("07917952140230f201000a815012325476")) << modem.sent[0];
    EXPECT_EQ(gTrackActivity[van].CurrentFix(), fix);

    QueueTextMessage(van, BuildOneLineMessage("Come back"));
    modem.Run(3000);
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");
    EXPECT_TRUE(modem.stored.empty());
}

TEST(Sms, ATextUnitTellsItsPlaceAndRaisesAnEmergency) {
    GsmModem modem(kDeviceSmsOem);
    RunningProgram program;
    const int phone = AddLinkedUnit("Phone", 0);
    gTracks[phone].subKind = 'b';
    gTracks[phone].unitText = "+" + kNumber;
    ActivateTrack(phone);
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    RunTrackCommand(kLiveQueryButton);
    RunTrackCommand(kLiveQueryButton);
    modem.Run(3000);
    EXPECT_EQ(modem.sent, std::vector<std::string>{"0001000c917952123254760000043fe67308"});

    const std::string when = "\02101.07.2024\02112:00:00\021";
    Hear(modem, "\r\n+CMT: ,99\r\n" +
                    TextFromUnit("!LOC\021 01/01\021norm\02180%\021gps\021 1\021N32.04.15,2\021W34.46.30,0" + when +
                                 "050km/h\021091deg") +
                    "\r\n");
    EXPECT_EQ(gTrackActivity[phone].CurrentFix(), (PositionFix{1'719'835'200, 11'545'520, 117'081'000}));
    EXPECT_EQ(gTrackActivity[phone].speed, 50);
    EXPECT_EQ(gTrackActivity[phone].heading, 45);

    // One that comes while the modem is started anew is not lost.
    ReplaceFile("modem1.ini", "at+cpin=1111; at+csca=");
    modem.SendRaw("\r\n+CMT: ,99\r\n" +
                  TextFromUnit("!EGN\02180%\021N32.04.16,2\021E34.46.30,0" + when + "1\0210\0210") + "\r\n");
    OpenSerialPort(0);
    modem.Run(3000);
    EXPECT_EQ(gTrackActivity[phone].CurrentFix().latitude, 11'545'620);
    EXPECT_TRUE(DestroyWindow(FindDialog("EMERGENCYIN")));

    // A message is not deleted before it has been read, whatever the modem misses. It comes while another command waits
    // for its "OK".
    modem.deaf = true;
    for (modem.commands.clear(); modem.commands.empty();) modem.Run(50);
    modem.deaf = false;
    modem.refusesReading = true;  // the card is busy
    modem.Store(TextFromUnit("!EGN\02180%\021S32.04.15,2\021E34.46.30,0" + when + "1\0210\0210"));
    modem.SendRaw("\r\nOK\r\n");
    modem.Run(1000);
    modem.deaf = true;
    modem.Store("0791damaged", false);
    modem.Run(7000);
    modem.deaf = false;
    modem.Run(20'000);
    EXPECT_EQ(modem.stored.size(), 2u);
    modem.refusesReading = false;
    modem.Run(20'000);
    EXPECT_TRUE(FindDialog("EMERGENCYIN"));
    EXPECT_EQ(gTrackActivity[phone].CurrentFix().latitude, -11'545'520);
    EXPECT_TRUE(modem.stored.empty());
}

TEST(Sms, AWarningIsPassedOnToTheNumbersOfTheLastRecord) {
    GsmModem modem(kDeviceSmsOem);
    RunningProgram program;
    ByteWriter records;
    records.U8(25).Text("111", 120).Text("Old", 150);
    const std::string heading = "Alarm:" + std::string(60, '!');
    records.U8(25).Text("222", 60).Text("333", 60).Text(heading, 150);
    ReplaceFile("smsktz.ini", AsText(records.bytes));
    const int van = AddActiveTrack("Van");
    // Only 70 letters fit when one of them is Hebrew. Then the heading is cut.
    for (const auto& [region, headingLength] : {std::pair("Yard", 66), {"\xE7\xF6\xF8", 51}}) {
        std::string warning = UnitEventReport(2, kRegionExit, region, {});
        warning[0] = char(kWarningEventType);
        RaiseAlarms(-1, warning, van, "Van");
        modem.Run(20'000);
        const std::vector<std::string> sent = std::exchange(modem.sent, {});
        ASSERT_EQ(sent.size(), 2u);
        const std::string text = heading.substr(0, headingLength) + " Van Exit from: " + region;
        const UnitMessage expected = TextSmsPdu("333", text).value();
        EXPECT_TRUE(UnitMessageView(FromHexDigits(sent[1]).value()).bytes(1) == UnitMessageView(expected).bytes());
    }
}

TEST(Sms, AReceiverWhomNothingReachesIsNamedOnce) {
    const auto told = [] { return std::exchange(MessageBoxTexts(), {}); };
    const std::vector<std::string> complaint = {
        "No short message gets through to 5550100. Check the number and the GSM modem."};
    GsmModem modem(kDeviceSmsOem);
    RunningProgram program;
    const auto send = [&](const std::string& text) {
        SendSmsText("5550100", text);
        modem.Run(8000);
        return told();
    };
    modem.deaf = true;
    EXPECT_EQ(send("Fire"), complaint);
    EXPECT_TRUE(send("Fire again").empty());
    modem.deaf = false;
    EXPECT_TRUE(send("Fire is out").empty());
    modem.refuses = true;
    EXPECT_EQ(send("Flood"), complaint);
    modem.refuses = false;
    EXPECT_TRUE(send("Flood is over").empty());

    CloseSerialPort(0);
    EXPECT_EQ(send("Storm"), complaint);
}

// An order is repeated by whoever gave it, and would come twice or behind the next one.
TEST(Sms, TextsForTelephonesOutlastAModemThatDropsOutOrAreToldToHaveFailed) {
    auto modem = std::make_unique<GsmModem>(kDeviceSmsOem);
    RunningProgram program;
    const int van = AddLinkedUnit("Van", 'S', "0521234567");
    modem->Run(5000);
    const auto sendAndPullOut = [&] {
        for (const char* number : {"5550100", "5550101", "5550102"}) SendSmsText(number, "Fire");
        SendUnitMessage(0, van, BlankUnitMessage(kReleaseType));
        modem->Run(300);
        modem.reset();
    };
    const auto complaints = [] { return std::exchange(MessageBoxTexts(), {}).size(); };
    sendAndPullOut();
    RunFor(10'000);
    EXPECT_EQ(complaints(), 2u) << "of the first nobody knows what has become";
    modem = std::make_unique<GsmModem>(kDeviceSmsOem);
    modem->Run(20'000);
    EXPECT_EQ(modem->sent.size(), 2u);
    sendAndPullOut();
    RunFor(60'000);
    EXPECT_EQ(complaints(), 2u) << "the operator has heard of the others";
    modem = std::make_unique<GsmModem>(kDeviceSmsOem);
    modem->Run(20'000);
    EXPECT_TRUE(modem->sent.empty());
}

TEST(Sms, AModemOnAnotherPortServesWhereTheFirstIsGone) {
    SerialDevice(0, kDeviceSmsOem).Unplug();
    GsmModem modem(kDeviceSmsOem, 1);
    RunningProgram program;
    SendSmsText("5550100", "Fire");
    modem.Run(10'000);
    EXPECT_EQ(modem.sent.size(), 1u);
}

TEST(Sms, NoOrderOvertakesAnotherThroughAModemThatHasComeBack) {
    auto first = std::make_unique<GsmModem>(kDeviceSmsOem);
    GsmModem second(kDeviceSmsOem, 1);
    RunningProgram program;
    const int van = AddLinkedUnit("Van", 'S', "0521234567");
    RunFor(20'000);
    first.reset();
    RunFor(100);
    SendSmsText("5550100", "Fire");
    SendUnitMessage(0, van, BlankUnitMessage(kOutputsType, 12));
    first = std::make_unique<GsmModem>(kDeviceSmsOem);
    first->Run(4000);
    SendUnitMessage(0, van, BlankUnitMessage(kReleaseType));
    second.Run(20'000);
    first->Run(4000);
    EXPECT_EQ(first->sent.size(), 1u);
    EXPECT_EQ(second.sent.size(), 1u) << "the warning, and not the old order";

    second.deaf = true;
    first.reset();
    RunFor(100);
    ActivateTrack(van);
    QueueUnitMessage(BlankUnitMessage(kReleaseType), AckPattern(kReleaseType), van);
    RunFor(1000);
    first = std::make_unique<GsmModem>(kDeviceSmsOem);
    first->Run(30'000);
    EXPECT_FALSE(first->sent.empty()) << "its repetitions do not stay with a modem that is silent";
}

// Another command would break off the sending.
TEST(Sms, TheNetworkMayTakeItsTime) {
    GsmModem modem(kDeviceSmsOem);
    modem.slowNetwork = true;
    RunningProgram program;
    SendSmsText("5550100", "Fire");
    modem.Run(20'000);
    ASSERT_EQ(modem.sent.size(), 1u);
    EXPECT_TRUE(modem.commands.back().starts_with("AT+CMGS")) << modem.commands.back();
    EXPECT_TRUE(MessageBoxTexts().empty());
    modem.SendRaw("\r\n+CMS ERROR: 38\r\n");
    EXPECT_TRUE(TickUntil([] { return !MessageBoxTexts().empty(); }));
}

TEST(Sms, ARefusedPinIsNotTriedAgainUntilItIsChanged) {
    GsmModem modem(kDeviceSmsOem);
    ReplaceFile("modem1.ini", "at+cpin=1111; at+csca=");
    modem.refusesPin = true;
    RunningProgram program;
    modem.Run(130'000);
    EXPECT_EQ(std::ranges::count(modem.commands, "at+cpin=1111"), 1);
    EXPECT_EQ(std::ranges::count(modem.commands, "at+cmgf=0"), 3);
    ReplaceFile("modem1.ini", "at+cpin=2222; at+csca=");
    OpenSerialPort(0);
    EXPECT_NE(modem.ReadRaw().find("at+cpin=2222\r"), std::string::npos);
}

// It has refused the PIN before it was ready, but three wrong ones lock it.
TEST(Sms, ACardThatWasJustSwitchedOnGetsItsPinOnceMore) {
    GsmModem modem(kDeviceSmsOem);
    ReplaceFile("modem1.ini", "at+cpin=1111; at+csca=");
    modem.cardIsBusy = modem.refusesPin = true;
    RunningProgram program;
    modem.Run(10'000);
    modem.cardIsBusy = false;
    modem.Run(370'000);
    EXPECT_EQ(std::ranges::count(modem.commands, "at+cpin=1111"), 2);
    modem.cardIsBusy = true;  // the modem was off
    modem.Run(130'000);
    modem.cardIsBusy = false;
    modem.Run(370'000);
    EXPECT_EQ(std::ranges::count(modem.commands, "at+cpin=1111"), 2);

    modem.refusesPin = false;
    ReplaceFile("modem1.ini", "at+cpin=2222; at+csca=");
    modem.Run(130'000);
    modem.refusesPin = true;  // another card
    modem.commands.clear();
    modem.Run(370'000);
    EXPECT_EQ(std::ranges::count(modem.commands, "at+cpin=2222"), 1);
}

TEST(Sms, AnOpenCardsRefusalOfItsPinIsNoRefusal) {
    SerialDevice modem(0, kDeviceSmsOem);
    ReplaceFile("modem1.ini", "at+cpin=1111; at+csca=");
    LoadPortSetup();
    OpenSerialPort(0);  // no driver is registered yet
    std::vector<std::string> heard;
    std::string line;
    StopClock();
    for (const char* state : {"READY", "SIM PIN"})  // the modem was off in between
        for (InitialiseGsmModem(0, [](const std::string&) {}); IsPortInDialogue(0); Sleep(1)) {
            ContinuePortDialogue(0);
            line += modem.ReadRaw();
            if (!line.ends_with('\r')) continue;
            modem.SendRaw(line == "at+cpin=1111\r" ? "\r\nERROR\r\n" : Format("\r\n+CPIN: %s\r\n\r\nOK\r\n", state));
            heard.push_back(std::exchange(line, {}));
        }
    EXPECT_EQ(std::ranges::count(heard, "at+cpin=1111\r"), 2);
}

TEST(Sms, ACardThatTakesItsTimeAndAModemThatIsStartingRefuseNoPin) {
    constexpr char kPin[] = "at+cpin=1111\r", kAsks[] = "\r\n+CPIN: SIM PIN\r\n\r\nOK\r\n";
    SerialDevice modem(0, kDeviceSmsOem);
    LoadPortSetup();
    OpenSerialPort(0);
    StopClock();
    for (const auto& [echo, late] : {std::pair{kPin, "\r\nOK\r\n"}, {"", "\r\nRDY\r\n"}}) {
        ReplaceFile("modem1.ini", Format("at+cpin=1111; at+csca=%s", echo));
        int pins = 0;
        for (int opening = 0; opening < 2; ++opening) {
            std::string line;
            std::optional<DWORD> lateAt;
            for (InitialiseGsmModem(0, [](const std::string&) {}); IsPortInDialogue(0); Sleep(1)) {
                ContinuePortDialogue(0);
                if (lateAt && GetTickCount() - *lateAt > 2000) modem.SendRaw(late), lateAt.reset();
                line += modem.ReadRaw();
                if (!line.ends_with('\r')) continue;
                if (line == kPin) ++pins, lateAt = GetTickCount();
                modem.SendRaw(std::exchange(line, {}) == kPin ? echo : kAsks);
            }
        }
        EXPECT_EQ(pins, 2) << late;
    }
}

}  // namespace

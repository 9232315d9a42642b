// Units behind MAP27 and Tetra radios.
#include <gtest/gtest.h>

#include "model/track_tables.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/controls/controls.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/radios/map27.h"
#include "unitcomm/radios/map27_frames.h"
#include "unitcommands/texts/text_commands.h"

namespace {

const std::string kLinkRequest = HexBytes("01 0B 01 01");

// With the unit 5;300 behind it.
class Map27Radio : public SerialDevice {
public:
    Map27Radio() : SerialDevice(0, kDeviceMap27) {}

    void Say(const std::string& networkMessage) { SendRaw(Map27Transfer(++lastNumber_, networkMessage)); }

    void Run(int milliseconds) {
        for (const DWORD start = GetTickCount(); GetTickCount() - start < DWORD(milliseconds); RunTicks())
            for (const char byte : ReadRaw())
                if (const auto frame = decoder_.Take(byte)) Take(*frame);
    }

    std::vector<std::string> frames, unitData;
    UnitState unit;
    std::string status = HexBytes("B0 85 E1 2D 0 0 0 0 18 0 0 20"), signal = HexBytes("B2 04 28"), result = "\xC0";
    bool deaf = false;

private:
    void Take(const std::string& frame) {
        frames.push_back(frame);
        if (deaf || frame[0] == 2) return;
        if (frame[0] == 1) return SendRaw(EncodeMap27Frame(kLinkRequest) + EncodeMap27Frame(HexBytes("02 01 01 00")));
        SendRaw(EncodeMap27Frame(std::string{2, char(frame[1] + 1), 1, 0}));
        const std::string message = frame.substr(4);
        if (message[0] == '\xB0') Say(message[1] == 0 ? status : signal);
        if (message[0] != '\x81' && message[0] != '\x82') return;
        unitData.push_back(message);
        Say("\xB4");
        Say(result);
        if (const std::string answer = UnitAnswer(message.substr(7), unit); !answer.empty()) Say(Map27UnitData(answer));
    }

    Map27FrameDecoder decoder_;
    uint8_t lastNumber_ = 0;
};

TEST(Map27, FramesDoubleTheEscapeAndCheckItOnce) {
    EXPECT_EQ(EncodeMap27Frame(HexBytes("02 10 01 00")), HexBytes("16 10 02 02 10 10 01 00 10 03 73 F8"));
    const std::string good = EncodeMap27Frame("good");
    Map27FrameDecoder decoder;
    std::vector<std::string> frames;
    for (const char byte : "\x16\x16" + good.substr(0, 5) + good + good.substr(0, 9) + "??" + good.substr(0, 3) +
                               std::string(600, 'x') + good)
        if (const auto frame = decoder.Take(byte)) frames.push_back(*frame);
    EXPECT_EQ(frames, (std::vector<std::string>{"good", "good"}));
}

TEST(Map27, AUnitIsPolledReportsAndAcknowledgesAText) {
    Map27Radio radio;
    RunningProgram program;
    radio.Run(3000);
    EXPECT_EQ(radio.frames.at(0), kLinkRequest);
    EXPECT_EQ(TakeNote(), "My MAP27 address is: 5;301");
    radio.Run(5000);
    EXPECT_EQ(TakeNote(), "MAP27 field strength is 40");

    const int van = AddLinkedUnit("Van", 'm', "5;300");
    ActivateTrack(van);
    radio.Run(1000);
    EXPECT_EQ(radio.unitData.at(0), Map27UnitData(BlankUnitMessage(kHelloType)));
    const PositionFix fix = FixAtPixel(300, 200, CurrentUnixTime());
    UnitMessage position = BlankUnitMessage(kPositionType, 18);
    PutField<uint32_t>(position, 2, fix.time);
    PutField<int32_t>(position, 10, fix.latitude);
    PutField<int32_t>(position, 14, fix.longitude);
    radio.Say(Map27UnitData(position));
    QueueTextMessage(van, BuildOneLineMessage("Come back"));
    radio.Run(1000);
    EXPECT_EQ(gTrackActivity[van].CurrentFix(), fix);
    EXPECT_EQ(radio.unitData.back()[0], '\x82');
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");

    radio.unitData.clear();
    radio.result = HexBytes("E0 05 01 2C 04");
    QueueMap27Message(5, 300, std::string(88, 'x'));
    QueueMap27Message(5, 300, std::string(21, 'x'));
    radio.Say("\xC0");  // of nothing that we have sent
    radio.Run(12'000);
    EXPECT_EQ(radio.unitData, std::vector{Map27UnitData(std::string(21, 'x'))});
    radio.Say(radio.result);
    radio.Run(100);
    EXPECT_EQ(TakeNote(), "MAP27 target out of reach -- rejected");
}

TEST(Map27, TheLinkIsRequestedUntilTheRadioAnswersAndNothingLeavesWithoutSignal) {
    Map27Radio radio;
    RunningProgram program;
    radio.deaf = true;
    radio.Run(5000);
    radio.deaf = false;
    radio.signal = HexBytes("B2 00 28");
    radio.Run(15'000);
    QueueMap27Message(5, 300, std::string("x"));
    radio.Run(6000);
    EXPECT_EQ(TakeNote(), "No MAP27 radio signal");
    EXPECT_TRUE(radio.unitData.empty());

    radio.frames.clear();
    radio.status[11] = 0;
    for (int count = 0; count < 3; ++count) radio.SendRaw(EncodeMap27Frame(HexBytes("01 07 01 01")));
    radio.Run(4000);
    EXPECT_EQ(std::ranges::count(radio.frames, HexBytes("01 07 01 01")), 1);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"MAP27 radio doesn't support Binary Messages"});
}

TEST(Tetra, DataLinesBelongToTheRadioOfTheirHeader) {
    SerialDevice radio(0, kDeviceTetra);
    RunningProgram program;
    EndDialogues();
    EXPECT_EQ(radio.ReadRaw(), "AT\r");
    AddLinkedUnit("Other", 'T', "1");
    const int van = AddLinkedUnit("Van", 'T', "97531");
    gTracks[van].unitNumber = 97531;
    ActivateTrack(van);
    RunTicks();
    EXPECT_EQ(radio.ReadRaw(), "AT@D00097531^2,1,6400\r");

    const PositionFix fix = FixAtPixel(300, 200, CurrentUnixTime());
    const std::string header = "\r\n97531,5^2,1\r\n", hello = "64000000000000000000\r\n",
                      position = HexDigits(UnitPositionReport({fix.time, fix.latitude, fix.longitude}));
    for (const std::string& bad : {position, header + position + "0", header + position + "5z",
                                   header + "NO CARRIER\r\n" + position, header + position + std::string(600, '0')})
        Hear(radio, bad + "\r\n");
    EXPECT_FALSE(gTrackActivity[van].IsOnLine());
    Hear(radio, header + hello + "OK\r\n" + position + "\r\n");
    EXPECT_EQ(gTrackActivity[van].CurrentFix(), fix);

    radio.ReadRaw();
    QueueTextMessage(van, BuildOneLineMessage("Come back"));
    RunTicks();
    const UnitMessage text = FromHexDigits(radio.ReadRaw().substr(17)).value();
    Hear(radio, header + HexDigits(UnitAnswer(UnitMessageView(text).bytes(), {})) + "\r\n");
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");

    gTracks[van].address = "none";
    SendUnitMessage(0, van, BlankUnitMessage(kAskPositionType));
    EXPECT_EQ(radio.ReadRaw(), "");
}

}  // namespace

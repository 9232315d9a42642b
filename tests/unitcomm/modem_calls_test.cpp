// Calls of a telephone modem, dialled and answered.
#include <gtest/gtest.h>

#include "model/language.h"
#include "model/track_tables.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/controls/controls.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/binding.h"
#include "unitcommands/texts/text_commands.h"

namespace {

class ModemCalls : public testing::Test {
protected:
    ModemCalls() {
        EndDialogues();
        modem.ReadRaw();
    }

    void Connect(const std::string& firstData = "") {
        modem.SetCarrier(true);
        Hear(modem, "\r\nCONNECT 9600\r\n" + firstData);
    }
    void Drop() {
        modem.SetCarrier(false);
        Hear(modem, "\r\nNO CARRIER\r\n");
    }

    StandInUnit modem{0, kDeviceModem};
    RunningProgram program;
};

TEST_F(ModemCalls, ADialledUnitReportsTakesATextAndHangsUp) {
    const int van = AddLinkedUnit("Van", 'P', "03-5551234");
    gTracks[van].unitKey = {0, 7};
    ActivateTrack(van);
    SendUnitMessage(0, van, BlankUnitMessage(kAskPositionType));
    EXPECT_EQ(modem.ReadRaw(), "ATDT03-5551234\r");
    EXPECT_EQ(gTrackActivity[van].unitMask, gTracks[van].unitKey);
    EXPECT_EQ(TakeNote(), "");
    Hear(modem, "ATDT03-5551234\r\r\nBUSY\r\n");
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"The call to 'Van' failed"});

    ActivateTrack(van);
    const PositionFix fix = FixAtPixel(300, 200, CurrentUnixTime());
    modem.state.fix = {fix.time, fix.latitude, fix.longitude};
    Connect(EncodeUnitFrame(BlankUnitMessage(kHelloType)));
    QueueTextMessage(van, BuildOneLineMessage("NO CARRIER"));
    modem.Run();
    EXPECT_EQ(gTrackActivity[van].CurrentFix(), fix);
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");

    Drop();
    EXPECT_EQ(TakeNote(), "'Van' has hung up");
    EXPECT_FALSE(gTrackActivity[van].IsOnLine());
    EXPECT_EQ(FindModemPort(), 0);

    gTracks[van].address = "1\rATZ";
    ActivateTrack(van);
    EXPECT_EQ(TakeNote(), LoadResString(1035));
}

TEST_F(ModemCalls, CallersAreKnownByTheirFirstBytes) {
    const int van = AddLinkedUnit("Van", 'P');
    const std::string hello = EncodeUnitFrame(BlankUnitMessage(kHelloType));
    Hear(modem, "\r\nNO CARRIER\r\n\r\nRING\r\n");
    Connect("noise$GPRMC" + hello);
    Drop();
    EXPECT_FALSE(gTrackActivity[van].IsActive());
    Connect("nothing that we know");
    Drop();
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"The call of an unknown caller failed"});

    Connect("noise" + hello);
    EXPECT_TRUE(gTrackActivity[van].IsOnLine());
    EXPECT_EQ(TakeNote(), "A ZPU is calling");
    modem.ReadRaw();
    RunFor(10'500);
    EXPECT_FALSE(SendUnitMessage(0, van, BlankUnitMessage(kAskPositionType))) << "the modem listens for its commands";
    EndDialogues();
    EXPECT_EQ(modem.ReadRaw(), "+++ATH\r");
    modem.SetCarrier(false);
    Hear(modem, "\r\nOK\r\n");
    RunFor(3500);
    EXPECT_FALSE(gTrackActivity[van].IsOnLine());
    EXPECT_EQ(FindModemPort(), 0);
}

TEST(CallOnlyModem, IsHungUpWhenItsUnitIsReleased) {
    StandInUnit modem(0, kDeviceModemCallOnly);
    RunningProgram program;
    EndDialogues();
    const int van = AddLinkedUnit("Van", 'P', "5551234");
    ActivateTrack(van);
    modem.SetCarrier(true);
    Hear(modem, "\r\nCONNECT 9600\r\n" + EncodeUnitFrame(BlankUnitMessage(kHelloType)));
    EXPECT_TRUE(gTrackActivity[van].IsOnLine());
    const int earlierCaller = AddLinkedUnit("Bus", 'P', "5554321");
    gTrackActivity[earlierCaller].sourcePort = 0;
    gTrackActivity[earlierCaller].lineState = kOffLine;
    modem.ReadRaw();
    ResetUnitPendingList(earlierCaller);
    EndDialogues();
    EXPECT_EQ(modem.ReadRaw(), "");
    ResetUnitPendingList(van);
    EndDialogues();
    EXPECT_EQ(modem.ReadRaw(), "+++ATH\r");
    EXPECT_EQ(FindModemPort(), 0);
}

TEST_F(ModemCalls, ADialledReceiverIsReadInItsDialect) {
    const int boat = AddLinkedUnit("Boat", 0);
    gTracks[boat].subKind = 'g';
    gTracks[boat].unitText = "5551234";
    const PositionFix fix{CurrentUnixTime(), 11'520'000, 12'600'000};
    const uint32_t gpsTime = fix.time - 315'964'800;
    const std::pair<int16_t, std::string> dialects[] = {
        {1019, NmeaRmc(fix)},
        {1020, TsipTime(gpsTime / 604'800, 0, 0) + TsipTime(gpsTime / 604'800, gpsTime % 604'800, 0) +
                   TsipPosition(32.000001, 35.000001, gpsTime % 604'800)},
        {1021, ">RPV" + std::to_string(100'000 + fix.time % 86'400).substr(1) + "+3200000+0350000000000012<"},
        {1022, MagellanPacket(fix.time, 320'000'000, 350'000'000)}};
    for (const auto& [kind, bytes] : dialects) {
        gTracks[boat].dataKind = kind;
        ActivateTrack(boat);
        Connect(bytes);
        EXPECT_TRUE(gTrackActivity[boat].IsOnLine());
        EXPECT_EQ(gTrackActivity[boat].CurrentFix(), fix) << kind;
        Drop();
        EXPECT_FALSE(gTrackActivity[boat].IsActive());
    }
}

}  // namespace

// Over the links that carry frames or digits: a position to the map, an alarm to the operator, a text to the unit, its
// acknowledgement back.
#include <gtest/gtest.h>

#include "model/track_tables.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tracks/controls/controls.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcommands/texts/text_commands.h"

namespace {

using Link = std::pair<DeviceCode, char>;

std::string OnTheLine(char link, const std::string& message) {
    if (link == 'C') return HexDigits(message) + '\r';
    if (link == 'k') return "\002B0012" + HexDigits(message) + '\003';
    return EncodeUnitFrame(message, UnitMessage(link == 'I' ? 2 : 0));
}

std::string OffTheLine(char link, std::string_view bytes) {
    if (link == 'C' || link == 'k')
        return std::string(UnitMessageView(FromHexDigits(bytes.substr(link == 'k' ? 6 : 0)).value()).bytes());
    FrameDecoder decoder;
    decoder.Decode(bytes);
    return std::string(decoder.body().bytes(link == 'I' ? 6 : 0));
}

class RoundTrip : public testing::TestWithParam<Link> {};
INSTANTIATE_TEST_SUITE_P(Links, RoundTrip,
                         testing::Values(Link{kDeviceModemAnswerOnly, 'P'}, Link{kDeviceModemCallOnly, 'P'},
                                         Link{kDeviceModemNoFlow, 'P'}, Link{kDeviceKtzModem, 'I'},
                                         Link{kDevicePacComm, 'C'}, Link{kDeviceMptKenwood, 'k'},
                                         Link{kDeviceMpt220, 'k'}));

TEST_P(RoundTrip, APositionAndAnAlarmArriveAndATextIsAcknowledged) {
    const auto [code, link] = GetParam();
    SerialDevice device(0, code);
    RunningProgram program;
    EndDialogues();
    const int van = AddLinkedUnit("Van", link, "12");
    gTracks[van].unitNumber = 12;
    ActivateTrack(van);
    device.SetCarrier(true);
    if (link == 'P') Hear(device, "\r\nCONNECT\r\n" + EncodeUnitFrame(BlankUnitMessage(kHelloType)));

    const PositionFix fix{0x01000041, 0x100, 0x100000};
    Hear(device, link == 'k' ? "\002B00126e\"\"!!\"!1!!!!!!!\"!\003"  // packed into characters of six bits
                             : OnTheLine(link, UnitPositionReport({fix.time, fix.latitude, fix.longitude})));
    EXPECT_EQ(gTrackActivity[van].CurrentFix(), fix);

    Hear(device, OnTheLine(link, "\x86" + std::string(27, 0)));
    EXPECT_TRUE(FindDialog("EVENTMANAGEMENTUSERPOPUP"));
    device.ReadRaw();
    QueueTextMessage(van, BuildOneLineMessage("Come back"));
    RunTicks();
    Hear(device, OnTheLine(link, UnitAnswer(OffTheLine(link, device.ReadRaw()), {})));
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");
}

TEST(InfraRedLink, APositionAndAnAlarmArriveAndATextIsAcknowledged) {
    StandInUnit unit(0, kDeviceInfraRed);
    RunningProgram program;
    const int own = StartOwnVehicle(unit);
    const PositionFix fix{0x01000041, 0x100, 0x100000};
    unit.MoveTo({fix.time, fix.latitude, fix.longitude});
    unit.Run();
    EXPECT_EQ(gTrackActivity[own].CurrentFix(), fix);
    unit.Send(BlankUnitMessage(kEmergencyType, 28));
    unit.Run();
    EXPECT_TRUE(FindDialog("EVENTMANAGEMENTUSERPOPUP"));

    QueueTextMessage(own, BuildOneLineMessage("Come back"));
    unit.Run();
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");
}

// What has come before is no sign that the vehicle is there now.
TEST(InfraRedLink, NothingCountsBeforeAVehicleIsStarted) {
    StandInUnit unit(0, kDeviceInfraRed);
    RunningProgram program;
    unit.MoveTo({0x01000041, 0x100, 0x100000});
    unit.Send(BlankUnitMessage(kEmergencyType, 28));
    unit.Run();
    unit.silent = true;
    const int own = StartOwnVehicle(unit);
    EXPECT_FALSE(gTrackActivity[own].IsOnLine() || gTrackActivity[own].HasFix() || FindDialog("EMERGENCYEVENT"));
}

}  // namespace

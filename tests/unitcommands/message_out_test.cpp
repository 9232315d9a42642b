// Texts for units: their bytes, and their way from the window to the unit and back as an acknowledgement.
#include <gtest/gtest.h>

#include "model/language.h"
#include "model/track_tables.h"
#include "shell/view/operator_notes.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_picker.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kText = 221, kSend = 265, kSendToGroup = 403, kDistress = 1018, kOpenButton = 1399;

class MessageOut : public testing::Test {
protected:
    MessageOut() {
        program.server.onUnitMessage = [this](StandInTrack& track, std::string_view message) {
            receivers.push_back(track.name);
            received.emplace_back(message);
        };
        ChooseRow(gTrackListWindow, kTrackListBox, 1);
        ClickItem(gTrackControlsWindow, kOpenButton);
    }

    void Send(const std::string& text) {
        SetDlgItemText(gMessageOutWindow, kText, text);
        ClickItem(gMessageOutWindow, kSend);
        RunTicks(6);
    }

    LoggedInProgram program;
    Texts receivers, received;
};

TEST(TextMessages, LinesAreBrokenWithoutLosingALetter) {
    EXPECT_EQ(BreakIntoLines("one two three\r\n\r\nabcdefghij\r\n", 7),
              (Texts{"one two", "three", "", "abcdefg", "hij"}));
}

TEST(TextMessages, TheLineCountOfALongTextIsSplitOverTwoFields) {
    for (const auto& [lines, low, high] : {std::tuple(4u, 4, 0), {8u, 0, 1}, {30u, 6, 3}, {31u, 6, 3}}) {
        const UnitMessage message = BuildLongTextMessage(Texts(lines, std::string(39, 'x')));
        const UnitMessageView fields(message);
        EXPECT_EQ(message.size(), 20 + 38 * std::min(lines, 30u));
        EXPECT_EQ(fields.u8(11), low << 5 | 20);
        EXPECT_EQ(fields.u16(12), high << 14 | 4000);
        EXPECT_EQ(fields.text(58, 38), std::string(37, 'x'));
    }
}

TEST_F(MessageOut, AShortTextReachesTheUnitAndIsAcknowledged) {
    EXPECT_EQ(GetWindowText(gMessageOutWindow), "Car2 Message out");
    Send("");
    EXPECT_EQ(MessageBoxTexts(), Texts{LoadResString(1037)});

    gUnitMessageNumber = 255;
    Send("Go to gate 4\r\n\r\n\xE0\xE1\xE2");
    EXPECT_FALSE(gMessageOutWindow);
    ASSERT_EQ(receivers, Texts{"Car2"});
    const UnitMessageView message(received[0]);
    EXPECT_EQ(std::tuple(message.size(), message.type(), message.u8(10), message.u16(126)),
              std::tuple(134u, 193, 255, 4000));
    EXPECT_EQ((Texts{message.text(11, 38), message.text(49, 38), message.text(87, 38)}),
              (Texts{"Go to gate 4", "", "\xE2\xE1\xE0"}));
    EXPECT_EQ(gUnitMessageNumber, 1);
    EXPECT_TRUE(gTrackActivity[Live("Car2")].messageQueue.empty());
    EXPECT_EQ(GetWindowText(ChildWindows(gAlarmUserWindow).at(0)), "The message was received successfully !!!");
}

TEST_F(MessageOut, AFourthLineMakesALongText) {
    Send("1\r\n2\r\n3\r\n4");
    ASSERT_EQ(received.size(), 1u);
    EXPECT_EQ(received[0].size(), 172u);
    EXPECT_TRUE(gTrackActivity[Live("Car2")].messageQueue.empty());
}

TEST_F(MessageOut, ADistressTextHasThirtyLettersAtMostAndIsKept) {
    ClickItem(gMessageOutWindow, kDistress);
    Send(std::string(31, 'x'));
    EXPECT_TRUE(received.empty());
    Send(std::string(30, 'x'));
    ASSERT_EQ(received.size(), 1u);
    const UnitMessageView message(received[0]);
    EXPECT_EQ(std::tuple(message.type(), message.text(11, 31).size(), message.u16(44)), std::tuple(134, 30u, 6000));
    EXPECT_EQ(program.Received(PacketType::TrackNotice).size(), 1u);

    ClickItem(gMessageOutWindow, IDCANCEL);
    ClickItem(gTrackControlsWindow, kOpenButton);
    EXPECT_EQ(GetDlgItemText(gMessageOutWindow, kText), std::string(30, 'x'));

    EXPECT_TRUE(MessageBoxTexts().empty());
    DeactivateTrack(Live("Car2"));
    ClickItem(gMessageOutWindow, kDistress);
    Send("Stop");
    EXPECT_EQ(MessageBoxTexts(), Texts{"The vehicle is not active."});
    ClickItem(gMessageOutWindow, kDistress);
    Send("Come back");
    EXPECT_EQ(MessageBoxTexts().size(), 2u);
    EXPECT_EQ(GetDlgItemText(gMessageOutWindow, kText), "Come back");
}

TEST_F(MessageOut, AGroupPickerStaysUntilTheLastUnitHasAcknowledged) {
    program.Vehicle("Truck1").silent = true;
    DeactivateTrack(FindTrackByName("Car2", kGatewayTrack));
    SetDlgItemText(gMessageOutWindow, kText, "Road closed");
    WhenDialogOpens("BROADCASTLONGMESSAGE", [&](HWND picker) {
        EXPECT_EQ(ItemTexts(picker, kUnitPickerList), (Texts{"Car1", "Truck1"}));
        for (const int row : {0, 1}) SendDlgItemMessage(picker, kUnitPickerList, LB_SETSEL, TRUE, row);
        ClickItem(picker, IDOK);
        RunTicks(6);
        EXPECT_EQ(SendDlgItemMessage(picker, kUnitPickerList, LB_GETSELCOUNT), 1);
        program.Vehicle("Truck1").silent = false;
        RunFor(6000);
    });
    ClickItem(gMessageOutWindow, kSendToGroup);
    EXPECT_FALSE(FindDialog("BROADCASTLONGMESSAGE"));
    EXPECT_NE(received.front()[10], received.back()[10]) << "each unit has its own number";
}

TEST_F(MessageOut, ADistressTextThatAUnitOfAGroupCannotGetIsTold) {
    ClickItem(gMessageOutWindow, kDistress);
    SetDlgItemText(gMessageOutWindow, kText, "Stop");
    TakeNote();
    WhenDialogOpens("BROADCASTEMERGENCY", [](HWND picker) {
        SendDlgItemMessage(picker, kUnitPickerList, LB_SETSEL, TRUE, 0);
        gTrackActivity[Live("Car1")].linkState = kLinkOnLine - 1;
        ClickItem(picker, IDOK);
        ClickItem(picker, IDCANCEL);
    });
    ClickItem(gMessageOutWindow, kSendToGroup);
    EXPECT_EQ(TakeNote(), "Car1 has not acknowledged the text");
}

TEST(DistressText, ThatAModemWithoutACallCannotSendIsTold) {
    SerialDevice modem(0, kDeviceModem);
    RunningProgram program;
    const int track = AddTrack("Van", kDataLinkTrack, 0);
    gTrackActivity[track].sourcePort = 0;
    OpenMessageOutWindow(track);
    SetDlgItemText(gMessageOutWindow, kText, "Stop");
    ClickItem(gMessageOutWindow, kDistress);
    ClickItem(gMessageOutWindow, kSend);
    EXPECT_EQ(MessageBoxTexts(), Texts{"The vehicle is not active."});
}

TEST(RadioGroup, ATextGoesOnceToTheGroupAndTheUnitKeepsItsAddress) {
    SerialDevice radio(0, kDeviceMptKenwood);
    RunningProgram program;
    const int track = AddTrack("Van", kDataLinkTrack, 0);
    std::tie(gTracks[track].subKind, gTracks[track].linkType, gTracks[track].address) = std::tuple('s', 'k', "1234");
    OpenMessageOutWindow(track);
    SetDlgItemText(gMessageOutWindow, kText, "Road closed");
    ClickItem(gMessageOutWindow, kSendToGroup);
    std::string sent;
    EXPECT_TRUE(TickUntil([&] { return (sent += radio.ReadRaw()).find("7000") != std::string::npos; }));
    EXPECT_EQ(gTracks[track].address, "1234");
}

}  // namespace

// Units behind the InMarSat station, which is a socket here.
#include <gtest/gtest.h>

#include <numeric>
#include <utility>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "platform/socket.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/satellite/station.h"

namespace {

constexpr uint32_t kNoon = 1'719'835'200;  // 1 July 2024

class Satellite : public testing::Test {
protected:
    Satellite() {
        SetUnixTime(kNoon);
        gTracks[boat].satelliteId = "4711";
        gTracks[boat].oceanRegion[0] = 2;
        station = ConnectSatelliteStation();
        EXPECT_EQ(NextFrame(), "O/A000/75/acme/pw/");
    }
    ~Satellite() { closesocket(station); }

    // From its direction to its checksum, once the rest has been found right.
    std::string NextFrame() {
        RunTicks(2);
        std::string frame;
        RunUntil([&] {
            for (char byte; !frame.ends_with('\x03') && ReceiveFromSocket(station, &byte, 1) == 1;) frame += byte;
            return frame.ends_with('\x03');
        });
        if (frame.size() < 20) return "nothing";
        EXPECT_EQ(frame.substr(0, 10), Format("\x02%02d/%05d/", ++frames, frame.size() - 2));
        EXPECT_EQ(frame.substr(frame.size() - 3, 2),
                  Format("%02X", std::accumulate(frame.begin() + 1, frame.end() - 3, 0) % 256));
        return frame.substr(10, frame.size() - 13);
    }

    std::string NextPayload() {
        std::string digits;
        int end = 0;
        const std::string frame = NextFrame();
        Scan(frame, "O/A000/71/4711/acme/pw/4/%[0-9A-F]//////////////////1/AORIGL//%n", digits, end);
        return end == int(frame.size()) ? digits : frame;
    }

    // In two pieces, behind the beginning of another.
    void Report(int first, const std::string& digits, const std::string& terminal = "4711") {
        SendOnSocket(station, "noise\00201/lost\00207/00000/O/A0");
        RunTicks();
        SendOnSocket(station, Format("00/76/1/%s/x/1,2,3,%d,%s/x/20240701120000/00\003", terminal, first, digits));
        EXPECT_EQ(NextFrame(), "R/A000/76/A/00///");
    }

    void Choose(int item) {
        ChooseRow(gTrackListWindow, kTrackListBox, 0);
        ShowDlgItem(gTrackControlsWindow, kSatelliteCombo, true);
        ChooseRow(gTrackControlsWindow, kSatelliteCombo, item);
    }

    RunningProgram program;
    const int boat = AddLinkedUnit("Boat", 'M');
    SOCKET station = INVALID_SOCKET;
    int frames = 0;
};

TEST_F(Satellite, AUnitReportsItsPlaceAndAcknowledgesAText) {
    AddLinkedUnit("Nameless", 'M');
    Report(5, "20", "");
    EXPECT_EQ(TakeNote(), "InMarSat message from #, but it's not set up");
    Report(5, "20");
    EXPECT_TRUE(gTrackActivity[boat].IsOnLine());
    Choose(1);

    // Two hours old; it carries only 15 bits of its time.
    const PositionFix fix{kNoon - 7000, -11'545'524, 117'081'000};
    ByteWriter words;
    words.U32((fix.latitude & 0x3FFFFFF) | fix.time >> 4 << 26).U32(fix.longitude | fix.time >> 10 << 27);
    Report(2 | (fix.time & 15) << 4, HexDigits(words.bytes));
    EXPECT_EQ(gTrackActivity[boat].CurrentFix(), fix);
    EXPECT_NE(GetDlgItemText(FindDialog("INMARSATMON"), 221).find("/76/1/4711/"), std::string::npos);

    WhenDialogOpens("INMARSATLONGMESSAGE", [](HWND dialog) {
        SetDlgItemText(dialog, 221, "Go\r\nhome");
        ClickItem(dialog, IDOK);
    });
    Choose(7);
    EXPECT_EQ(NextPayload(), "12476FFC2400686F6D65FC4800A00F3200E80332001400");
    gTrackActivity[boat].confirmTextDelivery = true;
    Report(5, "02");
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");

    SendOnSocket(station, "\00202/00000/R/A000/71/A/00\003");
    closesocket(std::exchange(station, INVALID_SOCKET));
    EXPECT_TRUE(TickUntil([] { return !InMarSatStationConnected(); }));
    EXPECT_EQ(TakeNote(), "Disconnected from the InMarSat D+ station");
    Choose(3);
    PumpMessages();
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"Not connected to an InMarSat D+ station"});
}

std::string gDispatched;

TEST_F(Satellite, ReportsBecomeTheMessagesOfOtherLinks) {
    ReplaceFile("messages", "1: Arrived\r\n7,Load no. \r\n8: " + std::string(60, 'x') + "\r\n");
    const auto zeros = [](size_t count) { return std::string(2 * count, '0'); };
    const std::tuple<int, const char*, std::string> cases[] = {
        {0, "07090C",
         "84" + zeros(10) + "09" + HexDigits(std::string("Load no. 12")) + zeros(37) + "ffffffff0c" + zeros(21)},
        {0, "08", "84" + zeros(11) + HexDigits(std::string(47, 'x')) + "00ffffffff" + zeros(22)},
        {0, "02", ""},
        {0x13, "FFFFFF0F02000010", "c3" + zeros(9) + "0203" + zeros(10) + "409a8266ffffffff02" + zeros(19)},
        {4, "A5FF", "c7" + zeros(9) + "a507" + zeros(30)},
        {5, "03", "be" + zeros(9)},
        {6, "", ""}};
    for (const auto& [first, digits, expected] : cases) {
        const UnitMessage blank = FromHexDigits(expected).value();
        if (!blank.empty())
            SetUnitMessageHandler(blank[0], blank.size(),
                                  [](int, const UnitMessageView& message, int) { gDispatched = HexDigits(message); });
        gDispatched.clear();
        Report(first, digits);
        EXPECT_EQ(gDispatched, expected) << digits;
    }
}

TEST_F(Satellite, TheBoxOfCommandsSendsTheirPayloads) {
    ReplaceFile("messages", "1: Arrived\r\n7: Load\r\n");
    Report(5, "20");
    const auto send = [](const char* name, const std::function<void(HWND)>& fill) {
        WhenDialogOpens(name, [=](HWND dialog) {
            fill(dialog);
            ClickItem(dialog, IDOK);
        });
    };
    send("INMARSATOUTMESSAGE", [](HWND dialog) {
        ChooseRow(dialog, 155, 1);
        TypeInto(dialog, 1300, "258");
        ClickItem(dialog, 1018);
    });
    send("INMARSATCONFIG", [](HWND dialog) {
        TypeInto(dialog, 220, "9");
        TypeInto(dialog, 1292, "5:01");
        ClickItem(dialog, 1093);
        ClickItem(dialog, 1302);
    });
    send("INMARSATOUTPUTS", [](HWND dialog) { ClickItem(dialog, 1170); });
    const std::pair<int, const char*> cases[] = {{2, "012000"}, {3, "012100"},         {4, "012200"},
                                                 {5, "012300"}, {6, "20070002010000"}, {8, "0509052D01"},
                                                 {9, "012400"}, {10, "030400"}};
    DispatchUnitMessage(kGatewaySource, BlankUnitMessage(kOutputsType, 12), boat);
    for (const auto& [item, payload] : cases) {
        Choose(item);
        EXPECT_EQ(NextPayload(), payload);
        InjectText("d");  // the closed list has the keyboard; its "Deactivate" would be the next payload
        PumpMessages();
    }
    EXPECT_TRUE(FindDialog("INPUTSTATUS"));
    Report(5, "03");
    EXPECT_EQ(gTrackActivity[boat].outputs, 4) << "the outputs are acknowledged";

    gTracks[boat].satelliteId.clear();
    TakeNote();
    Choose(3);
    EXPECT_EQ(TakeNote(), "The vehicle is not active.");
}

}  // namespace

// The control panel of a unit, and the download of an application through the gateway.
#include <gtest/gtest.h>

#include <random>
#include <utility>

#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/config.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/link.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/lists/entity_listing.h"

namespace {

using Texts = std::vector<std::string>;

std::string RandomBytes(size_t count) {
    std::mt19937 random(count);
    std::string bytes;
    while (bytes.size() < count) bytes += char(random());
    return bytes;
}

HWND OpenPanel(int track) {
    OpenTrackControl(gMainWindow, track);
    return FindDialog("ZPUCTL");
}

HWND ChooseFile(int track, const std::string& name, const std::string& content) {
    gClientMode = 1;
    ReplaceFile(name, content);
    AnswerNextFileDialog(name);
    ClickItem(OpenPanel(track), 1645);
    return FindDialog("DOWNLOADAPPLICATION");
}

TEST(UnitControlPanel, TheFileGoesToTheVehicleForWhichItWasChosen) {
    LoggedInProgram program;
    gClientMode = 1;
    ReplaceFile("new.app", "program");
    constexpr UINT kMeanwhile = WM_USER + 902;
    SetMessageHandler(kMeanwhile, [&](WPARAM, LPARAM) {
        program.server.DropClients();
        EXPECT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        auto& tracks = program.server.Organisation().tracks;
        tracks.insert(tracks.begin(), tracks[0])->name = "Able";
        EXPECT_TRUE(program.LogIn());
        EnterInFileDialog("new.app");
    });
    const HWND panel = OpenPanel(Live("Car2"));
    PostMessage(gMainWindow, kMeanwhile);
    SendMessage(panel, WM_COMMAND, 1645);
    const HWND window = FindDialog("DOWNLOADAPPLICATION");
    EXPECT_EQ(SendDlgItemMessage(window, 156, LB_GETSELCOUNT), 1);
    EXPECT_EQ(SendDlgItemMessage(window, 156, LB_GETSEL, Live("Car2")), 1);
}

TEST(UnitControlPanel, ButtonsSendTheirCommandsAndFollowTheLink) {
    StandInUnit unit;
    RunningProgram program;
    const int track = StartOwnVehicle(unit);
    unit.silent = true;
    gClientMode = 1;
    const HWND panel = OpenPanel(track);
    EXPECT_EQ(GetWindowText(panel), gTracks[track].name + " ZPU controls");
    const std::tuple<int, uint8_t, size_t> commands[] = {{1085, 'e', 10}, {390, 186, 10},  {1190, 'f', 10},
                                                         {1191, 187, 10}, {1158, 150, 12}, {1259, 235, 10},
                                                         {1298, 140, 10}, {1107, 'g', 10}};
    for (const auto& [button, type, length] : commands) {
        ClickItem(panel, button);
        unit.Run();
        EXPECT_EQ(UnitMessageView(unit.commands.back()), UnitMessageView(BlankUnitMessage(type, length))) << button;
    }
    const std::pair<int, const char*> pages[] = {
        {1082, "PHONECTL"}, {1305, "ZPUKTZMODEMSET"}, {1084, "SMSSETTINGS"},     {1257, "MAP27SETTINGS"},
        {1083, "MPTCTL"},   {1295, "CDPDSETTINGS"},   {1297, "INMARSATSETTINGS"}};
    for (const auto& [button, page] : pages) {
        ClickItem(panel, button);
        EXPECT_TRUE(DestroyWindow(FindDialog(page))) << page;
    }

    gClientMode = 0;
    const HWND remote = OpenPanel(AddActiveTrack("Remote"));
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(remote, 1084)) || IsWindowVisible(GetDlgItem(remote, 1645)));
}

TEST(UnitControlPanel, ReportsOpenTheirWindows) {
    StandInUnit unit;
    RunningProgram program;
    const int track = StartOwnVehicle(unit);
    UnitMessage status = BlankUnitMessage(117, 48);
    PutBytes(status, 10, HexBytes("10 27 0 0 1 0 2 0 3 0 4 0 5 4E 31 0 0 0 0 0 0 0 03"));
    PutBytes(status, 45, HexBytes("6 7 1"));
    unit.Send(status);
    unit.Run();
    EXPECT_FALSE(FindDialog("ZPUREGIONSTATUS")) << "another station has asked";
    gTrackActivity[track].awaited.questions.set();
    gTrackActivity[track].awaited.regionStatus = true;
    unit.Send(status);
    unit.Run();
    EXPECT_TRUE(GetWindowText(FindDialog("ZPUREGIONSTATUS")).ends_with(": " + gTracks[track].name));

    const HWND regions = FindDialog("ZPUREGIONSTATUS"), messages = OpenUnitWindow(track, "MESSAGELIST");
    Texts shown;
    for (const int id : {1138, 1139, 1140, 1141, 1212, 1216, 1213, 1217, 1214})
        shown.push_back(GetDlgItemText(regions, id));
    EXPECT_EQ(shown, (Texts{"10000", "1", "2", "3", "4", "5", "N1", "6", "263"}));
    EXPECT_TRUE(IsDlgButtonChecked(regions, 1215) && IsDlgButtonChecked(regions, 1238));

    AskMessagePage(track, 0);
    ClickItem(messages, 287);
    EXPECT_EQ(gTrackActivity[track].awaited.messagePage, -1);
    SendDlgItemMessage(messages, 155, LB_ADDSTRING, 0, "Arrived");
    for (int count = 0; count < 2; ++count) ClickItem(messages, 1020);
    EXPECT_EQ(ReadWholeFile(gTracks[track].name + "m.txt"), "Arrived\r\nArrived\r\n");
}

TEST(ApplicationDownload, EveryChosenUnitGetsTheFileWithFivePagesUnderWay) {
    LoggedInProgram program;
    Texts sent, rows;
    program.server.onUnitMessage = [&](StandInTrack& track, std::string_view message) {
        if (track.name == "Car1") sent.emplace_back(message);
        if (track.name != "Car1" || sent.size() != 9) return;
        rows = ItemTexts(FindDialog("DOWNLOADAPPLICATION"), 181);
        Screenshot(FindDialog("DOWNLOADAPPLICATION"), "download");
    };
    const std::string file = std::string(256, '\xFF') + RandomBytes(2000);
    const HWND window = ChooseFile(Live("Car1"), "new.zu5", file);
    SendDlgItemMessage(window, 156, LB_SETSEL, TRUE, 2);
    ClickItem(window, IDOK);
    ASSERT_TRUE(TickUntil([&] { return !IsWindow(window); }));

    EXPECT_EQ(rows, (Texts{"Car1", "Truck1"}));
    EXPECT_EQ(program.Vehicle("Car1").unit.application.bytes, file);
    EXPECT_EQ(program.Vehicle("Truck1").unit.application.bytes, file);
    EXPECT_EQ(program.Vehicle("Car2").unit.application.bytes, "");
    ASSERT_EQ(sent.size(), 10u);
    EXPECT_EQ(sent[0].substr(14), HexBytes("D0 08 0 0 35 0"));
    EXPECT_EQ(sent[1].substr(276), HexBytes("00 FF 0 0  80 FF 7F 0  C0 FF FF FF"));
    EXPECT_EQ(sent[9].substr(14, 6) + sent[9].substr(228, 48), HexBytes("0 08 0 0 D0 0") + std::string(48, '\0'));
}

TEST(ApplicationDownload, GoesOnBehindALostLink) {
    LoggedInProgram program;
    const std::string file = RandomBytes(40 * 256);
    const std::string& loaded = program.Vehicle("Car1").unit.application.bytes;
    ClickItem(ChooseFile(Live("Car1"), "new.zu4", file), IDOK);
    ASSERT_TRUE(TickUntil([&] { return loaded.size() > 1000; }));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(TickUntil([] { return !IsDownloadActive(); }));
    EXPECT_EQ(loaded, file);
    EXPECT_FALSE(FindDialog("DOWNLOADAPPLICATION"));
}

TEST(ApplicationDownload, EndsWithAStoppedVehicleSoThatAnotherFileCanBeChosen) {
    LoggedInProgram program;
    int messages = 0;
    program.server.onUnitMessage = [&](StandInTrack& track, std::string_view) { track.silent = ++messages > 5; };
    ClickItem(ChooseFile(Live("Car1"), "new.zu4", RandomBytes(40 * 256)), IDOK);
    ASSERT_TRUE(TickUntil([&] { return messages > 5; }));
    StopTrack(Live("Car1"));
    RunTicks(2);
    EXPECT_TRUE(TakeNote().starts_with("Car1 has not acknowledged the application"));
    EXPECT_FALSE(IsDownloadActive());
}

// The server drops what is sent to the unit; the test carries it there and back, badly.
class BadLink : public testing::Test {
protected:
    BadLink() {
        program.server.intercept = [this](std::string_view packet) {
            for (const auto& [type, length] : {std::pair('\xE1', 288u), {'\xE0', 20u}})
                if (packet.size() > length && packet[packet.size() - length] == type)
                    return waiting.emplace_back(packet.substr(packet.size() - length)), true;
            return false;
        };
    }

    // `copies` says how often each message arrives.
    void Carry(const std::function<int()>& copies) {
        RunFor(1000, 250);
        for (const std::string& command : std::exchange(waiting, {}))
            for (int count = copies(); count > 0; --count) {
                const std::string answer = AnswerDownloadCommand(command, unit);
                for (int again = copies(); again > 0; --again) DispatchUnitMessage(kGatewaySource, answer, car);
            }
    }

    void Answer(uint32_t identifier, int32_t offset, uint16_t count) {
        UnitMessage answer = BlankUnitMessage(225, 20);
        PutField<uint32_t>(answer, 10, identifier);
        PutField<int32_t>(answer, 14, offset);
        PutField<uint16_t>(answer, 18, count);
        DispatchUnitMessage(kGatewaySource, answer, car);
    }

    LoggedInProgram program;
    const int car = Live("Car1");
    Texts waiting;
    UnitApplication unit;
};

TEST_F(BadLink, TheFileArrivesWholeThoughMessagesAreLostAndRepeated) {
    const std::string file = RandomBytes(20 * 256);
    const HWND window = ChooseFile(car, "new.zu4", file);
    ClickItem(window, IDOK);
    ClickItem(window, IDCANCEL);
    std::mt19937 random(7);
    for (int round = 0; round < 2000 && IsDownloadActive(); ++round)
        Carry([&] { return std::array{0, 1, 1, 1, 1, 2}[random() % 6]; });
    EXPECT_FALSE(IsDownloadActive());
    EXPECT_EQ(unit.bytes, file);
}

TEST_F(BadLink, StrangeAnswersAreIgnoredAndAChangedFileEndsAll) {
    ClickItem(ChooseFile(car, "new.zu4", RandomBytes(5000)), IDOK);
    for (int round = 0; round < 20 && unit.bytes.empty(); ++round) Carry([] { return 1; });
    const int32_t confirmed = gDownload.units.at(car).confirmed;
    Answer(unit.identifier + 1, 1024, 0x300);
    Answer(unit.identifier, 4900, 0x300);
    Answer(unit.identifier, -256, 0);
    EXPECT_EQ(gDownload.units.at(car).confirmed, confirmed);

    ReplaceFile("new.zu4", RandomBytes(5001));
    for (int round = 0; round < 30; ++round) Carry([] { return 1; });
    EXPECT_FALSE(IsDownloadActive());
    EXPECT_TRUE(RandomBytes(5000).starts_with(unit.bytes));
}

}  // namespace

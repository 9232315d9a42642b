// Starting and leaving the program, its menu, its timers and its messages to the operator.
#include <gtest/gtest.h>

#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/config.h"
#include "shell/startup/message_loop.h"
#include "shell/ui/port_lamps.h"
#include "shell/ui/tool_bar.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/map_hits.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kNoteText = 262;

std::vector<int> OfferedCommands(HMENU menu) {
    std::vector<int> commands;
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        if (GetMenuState(menu, i, MF_BYPOSITION) & MF_GRAYED) continue;
        if (GetMenuItemID(menu, i) > 0) commands.push_back(GetMenuItemID(menu, i));
        for (int command : OfferedCommands(GetSubMenu(menu, i))) commands.push_back(command);
    }
    return commands;
}

TEST(StartupFiles, AreCutToTheirTablesAndMayBeMissing) {
    LoadStartupConfig();
    EXPECT_EQ(gSwitchTexts[47].text, "Input24 Off");
    EXPECT_EQ(gHebrew + gClientMode, 0);

    std::string manyLines;
    for (int i = 0; i < 60; ++i) manyLines += std::string(200, 'x') + "\r\n";
    ReplaceFile("switches", "$Door open\r\n\r\nSiren\n");
    ReplaceFile("switches1000", manyLines);
    ReplaceFile("cellcom.sms", manyLines);
    ReplaceFile("useredit", manyLines);
    ReplaceFile("ktz.cfg", "\1\1");
    ReplaceFile("ktzClient.cfg", "\7");
    ReplaceFile("clientlogo.ini", "acme.bmp\r\nmore");
    LoadStartupConfig();

    EXPECT_EQ(gSwitchTexts[0].text, "Door open");
    EXPECT_TRUE(gSwitchTexts[0].flagged);
    EXPECT_EQ(gSwitchTexts[2].text, "Siren");
    EXPECT_EQ(gSwitchTexts[3].text, "");
    EXPECT_EQ(gSwitchTexts1000[15].text.size(), 79u);
    EXPECT_EQ(gSmsLines[9].size(), 29u);
    EXPECT_EQ(gEditorPath.size(), 100u);
    EXPECT_EQ(gHebrew, 0);
    EXPECT_EQ(gClientMode, 1);
    EXPECT_EQ(gLogoName, "acme.bmp");
}

TEST(MainMenu, OffersNothingThatHasNoOwner) {
    RunningProgram program;
    for (int command : OfferedCommands(GetMenu(gMainWindow))) EXPECT_TRUE(HasCommand(command)) << command;
    EXPECT_TRUE(IsCommandEnabled(kCmdPathDistance));
    EXPECT_FALSE(IsCommandEnabled(kCmdDisconnect));
}

TEST(MainMenu, EveryOfferedCommandCanBeGivenAndCancelled) {
    InstallSampleTown();
    LoggedInProgram program;
    RecordStartedPrograms();
    SetModalDialogHook([](HWND dialog, const std::string& name) {
        Screenshot(dialog, name);
        PostMessage(dialog, GetDlgItem(dialog, IDNO) ? WM_COMMAND : WM_CLOSE, IDNO);
    });
    for (int command : OfferedCommands(GetMenu(gMainWindow))) {
        if (command == kCmdExit || command == kCmdDisconnect || command == kCmdPrint) continue;
        SCOPED_TRACE(command);
        ASSERT_TRUE(HasCommand(command));
        AnswerNextFileDialog("");
        GiveCommand(command);
        RunTicks(2);
        ASSERT_TRUE(IsWindowEnabled(gMainWindow));
    }
}

TEST(MainMenu, HelpOpensItsFileOrRefersToTheSupplier) {
    RunningProgram program;
    const auto& started = RecordStartedPrograms();
    GiveCommand(kCmdHelp);
    EXPECT_EQ(MessageBoxTexts(), Texts{"For support, please contact your supplier."});

    ReplaceFile("zxWebClient.chm", "help");
    GiveCommand(kCmdHelp);
    ASSERT_EQ(started.size(), 1u);
    EXPECT_TRUE(started[0].back().ends_with("/zxWebClient.chm"));
}

TEST(MainMenu, TogglesFlipTheOptionAndTheCheckMark) {
    RunningProgram program;
    gHidePopups = 1;  // as an older file may hold
    GiveCommand(kCmdHidePopups);
    EXPECT_EQ(gHidePopups, kOptionOn);
    EXPECT_TRUE(IsCommandChecked(kCmdHidePopups));
    EXPECT_EQ(gSettingsChanged, 1);

    GiveCommand(kCmdTwoSensors);
    GiveCommand(kCmdFourSensors);
    EXPECT_EQ(gTempSensorCount, 4);
    EXPECT_FALSE(IsCommandChecked(kCmdTwoSensors));
    GiveCommand(kCmdFourSensors);
    EXPECT_EQ(gTempSensorCount, 0);
    EXPECT_FALSE(IsCommandChecked(kCmdFourSensors));
}

TEST(MainMenu, ARecordingStartsEmptyAndSurvivesItsEnd) {
    RunningProgram program;
    ReplaceFile("day.sam", "old");
    AnswerNextFileDialog(GetFullPathName("day.sam"));
    GiveCommand(kCmdLogQueuedMessages);
    EXPECT_FALSE(FileExists("day.sam"));

    ReplaceFile(gMessageLogFile, "new");
    GiveCommand(kCmdLogQueuedMessages);
    EXPECT_EQ(ReadWholeFile("day.sam"), "new");

    AnswerNextFileDialog("");
    GiveCommand(kCmdLogQueuedMessages);
    EXPECT_FALSE(IsCommandChecked(kCmdLogQueuedMessages));
}

TEST(MainWindow, AsksOnlySupervisorsBeforeClosing) {
    RunningProgram program;
    gUserLevel = 998;
    AnswerNextMessageBox(IDNO);
    GiveCommand(kCmdExit);
    ASSERT_TRUE(gMainWindow);

    gUserLevel = 1;
    PostMessage(gMainWindow, WM_CLOSE);
    EXPECT_EQ(RunMessageLoop(), 0);
    EXPECT_FALSE(gMainWindow);
    EXPECT_EQ(MessageBoxTexts().size(), 1u);
    PostIncomingMessage("to nobody", MB_OK);
}

TEST(MainWindow, LogsOutWhenItMustEndDuringAQuestion) {
    LoggedInProgram program;
    gUserLevel = 998;
    WhenDialogOpens("MessageBox", [](HWND question) {
        SendMessage(gMainWindow, kMsgExitNow);
        ClickItem(question, IDNO);
    });
    GiveCommand(kCmdExit);
    EXPECT_FALSE(gMainWindow);
    EXPECT_FALSE(gGatewayLoggedIn);
}

TEST(MainWindow, HasRoomForItsToolButtonsWhenItIsNarrow) {
    LoggedInProgram program;
    for (const int width : {960, 1024, 1366}) {
        MoveWindow(gMainWindow, 0, 0, width, 600);
        PumpMessages();
        for (const bool lamps : {false, true}) {
            WatchPortLamps(lamps);
            RECT bar{};
            GetClientRect(gToolBarWindow, &bar);
            std::vector<RECT> places;
            for (const HWND button : ChildWindows(gToolBarWindow)) {
                if (!IsWindowVisible(button)) continue;
                const RECT place = PlaceInParent(button);
                EXPECT_TRUE(place.left >= 0 && place.right <= bar.right && place.bottom <= bar.bottom)
                    << width << ": " << GetDlgCtrlID(button);
                RECT both{};
                for (const RECT& other : places)
                    EXPECT_FALSE(IntersectRect(&both, &place, &other)) << GetDlgCtrlID(button);
                if (GetClassName(button) == "BUTTON") places.push_back(place);
            }
        }
    }
}

TEST(MainWindow, GivesTheRoomOfAbsentButtonsToTheMapWithoutMovingIt) {
    LoggedInProgram program;
    const int heightWithButtons = gViewHeight;
    Click(gMainWindow, {100, 100});
    const GeoPoint middle = MapPointAt({gViewWidth / 2, gViewHeight / 2});
    ASSERT_TRUE(IsCommandEnabled(kCmdSaveOnServer));

    AnswerNextMessageBox(IDNO);
    GiveCommand(kCmdDisconnect);
    EXPECT_GT(gViewHeight, heightWithButtons);
    EXPECT_NEAR(MapPixelOf(middle.lat, middle.lon).x, gViewWidth / 2, 1);
    EXPECT_FALSE(IsCommandEnabled(kCmdSaveOnServer));
}

TEST(MainWindow, PollsAUnitAndShowsItTheCardOfANotice) {
    LoggedInProgram program;
    const auto lastSent = [&] {
        constexpr size_t kPacketHead = 23;
        RunTicks(3);
        const auto packets = program.Received(PacketType::UnitMessage);
        return packets.empty() ? std::string("none") : packets.back().substr(kPacketHead);
    };
    gContextTrack = FindTrackByName("Car1", kGatewayTrack);
    GiveCommand(kCmdPickedTrackPoll);
    EXPECT_EQ(lastSent()[0], 'p');

    SendMessage(gMainWindow, kMsgUnitNotice, gTrackCount, "Door,x,77");
    SendMessage(gMainWindow, kMsgUnitNotice, gContextTrack, "Door,x,4711");
    EXPECT_EQ(MessageBoxTexts(), Texts{"Door for: 4711 from ID: Car1"});
    const std::string display = lastSent();
    ASSERT_EQ(display.size(), 134u);
    EXPECT_STREQ(&display[11], "Card: 4711 ");
    EXPECT_EQ(display.substr(125), std::string("\x14\xA0\x0F\x32\0\xE8\x03\x32\0", 9));
}

TEST(MainWindow, ListsTheDataUnitsAndShutsOneDownOnlyOnYes) {
    RunningProgram program;
    const auto& started = RecordStartedPrograms();
    AddActiveTrack("Car");
    gContextTrack = AddActiveTrack(FromUtf8("משאבה"), kDataLinkTrack);
    TrackRecord& pump = gTracks[gContextTrack];
    pump.subKind = 's';
    pump.unitId = "77";
    pump.address = "127.0.0.9";
    pump.symbol = 3;
    GiveCommand(kCmdWriteTrackList);
    EXPECT_TRUE(ReadWholeFile("track.lst")->ends_with("(Shape)\r\n\r\nמשאבה;-->> 77;-127.0.0.9; (3)\r\n"));
    EXPECT_EQ(started.size(), 1u);

    pump.subKind = 't';
    for (const int answer : {IDNO, IDYES}) {
        AnswerNextMessageBox(answer);
        GiveCommand(kCmdPickedTrackShutDown);
        EXPECT_EQ(gTrackActivity[gContextTrack].IsActive(), answer == IDNO);
    }
}

TEST(MainWindow, TicksInTheDataFolder) {
    const SerialDevice receiver(0, kDeviceNmea);
    RunningProgram program;
    CreateDirectory("elsewhere");
    SetCurrentDirectory("elsewhere");
    static std::string tickedIn;
    PortDriverFor(kDeviceNmea).read = [](int) { tickedIn = GetCurrentDirectory(); };
    RunTicks();
    EXPECT_EQ(tickedIn, gStartFolder);
    EXPECT_EQ(GetCurrentDirectory(), gStartFolder + "/elsewhere");
}

// A socket reports each event once.
TEST(MainWindow, KeepsLateSocketEventsForTheNextTick) {
    RunningProgram program;
    OpenTcpSocketForPort(0);
    const auto connect = [] {
        const SOCKET socket = OpenTcpSocket();
        StartConnect(socket, LocalSocketAddress(gSubClientListener));
        while (ConnectState(socket) == ConnectResult::Pending) continue;
        SendMessage(gMainWindow, kMsgSocketEvent, gSubClientListener, FD_ACCEPT);
        return gSubClients.size();
    };
    EXPECT_EQ(connect(), 1u);
    AdvanceClock(500);
    EXPECT_EQ(connect(), 1u);
    PumpMessages();
    EXPECT_EQ(gSubClients.size(), 2u);
}

TEST(MainWindow, EscapeAndSpaceBreakADrawingOff) {
    RunningProgram program;
    for (const auto& [key, answer] : {std::pair<UINT, int>{VK_ESCAPE, 2}, {VK_SPACE, 1}, {'A', 0}}) {
        PostMessage(gMainWindow, WM_KEYDOWN, key);
        EXPECT_EQ(PollAbortKey(), answer);
        EXPECT_EQ(PollAbortKey(), 0);
    }
    OpenKtzMessageBox("A notice");
    MSG message;
    for (const HWND window : {FindDialog("KTZMESSAGEBOX"), GetDlgItem(gToolBarWindow, 159)}) {
        PostMessage(window, WM_KEYDOWN, VK_SPACE);
        EXPECT_EQ(PollAbortKey(), 0);
        EXPECT_TRUE(PeekMessage(&message, window, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE)) << "it belongs there";
    }
}

TEST(IncomingMessages, TheNoteShowsTheNewestTextForFiveSeconds) {
    RunningProgram program;
    PostIncomingMessage("First", kTransientMessage);
    RunFor(3000);
    const HWND note = gAlarmUserWindow;
    Click(note, {3, 3});
    EXPECT_FALSE(IsWindowVisible(note));

    PostIncomingMessage("A second text, which is a good deal longer", kTransientMessage);
    PumpMessages();
    RunFor(4900);
    ASSERT_EQ(gAlarmUserWindow, note);
    EXPECT_TRUE(IsWindowVisible(note));
    EXPECT_NE(GetActiveWindow(), note);
    EXPECT_EQ(GetDlgItemText(note, kNoteText), "A second text, which is a good deal longer");
    EXPECT_FALSE(IsTextCutOff(GetDlgItem(note, kNoteText)));
    RunFor(200);
    EXPECT_FALSE(gAlarmUserWindow);
}

TEST(IncomingMessages, WhatHasFailedIsReadableForFiveSecondsWhateverElseIsTold) {
    RunningProgram program;
    PostMainWindowText("Car1 has failed", kFailureMessage);
    PostMainWindowText("Car2 has failed", kFailureMessage);
    PumpMessages();
    for (const char* hint : {"Click the corners", ""}) ShowStandingNote(hint);
    EXPECT_EQ(GetDlgItemText(gAlarmUserWindow, kNoteText), "Car1 has failed\nCar2 has failed");
    for (const char* event : {"Doors opened", "Doors closed"}) {
        PostIncomingMessage(event, kTransientMessage);
        PumpMessages();
        EXPECT_EQ(GetDlgItemText(gAlarmUserWindow, kNoteText),
                  std::string("Car1 has failed\nCar2 has failed\n") + event);
        RunFor(2400);
    }
    RunFor(300);
    PostIncomingMessage("Doors opened", kTransientMessage);
    EXPECT_EQ(TakeNote(), "Doors opened");

    PostIncomingMessage("Doors closed", kTransientMessage);
    PumpMessages();
    PostMainWindowText("Car1 has failed", kFailureMessage);
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gAlarmUserWindow, kNoteText), "Car1 has failed\nDoors closed");
    Click(gAlarmUserWindow, {3, 3});
    PostMainWindowText("Car2 has failed", kFailureMessage);
    EXPECT_EQ(TakeNote(), "Car2 has failed") << "the others have been read";
}

TEST(IncomingMessages, NoticesOfEventsStayOpenAndTakeNoKeys) {
    RunningProgram program;
    ShowWindow(gTrackControlsWindow, SW_SHOWNA);
    ShowDlgItem(gTrackControlsWindow, kMessageField, true);
    TypeInto(gTrackControlsWindow, kMessageField, "Go");
    std::vector<HWND> notices;
    for (const char* text : {"one", "two"}) {
        WhenDialogOpens("MessageBox", [&](HWND notice) { notices.push_back(notice); });
        PostIncomingMessage(text, MB_ICONSTOP);
    }
    PostIncomingMessage("one", MB_ICONSTOP);
    PumpMessages();
    EXPECT_EQ(MessageBoxTexts(), Texts{}) << "it is still open";
    OpenKtzMessageBox("three");
    notices.push_back(FindDialog("KTZMESSAGEBOX"));
    InjectText(" to the market");
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "Go to the market");
    ASSERT_EQ(notices.size(), 3u);
    for (const HWND notice : notices) {
        EXPECT_TRUE(IsWindowVisible(notice));
        ClickItem(notice, notice == notices.back() ? IDCANCEL : IDOK);
        EXPECT_FALSE(IsWindow(notice));
    }
    EXPECT_EQ(GetFocus(), GetDlgItem(gTrackControlsWindow, kMessageField));
}

TEST(IncomingMessages, BoxesComeOnlyWhenWanted) {
    RunningProgram program;
    GiveCommand(kCmdIncomingMessages);
    for (const UINT style : {MB_OK, MB_ICONSTOP}) {
        PostIncomingMessage("unwanted", style);
        PostMainWindowText("always", style);
    }
    PumpMessages();
    EXPECT_EQ(MessageBoxTexts(), Texts(2, "always"));
}

}  // namespace

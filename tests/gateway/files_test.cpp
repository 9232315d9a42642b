// The server's files: what arrives, what is refused, and that no change of the operator's is lost.
#include <gtest/gtest.h>

#include "alerts/regions/sets.h"
#include "base/scan.h"
#include "gateway/files/exchange.h"
#include "gateway/files/transfers.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/unit.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/panel_layout.h"
#include "tracks/list/panel.h"
#include "tracks/locations/locations.h"

namespace {

using Texts = std::vector<std::string>;

void Change(const std::string& name, const std::string& content) {
    MarkServerFileChanged(name);
    ReplaceFile(name, content);
}

void LoseLink(ProgramWithServer& program) {
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
}

bool IsRequestFor(std::string_view packet, const std::string& name) {
    return TypeOfPacket(packet) == PacketType::FileRequest && PacketBody(packet).CString() == name;
}

bool UploadsDone() {
    return !AreUploadsWaiting();
}

TEST(ServerFiles, TheLoginBringsTheOrganisationsAndTheUsersOwn) {
    ProgramWithServer program;
    const std::string large(3 * kFileBlockSize, 'm');
    ReplaceFile(program.ServerFile("MESSAGES"), large);
    ReplaceFile(program.ServerFile("Validips"), "10.0.0.* all all\r\n");
    ReplaceFile(program.ServerFile("Validips", "omer"), "10.1.1.1 omer word\r\n*.*.*.* guest guest\r\n");
    ReplaceFile(program.ServerFile("OrganizationTlbs"), "dana,../../up\r\nomer,night\r\n");
    ReplaceFile(program.ServerFile("night.tlb"), "layout");
    ReplaceFile(program.ServerFile("eventManagement"), std::string(23, '\0') + "\3");
    ReplaceFile(program.ServerFile("tracks.info"), AsText(ByteWriter().U32(1).Text("South", 1000).U8(1).bytes));
    ReplaceFile(program.ServerFile("switches1000"), "$Panic\r\n");
    ReplaceFile("switches", "stale\r\n");

    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(ReadWholeFile("messages"), large);
    EXPECT_FALSE(FileExists("switches"));
    ASSERT_EQ(gValidIps.size(), 2u);
    EXPECT_EQ(gValidIps[0].password, "word");
    EXPECT_EQ(gCurrentLayoutFile, "night.tlb");
    EXPECT_TRUE(FileExists("night.tlb"));
    EXPECT_TRUE(IsRequestFor(program.Received(PacketType::FileRequest).at(2), "eventManagement")) << "alarms need it";
    EXPECT_EQ(gEmergencyOptions, kEventRecorded | kEventAlerts);
    EXPECT_EQ(gExclusiveTracks.territories, Texts{"South"});
    EXPECT_EQ(FindTerritoryOf(21)->name, "South");
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTruckTypeCombo), (Texts{" ALL", "Car", "Truck"}));

    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(FileExists("night.tlb") || FileExists("Validips"));
    EXPECT_TRUE(FileExists("switches1000")) << "an alarm may come before the next one";
    ASSERT_TRUE(program.LogIn("dana"));
    ASSERT_EQ(gValidIps.size(), 1u);
    EXPECT_EQ(gCurrentLayoutFile, "track.tlb");
    EXPECT_EQ(gExclusiveTracks.territories, Texts{}) << "the administrator chooses anew";
    EXPECT_EQ(MessageBoxTexts(), Texts{});
}

TEST(ServerFiles, AreAskedForAheadButNotWithoutLimit) {
    ProgramWithServer program;
    int asked = 0;
    program.server.intercept = [&](std::string_view packet) {
        asked += TypeOfPacket(packet) == PacketType::FileRequest;
        return TypeOfPacket(packet) == PacketType::FileRequest;
    };
    program.BeginLogIn();
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    RunTicks(5);
    EXPECT_EQ(asked, 17);
}

TEST(ServerFiles, ALaterRequestIsNotContentWithAnEarlierAnswer) {
    LoggedInProgram program;
    int asked = 0;
    program.server.intercept = [&](std::string_view packet) {
        asked += IsRequestFor(packet, "switches");
        return TypeOfPacket(packet) == PacketType::FileRequest;
    };
    for (const char* name : {"messages", "switches", "switches"}) {
        RequestServerFile(name);
        RunTicks(3);
    }
    EXPECT_EQ(asked, 2);
}

TEST(ServerFiles, OnlyWholeFilesOfHarmlessNamesAreStored) {
    LoggedInProgram program;
    for (const char* name : {"plugin.so", "PLUGIN.DLL", "plugin.so.", "plugin.so..", "plugin.so ", "../outside",
                             "Network.cfg", "unasked.txt"}) {
        SCOPED_TRACE(name);
        const bool asked = name[0] != 'N' && name[0] != 'u';
        if (asked) RequestServerFile(name);
        const auto before = ReadWholeFile(ServerFileName(name));
        program.server.Broadcast(FileBlockPacket(name, 0, "evil", 0));
        RunTicks(3);
        EXPECT_EQ(ReadWholeFile(ServerFileName(name)), before);
    }

    const std::string content(2 * kFileBlockSize + 1, 'x');
    const auto block = [&](size_t number) { return FileBlockPacket("messages", 0, content, number * kFileBlockSize); };
    ReplaceFile("messages", "old");
    for (const std::string& blocks :
         {block(0) + block(2), block(1) + block(2), block(0) + block(1) + block(1) + block(2),
          FileBlockPacket("messages", kLastBlock, content, 0), block(0) + block(1)}) {
        program.server.Broadcast(blocks);
        RunTicks(3);
        EXPECT_EQ(ReadWholeFile("messages"), "old");
    }
    program.server.Broadcast(block(2));
    RunTicks(3);
    EXPECT_EQ(ReadWholeFile("messages"), content);
}

TEST(ServerFiles, AFileThatNeverComesLeavesTheLocalCopyAndHoldsNothingUp) {
    ProgramWithServer program;
    ReplaceFile("Trucktyp", "7,Local\r\n");
    program.server.intercept = [](std::string_view packet) { return IsRequestFor(packet, "Trucktyp"); };
    program.BeginLogIn();
    ASSERT_TRUE(TickUntil([] { return IsFileBeingFetched("C:\\data\\TRUCKTYP"); }));
    const DWORD start = GetTickCount();
    ASSERT_TRUE(TickUntil([] { return HasServerFileArrived("temperature.text"); }));
    EXPECT_LT(GetTickCount() - start, 1000u) << "the last of the others did not wait for it";
    RunFor(32000, 500);
    ASSERT_TRUE(IsLoginComplete());
    program.server.Broadcast(FileBlockPacket("Trucktyp", 0, "8,Late\r\n", 0));
    RunTicks(3);
    ASSERT_EQ(gTruckTypes.size(), 1u);
    EXPECT_EQ(gTruckTypes[0].name, "Local");
}

TEST(ServerFiles, TheLogoutSendsWhatTheOperatorAgreesTo) {
    ProgramWithServer program;
    ReplaceFile(program.ServerFile("client.ttx"), "of the organisation");
    ASSERT_TRUE(program.LogIn());
    const std::string large(300000, 'm');
    Change("messages", large);
    Change("switches", "Door open\r\n");
    Change("client.tdb", "labels");
    DeleteFile("client.ttx");
    for (int answer : {IDYES, IDNO, IDYES}) AnswerNextMessageBox(answer);
    GiveCommand(kCmdDisconnect);

    EXPECT_EQ(MessageBoxTexts(), (Texts{"Save the message list on the server?", "Save the input texts on the server?",
                                        "Save the text labels on the server?"}));
    EXPECT_EQ(ReadWholeFile(program.ServerFile("messages")), large);
    EXPECT_FALSE(FileExists(program.ServerFile("switches")));
    EXPECT_EQ(ReadWholeFile(program.ServerFile("client.tdb", "dana")), "labels");
    EXPECT_FALSE(FileExists("unsent.txt") || FileExists("messages") || FileExists("switches"));

    ASSERT_TRUE(program.LogIn());
    EXPECT_FALSE(FileExists("client.ttx")) << "what was deleted does not come back";
}

TEST(ServerFiles, WhoCancelsTheQuestionOfTheLogOutStaysWithAllHisChanges) {
    LoggedInProgram program;
    Change("messages", "mine");
    Change("switches", "Door open\r\n");
    for (const int command : {kCmdExit, kCmdDisconnect}) {
        for (const int answer : {IDNO, IDCANCEL}) AnswerNextMessageBox(answer);
        GiveCommand(command);
        ASSERT_TRUE(gMainWindow && gGatewayLoggedIn);
        EXPECT_EQ(ReadWholeFile("unsent.txt"), "Acme,dana\r\nmessages\r\nswitches\r\n");
    }
    WhenDialogOpens("MessageBox", [&](HWND dialog) {
        LoseLink(program);
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdExit);
    ASSERT_TRUE(gMainWindow);
    EXPECT_TRUE(TickUntil(IsLoginComplete)) << "a link that was lost meanwhile comes back";
}

// A computer that shuts down ends the program while the question is still open.
TEST(ServerFiles, OnlyTheNoOfALogoutDropsAChange) {
    LoggedInProgram program;
    Change("messages", "mine");
    AnswerNextMessageBox(IDNO);
    GiveCommand(kCmdSaveOnServer);
    EXPECT_EQ(ReadWholeFile("unsent.txt"), "Acme,dana\r\nmessages\r\n");

    AnswerNextMessageBox(0);
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(gGatewayLoggedIn);
    EXPECT_EQ(ReadWholeFile("messages"), "mine");
    AnswerNextMessageBox(IDYES);
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    EXPECT_EQ(ReadWholeFile(program.ServerFile("messages")), "mine");
}

TEST(ServerFiles, AFileThatTheServerDoesNotConfirmStays) {
    enum Trouble { Refused, Unanswered, LinkLost };
    ProgramWithServer program;
    for (const Trouble trouble : {Refused, Unanswered, LinkLost}) {
        SCOPED_TRACE(trouble);
        DeleteFile("unsent.txt");
        ASSERT_TRUE(program.LogIn());
        program.server.intercept = [&](std::string_view packet) {
            if (TypeOfPacket(packet) != PacketType::FileData) return false;
            if (trouble == Unanswered) AdvanceClock(61000);
            if (trouble == LinkLost) program.server.Broadcast(Packet(PacketType::Logout));
            if (trouble == Refused)
                program.server.Broadcast(
                    Packet(PacketType::FileStored, ByteWriter().U8(0).U8(1).Text("messages", kFileNameField)));
            return true;
        };
        Change("messages", "mine");
        GiveCommand(kCmdDisconnect);
        EXPECT_TRUE(MessageBoxTexts().back().ends_with("until your next log-in:\n\nthe message list"));
        EXPECT_EQ(ReadWholeFile("messages"), "mine");
        EXPECT_EQ(ReadWholeFile("unsent.txt"), "Acme,dana\r\nmessages\r\n");
        RunFor(40000, 1000);
        EXPECT_FALSE(gGatewayLoggedIn);
    }
}

TEST(ServerFiles, ChangesOutliveALostLinkAndAreSentWhenItIsBack) {
    LoggedInProgram program;
    Change("switches", "Door open\r\nDoor shut\r\n");
    gZoomFactor = 3.5;
    NoteSettingsChanged();
    LoseLink(program);

    ASSERT_TRUE(TickUntil([] { return IsLoginComplete() && !FileExists("unsent.txt"); }));
    EXPECT_EQ(MessageBoxTexts(), Texts{});
    EXPECT_EQ(gZoomFactor, 3.5);
    EXPECT_EQ(gSwitchTexts[1].text, "Door shut");
    EXPECT_EQ(ReadWholeFile(program.ServerFile("switches")), "Door open\r\nDoor shut\r\n");
    EXPECT_EQ(ReadWholeFile(program.ServerFile("settings", "dana")), ReadWholeFile("settings"));
}

TEST(ServerFiles, AnUploadWhoseAnswerWasLostIsNobodyElsesChange) {
    ProgramWithServer program;
    const std::string onServer = program.ServerFile("switches"), before = "Door open\r\nDoor shut\r\n";
    ReplaceFile(onServer, before);
    ASSERT_TRUE(program.LogIn());
    for (const std::string& last : {before, std::string("Once more\r\nDoor shut\r\n")}) {
        SCOPED_TRACE(last);
        program.server.intercept = [&](std::string_view packet) {
            if (TypeOfPacket(packet) == PacketType::FileData) program.server.bytesPerServe = 0;  // no word leaves it
            return false;
        };
        Change("switches", "Mine\r\nDoor shut\r\n");
        QueueFileUploadAs("switches", "");
        ASSERT_TRUE(TickUntil([&] { return ReadWholeFile(onServer) == ReadWholeFile("switches"); }));
        Change("switches", last);
        LoseLink(program);
        program.server.intercept = nullptr;
        program.server.bytesPerServe = SIZE_MAX;
        ASSERT_TRUE(TickUntil([] { return IsLoginComplete() && !FileExists("unsent.txt"); }));
        EXPECT_EQ(ReadWholeFile(onServer), last);
        EXPECT_EQ(ReadWholeFile("switches"), last);
    }
    EXPECT_EQ(MessageBoxTexts(), Texts{});
}

TEST(ServerFiles, ARouteThatIsOnItsWayWhenTheLinkDropsIsSentAgain) {
    LoggedInProgram program;
    ReplaceFile("north.rte", "new");
    program.server.intercept = [](std::string_view packet) { return TypeOfPacket(packet) == PacketType::FileData; };
    QueueFileUploadAs("north.rte", "");
    RunTicks(3);
    LoseLink(program);
    program.server.intercept = nullptr;
    EXPECT_TRUE(TickUntil([&] { return ReadWholeFile(program.ServerFile("north.rte")) == "new"; }));
}

TEST(ServerFiles, ALogOutDoesNotWaitForAServerThatIsGone) {
    LoggedInProgram program;
    ReplaceFile("north.rte", "new");
    QueueFileUploadAs("north.rte", "");
    program.server.intercept = [&](std::string_view packet) {
        if (TypeOfPacket(packet) == PacketType::FileData) program.server.Broadcast(Packet(PacketType::Logout));
        return true;
    };
    const DWORD start = GetTickCount();
    GiveCommand(kCmdDisconnect);
    EXPECT_LT(GetTickCount() - start, 5000u);
    EXPECT_TRUE(MessageBoxTexts().back().ends_with("until your next log-in:\n\nnorth.rte"));
}

TEST(ServerFiles, AnAnswerAtTheLogOutCountsHoweverLateItComes) {
    ProgramWithServer program;
    ReplaceFile(program.ServerFile("switches"), "Door open\r\n");
    ASSERT_TRUE(program.LogIn());
    Change("switches", "Mine\r\n");
    ReplaceFile(program.ServerFile("switches"), "Theirs\r\n");
    WhenDialogOpens("MessageBox", [](HWND dialog) { ClickItem(dialog, IDYES); });
    WhenDialogOpens("MessageBox", [](HWND dialog) {
        RunFor(70000, 1000);
        ClickItem(dialog, IDYES);
    });
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(ReadWholeFile(program.ServerFile("switches")), "Mine\r\n");
}

TEST(ServerFiles, WhatAnotherStationChangesDuringTheQuestionOfTheLogOutStays) {
    ProgramWithServer program;
    const std::string onServer = program.ServerFile("switches");
    ReplaceFile(onServer, "Door open\r\nDoor shut\r\n");
    ASSERT_TRUE(program.LogIn());
    Change("messages", "mine");
    Change("switches", "Mine\r\nDoor shut\r\n");
    QueueFileUploadAs("switches", "");
    ASSERT_TRUE(TickUntil([] { return !IsFileBeingSent("switches") && AreUploadsWaiting(); }));
    RunTicks();
    WhenDialogOpens("MessageBox", [&](HWND dialog) {
        RunFor(25000, 1000);
        ReplaceFile(onServer, "Door open\r\nTheirs\r\n");
        program.server.intercept = [](std::string_view packet) {
            if (TypeOfPacket(packet) == PacketType::TextMessage) AdvanceClock(1000);  // it tries again a little later
            return false;
        };
        ClickItem(dialog, IDYES);
    });
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(ReadWholeFile(onServer), "Mine\r\nTheirs\r\n");
}

TEST(ServerFiles, ACopyThatWasSentWhileAnotherStationWasChangingTheFileIsFetchedAnew) {
    LoggedInProgram program;
    const std::string onServer = program.ServerFile("switches");
    ReplaceFile(onServer, "Door open\r\nDoor shut\r\n");
    RequestServerFile("switches");
    ASSERT_TRUE(TickUntil([] { return FileExists("switches"); }));
    const auto say = [&](const char* letter) {
        const std::string text = std::string(letter) + ",7,,switches";
        program.server.Broadcast(
            Packet(PacketType::TextMessage, ByteWriter().Text("999", kNameField).U8(kFileTurnKind).CString(text)));
    };
    bool began = false, ended = false;
    program.server.intercept = [&](std::string_view packet) {
        if (!began && IsRequestFor(packet, "switches")) {
            began = true;
            say("B");
        } else if (began && !std::exchange(ended, true)) {
            ReplaceFile(onServer, "Door open\r\nTheirs\r\n");
            say("C");
        }
        return false;
    };
    Change("switches", "Mine\r\nDoor shut\r\n");
    QueueFileUploadAs("switches", "");
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    EXPECT_EQ(ReadWholeFile(onServer), "Mine\r\nTheirs\r\n");
}

TEST(ServerFiles, TheAnswerHoldsAlsoWhenTheLinkWasLostDuringTheQuestion) {
    ProgramWithServer program;
    ReplaceFile("messages", "left");
    ReplaceFile("unsent.txt", "Acme,dana\r\nmessages\r\n");
    WhenDialogOpens("MessageBox", [&](HWND dialog) {
        LoseLink(program);
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        RunTicks(5);
        ClickItem(dialog, IDNO);
    });
    ASSERT_TRUE(program.LogIn());
    RunTicks(10);
    EXPECT_FALSE(FileExists(program.ServerFile("messages")));
    EXPECT_EQ(ReadWholeFile("messages"), "left");
}

TEST(ServerFiles, NobodyInheritsTheOptionsOfWhoeverWasHereBefore) {
    ProgramWithServer program;
    DeleteFile(program.ServerFile("settings"));
    ASSERT_TRUE(program.LogIn("dana"));
    GiveCommand(kCmdLocalAlerts);
    GiveCommand(kCmdSound);
    GiveCommand(kCmdReferenceMap);
    MoveWindow(gReferenceWindow, 20, 30, 300, 200);
    const int sound = gSoundOn;
    const RECT place = ScreenRectOf(gReferenceWindow);
    GiveCommand(kCmdDisconnect);

    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_FALSE(gUseLocalAlerts);
    EXPECT_EQ(gAlertTablePath, "alerts.adb");
    EXPECT_NE(gSoundOn, sound);
    gRefMapRect = {};
    GiveCommand(kCmdDisconnect);

    ASSERT_TRUE(program.LogIn("dana"));
    EXPECT_TRUE(gUseLocalAlerts);
    EXPECT_EQ(gAlertTablePath, "LocalAlerts.adb");
    EXPECT_EQ(gRefMapRect, place);

    // Also when nothing but the place of a window has changed, and then without a question.
    MessageBoxTexts().clear();
    OpenLocationsWindow();
    MoveWindow(gLocationsWindow, 50, 60, 700, 300);
    const RECT locations = ScreenRectOf(gLocationsWindow);
    SetTrackListWidth(333);
    RunTicks(3);
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(MessageBoxTexts(), Texts{});
    gLocationsRect = {};
    ASSERT_TRUE(program.LogIn("dana"));
    EXPECT_EQ(gLocationsRect, locations);
}

TEST(ServerFiles, TheOptionsThatACrashHasLeftAreNotThoseOfTheNextOperator) {
    ProgramWithServer program;
    gLineClusterFilter = 3;
    ReplaceFile(kSettingsFile, PackSettings());
    gLineClusterFilter = 0;
    program.server.intercept = [](std::string_view packet) { return IsRequestFor(packet, kSettingsFile); };
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(gLineClusterFilter, 0);
}

// No row and no window tells of a bus of another cluster.
TEST(ServerFiles, AnOptionIsWhatTheOperatorsFileSaysAlsoWhenThatIsNothing) {
    LoggedInProgram program;
    const std::string all = PackSettings();
    for (const char* next : {"dana", "omer"}) {
        SCOPED_TRACE(next);
        gLineClusterFilter = 3;
        NoteSettingsChanged();
        GiveCommand(kCmdDisconnect);
        ReplaceFile(program.ServerFile("settings", next), all);
        ASSERT_TRUE(program.LogIn(next));
        EXPECT_EQ(gLineClusterFilter, 0);
    }
}

TEST(ServerFiles, TheOperatorIsAskedWhereAnotherStationHasChangedTheSame) {
    ProgramWithServer program;
    const std::string onServer = program.ServerFile("switches");
    ReplaceFile(onServer, "Door open\r\nDoor shut\r\nPump on\r\n");
    ASSERT_TRUE(program.LogIn());
    for (const int answer : {IDNO, IDYES}) {
        Change("switches", "Mine\r\nDoor shut\r\nPump on\r\n");
        ReplaceFile(onServer, "Theirs\r\nDoor shut\r\nPump runs\r\n");
        AnswerNextMessageBox(IDYES);
        AnswerNextMessageBox(answer);
        GiveCommand(kCmdSaveOnServer);
        ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
        EXPECT_TRUE(MessageBoxTexts().back().ends_with("in the place of theirs?\n\n1"));
        EXPECT_EQ(ReadWholeFile("switches"),
                  std::string(answer == IDYES ? "Mine" : "Theirs") + "\r\nDoor shut\r\nPump runs\r\n");
        EXPECT_EQ(ReadWholeFile(onServer), ReadWholeFile("switches"));
        ReplaceFile(onServer, "Door open\r\nDoor shut\r\nPump on\r\n");
        ReplaceFile("switches", "Door open\r\nDoor shut\r\nPump on\r\n");
    }
}

TEST(ServerFiles, TwoStationsOfOneUserKeepEachOthersOptions) {
    LoggedInProgram program;
    const uint8_t showsLine = gTrackListShowLine ^= 1;
    gSavedTrackListRect = {0, 0, 120, 100};
    ReplaceFile(program.ServerFile("settings", "dana"), PackSettings());
    gTrackListShowLine ^= 1;
    gSavedTrackListRect = {};
    RefreshServerFile("settings");
    RunTicks(10);
    EXPECT_NE(gTrackListShowLine, showsLine) << "his view here stays as it is until he changes it";
    const int sound = gSoundOn;
    GiveCommand(kCmdSound);
    for (const char* moment : {"saved", "logged in again"}) {
        SCOPED_TRACE(moment);
        RecentreMapOnPixel({gViewWidth, gViewHeight});
        const GeoPoint middle = MapPointAt({gViewWidth / 2, gViewHeight / 2});
        const GeoPoint mark = MapPointAt({gViewWidth / 2, 5});
        SetMarkedPoint(mark.lat, mark.lon);
        GiveCommand(kCmdSaveOnServer);
        ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
        EXPECT_NEAR(MapPointAt({gViewWidth / 2, gViewHeight / 2}).lat, middle.lat, 10) << "it does not jump";
        EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), mark)
            << "though the map has become wider, and so less high";
        EXPECT_EQ(gTrackListShowLine, showsLine);
        EXPECT_NE(gSoundOn, sound);
        GiveCommand(kCmdDisconnect);
        ASSERT_TRUE(program.LogIn());
    }
}

TEST(ServerFiles, ChangesOfTwoStationsAreMergedPartByPart) {
    const struct {
        const char *before, *ours, *theirs, *merged;
        bool disputed;
    } cases[] = {
        {"a,1 b,1", "a,2 b,1", "a,1 b,1 c,1", "a,2 b,1 c,1", false},
        {"a,1 b,1", "b,1", "a,1 b,2", "b,2", false},
        {"a,1 b,1", "a,1 b,1 c,1", "b,1", "b,1 c,1", false},
        {"a,1", "a,2", "a,2", "a,2", false},
        {"a,1", "a,2", "a,3", "a,2", true},
        {"a,1", "", "a,3", "", true},
        {"", "a,1", "a,2", "a,1", true},
    };
    const auto lines = [](std::string text) {
        for (size_t blank; (blank = text.find(' ')) != text.npos;) text.replace(blank, 1, "\r\n");
        return text.empty() ? "" : text + "\r\n";
    };
    for (const char* folder : {"before", "ours", "theirs"}) CreateDirectory(folder);
    for (const auto& [before, ours, theirs, merged, disputed] : cases) {
        SCOPED_TRACE(theirs);
        ReplaceFile("before/list", lines(before));
        ReplaceFile("ours/list", lines(ours));
        ReplaceFile("theirs/list", lines(theirs));
        Disputes disputes;
        EXPECT_TRUE(MergeNamedLines("list", {"before/", "ours/", "theirs/"}, disputes));
        EXPECT_EQ(ReadWholeFile("theirs/list"), lines(merged));
        EXPECT_EQ(disputes.AreOpen(), disputed);
    }
}

TEST(ServerFiles, AChangeStaysThoughTheFileWasAskedForJustBefore) {
    LoggedInProgram program;
    constexpr char kStops[] = "stopList.txt";
    ReplaceFile(program.ServerFile(kStops), "1,Park\r\n");
    RequestServerFile(kStops);
    ASSERT_TRUE(TickUntil([&] { return FileExists(kStops); }));
    program.server.bytesPerServe = 0;
    RequestServerFile(kStops);
    RunTicks(2);
    Change(kStops, "2,Port\r\n");
    program.server.bytesPerServe = SIZE_MAX;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(ReadWholeFile(kStops), "2,Port\r\n");
}

// Icons may have the same name, or none.
TEST(ServerFiles, OfNamesakesEachIsItsOwn) {
    const struct {
        const char *before, *ours, *theirs, *merged;
    } cases[] = {
        {"12", "2", "123", "23"}, {"12", "123", "2", "23"}, {"1", "12", "13", "132"}, {"11", "1", "112", "12"}};
    const auto parts = [](std::string_view icons) {
        std::vector<FilePart> found;
        for (const char icon : icons) found.push_back({"", {icon}});
        return found;
    };
    for (const auto& [before, ours, theirs, merged] : cases) {
        Disputes disputes;
        std::string found;
        for (const auto [isOurs, i] :
             MergeParts(parts(before), parts(ours), parts(theirs), Namesakes::Allowed, disputes))
            found += (isOurs ? ours : theirs)[i];
        EXPECT_EQ(found, merged);
        EXPECT_FALSE(disputes.AreOpen());
    }
}

TEST(ServerFiles, AListThatWasChangedByHandBetweenLoginsIsMergedToo) {
    constexpr char kStops[] = "stopList.txt", kShown[] = "busLinesShow.lin";
    ProgramWithServer program;
    const std::string onServer = program.ServerFile(kStops);
    const auto send = [&](const std::string& list) {
        ReplaceFile(kStops, list);
        EXPECT_TRUE(program.LogIn());
        QueueFileUploadAs(kStops, "");
        EXPECT_TRUE(TickUntil([] { return !AreUploadsWaiting(); }));
        EXPECT_EQ(ReadWholeFile(kStops), ReadWholeFile(onServer));
        GiveCommand(kCmdDisconnect);
        AdvanceClock(5000);
        return ReadWholeFile(onServer).value_or("none");
    };
    EXPECT_EQ(send("1,Park\r\n2,Port\r\n"), "1,Park\r\n2,Port\r\n");
    ReplaceFile(onServer, "1,Park\r\n2,Port\r\n3,School\r\n");
    const std::string merged = "2,Old port\r\n3,School\r\n";
    EXPECT_EQ(send("2,Old port\r\n"), merged);
    DeleteFile(onServer);
    EXPECT_EQ(send(merged), merged) << "a server that has lost its copy takes nothing away";
    EXPECT_EQ(MessageBoxTexts(), Texts{});

    ASSERT_TRUE(program.LogIn());
    ReplaceFile(kShown, "the operator's own choice");
    ReplaceFile(program.ServerFile(kShown), "another");
    ReplaceFile(onServer, "4,Hospital\r\n");
    for (const char* file : {kShown, kStops}) RefreshServerFile(file);  // another station has sent them
    EXPECT_TRUE(TickUntil([&] { return ReadWholeFile(kStops) == "4,Hospital\r\n"; }));
    EXPECT_EQ(ReadWholeFile(kShown), "the operator's own choice");
    DeleteFile(kStops);
    QueueFileUploadAs(kStops, "");
    RunTicks(10);
    EXPECT_EQ(ReadWholeFile(onServer), "4,Hospital\r\n");
}

TEST(ServerFiles, AFullDiskTakesNothingAwayThatAnotherStationHasWritten) {
    constexpr char kStops[] = "stopList.txt";
    LoggedInProgram program;
    const std::string onServer = program.ServerFile(kStops);
    std::string theirs;
    for (int stop = 10'000; stop < 20'000; ++stop) theirs += Format("%d,Park\r\n", stop);
    Change(kStops, "3,Pier\r\n");
    ReplaceFile(onServer, theirs);
    const auto send = [&] {
        QueueFileUploadAs(kStops, "");
        EXPECT_TRUE(TickUntil(UploadsDone));
        return ReadWholeFile(onServer);
    };
    {
        const FullDisk full(theirs.size());  // has room for each of the two
        EXPECT_EQ(send(), theirs);
        EXPECT_EQ(MessageBoxTexts(), Texts{}) << "there is no version to choose";
    }
    CreateDirectory(std::string(kStops) + ".new~");  // no second copy fits beside the file
    EXPECT_EQ(send(), theirs + "3,Pier\r\n");
}

TEST(ServerFiles, AChangeDuringItsUploadIsStillUnsent) {
    LoggedInProgram program;
    Change("messages", "first");
    program.server.intercept = [](std::string_view packet) {
        if (TypeOfPacket(packet) == PacketType::FileData) Change("messages", "second");
        return false;
    };
    SaveChangedFilesOnServer();
    ASSERT_TRUE(TickUntil(UploadsDone));
    EXPECT_EQ(ReadWholeFile(program.ServerFile("messages")), "first");
    LoseLink(program);
    EXPECT_EQ(ReadWholeFile("messages"), "second");
}

TEST(ServerFiles, WhatACrashLeftIsOfferedToItsOwnerAndPutAsideForOthers) {
    ProgramWithServer program;
    ReplaceFile(program.ServerFile("messages"), "of the server");
    ReplaceFile("messages", "half");
    CreateDirectory("merged");
    for (const char* file : {"messages", "complete~", "Car1.bin"}) ReplaceFile(std::string("merged/") + file, "left");
    ReplaceFile("unsent.txt", "Acme,dana\r\nbuslines.lin\r\nmessages\r\n../outside\r\n");
    ReplaceFile("buslines.lin", "in use");

    AnswerNextMessageBox(IDNO);
    ASSERT_TRUE(program.LogIn("dana"));
    ASSERT_EQ(MessageBoxTexts().size(), 1u);
    EXPECT_TRUE(MessageBoxTexts()[0].ends_with("Send them now?\n\nbuslines.lin\nthe message list"));
    EXPECT_EQ(ReadWholeFile("messages"), "left");
    EXPECT_EQ(FindFiles("merged/*"), Texts{"Car1.bin"}) << "histories may have been archived there";
    LoseLink(program);

    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_TRUE(MessageBoxTexts().back().ends_with("\nthe message list: messages.unsent"));
    EXPECT_EQ(ReadWholeFile("buslines.lin"), "in use");
    EXPECT_EQ(ReadWholeFile("unsent/buslines.lin"), "in use") << "else it would pass for a change of his";
    EXPECT_EQ(ReadWholeFile("messages.unsent"), "left");
    EXPECT_EQ(ReadWholeFile("messages"), "of the server");
    EXPECT_FALSE(FileExists("unsent.txt"));

    Change("messages", "left by the next");
    LoseLink(program);
    ASSERT_TRUE(program.LogIn("dana"));
    EXPECT_EQ(ReadWholeFile("messages.unsent"), "left");
    EXPECT_EQ(ReadWholeFile("messages.2.unsent"), "left by the next");
}

TEST(ServerFiles, OnAFullDiskTheNextOperatorFindsWhatTheLastHasNotSent) {
    ProgramWithServer program;
    ReplaceFile("unsent.txt", "Acme,dana\r\nbuslines.lin\r\n");
    ReplaceFile("buslines.lin", "unsent");
    const FullDisk full(4);
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(ReadWholeFile("buslines.lin.unsent"), "unsent");
}

TEST(ServerFiles, OnAFullDiskWhatTheServerHasDoesNotPassForAChange) {
    LoggedInProgram program;
    for (const char* name : {"switches", "OrganizationTlbs"}) Change(name, "1,sent\r\n");
    CreateDirectory("unsent.txt.new~");  // no new list fits beside the old one
    SaveChangedFilesOnServer();
    ASSERT_TRUE(TickUntil(UploadsDone));
    ASSERT_EQ(ReadWholeFile(program.ServerFile("switches")), "1,sent\r\n");
    EXPECT_EQ(ReadWholeFile("unsent/switches"), "1,sent\r\n") << "another station's change would be disputed";
}

TEST(ServerFiles, OnAFullDiskTheOperatorLearnsThatInputsRaiseNoAlarm) {
    ProgramWithServer program;
    ReplaceFile(program.ServerFile("switches"), "$Panic\r\n");
    const FullDisk full(0);
    ASSERT_TRUE(program.LogIn());
    EXPECT_NE(TakeNote().find("switches could not be written. Alarms of inputs will not come."), std::string::npos);
}

}  // namespace

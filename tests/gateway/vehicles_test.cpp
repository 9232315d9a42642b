// Vehicles behind the gateway: their set-up, their reports, commands to them, and their past.
#include <gtest/gtest.h>

#include "alerts/events/popups.h"
#include "gateway/services.h"
#include "mapobjects/places/overlays.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "samples/standin/script.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/list/panel.h"
#include "tracks/replay/server_history.h"
#include "tracks/setup/server_tracks.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/texts/message_out.h"

namespace {

using Texts = std::vector<std::string>;

TrackActivity& Activity(const char* name) {
    return gTrackActivity.at(Live(name));
}

void Script(ProgramWithServer& program, const std::string& command) {
    AdvanceClock(1000);
    ASSERT_TRUE(RunScriptCommand(program.server, command, CurrentUnixTime())) << command;
    RunTicks(3);
}

TEST(GatewayVehicles, TheSetupFillsTheTablesAndPositionsMoveTheTracks) {
    LoggedInProgram program;
    const TrackRecord truck = gTracks.at(Live("Truck1"));
    EXPECT_EQ(std::tuple(truck.color, truck.symbol, truck.truckTypeId, truck.territoryId, truck.linkType, truck.unitId),
              std::tuple(0x008000u, 3, 2u, 21u, 'V', "1003"));
    EXPECT_EQ(Activity("Truck1").CurrentFix().latitude, program.Vehicle("Truck1").unit.fix.latitude);

    Script(program, "position Car1 40.87 -73.95 50 90");
    EXPECT_EQ(Activity("Car1").CurrentFix(), (PositionFix{program.Vehicle("Car1").unit.fix.time, 14713200, 102978000}));
    EXPECT_EQ(Activity("Car1").heading, 45);
    EXPECT_EQ(ReadHistory("Car1").size(), 2u);

    program.server.Broadcast(PositionPacket("Car1", {}) + PositionPacket("Nowhere", {}));
    program.server.Broadcast(PositionPacket("Guest", program.Vehicle("Car1").unit.fix));
    program.server.Broadcast(
        Packet(PacketType::Rename, ByteWriter().Text("Car1", kNameField).Text("Van1", kNameField)));
    program.server.Broadcast(
        Packet(PacketType::Rename, ByteWriter().Text("Car2", kNameField).Text("Van1", kNameField)));
    RunTicks(3);
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), (Texts{"Car2", "Guest", "Truck1", "Van1"}));
    EXPECT_EQ(ReadHistory("Van1").size(), 2u);
}

TEST(GatewayVehicles, ALateFixIsSortedInUnderTheNewName) {
    LoggedInProgram program;
    const std::vector<PositionFix> before = ReadHistory("Car1");
    ASSERT_FALSE(before.empty());
    const UnitFix late{before.front().time - 10, 1000, 2000};
    program.server.Broadcast(PositionPacket("Car1", late));
    program.server.Broadcast(
        Packet(PacketType::Rename, ByteWriter().Text("Car1", kNameField).Text("Van1", kNameField)));
    RunTicks(3);
    GiveCommand(kCmdDisconnect);
    const std::vector<PositionFix> after = ReadHistory("Van1");
    ASSERT_EQ(after.size(), before.size() + 1);
    EXPECT_EQ(after.front().time, late.time);
}

TEST(GatewayVehicles, ARenamedOneLeavesASharedHistoryToTheOther) {
    StandInOrganisation organisation = SmallOrganisation();
    organisation.tracks[1].name = "car1";
    LoggedInProgram program(organisation);
    EXPECT_EQ(SendTrackRename("car1", "Van"), "");
    EXPECT_TRUE(FileExists("Car1.bin") && !FileExists("Van.bin"));
}

TEST(GatewayVehicles, AFreshEventMovesItsTrack) {
    LoggedInProgram program;
    const UnitFix fix{CurrentUnixTime(), kDefaultCentreLat - 3000, kDefaultCentreLon};
    std::string faulty = UnitEventReport(0, 22, "", fix);
    faulty[20] = 1;
    program.server.SendEvent(program.Vehicle("Car1"), UnitEventReport(0, 22, "", fix));
    program.server.SendEvent(program.Vehicle("Car2"), faulty);
    RunTicks(3);
    EXPECT_EQ(Activity("Car1").CurrentFix().latitude, fix.latitude);
    EXPECT_NE(Activity("Car2").CurrentFix().latitude, fix.latitude);
}

TEST(GatewayVehicles, WhatTheOperatorDeactivatesStaysSoUntilHeLogsOutAndForHimAlone) {
    LoggedInProgram program;
    DeactivateTrack(Live("Car1"));
    Script(program, "state Car1 3");
    Script(program, "position Car1 40.87 -73.95 50 90");
    EXPECT_EQ(Activity("Car1").linkState, kLinkLost);
    EXPECT_FALSE(Activity("Car1").IsActive() || Activity("Car1").HasFix());

    program.Vehicle("Car2").active = false;
    Script(program, "state Car2 2");
    EXPECT_TRUE(Activity("Car2").IsActive()) << "another operator's view";
    DeactivateTrack(Live("Car2"));
    program.Vehicle("Car2").active = true;
    Script(program, "state Car2 2");
    EXPECT_TRUE(Activity("Car2").IsOnLine() && Activity("Car2").historyRecording);

    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(Activity("Car1").IsActive() && Activity("Car2").IsActive());
    EXPECT_TRUE(TickUntil([] { return Activity("Car1").HasFix(); }));
    EXPECT_EQ(Activity("Car1").linkState, kLinkLost) << "that was its last known position";
}

TEST(GatewayVehicles, ACommandIsRepeatedUntilItsUnitAnswers) {
    LoggedInProgram program;
    program.Vehicle("Car2").silent = true;
    QueueUnitMessage(BlankUnitMessage(112), AckPattern('n', 32), Live("Car2"));
    RunFor(7000);
    ASSERT_EQ(program.Received(PacketType::UnitMessage).size(), 2u);
    EXPECT_EQ(program.Received(PacketType::UnitMessage)[0],
              std::string("\x22\0\x21\0\0\0Car2", 10) + std::string(13, 0) + 'p' + std::string(9, 0));

    program.Vehicle("Car2").silent = false;
    program.Vehicle("Car2").unit.fix = {CurrentUnixTime(), kDefaultCentreLat, kDefaultCentreLon};
    RunFor(12000);
    EXPECT_EQ(program.Received(PacketType::UnitMessage).size(), 3u);
    EXPECT_EQ(Activity("Car2").CurrentFix().latitude, kDefaultCentreLat);
}

TEST(GatewayVehicles, OneThatIsActivatedThoughItIsOnLineKeepsItsOrdersAndItsPlace) {
    LoggedInProgram program;
    program.Vehicle("Car2").silent = true;
    QueueUnitMessage(BlankUnitMessage(112), AckPattern('n', 32), Live("Car2"));
    ActivateTrack(Live("Car2"));
    EXPECT_TRUE(Activity("Car2").messageQueue.size() == 1 && Activity("Car2").HasFix());
}

TEST(GatewayVehicles, ALostLinkLeavesAnAlarmOnTheScreenAndTheTextThatIsBeingWritten) {
    LoggedInProgram program;
    ShowAlertPopup(Live("Car1"));
    OpenMessageOutWindow(Live("Car2"));
    Script(program, "drop");
    ASSERT_FALSE(gGatewayLoggedIn);
    EXPECT_EQ(TrackOfUnitWindow(gMessageOutWindow), Live("Car2"));
    ASSERT_NE(FindDialog("EMERGENCYIN"), nullptr);
    ClickItem(FindDialog("EMERGENCYIN"), IDCANCEL);
    EXPECT_EQ(FindDialog("EMERGENCYIN"), nullptr);
}

TEST(GatewayVehicles, EverySmallPacketHasTheLengthOfItsType) {
    using enum PacketType;
    LoggedInProgram program;
    const std::string tooLong(20000, 'x');
    SendGatewayCommand(tooLong);
    SendGatewayTextMessage(tooLong, 55, "text");
    SendGatewayTextMessage53(tooLong, 64, "text", tooLong);
    SendGatewayPacket19(Live("Car1"));
    SendTrackUnitPacket23(tooLong);
    SendGatewayPacket31(1, 2, 3, 4, 5);
    SendGatewayPacket52(tooLong, tooLong);
    SendTrackNoticePacket(tooLong);
    SendSelectionLogToGateway(Live("Car1"), "line\r\n");
    RunTicks(3);
    const std::pair<PacketType, size_t> lengths[] = {{TextMessage, 29}, {UserText, 42},    {PositionRequest, 19},
                                                     {UnitQuery, 20},   {ViewRequest, 22}, {UserFile, 40},
                                                     {TrackNotice, 43}};
    for (const auto& [type, length] : lengths) {
        ASSERT_FALSE(program.Received(type).empty()) << int(type);
        EXPECT_EQ(program.Received(type).back().size(), length) << int(type);
    }
    const Texts commands = program.Received(TextCommand);
    EXPECT_EQ(commands.at(1).size(), 10007u);
    EXPECT_EQ(PacketBody(commands.back()).CString(), "Client,SelInfo,Car1,line");
}

TEST(GatewayVehicles, AFetchedHistoryReplacesOnlyTheSecondsThatTheServerKnows) {
    ProgramWithServer program;
    program.Vehicle("Car1").unit.fix = {};
    program.Vehicle("Car1").history = {{150, 5, 5}, {250, 5, 5}, {250, 5, 5}, {300, 5, 5}, {350, 5, 5}};
    WriteHistory("Car1", {{400, 1, 1}, {100, 1, 1}, {200, 1, 1}, {300, 1, 1}});
    ASSERT_TRUE(program.LogIn());

    RequestTrackHistory("Car1", 100, 120);
    RunTicks(3);
    EXPECT_EQ(ReadHistory("Car1").size(), 4u) << "an empty answer changes nothing";
    RequestTrackHistory("Car1", 200, 300);
    RunTicks(3);
    EXPECT_EQ(ReadHistory("Car1"),
              (std::vector<PositionFix>{{100, 1, 1}, {200, 1, 1}, {250, 5, 5}, {250, 5, 5}, {300, 5, 5}, {400, 1, 1}}));
    EXPECT_TRUE(gHistoryMode);

    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(gHistoryMode);
    EXPECT_EQ(ReadHistory("Car1").size(), 6u);
}

TEST(GatewayVehicles, ALateHistoryIsNotTakenForThatOfTheNextRequest) {
    const std::string bus = "Bus 5/7", file = TrackFileName(bus, "");
    ProgramWithServer program;
    program.Vehicle("Car1").unit.fix = {};
    program.Vehicle("Car1").name = bus;
    ASSERT_TRUE(program.LogIn());
    program.server.intercept = [](std::string_view packet) {
        return TypeOfPacket(packet) == PacketType::HistoryRequest;
    };
    const auto request = [&](uint32_t from, uint32_t to) {
        RequestTrackHistory(bus, from, to);
        RunTicks(2);
    };
    const auto waitInVain = [] {
        AdvanceClock(31000);
        RunTicks(2);
    };
    const auto answer = [&](const std::vector<uint32_t>& times) {
        ByteWriter fixes;
        for (const uint32_t time : times) fixes.U32(time).U32(1).U32(1);
        program.server.Broadcast(FileBlockPacket(bus + ".bin", 0, AsText(fixes.bytes), 0));
        RunTicks(3);
        return ReadHistory(file).size();
    };
    TakeNote();
    gShowIncomingMessages = kOptionOff;
    request(100, 200);
    waitInVain();
    EXPECT_EQ(TakeNote(), "The server has not sent " + file + ".bin");
    request(150, 300);
    EXPECT_EQ(answer({110, 160}), 0u);
    EXPECT_EQ(answer({160, 250}), 2u);

    request(300, 400);
    waitInVain();
    request(350, 500);
    EXPECT_EQ(answer({360}), 2u);
    waitInVain();
    EXPECT_EQ(ReadHistory(file).size(), 3u) << "no other has come";
}

TEST(GatewayVehicles, FetchedHistoriesWaitTheirTurn) {
    ProgramWithServer program;
    for (const char* name : {"Car1", "Car2"}) {
        program.Vehicle(name).unit.fix = {};
        program.Vehicle(name).history = {{CurrentUnixTime() - 100, 5, 5}};
    }
    ASSERT_TRUE(program.LogIn());
    WhenDialogOpens("HISTORYCLIENTFOUND", [](HWND dialog) {
        ClickItem(dialog, IDOK);
        RequestTrackHistory("Car2", 0, CurrentUnixTime());  // by a database client
        EXPECT_TRUE(TickUntil([&] { return !IsWindowVisible(dialog); }));
    });
    EXPECT_EQ(RegisteredDialogBox("HISTORYCLIENTFOUND", gMainWindow, Live("Car1")), 0);
    EXPECT_TRUE(TickUntil([] { return FindTrackByName("Car2", kHistoryTrack) >= 0; }));
    EXPECT_EQ(ReadHistory("Car1").size(), 1u);
    EXPECT_EQ(ReadHistory("Car2").size(), 1u);
}

TEST(GatewayVehicles, TheReplayDialogFetchesTheLastHourAndShowsItsFirstFix) {
    constexpr int kLocal = 506, kServer = 507;
    ProgramWithServer program;
    const uint32_t now = CurrentUnixTime();
    program.Vehicle("Car1").unit.fix = {};
    for (uint32_t age : {5000, 600, 300, 30})
        program.Vehicle("Car1").history.push_back({now - age, kDefaultCentreLat + int32_t(age), kDefaultCentreLon});
    WriteHistory("Car1", {{now - 9000, 1, 1}});
    ASSERT_TRUE(program.LogIn());

    ChooseStatusFilter(kHistoryStatusEntry);
    const int entry = FindTrackByName("Car1", kHistoryTrack);
    ASSERT_GE(entry, 0);
    WhenDialogOpens("HISTORYCLIENTFOUND", [&](HWND dialog) {
        Screenshot(dialog, "history");
        ClickItem(dialog, kLocal);
        ClickItem(dialog, IDOK);
        EXPECT_EQ(MessageBoxTexts(), Texts{"Nothing was recorded of this vehicle in that time."});
        ClickItem(dialog, kServer);
        ClickItem(dialog, IDOK);
        EXPECT_TRUE(TickUntil([&] { return gTrackActivity[entry].HasFix(); }));
    });
    ActivateTrack(entry);
    EXPECT_EQ(gTrackActivity[entry].CurrentFix().time, now - 600);
    EXPECT_EQ(std::pair(gTrackActivity[entry].historyStart, gTrackActivity[entry].historyEnd), std::pair(12, 36));
    EXPECT_EQ(gTracks[entry].color, gTracks[Live("Car1")].color);
}

}  // namespace

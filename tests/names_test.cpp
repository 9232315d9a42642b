// Vehicles, regions and routes whose names look alike, or change: what is done to one reaches that one and no other.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "alerts/events/unit_events.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/track_letters.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "requests/plugins/callbacks.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/route_file.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/other_operator.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/history/notes.h"
#include "tracks/history/search.h"
#include "tracks/setup/server_tracks.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/texts/message_out.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kTextBox = 221, kSend = 265;

// Alike but for letter case, for a blank, after 8 letters, after 10, or for a letter that no file name may have.
const Texts kNames = {"Car1",
                      "car1",
                      "Car1 ",
                      "Vehicle 1",
                      "Vehicle 2",
                      "Ambulance 1",
                      "Ambulance 2",
                      "Bus,1",
                      "Bus 5/7",
                      "Bus 5:7",
                      "Van.1",
                      "Van.2",
                      ".Van",
                      FromUtf8("רכב 1"),
                      FromUtf8("רכב 2"),
                      "Sixteen letters.",
                      "Sixteen letters:"};

StandInOrganisation OrganisationWith(const Texts& names) {
    StandInOrganisation organisation = SmallOrganisation();
    const StandInTrack model = organisation.tracks[0];
    organisation.tracks.clear();
    for (const std::string& name : names) organisation.tracks.emplace_back(model).name = name;
    return organisation;
}

struct Fleet : LoggedInProgram {
    explicit Fleet(const Texts& names) : LoggedInProgram(OrganisationWith(names)) {
        server.onUnitMessage = [this](StandInTrack& track, std::string_view message) { got[track.name] += message; };
    }

    bool HasGot(const std::string& name, const std::string& word) { return got[name].find(word) != std::string::npos; }

    // One fix for each vehicle, by which it can be told from the others.
    void MoveAll(int step) {
        for (StandInTrack& track : server.Organisation().tracks) {
            const int index = int(&track - server.Organisation().tracks.data());
            server.MoveTrack(track, {CurrentUnixTime(), 14'700'000 + 1000 * step + index, 103'000'000});
        }
        RunTicks(3);
    }

    std::map<std::string, std::string> got;  // by the vehicles' units
};

bool HasRecorded(const std::string& vehicle, int latitude) {
    const HistoryFile history(vehicle);
    for (int32_t at = 0; const auto fix = history.Read(at); at += kFixSize)
        if (fix->latitude == latitude) return true;
    return false;
}

// Whose positions a client has got.
std::set<std::string> TakeReportedVehicles(DbClient& client) {
    std::set<std::string> vehicles;
    for (const std::string& line : client.TakeLines())
        if (line.starts_with("$P,") || (line.starts_with("$S,") && line.find(",P,") != line.npos))
            vehicles.insert(SplitFields(line, ',')[1]);
    return vehicles;
}

bool ShareHistory(const std::string& a, const std::string& b) {
    return a == b || (a + b == "Car1car1" || a + b == "car1Car1");
}

TEST(Names, OrdersTextsAndRegionsReachTheVehicleThatWasNamed) {
    Fleet fleet(kNames);
    EXPECT_EQ(MessageBoxTexts(), Texts{"Car1 and car1 are recorded in one history, because their names are alike."});
    for (size_t i = 0; i < kNames.size(); ++i) {
        const int track = Live(kNames[i].c_str());
        QueuePacketRelayText(track, Format("Order%02d", i));
        BuildUnitAlertConfigCommand(track, MakeAlertRegion(Format("Reg%02d", i), 'C', CirclePoints({0, 0}, 100)));
        OpenMessageOutWindow(track);
        TypeInto(gMessageOutWindow, kTextBox, Format("Text%02d", i));
        ClickItem(gMessageOutWindow, kSend);
    }
    ASSERT_TRUE(TickUntil([] {
        return std::ranges::all_of(gTrackActivity,
                                   [](const TrackActivity& activity) { return activity.messageQueue.empty(); });
    }));
    for (const std::string& name : kNames)
        for (size_t i = 0; i < kNames.size(); ++i)
            for (const char* word : {"Order%02d", "Reg%02d", "Text%02d"})
                EXPECT_EQ(fleet.HasGot(name, Format(word, i)), name == kNames[i]) << name << " " << Format(word, i);

    fleet.MoveAll(0);
    const HWND locks = CreateRegisteredDialog("LOCKLIST", gMainWindow, -1);
    TypeInto(locks, 319, "Car1 ");
    ClickItem(locks, 1137);
    RunTicks(5);
    EXPECT_TRUE(fleet.HasGot("Car1 ", kLockRegionName) && !fleet.HasGot("Car1", kLockRegionName));
}

TEST(Names, EachVehicleHasAHistoryAndFollowersOfItsOwn) {
    Fleet fleet(kNames);
    fleet.MoveAll(0);
    for (const std::string& name : kNames)
        for (size_t i = 0; i < kNames.size(); ++i)
            EXPECT_EQ(HasRecorded(name, 14'700'000 + int(i)), ShareHistory(name, kNames[i])) << name << kNames[i];

    DbClient client;
    client.LogIn();
    for (size_t i = 0; i < kNames.size(); ++i) {
        if (kNames[i].find(',') != std::string::npos) continue;  // no client can name it
        client.Ask("$N," + kNames[i] + "\r\n");
        client.TakeLines();
        fleet.MoveAll(int(i) + 1);
        EXPECT_EQ(TakeReportedVehicles(client), std::set<std::string>{kNames[i]});
        client.Ask("$S," + kNames[i] + "\r\n");
    }
    for (const std::string& name : kNames) EXPECT_GE(kPluginHost.FetchTrackHistory(name.c_str(), 0, 1), 0) << name;
    EXPECT_EQ(FindTrackByName("7", kHistoryTrack), -1) << "the end of Bus 5/7";
}

TEST(Names, WindowsClientsAndRecordsFollowAVehicleThatIsRenamedWhileAnotherTakesItsName) {
    constexpr int kReleased = 2167, kLock = 1137;
    WriteHistory("Ambu", {{1, 77, 77}});  // of a former vehicle
    Fleet fleet({"Car1", "Car2", "Van"});
    const int car = Live("Car1");
    DbClient client;
    client.LogInAndFollow("Car1");
    fleet.MoveAll(0);
    AppendTrackNote(nullptr, car, 5, "Flat tyre");
    OpenMessageOutWindow(car);
    TypeInto(gMessageOutWindow, kTextBox, "Come home");
    const HWND locks = CreateRegisteredDialog("ENGINELOCK", gMainWindow, -1);
    ASSERT_TRUE(TickUntil([&] { return ItemTexts(locks, kReleased).size() == 3; }));
    client.TakeLines();

    for (const auto& [before, name] : {std::pair("Car1", "Ambu "), {"Car2", "Car1"}}) {
        EXPECT_TRUE(TickUntil([&] { return SendTrackRename(before, name).empty(); })) << "the last one has arrived";
        RunTicks(3);
    }
    fleet.MoveAll(1);

    EXPECT_EQ(ItemTexts(locks, kReleased), (Texts{"Ambu", "Car1", "Van"}));
    EXPECT_EQ(GetWindowText(gMessageOutWindow), "Ambu Message out");
    ClickItem(gMessageOutWindow, kSend);
    SendDlgItemMessage(locks, kReleased, LB_SETSEL, TRUE, 1);
    ClickItem(locks, kLock);
    RunTicks(5);
    EXPECT_TRUE(fleet.HasGot("Ambu", "Come home") && fleet.HasGot("Car1", "Lock,"));
    EXPECT_FALSE(fleet.HasGot("Car1", "Come home") || fleet.HasGot("Ambu", "Lock,"));

    EXPECT_EQ(TakeReportedVehicles(client), std::set<std::string>{"Ambu"});
    for (const auto& [vehicle, index] : {std::pair("Ambu", 0), {"Car1", 1}})
        for (const int step : {0, 1})
            for (const int other : {0, 1})
                EXPECT_EQ(HasRecorded(vehicle, 14'700'000 + 1000 * step + other), other == index) << vehicle << step;
    EXPECT_TRUE(HasRecorded("Ambu (2)", 77) && !HasRecorded("Ambu", 77));
    EXPECT_EQ(FindHistoryNote("Ambu", 5).value().text, "Flat tyre");
    EXPECT_FALSE(FindHistoryNote("Car1", 5));
}

TEST(Names, AnAlarmWithoutAPlaceKeepsItsVehicleWhenOneWithAShorterNameIsRenamed) {
    for (const std::string vehicle : {"12", "1 2"}) {
        Fleet fleet({"1", vehicle});
        AddEventWarning(vehicle, "PANIC", CurrentUnixTime(), {});
        RenameTrack(Live("1"), "3");
        EXPECT_TRUE(ItemTexts(FindDialog("EMERGENCYEVENT"), 155).at(0).starts_with(vehicle + '\t'));
    }
}

TEST(Names, ARunFindsItsBusInAnotherLetterCaseAndAfterARename) {
    BusProgram program;
    ReplaceFile("01201000.sch", "12/31/24\r\nBUS-1-07:10-07:20-1\r\nBus-9-07:30-07:40-1\r\n");
    program.Wait(11);
    EXPECT_EQ(FindLineDirection(kOutward)->nextVehicle, "Bus-1");
    EXPECT_EQ(SendTrackRename("Bus-1", "Tram"), "");
    program.Wait(11);
    EXPECT_EQ(FindLineDirection(kOutward)->nextVehicle, "Tram");
    EXPECT_EQ(MessageBoxTexts(), Texts()) << "a dispatcher may be served only a part of the fleet";
}

TEST(Names, OfTwoRenamesThatMeetTheOneThatTheServerTookHolds) {
    Fleet fleet({"Car1", "Car2"});
    OtherOperator omer(fleet);
    const int first = Live("Car1"), second = Live("Car2");
    fleet.server.intercept = [](std::string_view packet) {  // as if omer's had come before it
        return TypeOfPacket(packet) == PacketType::Rename && packet.find("Car1") != packet.npos;
    };
    EXPECT_EQ(SendTrackRename("Car1", "Ambu"), "");
    fleet.MoveAll(0);
    EXPECT_EQ(gTrackCount, 2) << "the server's old name is no new vehicle";
    omer.Send(PacketType::Rename, ByteWriter().Text("Car2", 17).Text("Ambu", 17));
    EXPECT_EQ(std::pair(Live("Car1"), Live("Ambu")), std::pair(first, second));
    EXPECT_EQ(MessageBoxTexts(), Texts{"Car1 is not called Ambu after all. The server has not taken the name."});
}

TEST(Names, ANewVehicleMayGetTheOneThatWasJustChanged) {
    Fleet fleet({"Car1"});
    EXPECT_EQ(SendTrackRename("Car1", "Old"), "");
    RunTicks(3);
    const std::string unit = gTracks[Live("Old")].unitId;
    const ByteWriter info = ByteWriter()
                                .Text("Car1", kNameField)
                                .U8(kVariableIpLink)
                                .Text("77", kUnitIdField)
                                .U32(77)
                                .Text("", kUnitAddressField);
    fleet.server.Broadcast(TrackSetupPacket({.name = "Car1"}) + Packet(PacketType::TrackInfo, info));
    RunTicks(3);
    ASSERT_GE(Live("Car1"), 0);
    EXPECT_EQ(std::pair(gTracks[Live("Car1")].unitId, gTracks[Live("Old")].unitId), std::pair(std::string("77"), unit));
}

TEST(Names, AVehicleThatAnotherStationCallsAlertsLeavesTheRegionsTheirSounds) {
    Fleet fleet({"Car1"});
    OtherOperator omer(fleet);
    AppendTrackNote(nullptr, Live("Car1"), 5, "Flat tyre");
    ASSERT_TRUE(ReplaceFile("alerts.dat", "sounds"));
    omer.Send(PacketType::Rename, ByteWriter().Text("Car1", 17).Text("alerts", 17));
    ASSERT_GE(Live("alerts"), 0);
    EXPECT_EQ(ReadWholeFile("alerts.dat"), "sounds");
    EXPECT_EQ(FindHistoryNote("Car1", 5).value().text, "Flat tyre");
}

TEST(Names, OneThatDiffersFromAColleaguesInItsLetterCaseGivesWay) {
    Fleet fleet({"Car1", "Car2"});
    OtherOperator omer(fleet);
    const auto rename = [&](const char* before, const char* name) {
        omer.Send(PacketType::Rename, ByteWriter().Text(before, 17).Text(name, 17));
    };
    EXPECT_EQ(SendTrackRename("Car1", "ambu"), "");
    fleet.server.Broadcast(Packet(PacketType::Rename, ByteWriter().Text("Car1", 17).Text("ambu", 17)));
    RunTicks(3);
    EXPECT_EQ(MessageBoxTexts(), Texts{}) << "the server may send ours back";
    rename("ambu", "Ambu");
    EXPECT_EQ(MessageBoxTexts(), Texts{}) << "it is the same vehicle";
    EXPECT_EQ(SendTrackRename("Ambu", "taxi"), "");
    rename("Car2", "Taxi");
    EXPECT_TRUE(Live("Ambu") >= 0 && Live("Taxi") >= 0 && fleet.server.FindTrack("Ambu"));
    EXPECT_EQ(MessageBoxTexts(), Texts{"Ambu is not called taxi after all. The server has not taken the name."});
}

TEST(Names, RegionsAndRoutesThatAUnitCouldNotTellApartAreRefused) {
    Fleet fleet({"Car1"});
    const auto region = [](const char* name) { return MakeAlertRegion(name, 'C', CirclePoints({0, 0}, 100)); };
    EXPECT_TRUE(AddAlertRegion(region("Warehouse1")));
    for (const char* name : {"Warehouse2", "Warehous", "Depot,N", "Depot;N", kLockRegionName})
        EXPECT_FALSE(AddAlertRegion(region(name))) << name;
    EXPECT_TRUE(AddAlertRegion(region("warehouse2")));
    PumpMessages();
    EXPECT_EQ(MessageBoxTexts().size(), 5u);
    EXPECT_EQ(MessageBoxTexts().at(0), "Units keep 8 letters of a name, and Warehous is taken.");
    EXPECT_EQ(GetAlertDisplayName("Warehous"), "Warehouse1");

    for (const char* name : {"RingRoad", "RingRoad12"})
        WriteRouteFile(RouteFileName(name), {{.name = "RingRoad"}, {{0, 0}, {100, 100}}, {}});
    SendRoutesToUnit(Live("Car1"), {"RingRoad12"});
    QueueRouteSelection(Live("Car1"), {.route = "RingRoad12"});
    EXPECT_TRUE(gTrackActivity[Live("Car1")].messageQueue.empty());
    PostIncomingMessage("Doors opened", kTransientMessage);  // or that the unit has taken the other routes
    EXPECT_EQ(TakeNote(), "Units keep 8 letters of a route's name, so RingRoad12 cannot be sent.\nDoors opened");
    SendRoutesToUnit(Live("Car1"), {"RingRoad"});
    EXPECT_FALSE(gTrackActivity[Live("Car1")].messageQueue.empty());
}

}  // namespace

// Regions on their way from the server and to it: a bad line must not cost any, and only administrators change those of
// all.
#include <gtest/gtest.h>

#include <filesystem>
#include <optional>

#include "alerts/regions/editor.h"
#include "alerts/regions/merge.h"
#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/files/exchange.h"
#include "gateway/server_files.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/position.h"

namespace {

using Texts = std::vector<std::string>;

AlertRegion Circle(const std::string& name, int32_t north = 0) {
    return MakeAlertRegion(name, 'C', CirclePoints({kDefaultCentreLat + north, kDefaultCentreLon}, 100));
}

bool IsAbout(std::string_view packet, PacketType type, const std::string& name) {
    if (TypeOfPacket(packet) != type) return false;
    return (type == PacketType::FileData ? ParseFileBlock(packet).name : PacketBody(packet).CString()) == name;
}

bool WasTold(const std::string& start) {
    return std::ranges::any_of(MessageBoxTexts(), [&](const std::string& text) { return text.starts_with(start); });
}

class ServerRegions : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(WriteRegionSet(OnServer(), {}, {Circle("Yard"), Circle("Port", 9000)})); }

    std::string OnServer() { return program.ServerFile("alerts", "dana"); }

    void Withhold(PacketType type, const std::string& name) {
        program.server.intercept = [=](std::string_view packet) { return IsAbout(packet, type, name); };
    }

    // Its copy of each region, by the latitude of its centre.
    std::map<std::string, int32_t> RegionsOnServer() {
        std::map<std::string, int32_t> regions;
        const RegionSet set = ReadRegionSet(OnServer()).value();
        for (const AlertRegion& region : set.regions)
            regions[region.Name()] = region.points.empty() ? -1 : region.Centre().lat - kDefaultCentreLat;
        return regions;
    }

    const std::map<std::string, int32_t> original = {{"Port", 9000}, {"Yard", 0}};
    ProgramWithServer program;
};

TEST_F(ServerRegions, AGroupWithAMissingFileIsNeitherChangedNorSentUntilItHasCome) {
    gShowIncomingMessages = kOptionOff;
    for (const char* missing : {"alerts.adb", "alerts.crd"}) {
        SCOPED_TRACE(missing);
        MessageBoxTexts().clear();
        Withhold(PacketType::FileRequest, missing);
        ASSERT_TRUE(program.LogIn());
        EXPECT_TRUE(WasTold("Alert regions could not be opened"));
        EXPECT_FALSE(AreAlertRegionsOpen() || AddAlertRegion(Circle("New")));
        QueueFileUpload("alerts.adb");
        RunFor(70000, 1000);
        EXPECT_EQ(MessageBoxTexts().size(), 2u) << "the box is not repeated";
        GiveCommand(kCmdDisconnect);
        EXPECT_FALSE(WasTold("Save the alert regions"));
        EXPECT_EQ(RegionsOnServer(), original);
    }
    ASSERT_TRUE(program.LogIn());
    program.server.intercept = nullptr;
    ASSERT_TRUE(TickUntil(AreAlertRegionsOpen));
    EXPECT_EQ(AlertRegions().size(), 2u);
    EXPECT_TRUE(AddAlertRegion(Circle("New")));
}

TEST_F(ServerRegions, AFileThatCannotBeWrittenHereHasNotArrived) {
    CreateDirectory("alerts.crd");
    ASSERT_TRUE(program.LogIn());
    EXPECT_FALSE(AreAlertRegionsOpen());
}

TEST_F(ServerRegions, TheServerIsNotBlamedForADataFolderThatTakesNoFiles) {
    CreateDirectory("gone");
    gStartFolder = GetFullPathName("gone");
    SetCurrentDirectory(gStartFolder);
    std::filesystem::remove("gone");
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(WasTold("Alert regions could not be opened\n\nNo region is watched, for the program cannot write"));
}

TEST_F(ServerRegions, TheServerIsNotBlamedForAFullDisk) {
    const FullDisk disk(0);
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(WasTold("Alert regions could not be opened\n\nNo region is watched, for the program cannot write"));
}

TEST_F(ServerRegions, SettingsAndNamesThatAreNotHereAreNotReplacedByDefaults) {
    ReplaceFile(program.ServerFile("temperature.text"), "Freezer" + std::string(203, '\0'));
    Withhold(PacketType::FileRequest, "settings");
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(gTemperatureNames[0], "Freezer") << "also while sensors are switched off";
    NoteSettingsChanged();
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(FileExists(program.ServerFile("settings", "dana")));

    GiveCommand(kCmdSensorNames);
    EXPECT_TRUE(WasTold("No change is possible"));
    EXPECT_FALSE(FileExists("unsent.txt"));
}

TEST_F(ServerRegions, AnUploadThatIsCutLeavesTheOldShapesOnTheServer) {
    const RegionSet set = ReadRegionSet(OnServer()).value();
    std::vector<AlertRegion> named = set.regions;
    for (AlertRegion& region : named) region.displayName = "At " + region.Name();
    ASSERT_TRUE(WriteRegionSet(OnServer(), set, named));
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(DeleteAlertRegion("Yard") && AddAlertRegion(Circle("New", 50000)) &&
                UpdateAlertRegionByName(Circle("Port", 70000)));
    for (const char* lost : {"alerts.crd", "alerts.adb"}) {
        SCOPED_TRACE(lost);
        Withhold(PacketType::FileData, lost);
        GiveCommand(kCmdSaveOnServer);
        ASSERT_TRUE(TickUntil([] { return !AreUploadsWaiting(); })) << "an answer that never comes holds nothing up";
        EXPECT_EQ(TakeNote(), "The server has not stored the alert regions");
        EXPECT_EQ(RegionsOnServer(), original);
        const RegionSet kept = ReadRegionSet(OnServer()).value();
        for (const AlertRegion& region : kept.regions) EXPECT_EQ(region.displayName, "At " + region.Name());
    }

    // Once the server has the new table, the room of the old one is used again.
    program.server.intercept = nullptr;
    int64_t size = 0;
    for (int32_t north = 1; north <= 4; ++north) {
        ASSERT_TRUE(UpdateAlertRegionByName(Circle("Port", north)));
        GiveCommand(kCmdSaveOnServer);
        ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
        EXPECT_EQ(RegionsOnServer(), (std::map<std::string, int32_t>{{"New", 50000}, {"Port", north}}));
        EXPECT_EQ(ReadWholeFile(OnServer() + ".nam").value_or(""), ReadWholeFile("alerts.nam").value_or(""));
        if (north == 1) size = GetFileInfo("alerts.crd")->size;
    }
    EXPECT_LE(GetFileInfo("alerts.crd")->size, size);
}

TEST_F(ServerRegions, ADeletedOneStaysDeletedWhateverOfItsUploadTheServerHasStored) {
    ASSERT_TRUE(program.LogIn());
    for (const auto& [last, north] : {std::pair("alerts.nam", 50000), {"alerts.crd", 60000}, {"alerts.adb", 70000}}) {
        SCOPED_TRACE(last);
        program.server.intercept = [&](std::string_view packet) {
            if (IsAbout(packet, PacketType::FileData, last)) program.server.bytesPerServe = 0;  // no word leaves it
            return false;
        };
        AlertRegion added = Circle("New", north);
        added.displayName = "At New";
        ASSERT_TRUE(AddAlertRegion(added));
        QueueFileUpload("alerts.adb");
        ASSERT_TRUE(TickUntil([&] { return program.server.bytesPerServe == 0; }));
        ASSERT_TRUE(DeleteAlertRegion("New"));
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        program.server.intercept = nullptr;
        program.server.bytesPerServe = SIZE_MAX;
        ASSERT_TRUE(TickUntil([] { return gGatewayLoggedIn && !FileExists("unsent.txt"); }));
        EXPECT_EQ(RegionsOnServer(), original);
        EXPECT_EQ(AlertRegions().size(), 2u);
    }
    EXPECT_EQ(MessageBoxTexts(), Texts{});
}

TEST_F(ServerRegions, ThatAColleaguesLogInPutAsideComeBackToTheirOwner) {
    const auto leaveToColleague = [&] {
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        ASSERT_TRUE(program.LogIn("omer"));
        EXPECT_EQ(AlertRegions().size(), 0u);
        GiveCommand(kCmdDisconnect);
    };
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(AddAlertRegion(Circle("New", 50000)));
    leaveToColleague();
    const std::map<std::string, int32_t> changed = {{"Gate", 7000}, {"Yard", 0}};  // by the owner, elsewhere
    ASSERT_TRUE(WriteRegionSet(OnServer(), ReadRegionSet(OnServer()).value(), {Circle("Yard"), Circle("Gate", 7000)}));
    {
        const FullDisk full(0);
        ASSERT_TRUE(program.LogIn());
        GiveCommand(kCmdDisconnect);
    }
    EXPECT_EQ(RegionsOnServer(), changed) << "what could not be written has not been deleted";

    AnswerNextMessageBox(IDYES);
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    const std::map<std::string, int32_t> both = {{"Gate", 7000}, {"New", 50000}, {"Yard", 0}};
    EXPECT_EQ(RegionsOnServer(), both);

    ASSERT_TRUE(AddAlertRegion(Circle("Torn", 60000)));
    leaveToColleague();
    DeleteFile("alerts.crd.2.unsent");
    ASSERT_TRUE(program.LogIn());
    EXPECT_FALSE(FileExists("unsent.txt"));
    EXPECT_EQ(AlertRegions().size(), both.size());
}

TEST_F(ServerRegions, OneStationMovesARegionAndAnotherNamesIt) {
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(UpdateAlertRegionByName(Circle("Yard", 500)));
    const RegionSet onServer = ReadRegionSet(OnServer()).value();
    std::vector<AlertRegion> named = onServer.regions;
    named[0].displayName = "Main yard";
    ASSERT_TRUE(WriteRegionSet(OnServer(), onServer, named));
    GiveCommand(kCmdSaveOnServer);
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    EXPECT_EQ(RegionsOnServer(), (std::map<std::string, int32_t>{{"Port", 9000}, {"Yard", 500}}));
    EXPECT_EQ(GetAlertDisplayName("Yard"), "Main yard");
    EXPECT_EQ(MessageBoxTexts(), Texts{"Save the alert regions on the server?"});
}

TEST(RegionMerge, WhateverOneStationHasChangedInARegionStaysWhenAnotherNamesIt) {
    const auto changeable = [](AlertRegionRecord record) {
        record.dataPosition = record.soundPosition = 0;
        record.carried24 = record.carried30 = record.carried35 = record.alwaysZero = 0;
        return std::string(reinterpret_cast<const char*>(&record), sizeof record);
    };
    const AlertRegion before = Circle("Yard");
    AlertRegion theirs = before;
    theirs.displayName = "Main yard";
    for (size_t byte = 0; byte < sizeof before.record; ++byte) {
        AlertRegion ours = before;
        reinterpret_cast<uint8_t*>(&ours.record)[byte] ^= 0xFF;
        Disputes disputes;
        const AlertRegion merged = MergeRegion(before, ours, theirs, disputes);
        EXPECT_TRUE(changeable(merged.record) == changeable(ours.record)) << "byte " << byte;
        EXPECT_EQ(merged.displayName, "Main yard");
    }
}

TEST_F(ServerRegions, PointsOfAnotherTableAreNotWatched) {
    ASSERT_TRUE(WriteRegionSet("other", {}, {Circle("Yard"), Circle("Far", 80000)}));
    CopyFile("other.crd", OnServer() + ".crd");
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(WasTold("1 alert regions have lost their shape"));
    EXPECT_FALSE(AlertRegionAt(kDefaultCentreLat + 80000, kDefaultCentreLon));
}

TEST_F(ServerRegions, OnlyAnAdministratorChangesThoseOfTheOrganisation) {
    const std::string line = "Gate,405200.1,-735700,120.4,Main gate\r\n";
    ReplaceFile(program.ServerFile("orgAlerts.circle"), line);
    const auto fetch = [] {
        GiveCommand(kCmdFetchOrganisationAlerts);
        return TickUntil(AreAlertRegionsOpen) ? AlertRegions().at(0).record.creationTime : 0;
    };
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_FALSE(IsCommandEnabled(kCmdSaveAllOrganisationCircles));
    const uint32_t identity = fetch();
    EXPECT_FALSE(DeleteAlertRegion("Gate") || AddAlertRegion(Circle("Mine")));
    GiveCommand(kCmdSaveOrganisationCircles);
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(ReadWholeFile(program.ServerFile("orgAlerts.circle")), line);

    AdvanceClock(5000);
    ASSERT_TRUE(program.LogIn("dana"));
    GiveCommand(kCmdSaveAllOrganisationCircles);
    EXPECT_TRUE(WasTold("Replace the organisation's regions, for all users, by the 2 circles"));
    EXPECT_EQ(fetch(), identity) << "No is the default";
    EditAlertRegion(AlertRegions()[0]);
    const HWND editor = FindDialog("EDITALERT");
    for (const int id : {1255, 1169, 1184, 308, 367}) EXPECT_FALSE(IsWindowEnabled(GetDlgItem(editor, id))) << id;
    ASSERT_TRUE(AddAlertRegion(Circle("Dock")));
    const uint32_t added = AlertRegions().at(1).record.creationTime;
    GiveCommand(kCmdSaveOrganisationCircles);
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    EXPECT_EQ(fetch(), identity);
    EXPECT_EQ(AlertRegions().at(1).record.creationTime, added);

    GiveCommand(kCmdOrganisationAlerts);
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(editor, 1255)));
}

TEST_F(ServerRegions, OneThatAnotherAdministratorAddsWhileTheLinkIsLostStays) {
    const std::string onServer = program.ServerFile("orgAlerts.circle"), gate = "Gate,405200.1,-735700,120.4,\r\n";
    ReplaceFile(onServer, gate);
    ASSERT_TRUE(program.LogIn());
    GiveCommand(kCmdFetchOrganisationAlerts);
    ASSERT_TRUE(TickUntil(AreAlertRegionsOpen) && AddAlertRegion(Circle("Dock")));
    program.server.DropClients();
    GiveCommand(kCmdSaveOrganisationCircles);
    ReplaceFile(onServer, gate + "Pier,405300.1,-735700,120.4,\r\n");
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    RunFor(31000, 500);
    ASSERT_TRUE(TickUntil([] { return gGatewayLoggedIn && !FileExists("unsent.txt"); }));
    Texts names = ReadTextLines(onServer).value();
    for (std::string& line : names) line.resize(4);
    EXPECT_EQ(names, (Texts{"Gate", "Pier", "Dock"}));
    EXPECT_EQ(AlertRegions().size(), 3u);
}

// Either the disk is full when the link comes back, or the server does not send them again.
TEST_F(ServerRegions, ThoseThatWereWatchedWhenTheLinkWasLostAreWatchedOn) {
    ReplaceFile(program.ServerFile("orgAlerts.circle"), "Gate,405200.1,-735700,120.4,Main gate\r\n");
    ASSERT_TRUE(program.LogIn());
    for (const char* file : {"alerts.crd", "orgAlerts.circle"}) {
        if (file[0] == 'o') GiveCommand(kCmdFetchOrganisationAlerts);
        ASSERT_TRUE(TickUntil(AreAlertRegionsOpen));
        const Texts watched = BuildSortedAlertNameList();
        for (const bool isDiskFull : {true, false}) {
            SCOPED_TRACE(Format("%s %d", file, isDiskFull));
            MessageBoxTexts().clear();
            std::optional<FullDisk> disk;
            if (isDiskFull) disk.emplace(0);
            if (!isDiskFull) Withhold(PacketType::FileRequest, file);
            program.server.DropClients();
            ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
            RunFor(150'000, 500);
            ASSERT_TRUE(gGatewayLoggedIn);
            EXPECT_EQ(BuildSortedAlertNameList(), watched);
            EXPECT_FALSE(WasTold("Alert regions could not be opened") || AddAlertRegion(Circle("New")));
            program.server.intercept = nullptr;
            disk.reset();
            RunFor(61'000, 500);
            EXPECT_EQ(BuildSortedAlertNameList(), watched);
        }
        EXPECT_TRUE(AddAlertRegion(Circle("New", 50000)));
    }
}

TEST_F(ServerRegions, ALaterFetchThatFailsDoesNotPassTheOldOnesOffAsNew) {
    ReplaceFile(program.ServerFile("orgAlerts.circle"), "Gate,405200.1,-735700,120.4,Main gate\r\n");
    ASSERT_TRUE(program.LogIn());
    GiveCommand(kCmdFetchOrganisationAlerts);
    ASSERT_TRUE(TickUntil(AreAlertRegionsOpen));
    Withhold(PacketType::FileRequest, "orgAlerts.circle");
    GiveCommand(kCmdFetchOrganisationAlerts);
    RunFor(35000, 1000);
    EXPECT_TRUE(WasTold("Alert regions could not be opened"));
    EXPECT_FALSE(AreAlertRegionsOpen());
    program.server.intercept = nullptr;
    EXPECT_TRUE(TickUntil(AreAlertRegionsOpen));
}

TEST_F(ServerRegions, ARegionTooLongForItsNoticeIsNamedAndNotCut) {
    ASSERT_TRUE(program.LogIn());
    std::vector<GeoPoint> points;
    for (int32_t i = 0; i < 600; ++i) points.push_back({kDefaultCentreLat + i, kDefaultCentreLon + i % 2 * 500});
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion("Coast", 'P', points)));
    const size_t before = program.Received(PacketType::TextCommand).size();
    GiveCommand(kCmdAnnounceAlertRegions);
    RunTicks(3);
    EXPECT_EQ(program.Received(PacketType::TextCommand).size(), before + 2);
    EXPECT_TRUE(MessageBoxTexts().at(0).ends_with("\nCoast"));
}

TEST_F(ServerRegions, ALateFixBehindAnOldOneRaisesNothing) {
    ASSERT_TRUE(program.LogIn());
    const int track = AddActiveTrack("Old");
    const int32_t time = int32_t(CurrentUnixTime()) - 3600;
    const auto alerts = [&](int32_t north, int32_t seconds) {
        UpdateTrackPosition(track, kDefaultCentreLat + north, kDefaultCentreLon, time + seconds);
        return ItemTexts(FindDialog("TRACKALERT"), 402).size();
    };
    const size_t before = alerts(0, 0);
    EXPECT_EQ(alerts(2000, -300), before);
    EXPECT_EQ(alerts(10, 10), before);
    EXPECT_EQ(alerts(2000, 11), before + 1);
}

TEST_F(ServerRegions, ACopyInANewFolderCanBeOpenedAndStaysHere) {
    ASSERT_TRUE(program.LogIn());
    WhenDialogOpens("NEWDIRECTORY", [](HWND dialog) {
        for (const char* name : {"../out", "server", "winter"}) {
            TypeInto(dialog, 150, name);
            ClickItem(dialog, IDOK);
        }
    });
    GiveCommand(kCmdNewAlertFolder);
    EXPECT_EQ(MessageBoxTexts().size(), 2u);
    AnswerNextFileDialog(GetFullPathName("winter/alerts.adb"));
    GiveCommand(kCmdOpenAlertFile);
    ASSERT_TRUE(DeleteAlertRegion("Yard"));
    EXPECT_EQ(ReadRegionSet("winter/alerts")->regions.size(), 1u);
    EXPECT_EQ(ReadRegionSet("alerts")->regions.size(), 2u);
    EXPECT_FALSE(FileExists("unsent.txt"));

    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(AlertRegions().size(), 1u);
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(AlertRegions().size(), 2u) << "whoever logs in is watched over by his own";
}

}  // namespace

// The client and the plug-in that others learn from do what they promise, and so do the requests on their page.
#include <filesystem>
#include <fstream>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/clients/server.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "requests/clients/keywords.h"
#include "shell/view/main_map.h"
#include "tests/support/folders.h"
#include "tests/support/keywords.h"
#include "tests/support/plugins.h"

namespace {

TEST(Samples, TheClientSeesFollowsAndWritesToVehiclesAndDrawsARegion) {
    LoggedInProgram program;
    const std::string command = Format("'%s' . Car1 Car2 %d >told.txt 2>&1 &", BuildPath("follow"), gDbListenPort);
    ASSERT_EQ(std::system(command.c_str()), 0);
    const auto told = [](const char* text) {
        return ReadWholeFile("told.txt").value_or("").find(text) != std::string::npos;
    };
    ASSERT_TRUE(TickUntil([&] { return told("$A,DrawAlerts\n"); })) << ReadWholeFile("told.txt").value_or("");
    EXPECT_TRUE(told("$S,Truck1,") && told("$A,N,\n") && told("$A,M,\n")) << ReadWholeFile("told.txt").value();
    EXPECT_NE(FindAlertRegionByName("Crane"), nullptr);
    program.server.MoveTrack(program.Vehicle("Car2"), {CurrentUnixTime() + 5, gMapCentreLat, gMapCentreLon});
    EXPECT_TRUE(TickUntil([&] { return told("$P,Car2,"); }));
    program.Stop();
    EXPECT_TRUE(RunUntil([&] { return told("$O,logoff\n"); }));
}

TEST(Samples, ThePlugInMarksTheFastestVehicle) {
    InstallPlugin("Fastest", "fastest");
    LoggedInProgram program;
    const GeoPoint place{gMapCentreLat + 500, gMapCentreLon - 700};
    program.server.MoveTrack(program.Vehicle("Car1"), {CurrentUnixTime() + 5, gMapCentreLat, gMapCentreLon, 36});
    program.server.MoveTrack(program.Vehicle("Car2"), {CurrentUnixTime() + 5, place.lat, place.lon, 72});
    const auto windows = TopLevelWindows();
    const auto window = std::ranges::find(windows, "Fastest vehicle", GetWindowText);
    ASSERT_NE(window, windows.end());
    EXPECT_TRUE(TickUntil([&] {
        ClickItem(*window, 1);
        return GetWindowText(*window) == "Car2: 20 m/s";
    }));
    EXPECT_EQ(MarkedPoint(), place);
}

TEST(Samples, AMapGoesIntoAFolderOfAnyNameAndItsWriterTellsOfLostLetters) {
    std::filesystem::create_directory("S\u00FCd");
    const std::string points = "\t40.88,-73.95 40.87,-73.95\n";
    std::ofstream("S\u00FCd/town.streets")
        << "\xEF\xBB\xBF# Stra\u00DFen\n4\t\u05D4\u05E8\u05E6\u05DC\t\t0" << std::string(6, '\t') << points
        << "4\tM\u00FChlweg\t\t0" << std::string(6, '\t') << points;
    const std::string command = "'" + BuildPath("mapwriter") + "' S\u00FCd/town S\u00FCd/new/ 2>told.txt";
    ASSERT_EQ(std::system(command.c_str()), 0) << ReadWholeFile("told.txt").value_or("");
    EXPECT_TRUE(std::filesystem::exists("S\u00FCd/new/combomap.lst"));
    const std::string told = ReadWholeFile("told.txt").value();
    EXPECT_NE(told.find("line 3: letters"), told.npos) << told;
}

using ClientsPage = KeywordTest;

TEST_F(ClientsPage, HasEveryKeywordAndRequestsThatFit) {
    const std::string page = ReadWholeFile(SourcePath("docs/clients.md")).value();
    for (const std::string_view keyword : DbKeywords())
        EXPECT_NE(page.find("`" + std::string(keyword)), std::string::npos) << keyword;

    // The first column of each table but that of the reports.
    std::istringstream lines(page.substr(0, page.find("## Reports")));
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with("| `$") || line.starts_with("| `$O`")) continue;
        std::string request = line.substr(3, line.find('`', 3) - 3);
        if (const size_t name = request.find("Taxi 1"); name != request.npos) request.replace(name, 6, "Car1");
        client.Send(request + "\r\n");
        for (const std::string& answer : client.TakeLines())
            EXPECT_FALSE(answer != "$A,S," && (answer.ends_with(",S") || answer.ends_with(",S,"))) << request;
    }
}

}  // namespace

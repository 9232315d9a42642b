// Named points, map notes and stops on the map, and the menus that they bring.
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapobjects/points/named_points.h"
#include "mapobjects/points/parked_trailers.h"
#include "mapobjects/points/stops.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "shell/settings/record.h"
#include "tests/support/canvas.h"
#include "tests/support/db_client.h"
#include "tests/support/map_objects.h"
#include "tracks/locations/trailers.h"

namespace {

constexpr COLORREF kPink = RGB(255, 0, 255), kStopColour = RGB(255, 0, 0);

std::string StopLine(const char* number, POINT pixel, const char* rest) {
    const GeoPoint point = MapPointAt(pixel);
    return Format("%s,%lf,%lf,%s", number, double(point.lat) / kUnitsPerDegree,
                  double(point.lon - kFullTurn) / kUnitsPerDegree, rest);
}

TEST(NamedPoints, AreAddedAndRemovedAndNoTrailerIsTakenForOne) {
    InstallSamplePictures();
    LoggedInProgram program;
    const auto [lat, lon] = MapPointAt({200, 200});
    AddNamedPointToLayer(kPink, 0, lat, lon, "twin");
    AddNamedPointToLayer(kPink, 19, lat, lon, "twin");
    AddNamedPointToLayer(kPink, 21, lat, lon, "other");
    EXPECT_TRUE(IsShownNear(kPink, {200, 200}));
    RemoveNamedPointAt(lat + 1, lon, "twin");
    RemoveNamedPointAt(lat, lon, "twin");
    RemoveNamedPointByKindAt(lat, lon, 21);
    ASSERT_EQ(NamedPoints().size(), 1u);
    EXPECT_EQ(NamedPoints()[0].colourWord >> 24, 19u) << "the later in the table went";

    const auto takeUp = [](POINT pixel) {
        AnswerNextPopupMenu(kCmdMoveTrailer);
        RightClick(gMainWindow, pixel);
        return gPendingTrailer;
    };
    HandleTrailerNotification(Format("1,twin,%.2lf,%.2lf,0,", LatitudeToDms(lat), LongitudeToDms(lon)));
    EXPECT_EQ(takeUp({208, 192}), "twin");
    Click(gMainWindow, {300, 200});
    EXPECT_TRUE(IsShownNear(kPink, {200, 200}));
    GiveCommand(kCmdClearQuery);
    EXPECT_FALSE(IsShownNear(kPink, {200, 200}));
    EXPECT_EQ(takeUp({300, 200}), "twin");
    Click(gMainWindow, {300, 300});
    Click(gMainWindow, {100, 100});

    constexpr COLORREF kTrailerRed = RGB(255, 0, 0);
    EXPECT_TRUE(IsShownNear(kTrailerRed, {300, 300}));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_FALSE(IsShownNear(kTrailerRed, {300, 300})) << "the map is empty";
    AddNamedPointToLayer(kPink, 0, lat, lon, "late");
    EXPECT_TRUE(NamedPoints().empty() && gPendingTrailer.empty());
}

TEST(ParkedTrailers, OneThatAVehicleHooksMeanwhileIsNotPutDown) {
    LoggedInProgram program;
    const auto [lat, lon] = MapPointAt({200, 200});
    const auto tell = [&, lat = lat, lon = lon](int hooked) {
        HandleTrailerNotification(Format("1,T-1,%.2lf,%.2lf,%d,", LatitudeToDms(lat), LongitudeToDms(lon), hooked));
    };
    tell(0);
    gPendingTrailer = "T-1";
    tell(1);
    Click(gMainWindow, {300, 300});
    RunTicks(4);
    for (const std::string& packet : program.Received(PacketType::TextCommand))
        EXPECT_FALSE(PacketBody(packet).CString().starts_with("Client,TrailerUpdate")) << "the server would unhook it";
    EXPECT_TRUE(gPendingTrailer.empty());
}

TEST(MapNotes, ShowTheirPictureAndBringTheQueryMenu) {
    const Canvas picture(8, 8);
    FillSolidRect(picture.dc, {0, 0, 8, 8}, kPink);
    SaveDCAsPng(picture.dc, "pink.png");
    LoggedInProgram program;
    DbClient client;
    client.LogIn();
    const auto [lat, lon] = MapPointAt({200, 200});
    for (const char* file : {"pink.png", "missing.ico"}) AddMapNoteAt(lat, lon, file);
    RemoveMapNoteAt(lat, lon, "missing.ico");
    EXPECT_TRUE(IsShownNear(kPink, {200, 200}, 0));

    AnswerNextPopupMenu(kCmdNewQuery);
    RightClick(gMainWindow, {200, 200});
    EXPECT_FALSE(FindDialog("CRYSTALQUERY"));
    RightClick(gMainWindow, {300, 200});
    const HWND query = FindDialog("CRYSTALQUERY");
    EXPECT_EQ(GetDlgItemText(query, 150), "Crystal Query");
    EXPECT_EQ(ItemTexts(query, 1003).at(4), "5 Miles");
    ChooseRow(query, 1003, 4);
    client.TakeLines();
    const std::string shown = GetDlgItemText(query, 216);
    const GeoPoint elsewhere = MapPointAt({300, 300});
    ShowMapPoint(elsewhere.lat, elsewhere.lon, MarkedBy::Program);
    ClickItem(query, 284);
    const std::string line = client.NextLine();
    EXPECT_TRUE(line.starts_with("$CRYSTAL") && line.find("8000") != line.npos) << line;
    EXPECT_NE(line.find(shown.substr(0, shown.find(','))), line.npos) << line << shown;

    AnswerNextPopupMenu(kCmdClearQuery);
    RightClick(gMainWindow, {300, 200});
    EXPECT_FALSE(IsShownNear(kPink, {200, 200}));
}

TEST(Stops, ComeFromTheServerOnceAndTheTwoOptionsExcludeEachOther) {
    InstallSamplePictures();
    LoggedInProgram program;
    const std::string list = StopLine("12", {200, 205}, "Plain,NO\n") + StopLine("0", {400, 200}, "No number\n") +
                             "5,x,y,Nowhere\n6,1\n" + StopLine("13", {200, 198}, "Main,YES,001010000;0020100001234");
    ReplaceFile(program.ServerFile("stopList.txt"), list);
    GiveCommand(kCmdAllStops);
    ASSERT_TRUE(TickUntil([] { return !Stops().empty(); }));
    ASSERT_EQ(Stops().size(), 2u);
    EXPECT_TRUE(IsShownNear(kStopColour, {200, 200}));
    EXPECT_EQ(FindStopAtScreenPoint(200, 200).value().name, "Plain");
    EXPECT_TRUE(Stops()[0].lines.empty());
    EXPECT_EQ(Stops()[1].lines, (Texts{"001010000", "002010000"}));

    GiveCommand(kCmdMarkedStops);
    EXPECT_FALSE(IsCommandChecked(kCmdAllStops));
    EXPECT_EQ(Stops().size(), 2u);
    EXPECT_FALSE(FindStopAtScreenPoint(200, 200));
    EXPECT_EQ(FindStopAtScreenPoint(200, 190).value().number, 13);
    GiveCommand(kCmdMarkedStops);
    EXPECT_FALSE(IsShownNear(kStopColour, {200, 200}));

    DeleteFile(program.ServerFile("stopList.txt"));
    gUserLevel = 999;
    GiveCommand(kCmdAllStops);
    EXPECT_TRUE(TickUntil([&] { return ReadWholeFile(program.ServerFile("stopList.txt")) == list; }));
}

TEST(Stops, AStoredOptionOfAnyValueLoadsThemAtEveryLogin) {
    ProgramWithServer program;
    WriteTextLines(program.ServerFile("stopList.txt"), {StopLine("1", {200, 200}, "Main,YES")});
    for (const char stored : {1, 8}) {
        std::string settings = PackSettings();
        settings[1054] = settings[1055] = stored;
        CreateDirectory(FolderPart(program.ServerFile("settings", "dana")));
        ReplaceFile(program.ServerFile("settings", "dana"), settings);
        ASSERT_TRUE(program.LogIn());
        EXPECT_TRUE(TickUntil([] { return Stops().size() == 1; }));
        EXPECT_TRUE(IsCommandChecked(kCmdMarkedStops) && IsCommandChecked(kCmdStopNumbersOnly));
        GiveCommand(kCmdDisconnect);
        EXPECT_TRUE(Stops().empty());
    }
}

}  // namespace

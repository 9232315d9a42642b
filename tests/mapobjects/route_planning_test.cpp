// A driving route from its two addresses to the display in the vehicle.
#include <gtest/gtest.h>

#include "base/scan.h"
#include "model/formats.h"
#include "model/language.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "search/planning/planned_route.h"
#include "shell/view/mouse_tools.h"
#include "tests/support/map_objects.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr COLORREF kRouteBlue = RGB(0, 0, 255);
constexpr int kPoints = 155, kDirections = 156, kSend = 265, kVehicle = 1411;

Texts Requests(const ProgramWithServer& program) {
    Texts requests;
    for (const std::string& packet : program.Received(PacketType::TextCommand))
        if (const std::string text = PacketBody(packet).CString(); text.starts_with("Get-Route"))
            requests.push_back(text);
    return requests;
}

bool IsHourglassShown() {
    return gMapCursor == LoadCursor(IDC_WAIT);
}

void InstallTown() {
    InstallSampleTown();
    InstallPlaces(SampleTown().places);
}

TEST(RoutePlanning, TwoAddressesGiveAWayAlongTheStreetsWhichIsDrawnAndSent) {
    InstallTown();
    LoggedInProgram program;
    program.server.roads = RoadNet(SampleTown());
    std::string sent;
    program.server.onUnitMessage = [&](StandInTrack&, std::string_view message) { sent = message; };
    EXPECT_FALSE(IsCommandEnabled(kCmdShowPlannedRoute));

    const HWND planning = OpenByCommand(kCmdPlanRoute, "ROUTEPLANNING");
    TypeInto(planning, 2100, "Riverside Dr");
    TypeInto(planning, 2101, "5");
    ClickItem(planning, IDOK);
    EXPECT_EQ(TakeNote(), "Missing Destination Location");
    TypeInto(planning, 208, "Zzz");
    ClickItem(planning, IDOK);
    EXPECT_EQ(LastMessageBox(), LoadResString(1234));
    TypeInto(planning, 208, "Main St");
    Screenshot(planning, "plan-route");
    ClickItem(planning, IDOK);
    EXPECT_TRUE(!IsWindow(planning) && IsHourglassShown());
    ASSERT_TRUE(TickUntil([] { return !gRouteRequestPending; }));
    EXPECT_FALSE(IsHourglassShown());
    ASSERT_GE(gRouteLinePoints.size(), 3u);

    SelectTrackInList(Live("Truck1"));
    const HWND directions = OpenByCommand(kCmdShowPlannedRoute, "ROUTEPLANNINGDISPLAY");
    EXPECT_EQ(GetDlgItemText(directions, kVehicle), "Truck1") << "the chosen one";
    EXPECT_EQ(ItemTexts(directions, kPoints).size(), 2u);
    const Texts lines = ItemTexts(directions, kDirections);
    EXPECT_TRUE(lines.at(0).starts_with("Start on "));
    ClickItem(directions, 1143);
    EXPECT_TRUE(GetWindowText(gStatusLine).starts_with(FormatCoordinates(gMapCentreLat, gMapCentreLon)));
    const POINT bend = MapPixelOf(gRouteLinePoints[1].lat, gRouteLinePoints[1].lon);
    EXPECT_TRUE(IsShownNear(kRouteBlue, bend));
    DoubleClickRow(directions, kDirections, 1);
    EXPECT_EQ(MarkedPoint(), gRouteLinePoints[1]);
    TypeInto(directions, kVehicle, "Car1");
    ClickItem(directions, kSend);
    ASSERT_TRUE(TickUntil([&] { return !sent.empty(); }));
    EXPECT_EQ(sent.size(), 20 + 38 * lines.size());
    EXPECT_EQ(sent.c_str() + 20 + 38, lines[1]);

    GiveCommand(kCmdDeletePlannedRoute);
    EXPECT_FALSE(IsShownNear(kRouteBlue, bend) || IsCommandEnabled(kCmdShowPlannedRoute));
    EXPECT_EQ(ItemTexts(directions, kDirections), Texts{});

    gRouteLinePoints = {{0, kFullTurn - 3000}, {0, 1000}};
    ClickItem(directions, 1143);
    EXPECT_EQ(gMapCentreLon, kFullTurn - 1000) << "not half way round the earth";
}

TEST(RoutePlanning, FindsAddressesOnMapsOfTheOlderKindToo) {
    InstallSampleTown(2);
    LoggedInProgram program;
    const HWND planning = OpenByCommand(kCmdPlanRoute, "ROUTEPLANNING");
    TypeInto(planning, 2100, "Riverside Dr");
    TypeInto(planning, 2101, "5");
    for (const auto& [street, city, complaint] : {std::tuple{"Zzz", "", 1234}, {"Main St", "Zzz", 1237}}) {
        TypeInto(planning, 208, street);
        TypeInto(planning, 209, city);
        ClickItem(planning, IDOK);
        EXPECT_EQ(LastMessageBox(), LoadResString(complaint));
    }
    TypeInto(planning, 209, "");
    ClickItem(planning, IDOK);
    ASSERT_TRUE(TickUntil([] { return !gRouteRequestPending; }));
    EXPECT_EQ(Requests(program).size(), 1u);
}

TEST(RoutePlanning, TheRequestHasItsWordsAndWaitsOnlyWhileAnAnswerCanCome) {
    ProgramWithServer program;
    ReplaceFile("routing.cfg", "123456\r\n");
    const HWND planning = OpenByCommand(kCmdPlanRoute, "ROUTEPLANNING");
    TypeInto(planning, 2102, "320405.5, 344700");
    TypeInto(planning, 217, "-10000");
    ClickItem(planning, IDOK);
    EXPECT_EQ(GetFocus(), GetDlgItem(planning, 217));
    TypeInto(planning, 217, "-10000, -20000");
    ClickItem(planning, IDOK);
    EXPECT_TRUE(IsWindow(planning) && !IsHourglassShown());

    ASSERT_TRUE(program.LogIn());
    ClickItem(planning, IDOK);
    ASSERT_TRUE(TickUntil([] { return !gRouteRequestPending; }));
    EXPECT_EQ(Requests(program),
              Texts{"Get-Route-Info,DuvirU,123456,1,320405.500000,344700.000000,0,-10000.000000,-20000.000000"});
    EXPECT_EQ(TakeNote(), "No route was found");

    program.server.intercept = [](std::string_view packet) { return TypeOfPacket(packet) == PacketType::TextCommand; };
    RequestRoute(gMainWindow, {{1, 1}, {2, 2}});
    GiveCommand(kCmdZoomToRectangle);
    EXPECT_TRUE(IsMouseToolWaiting()) << "an answer that never comes must not block the tools";
    EndMouseTool();
    RequestRoute(gMainWindow, {{1, 1}, {2, 2}});
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(gRouteRequestPending || IsHourglassShown());
}

TEST(RoutePlanning, TheHebrewWindowTakesAListOfPlaces) {
    InstallTown();
    LoggedInProgram program(SmallOrganisation(), {.hebrew = true});
    program.server.roads = RoadNet(SampleTown());
    const HWND planning = OpenByCommand(kCmdPlanRoute, "ROUTEPLANNINGHEB");
    EXPECT_EQ(GetParent(GetFocus()), GetDlgItem(planning, 2355)) << "the only map needs no choosing";
    SendDlgItemMessage(planning, 156, CB_SHOWDROPDOWN, TRUE);
    EXPECT_EQ(std::ranges::count(ItemTexts(planning, 156), "Alderford") +
                  std::ranges::count(ItemTexts(planning, 156), "Westfield"),
              2);
    SendDlgItemMessage(planning, 156, CB_SHOWDROPDOWN, FALSE);
    for (const char* tag : {"northside", "Westfield", "Nowhere", "Old Town"}) {
        TypeInto(planning, 156, tag);
        ClickItem(planning, 278);
        if (gPlannedRoutePoints.size() == 1) ClickItem(planning, IDOK);
    }
    ClickItem(planning, 279);
    ClickItem(planning, 278);
    ChooseRow(planning, kPoints, 0);
    ClickItem(planning, 2358);
    ASSERT_EQ(gPlannedRoutePoints.size(), 3u);
    EXPECT_EQ(ItemTexts(planning, kPoints)[1], "2: Old Town, , ");
    Screenshot(planning, "plan-route-list");
    ClickItem(planning, IDOK);
    ASSERT_TRUE(TickUntil([] { return !gRouteRequestPending; }));
    const Texts fields = SplitFields(Requests(program).at(0));
    EXPECT_EQ(fields.size(), 11u);
    EXPECT_EQ(fields[2] + fields[6], "7309151");

    const HWND directions = OpenByCommand(kCmdShowPlannedRoute, "ROUTEPLANNINGDISPLAY");
    EXPECT_TRUE(ItemTexts(directions, kDirections).at(0).starts_with("1: Westfield, , ===>3: "));
    DoubleClickRow(directions, kDirections, 1);
    EXPECT_EQ(MarkedPoint(), gRouteLinePoints.at(0));

    OpenByCommand(kCmdPlanRoute, "ROUTEPLANNINGHEB");
    WhenDialogOpens("DLGADDRESS", [](HWND dialog) { EndDialog(dialog, 0); });
    GiveCommand(kCmdGoToAddress);
    EXPECT_FALSE(FindDialog("ROUTEPLANNINGHEB"));
}

TEST(RoutePlanning, TheUnitGetsAtMostThirtyLinesWithTheirCountInTwoPlaces) {
    LoggedInProgram program;
    gUnitMessageNumber = 0;
    std::vector<std::string> sent;
    program.server.onUnitMessage = [&](StandInTrack&, std::string_view message) { sent.emplace_back(message); };
    for (const int count : {9, 35}) {
        std::string answer = "Route-Info-Response,1,2.5,broken;x;y;";
        for (int i = 0; i < count; ++i) answer += "Left\\c then\\nright" + std::string(40, '!') + ";10000;20000;";
        program.server.Broadcast(Packet(PacketType::TextCommand, ByteWriter().CString(answer)));
        ASSERT_TRUE(TickUntil([&] { return std::ssize(gRouteLinePoints) == count; }));
        const HWND directions = OpenByCommand(kCmdShowPlannedRoute, "ROUTEPLANNINGDISPLAY");
        for (const char* vehicle : {"Nobody", count == 9 ? "Car1" : "Car2"}) {
            TypeInto(directions, kVehicle, vehicle);
            ClickItem(directions, kSend);
        }
    }
    EXPECT_EQ(MessageBoxTexts(), Texts(2, "There is no vehicle of that name."));
    ASSERT_TRUE(TickUntil([&] { return sent.size() >= 2; }));
    EXPECT_EQ(sent[0].substr(0, 20), HexBytes("84 00 00 00 00 00 00 00 00 00 00 34 A0 4F 32 00 E8 03 32 00"));
    EXPECT_EQ(sent[0].substr(20, 38), "Left, then right" + std::string(21, '!') + '\0');
    EXPECT_EQ(sent[1].substr(10, 4), HexBytes("01 D4 A0 CF"));
    EXPECT_EQ(sent[1].size(), 1160u);

    DeactivateTrack(Live("Car2"));
    ClickItem(FindDialog("ROUTEPLANNINGDISPLAY"), kSend);
    EXPECT_EQ(LastMessageBox(), "The vehicle is not active.") << "what is queued for it is lost";
}

}  // namespace

// Where a point is, in words; and the tags and signs that the operator puts on the map.
#include <gtest/gtest.h>

#include "mapobjects/places/labels.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/places/overlay_records.h"
#include "mapobjects/places/overlays.h"
#include "mapobjects/places/tags.h"
#include "model/language.h"
#include "model/login_state.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/street_finder.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"

namespace {

// Metres north and east of the start view's middle.
GeoPoint At(double north, double east) {
    return {kDefaultCentreLat + NearestInt(north * kUnitsPerMetre),
            kDefaultCentreLon + NearestInt(east * kUnitsPerMetre / 0.756)};
}

TownBlock Street(const std::string& name, double north, const std::string& city, const std::string& secondCity) {
    return {.name = name, .cities = {city, secondCity}, .points = {At(north, -200), At(north, 200)}};
}

// Streets from west to east, 300 m apart; the first runs through a park at its eastern end.
void InstallSmallTown() {
    TownBlock main = Street("Main St", 0, "Haifa", "Haifa");
    main.houses = {HouseRange{2, 22}, HouseRange{1, 21}};
    main.postalCodes = {"31000", "31000"};
    InstallMap({{main, Street("A,B/C", 300, "Haifa", "Nesher"), Street("Farm Rd", 600, "", ""),
                 Street("", -300, "Haifa", "Haifa")},
                {{AreaKind::Park, "Oak Park", {At(-100, 100), At(100, 100), At(100, 300), At(-100, 300)}}}},
               "north");
}

void Mark(GeoPoint point) {
    SetMarkedPoint(point.lat, point.lon);
}

TEST(Places, EachFormNamesAreaNumberStreetCityAndMap) {
    InstallSmallTown();
    RunningProgram program;
    const struct {
        GeoPoint point;
        const char *fields, *brief, *full, *name;
    } cases[] = {
        {At(10, 0), ",12,Main St,Haifa,north", "12 Main St, Haifa, north 31000", "12;Main St;, Haifa; north;",
         "12 Main"},
        {At(5, 160), "Oak Park,20,Main St,Haifa,north", "Oak Park: 20 Main St, Haifa, north 31000",
         "Oak Park: 20;Main St;, Haifa; north;", "20 Main"},
        {At(35, 160), "Oak Park,20,Main St,Haifa,north", "Oak Park: 20 Main St, Haifa, north 31000",
         "Oak Park;;;north;", "Oak Park"},
        {At(300, 0), ",,A\\cB/C,Haifa;Nesher,north", "A,B/C, Haifa(Nesher), north ", ";A,B/C;, Haifa; north;", "A,B/C"},
        {At(600, 0), ",,Farm Rd,,north", "Farm Rd, north ", ";Farm Rd;Unknown city; north;", "Farm Rd"},
        {At(3000, 0), "*,,Farm Rd,,north", "", "*;Farm Rd;Unknown city; north;", ""},
        {At(40000, 0), ",,,,", "", "*;;;;", ""},
        {{INT32_MAX, INT32_MIN}, ",,,,", "", "*;;;;", ""},
    };
    for (const auto& [point, fields, brief, full, name] : cases) {
        EXPECT_EQ(DescribeLocation(point.lat, point.lon), fields);
        EXPECT_EQ(DescribeLocationShort(point.lat, point.lon), brief);
        EXPECT_EQ(DescribeLocationFull(point.lat, point.lon), full);
        EXPECT_EQ(StreetNameAtPoint(point.lat, point.lon, true), name);
    }
    const auto [lat, lon] = At(10, 0);
    EXPECT_EQ(DescribeLocationShort(lat, lon, LocationForm::Request), "/# 12 /S Main St /T north /");
    EXPECT_EQ(DescribeLocationFull(At(300, 0).lat, lon, LocationForm::Request), " /S A,B\\C /C Haifa /T north /");
    EXPECT_TRUE(DescribeLocationShort(At(-300, 0).lat, lon).starts_with(LoadResString(1015)));

    ASSERT_TRUE(AddPlaceTag(At(650, 0).lat, lon, "Mill, Old", kSmallTown));
    EXPECT_EQ(DescribeLocation(At(600, 0).lat, lon), ",,Farm Rd,,Mill\\c Old,north");
    gOverlayStreets = {{.points = {At(0, -50), At(0, 50)}, .texts = {"Pier 9", "Haifa"}}};
    EXPECT_EQ(DescribeLocationFull(lat, lon), "Pier 9: 12;Main St;, Haifa; north;");
    FreeOverlayObjects();
    gHebrew = 1;
    EXPECT_EQ(DescribeLocationShort(lat, lon), "Main St 12, Haifa 31000");
    gHideAreaInLocation = true;
    EXPECT_EQ(DescribeLocation(lat, lon), "");
}

TEST(Places, AMapThatIsDrawnWinsAndAMapThatIsGoneIsForgotten) {
    InstallMap({{Street("Far", 40, "A", "A")}, {}}, "drawn");
    InstallMap({{Street("Near", 10, "B", "B"), Street("Yard", -400, "B", "B")}, {}}, "hidden", 2);
    RunningProgram program;
    const auto street = [] {
        ForgetFoundStreets();
        return FindNearestStreet(kDefaultCentreLat, kDefaultCentreLon).value().street;
    };
    EXPECT_EQ(street(), "Near");
    gVectorMapList[1].showFrom = 100;
    EXPECT_EQ(street(), "Far");

    // On a wide view a vehicle is not on the road that is seen there.
    ZoomMapTo(100'000);
    const auto [lat, lon] = At(-500, 0);
    EXPECT_TRUE(DescribeLocationShort(lat, lon).starts_with("Yard")) << DescribeLocationShort(lat, lon);
    EXPECT_TRUE(DescribeLocation(lat, lon).starts_with("*,,Yard")) << DescribeLocation(lat, lon);
    std::ranges::reverse(gVectorMapList);
    EXPECT_EQ(street(), "Near");

    DeleteFile("combomap.lst");
    LoadVectorMapList();
    EXPECT_EQ(DescribeLocation(kDefaultCentreLat, kDefaultCentreLon), ",,,,");
}

TEST(Places, TheStatusLineAsksTheGatewayOnlyWhereNoMapKnows) {
    InstallSmallTown();
    LoggedInProgram program;
    Mark(At(10, 0));
    EXPECT_TRUE(GetWindowText(gStatusLine).ends_with("->12 Main St, Haifa, north 31000")) << GetWindowText(gStatusLine);

    std::vector<std::string> questions;
    program.server.intercept = [&](std::string_view packet) {
        if (TypeOfPacket(packet) == PacketType::PlaceOfPoint) questions.emplace_back(packet);
        return true;
    };
    Mark(At(1000, 0));
    Mark(At(1100, 0));
    ASSERT_TRUE(TickUntil([&] { return questions.size() == 2; }));
    program.server.intercept = nullptr;
    for (const std::string& question : questions) {
        const char* place = question == questions[0] ? "too late" : "Open\nfield";
        program.server.Broadcast(
            Packet(PacketType::PlaceOfPoint, ByteWriter().Bytes(PacketBody(question).Rest()).CString(place)));
    }
    ASSERT_TRUE(TickUntil([] { return !GetWindowText(gStatusLine).ends_with("->"); }));
    EXPECT_TRUE(GetWindowText(gStatusLine).ends_with("->Open field")) << GetWindowText(gStatusLine);
}

TEST(PlaceTags, AreAddedDrawnKeptAndDeleted) {
    InstallSmallTown();
    RunningProgram program;
    Mark(At(10, 0));
    const auto before = MapPixels();
    WhenDialogOpens("NEWTAG", [](HWND dialog) {
        EXPECT_EQ(GetDlgItemText(dialog, 150), "Haifa");
        ClickItem(dialog, 473);
        SetMapCentre(kDefaultCentreLat + 9000, kDefaultCentreLon);  // as "Go to" in a list of alarms does
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdNewTag);
    ASSERT_EQ(gPlaceTags.size(), 1u);
    EXPECT_EQ(gPlaceTags[0].latitude, At(10, 0).lat);
    EXPECT_EQ(gPlaceTags[0].placeClass, kTown);
    EXPECT_NE(MapPixels(), before);

    ZoomMapTo(100'000);
    const auto withoutTowns = MapPixels();
    GiveCommand(kCmdPlaceTags);
    EXPECT_EQ(MapPixels(), withoutTowns);
    ZoomMapTo(kDefaultMapScale);

    for (int tag = 2; tag <= 10; ++tag) {
        AddPlaceTag(At(tag * 100, 0).lat, kDefaultCentreLon, "Place" + std::to_string(tag), kMainCity);
        EXPECT_EQ(GetFileInfo("tags.db").value().size, 4 + tag * 17);
    }

    // What is on the disk after a deletion must be right by itself, as after a crash.
    Mark(At(10, 0));
    AnswerNextMessageBox(IDYES);
    GiveCommand(kCmdDeleteTag);
    EXPECT_EQ(MessageBoxTexts().back(), "Delete the tag Haifa?");
    AddPlaceTag(0, 0, "Other", kTown);
    LoadPlaceTags();
    ASSERT_EQ(gPlaceTags.size(), 10u);
    EXPECT_EQ(PlaceTagName(gPlaceTags[1]), "Place2");
    EXPECT_EQ(PlaceTagName({.nameOffset = 1'000'000}), "");
}

TEST(StreetSigns, ComeAndGoWithTheirSwitch) {
    InstallSmallTown();
    RunningProgram program;
    EXPECT_FALSE(IsCommandEnabled(kCmdStreetSigns));
    Mark(At(1000, 0));
    for (int attempt = 0; attempt < 3; ++attempt) GiveCommand(kCmdAddStreetSign);
    EXPECT_EQ(MessageBoxTexts().size(), 2u);

    Mark(At(0, 0));
    GiveCommand(kCmdAddStreetSign);
    AddStreetSign(At(600, 0).lat, kDefaultCentreLon, "Two\nlines");
    AddStreetSign(At(300, 0).lat, kDefaultCentreLon, std::string(150, 'x'));
    ASSERT_EQ(gStreetSigns.size(), 3u);
    EXPECT_EQ(gStreetSigns[0].text, "Main");
    EXPECT_EQ(gStreetSigns[2].text.size(), 99u);
    EXPECT_TRUE(IsCommandEnabled(kCmdStreetSigns) && IsCommandChecked(kCmdStreetSigns));

    GiveCommand(kCmdZoomToSigns);
    EXPECT_LT(gMapScale, kDefaultMapScale / 2);
    for (const StreetSign& sign : gStreetSigns) {
        const POINT pixel = MapPixelOf(sign.point.lat, sign.point.lon);
        EXPECT_TRUE(pixel.y > 0 && pixel.y < gViewHeight && IsShownNear(RGB(0, 0, 0), pixel, 16)) << sign.text;
    }
    Screenshot(gMainWindow, "street-signs");

    DeleteStreetSignAt(At(300, 0).lat, kDefaultCentreLon, std::string(150, 'x'));
    Mark(At(0, 0));
    WhenDialogOpens("DELETESIGN", [](HWND dialog) { ClickItem(dialog, IDOK); });
    GiveCommand(kCmdDeleteStreetSigns);
    ASSERT_EQ(gStreetSigns.size(), 1u);
    EXPECT_EQ(gStreetSigns[0].text, "Two\nlines");
    GiveCommand(kCmdDeleteStreetSigns);
    EXPECT_TRUE(gStreetSigns.empty());
    EXPECT_FALSE(IsCommandEnabled(kCmdStreetSigns));

    AddStreetSign(0, 1000, "East");
    AddStreetSign(0, kFullTurn - 1000, "West");
    GiveCommand(kCmdZoomToSigns);
    EXPECT_EQ(gMapCentreLon, 0);
    EXPECT_LT(gMapScale, kDefaultMapScale);
}

}  // namespace

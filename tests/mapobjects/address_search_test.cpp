// Finding addresses on maps of both versions: as a request, and in the dialogs.
#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "model/options.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "search/geocode.h"
#include "search/typed_address.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "tests/support/program.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int32_t kLat = 3'600'000, kLon = 7'200'000;  // 10 N, 20 E

TownBlock Block(const char* name, const char* city, GeoPoint from, GeoPoint to, uint32_t firstHouse = 1) {
    return {.name = name,
            .houses = {HouseRange{firstHouse, firstHouse + 10}, {firstHouse + 1, firstHouse + 11}},
            .cities = {city, city},
            .postalCodes = {"12345", "12345"},
            .points = {{kLat + from.lat, kLon + from.lon}, {kLat + to.lat, kLon + to.lon}}};
}

// Main runs east through both cities and crosses Elm St in Ash and Old Elm Rd in Birch.
void InstallTowns(int version) {
    InstallMap(
        {{Block("Main", "Birch", {0, 1000}, {0, 2000}, 21), Block("Main", "Ash", {0, 0}, {0, 1000}),
          Block("Main St", "Ash", {3000, 0}, {3000, 1000}), Block("Elm St", "Ash", {0, 0}, {1000, 0}),
          Block("Old Elm Rd", "Birch", {0, 2000}, {1000, 2000}), Block("Saint Ann", "Birch", {5000, 0}, {5000, 900}),
          Block("Stone Ln", "Ash", {6000, 0}, {6000, 900}), Block("1st Elm Way", "Ash", {7000, 0}, {7000, 900})},
         {}},
        "north", version);
    InstallMap({{Block("Mill Rd", "Cedar", {9000, 0}, {9000, 900})}, {}}, "north2", version);
}

GeoPoint Mark() {
    return {gMapCentreLat - kLat, gMapCentreLon - kLon};
}

void InAddressDialog(const std::function<void(HWND)>& user) {
    WhenDialogOpens("DLGADDRESS", [&](HWND dialog) {
        user(dialog);
        EndDialog(dialog, 0);
    });
    GiveCommand(kCmdGoToAddress);
}

Texts DroppedNames(HWND dialog, int combo) {
    SetFocus(GetDlgItem(dialog, combo));
    PressKey(VK_F4);
    RunFor(300);
    const Texts names = ItemTexts(dialog, combo);
    PressKey(VK_ESCAPE);
    return names;
}

class AddressSearch : public testing::TestWithParam<int> {
protected:
    const bool version3 = (InstallTowns(GetParam()), GetParam() == 3);
    RunningProgram program;
};
INSTANTIATE_TEST_SUITE_P(OnBothVersions, AddressSearch, testing::Values(2, 3));

TEST_P(AddressSearch, AnswersRequests) {
    InstallMap(
        {{Block("Pine Rd", "Cedar Hill", {7000, 0}, {7000, 900}), Block("Pine Rd", "Cedar", {8000, 0}, {8000, 900})},
         {}},
        "hills", GetParam());
    LoadVectorMapList();
    const char* const corner = "0,100000.00,200000.00";
    const std::array<const char*, 3> cases[] = {
        // request, answer of version 2, of version 3 when it differs
        {"Main", "-10"},
        {"/s Main", "-11"},
        {"/t north", "-11"},
        {"/s Main /t south", "-11"},
        {"/S main /X Elm St /T NORTH /", corner},
        {"/s Main/x Elm St/# 7/n 3/t north/r 0", corner},
        {"/s Main /x 0 /# 21 /t north", "0,100000.25,200010.00"},
        {"/# 21 /s Main /x Elm St /c Birch /t north", "0,100000.25,200010.00"},
        {"/s Main /x Elm St /t north /r 0.5", "100000.00,200000.00,95933.86,195933.46,100026.14,200026.54"},
        {"/s Mill Rd /t north", "-3"},
        {"/s Ma /t north", "-13", "-3"},
        {"/s Main /x El /t north", corner, "-4"},
        {"/s Main /x S /t north", "-14", "-4"},
        {"/s Main /x Zoo /t north", "-4"},
        {"/s Main /x Stone Ln /t north", "-9"},
        {"/s Elm St /c Birch /t north", "-6"},
        {"/s Main /# 21 /c Ash /t north", "-8"},
        {"/s Pine Rd /c cedar /t hills", "0,100120.00,200000.00"},
    };
    for (const auto& [request, answer, ofVersion3] : cases)
        EXPECT_EQ(GeocodeAddressString(request), version3 && ofVersion3 ? ofVersion3 : answer) << request;
    if (!version3) {
        gVectorMapList.push_back(gVectorMapList[1]);  // as with another legend for other scales
        EXPECT_EQ(GeocodeAddressString("/s Mill /t north2"), "0,100130.00,200000.00");
        EXPECT_EQ(MatchStreetName("S", "north", {}, "LN").first.name, "Stone Ln");
    }
}

TEST_P(AddressSearch, ListsStreetsAndCitiesThatFitTheOtherFields) {
    ReplaceFile("aliases", "st saint\r\nelm nothing\r\nST\told_elm\r\n Old\r\n");
    InAddressDialog([](HWND dialog) {
        ChooseRow(dialog, kMapField, 0);
        TypeInto(dialog, kStreetField, "ELM");
        EXPECT_EQ(DroppedNames(dialog, kStreetField), (Texts{"Elm St", "Old Elm Rd"}));
        TypeInto(dialog, kCityField, "Birch");
        EXPECT_EQ(DroppedNames(dialog, kStreetField), (Texts{"Old Elm Rd", "Elm St"}));
        TypeInto(dialog, kStreetField, "Old Elm Rd");
        EXPECT_EQ(DroppedNames(dialog, kCityField), (Texts{"Birch", "Ash"}));
        EXPECT_EQ(GetDlgItemText(dialog, kCityField), "Birch");
        TypeInto(dialog, kCityField, "");

        ClickItem(dialog, kPartialNamesField);
        ClickItem(dialog, 102);
        TypeInto(dialog, kStreetField, "st");
        EXPECT_EQ(GetDlgItemText(dialog, kStreetField), "Stone Ln");
        PressKey(VK_BACK);
        EXPECT_EQ(GetDlgItemText(dialog, kStreetField), "St");
        EXPECT_EQ(DroppedNames(dialog, kStreetField), (Texts{"Stone Ln", "Saint Ann", "Old Elm Rd"}));
        TypeInto(dialog, kCrossStreetField, "e");
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kHouseField)));

        // A request that is served meanwhile does not disturb the list.
        PressKey(VK_F4);
        GeocodeAddressString("/s Mill Rd /t north2");
        RunFor(300);
        EXPECT_EQ(ItemTexts(dialog, kCrossStreetField), (Texts{"Elm St", "Old Elm Rd"}));
        PressKey(VK_DOWN), PressKey(VK_DOWN), PressKey(VK_RETURN);
        EXPECT_EQ(GetDlgItemText(dialog, kCrossStreetField), "Old Elm Rd");
    });
}

TEST_P(AddressSearch, GoesToTheAddressAndRemembersIt) {
    gVectorMapList[0].showTo = 1;
    InAddressDialog([](HWND dialog) {
        ClickItem(dialog, IDOK);
        TypeInto(dialog, kStreetField, "Main");
        ClickItem(dialog, IDOK);
        ChooseRow(dialog, kMapField, 0);
        TypeInto(dialog, kHouseField, "99");
        ClickItem(dialog, IDOK);
        TypeInto(dialog, kHouseField, "21");
        TypeInto(dialog, kLocationNameField, "A,B");
        ClickItem(dialog, IDOK);
        TypeInto(dialog, kLocationNameField, "A B");
        CheckDlgButton(dialog, kZoomToMapField, true);
        ClickItem(dialog, IDOK);
    });
    ASSERT_EQ(MessageBoxTexts().size(), 4u);
    EXPECT_EQ(MessageBoxTexts()[3], "A name cannot hold a comma or a semicolon.");
    EXPECT_EQ(MessageBoxTexts()[0], "Please choose a map and enter a street.");
    EXPECT_EQ(MessageBoxTexts()[1], "Please choose a map first.");
    EXPECT_EQ(Mark(), (GeoPoint{25, 1000}));
    EXPECT_EQ(gMapScale == 1600, !version3);
    EXPECT_TRUE(ReadWholeFile("custom.loc").value_or("").starts_with("A B,3600025,7201000,"));
    const AlertRegion* region = FindAlertRegionByName("A B");
    ASSERT_TRUE(region);
    EXPECT_NEAR(region->Radius(), 75, 1);

    gVectorMapList[1].box.south = -kPoleLatitude;  // as that of the whole world
    InAddressDialog([](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, kMapField), Texts{"north"});
        EXPECT_EQ(GetDlgItemText(dialog, kMapField) + GetDlgItemText(dialog, kHouseField), "north21");
        TypeInto(dialog, kCrossStreetField, "Old Elm Rd");
        PressKey(VK_RETURN);
    });
    EXPECT_EQ(Mark(), (GeoPoint{0, 2000}));
}

TEST(AddressDialog, TheStartOfAStreetIsNotShownForAHouseNumberWithALetter) {
    InstallTowns(2);
    RunningProgram program;
    for (const auto& [house, place] :
         {std::pair{"21A", GeoPoint{25, 1000}}, {"A", GeoPoint{25, 1000}}, {"", {0, 1000}}}) {
        InAddressDialog([house](HWND dialog) {
            ChooseRow(dialog, kMapField, 0);
            TypeInto(dialog, kStreetField, "Main");
            TypeInto(dialog, kHouseField, house);
            ClickItem(dialog, IDOK);
        });
        EXPECT_EQ(Mark(), place) << house;
    }
    EXPECT_EQ(MessageBoxTexts().size(), 1u);
}

TEST(AddressDialog, AMapOfTheSameNameInAnotherFolderKeepsItsStreetsToItself) {
    InstallTowns(2);
    RunningProgram program;
    CreateDirectory("south");
    for (const char* extension : {".idx", ".cst", ".ccr", ".nam", ".lnk"})
        CopyFile(gVectorMapList[1].path + extension, std::string("south/north") + extension);
    gVectorMapList[1].path = "south/north";
    InAddressDialog([](HWND dialog) {
        ChooseRow(dialog, kMapField, 1);
        EXPECT_EQ(DroppedNames(dialog, kStreetField), Texts{"Mill Rd"});
        TypeInto(dialog, kStreetField, "Main");
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(MessageBoxTexts(), Texts{"No streets by that name"});
}

TEST(SavedLocations, ATakenOrReservedNameIsRefusedBeforeAnythingIsWritten) {
    InstallTowns(3);
    RunningProgram program;
    for (const char* name : {"Warehouse 1, N", "Warehouse 2", kLockRegionName}) {
        InAddressDialog([&](HWND dialog) {
            ChooseRow(dialog, kMapField, 0);
            TypeInto(dialog, kStreetField, "Main");
            TypeInto(dialog, kLocationNameField, name);
            ClickItem(dialog, IDOK);
        });
    }
    EXPECT_EQ(MessageBoxTexts(), Texts(2, "This name is taken."));
    ASSERT_EQ(AlertRegions().size(), 1u);
    EXPECT_EQ(AlertRegions()[0].Pattern(), 200) << "nothing hides the street";
    const std::string saved = ReadWholeFile("custom.loc").value();
    EXPECT_TRUE(std::ranges::count(saved, '\n') == 1 && saved.starts_with("Warehouse 1  N,")) << saved;
}

TEST(BuildingRanges, AStarListsTheNumbersOfTheStreet) {
    InstallTowns(3);
    RunningProgram program;
    WhenDialogOpens("BUILDINGRANGES", [](HWND ranges) {
        EXPECT_FALSE(IsWindowVisible(FindDialog("DLGADDRESS")));
        ClickItem(ranges, IDCANCEL);
    });
    InAddressDialog([](HWND dialog) {
        ChooseRow(dialog, kMapField, 0);
        TypeInto(dialog, kStreetField, "Main");
        TypeInto(dialog, kHouseField, "*");
        ClickItem(dialog, IDOK);
        EXPECT_TRUE(IsWindowVisible(dialog));
        EXPECT_FALSE(IsWindowEnabled(gMainWindow));
        WhenDialogOpens("BUILDINGRANGES", [](HWND ranges) {
            const Texts rows = ItemTexts(ranges, 155);
            EXPECT_EQ(rows.size(), 4u);
            EXPECT_EQ(rows.at(2), "1-11\tAsh\tAsh\t12345\t12345");  // Birch has the lower code
            ChooseRow(ranges, 155, 2);
            ClickItem(ranges, IDOK);
        });
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(Mark(), (GeoPoint{0, 0}));
}

TEST(ZoomToShowMap, GoesToTheNearestEndOfTheRange) {
    RunningProgram program;
    gDistanceUnit = 'K';
    for (const auto& [from, to] : {std::pair{500.0, 2000.0}, {3000, 3000}, {50'000, 10'000}}) {
        ZoomMapTo(from);
        EXPECT_EQ(ZoomToShowMap(RasterMapEntry{"", "", {}, 2, 10}), from != to);
        EXPECT_EQ(gMapScale, to);
    }
}

TEST(LatLonDialog, TakesOnlyPositionsOnEarth) {
    RunningProgram program;
    WhenDialogOpens("DlgLatLon", [](HWND dialog) {
        for (const auto& [lat, lon] :
             {std::pair{"", ""}, {"91N", "20E"}, {"10E", "20E"}, {"10N", "20S"}, {"1030s ", "20.5W"}}) {
            TypeInto(dialog, 501, lat);
            TypeInto(dialog, 504, lon);
            ClickItem(dialog, IDOK);
        }
    });
    GiveCommand(kCmdGoToLatLon);
    const std::string bad = "Don't understand latitude";
    EXPECT_EQ(MessageBoxTexts(), (Texts{bad, bad, bad, "Don't understand longitude"}));
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), (GeoPoint{-3'780'000, kFullTurn - 7'380'000}));
}

}  // namespace

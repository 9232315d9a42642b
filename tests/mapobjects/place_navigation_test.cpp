// Going to a city or a site, and renaming a city.
#include <gtest/gtest.h>

#include "samples/mapwriter/map_writer.h"
#include "shell/ui/scale.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "tests/support/map_objects.h"
#include "tests/support/unit.h"

namespace {

constexpr int32_t kLat = 3'600'000, kLon = 7'200'000;

void InstallTwoMaps(int version) {
    const TownBlock street{
        .name = "Main", .cities = {"Ash", "Ash"}, .points = {{kLat, kLon}, {kLat + 9000, kLon + 9000}}};
    const TownArea park{AreaKind::Park, "Oak Park", {{kLat, kLon}, {kLat + 400, kLon}, {kLat + 400, kLon + 800}}};
    InstallMap({{street}, {park}}, "north", version);
    InstallMap({{{.name = "Far", .points = {{kLat / 2, kLon}, {kLat / 2 + 900, kLon + 900}}}}, {}}, "south", version);
    InstallPlaces({{"city", "Birch", {kLat + 100, kLon + 100}},
                   {"town", "Ash", {kLat + 5000, kLon + 5000}},
                   {"town", "Elsewhere", {kLat * 2, kLon}}});
}

void InDialog(int command, const char* name, const std::function<void(HWND)>& user) {
    WhenDialogOpens(name, user);
    GiveCommand(command);
}

class PlaceNavigation : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(BothVersions, PlaceNavigation, testing::Values(2, 3));

TEST_P(PlaceNavigation, GoesToACityAWholeMapAndASite) {
    InstallTwoMaps(GetParam());
    RunningProgram program;
    InDialog(kCmdGoToCity, "SELECTMAP", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 207), (Texts{" ALL", "maps"}));
        TypeInto(dialog, 156, "b");
        EXPECT_EQ(GetDlgItemText(dialog, 156), "Birch");
        EXPECT_EQ(ItemTexts(dialog, 156), (Texts{"Entire State", "Ash", "Birch"}));
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(MarkedPoint(), (GeoPoint{kLat + 100, kLon + 100}));
    EXPECT_NEAR(gMapScale, 8045, 50);
    InDialog(kCmdGoToCity, "SELECTMAP", [](HWND dialog) {
        ChooseRow(dialog, 172, 1);
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(MarkedPoint(), MiddleOfBox(gVectorMapList[1].box));

    InDialog(kCmdGoToSite, "GETTOLNDMRK", [](HWND dialog) {
        ClickItem(dialog, IDOK);
        ChooseRow(dialog, 172, 0);
        TypeInto(dialog, 150, "Elm");
        ClickItem(dialog, IDOK);
        TypeInto(dialog, 150, "oak");
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(MessageBoxTexts(), (Texts{"Please choose a map first.", "I can't find that site."}));
    EXPECT_EQ(MarkedPoint(), (GeoPoint{kLat + 200, kLon + 400}));
}

TEST_P(PlaceNavigation, ARenamedCityShowsAtOnce) {
    InstallTwoMaps(GetParam());
    RunningProgram program;
    ShowMapPoint(0, 0);
    GiveCommand(kCmdReplaceCity);
    EXPECT_EQ(TakeNote(), "No city name is known at this place.");
    ShowMapPoint(kLat + 5000, kLon + 5000);
    const std::string longest = "New" + std::string(48, 'x');
    for (const std::string& name : {std::string("-x"), longest + "yyy"}) {
        InDialog(kCmdReplaceCity, "REPLACECITY", [&](HWND dialog) {
            EXPECT_EQ(GetDlgItemText(dialog, 471), "Ash");
            SetDlgItemText(dialog, 150, name);
            ClickItem(dialog, IDOK);
        });
    }
    EXPECT_EQ(MessageBoxTexts(), Texts{"The replacement city name should not be blank or non-alphabetic."});
    EXPECT_NE(GetWindowText(gStatusLine).find(longest + ','), std::string::npos) << GetWindowText(gStatusLine);
}

TEST(PlaceNavigationWithoutMaps, SaysSo) {
    RunningProgram program;
    GiveCommand(kCmdGoToCity);
    GiveCommand(kCmdStreetLegend);
    EXPECT_EQ(MessageBoxTexts(), (Texts{"There are no maps to choose from.", "No map - No legend"}));
}

}  // namespace

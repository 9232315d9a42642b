// Landmarks on the map, their two dialogs, and the places of the sample town.
#include "mapobjects/places/landmarks.h"

#include <gtest/gtest.h>

#include "mapobjects/places/tags.h"
#include "model/options.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tests/support/folders.h"
#include "tests/support/program.h"

namespace {

using Texts = std::vector<std::string>;

constexpr GeoPoint kWell{kDefaultCentreLat + 2000, kDefaultCentreLon + 2000};

void InstallWell(uint8_t type) {
    InstallPictureLibraries(SourcePath("samples/symbols"));
    ReplaceFile("types.poi",
                " 9 9 9 0 0 9 0 0 a comment\r\n5 10 2 0 ff 4 0 ff0000 Deep wells \r\n6 1 1\r\n7 1 1 0 0 1 0 0\r\n");
    SaveRecordTable<LandmarkRecord>({{kWell.lat, kWell.lon, "Well", type}}, "landmark.poi");
}

COLORREF ColourOfWell(char unit, double metres) {
    gDistanceUnit = unit;
    ZoomMapTo(metres);
    PumpMessages();
    const POINT pixel = MapPixelOf(kWell.lat, kWell.lon);
    const HDC dc = GetDC(gMainWindow);
    const COLORREF colour = GetPixel(dc, pixel.x, pixel.y);
    ReleaseDC(gMainWindow, dc);
    return colour;
}

TEST(Landmarks, TheWidthOfTheMapChoosesTheSymbol) {
    InstallWell(99);  // no such type: drawn as the first
    RunningProgram program;
    GiveCommand(kCmdShowLandmarks);
    EXPECT_EQ(ColourOfWell('K', 3999), RGB(255, 0, 0));
    EXPECT_EQ(ColourOfWell('K', 4000), RGB(0, 0, 255));
    EXPECT_EQ(ColourOfWell('K', 10'000), kMapBackground);
    EXPECT_EQ(ColourOfWell('M', 15'999), RGB(0, 0, 255));
    EXPECT_EQ(ColourOfWell('M', 16'000), kMapBackground);
    GiveCommand(kCmdShowLandmarks);
    EXPECT_EQ(ColourOfWell('K', 3999), kMapBackground);
}

TEST(Landmarks, ThoseBesideAMapComeWithIt) {
    InstallSampleTown();
    InstallWell(5);
    MoveFile("landmark.poi", "maps/LandMark.poi");
    RunningProgram program;
    GiveCommand(kCmdShowLandmarks);
    EXPECT_EQ(ColourOfWell('K', 3000), RGB(255, 0, 0));
    WhenDialogOpens("GOTOPOINTLANDMARK", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 172), Texts{"town"});
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdGoToLandmark);
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), kWell);
}

// In the first row, under the header.
void ClickCell(HWND dialog, int header) {
    RECT box{};
    GetWindowRect(GetDlgItem(dialog, header), &box);
    POINT point{(box.left + box.right) / 2, 0};
    ScreenToClient(GetDlgItem(dialog, 155), &point);
    Click(GetDlgItem(dialog, 155), {point.x, 10});
}

class LandmarkTypes : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(InBothLanguages, LandmarkTypes, testing::Bool());

TEST_P(LandmarkTypes, AClickOnACellEditsIt) {
    InstallWell(7);
    RunningProgram program({.hebrew = GetParam()});
    ShowMapPoint(kWell.lat, kWell.lon);
    WhenDialogOpens("POINTLEGEND", [](HWND dialog) {
        EXPECT_EQ(SendDlgItemMessage(dialog, 155, LB_GETCURSEL), 1);
        const auto type = [&](int header, const char* editor, int field, const char* text, int button) {
            WhenDialogOpens(editor, [=](HWND open) { TypeInto(open, field, text), ClickItem(open, button); });
            ClickCell(dialog, header);
        };
        type(1268, "DESCRIPTION", 1215, "Springs, hot", IDOK);
        type(1269, "THRESHOLD", 1274, "", IDOK);
        type(1270, "THRESHOLD", 1274, "8", IDCANCEL);
        type(1272, "THRESHOLD", 1274, "6", IDOK);
        WhenDialogOpens("SYMBOL", [](HWND editor) {
            ChooseRow(editor, 140, 3);
            ChooseRow(editor, 308, 1);
            ClickItem(editor, IDOK);
        });
        ClickCell(dialog, 1273);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdLandmarkLegend);
    EXPECT_EQ(ReadWholeFile("types.poi"), "5 65535 2 0 ff 6 3 ffffff Springs, hot\r\n7 1 1 0 0 1 0 0 \r\n");
    EXPECT_EQ(gLandmarkTypes.at(0).displayRange, 65535);
}

TEST(Landmarks, WithoutTypesTheDialogsDoNotOpen) {
    RunningProgram program;
    GiveCommand(kCmdGoToLandmark);
    GiveCommand(kCmdLandmarkLegend);
    EXPECT_EQ(MessageBoxTexts(), Texts{"The Point Landmark Types list is empty"});
}

TEST(Landmarks, ThoseOfTheSampleTownCanBeGoneTo) {
    for (int time = 0; time < 2; ++time) InstallPlaces(SampleTown().places);
    RunningProgram program;
    EXPECT_EQ(PlaceTagName(*FindNearestPlaceTag(14'713'700, 102'971'300)), "Alderford");
    WhenDialogOpens("GOTOPOINTLANDMARK", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 172), Texts{"Data folder"});
        ChooseRow(dialog, 1409, 4);
        EXPECT_EQ(ItemTexts(dialog, 155), Texts{"Fleet Depot"});
        DoubleClickRow(dialog, 155, 0);
    });
    GiveCommand(kCmdGoToLandmark);
    EXPECT_EQ(gMapCentreLat, 14'710'536);
}

}  // namespace

// Zooming, panning, marking and measuring on the main map, and the maps that it shows.
#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "base/byte_writer.h"
#include "mapobjects/places/labels.h"
#include "mapobjects/points/named_points.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/main_window/toggles.h"
#include "shell/ui/notes.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/panel.h"

namespace {

GeoPoint PlaceAt(int x, int y) {
    return MapPointAt({x, y});
}

bool IsInTheMiddle(GeoPoint place) {
    const POINT pixel = MapPixelOf(place.lat, place.lon);
    return std::abs(pixel.x - gViewWidth / 2) <= 1 && std::abs(pixel.y - gViewHeight / 2) <= 1;
}

std::string Readout() {
    return GetDlgItemText(gToolBarWindow, kWidthAcross) + " " + GetDlgItemText(gToolBarWindow, kUnitAcross);
}

// Only the file that places a raster map: 1,000 by 1,000 pixels of 10 units.
void PlaceRasterMap(const std::string& name, int32_t north, int32_t west) {
    ByteWriter place;
    place.F64(10).F64(10).U32(north).U32(west).U32(0).U16(1000).U16(1000);
    ReplaceFile(name + ".def", AsText(place.bytes));
}

TEST(MapScale, IsChangedWithoutTakingTheKeyboardFromAFieldOfThePanel) {
    RunningProgram program;
    ShowWindow(gTrackControlsWindow, SW_SHOWNA);
    ShowDlgItem(gTrackControlsWindow, kMessageField, true);
    TypeInto(gTrackControlsWindow, kMessageField, "Go");
    ClickItem(gToolBarWindow, kToolZoomIn);
    InjectText(" to");
    PumpMessages();
    ChooseRow(gToolBarWindow, kScaleList, 6);
    InjectText(" town");
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "Go to town");
}

TEST(MapScale, FollowsButtonsListAndLimits) {
    RunningProgram program;
    ChooseRow(gToolBarWindow, kScaleList, 6);
    EXPECT_EQ(gMapScale, 1600);
    EXPECT_EQ(Readout(), "1.00 Miles Across");

    ClickItem(gToolBarWindow, kToolZoomIn);
    EXPECT_EQ(Readout(), "0.50 Miles Across");
    PressKey('U', MK_CONTROL);
    EXPECT_EQ(gMapScale, 1600);

    ZoomMapTo(10);
    EXPECT_EQ(Readout(), "30 Meters Across");
    ZoomMapTo(16894.5);
    EXPECT_TRUE(IsCommandEnabled(kCmdStreetNames));
    ZoomMapTo(16895);
    EXPECT_FALSE(IsCommandEnabled(kCmdStreetNames));
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(gToolBarWindow, kToolStreetNames)));
    ZoomMapTo(1e300);
    EXPECT_EQ(GetDlgItemText(gToolBarWindow, kScaleBar), "1, 250 Miles");
    PumpMessages();
}

TEST(MapScale, TheWheelKeepsThePlaceUnderThePointer) {
    RunningProgram program;
    PressKey(VK_RIGHT);
    const GeoPoint place = PlaceAt(900, 150);
    InjectMouse(gMainWindow, WM_MOUSEWHEEL, {900, 150}, 0, WHEEL_DELTA);
    PumpMessages();
    EXPECT_EQ(gMapScale, kDefaultMapScale / 2);
    EXPECT_NEAR(MapPixelOf(place.lat, place.lon).x, 900, 2);
    EXPECT_NEAR(MapPixelOf(place.lat, place.lon).y, 150, 2);
}

TEST(MapScale, TheBarIsTrueToTheMapAndCanBeDragged) {
    RunningProgram program;
    ZoomMapTo(4000);
    const HWND bar = GetDlgItem(gToolBarWindow, kScaleBar);
    EXPECT_NEAR(std::stoi(GetWindowText(bar)), MetresToPixels(gMainView, gViewWidth, gViewHeight, 1600), 1);

    InjectMouse(bar, WM_LBUTTONDOWN, {200, 5});
    InjectMouse(bar, WM_MOUSEMOVE, {-40, 5});
    PumpMessages();
    EXPECT_EQ(GetWindowText(bar), "10, 1 Miles");
    EXPECT_EQ(gMapScale, 4000);
    InjectMouse(bar, WM_LBUTTONUP, {100, 5});
    PumpMessages();
    EXPECT_DOUBLE_EQ(gMapScale, 1600.0 * (gViewWidth - 1) / 100);
}

TEST(MapScale, TheFactorStepsByQuartersAndIsNeverZero) {
    RunningProgram program;
    WhenDialogOpens("ZOOMFACTOR", [](HWND dialog) {
        const std::tuple<const char*, int, const char*> steps[] = {
            {"1.10", 107, "1.10"}, {"9.99", 106, "9.99"}, {"2.30", 106, "2.50"}, {"2.30", 107, "2.25"}};
        for (const auto& [typed, arrow, shown] : steps) {
            TypeInto(dialog, 102, typed);
            ClickItem(dialog, arrow);
            EXPECT_EQ(GetDlgItemText(dialog, 102), shown);
        }
        const HWND up = GetDlgItem(dialog, 106);
        InjectMouse(up, WM_LBUTTONDOWN, {2, 2});
        RunFor(600);
        InjectMouse(up, WM_MOUSEMOVE, {-50, 2});
        InjectMouse(up, WM_LBUTTONUP, {-50, 2});
        PumpMessages();
        EXPECT_EQ(GetDlgItemText(dialog, 102), "2.75");
        ClickItem(dialog, 107);
        EXPECT_EQ(GetDlgItemText(dialog, 102), "2.50") << "the first click after an arrow was left while held";

        TypeInto(dialog, 102, "0");
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdZoomFactor);
    EXPECT_EQ(gZoomFactor, 2.0);
}

TEST(MapView, PansByKeysAndEdgesAndKeepsTheMarkInSight) {
    RunningProgram program;
    Click(gMainWindow, {gViewWidth - 100, 100});
    const GeoPoint mark = PlaceAt(gViewWidth - 100, 100), east = PlaceAt(gViewWidth, gViewHeight / 2);
    PressKey(VK_RIGHT);
    EXPECT_TRUE(IsInTheMiddle(east));
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), mark);

    const GeoPoint southWest = PlaceAt(0, gViewHeight);
    Click(gMainWindow, {50, gViewHeight - 5});
    EXPECT_TRUE(IsInTheMiddle(southWest));
    EXPECT_TRUE(IsInTheMiddle({gMapCentreLat, gMapCentreLon}));

    Drag(gMainWindow, {200, 200}, {5, 200});
    EXPECT_TRUE(IsInTheMiddle(southWest));

    const GeoPoint bottomRow = PlaceAt(10, gViewHeight), rightOfView = PlaceAt(gViewWidth, 10);
    EXPECT_FALSE(ShowMapPoint(bottomRow.lat, bottomRow.lon));
    EXPECT_TRUE(ShowMapPoint(rightOfView.lat, rightOfView.lon));
}

TEST(MapView, AZoomDoesNotUndoAPan) {
    RunningProgram program;
    for (const UINT key : {VK_UP, VK_RIGHT, VK_DOWN, VK_LEFT}) {
        PressKey(key);
        const GeoPoint middle = PlaceAt(gViewWidth / 2, gViewHeight / 2);
        ClickItem(gToolBarWindow, kToolZoomOut);
        EXPECT_TRUE(IsInTheMiddle(middle)) << key;
    }
}

TEST(MapView, StaysWhereItIsWhenAPanelChangesItsSize) {
    RunningProgram program;
    Click(gMainWindow, {100, 100});
    const GeoPoint middle = MiddleOfMap();
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"information window", [] { GiveCommand(kCmdStatusPanel); }},
        {"history view", [] { ChooseStatusFilter(kHistoryStatusEntry); }},
        {"live view", [] { ChooseStatusFilter(0); }},
        {"wider list", [] { SetTrackListWidth(300); }},
    };
    for (const auto& [what, change] : changes) {
        const int width = gViewWidth, height = gViewHeight;
        change();
        EXPECT_TRUE(gViewWidth != width || gViewHeight != height) << what;
        EXPECT_TRUE(IsInTheMiddle(middle)) << what;
    }
}

TEST(MapView, ExplainsWhatThePointerRestsOn) {
    RunningProgram program;
    InjectMouse(gMainWindow, WM_MOUSEMOVE, {50, 5});
    RunTicks(15);
    EXPECT_EQ(GetCursor(), gEdgePanCursors[kNorthWest]);
    EXPECT_FALSE(gPostItWindow);
    RunTicks(10);
    EXPECT_TRUE(gPostItWindow);
    InjectMouse(gMainWindow, WM_MOUSEMOVE, {200, 200});
    RunTicks(2);
    EXPECT_FALSE(gPostItWindow);

    for (int button : {kToolZoomIn, kToolMeasure}) {
        InjectMouse(GetDlgItem(gToolBarWindow, button), WM_MOUSEMOVE, {9, 9});
        RunTicks(button == kToolZoomIn ? 12 : 2);
        EXPECT_TRUE(gPostItWindow) << button;
    }

    InjectMouse(gMainWindow, WM_MOUSEMOVE, {50, 5});
    RunTicks(100);
    EXPECT_TRUE(gPostItWindow);
    const RECT map = ScreenRectOf(gMainWindow);
    CreateWindow("STATIC", "Alarm", WS_POPUP | WS_VISIBLE, map.left, map.top, 200, 200, gMainWindow);
    RunTicks(1);
    EXPECT_FALSE(gPostItWindow) << "a window has opened under the pointer";
}

TEST(MapView, TheZoomToolEndsWhenAnotherTakesItsPlace) {
    RunningProgram program;
    ClickItem(gToolBarWindow, kToolZoomArea);
    Click(gMainWindow, {300, 300});
    EXPECT_EQ(gMapScale, kDefaultMapScale / 2);
    ClickItem(gToolBarWindow, kToolZoomOut);
    EXPECT_FALSE(IsMouseToolWaiting());

    GiveCommand(kCmdZoomToRectangle);
    EXPECT_FALSE(IsCommandEnabled(kCmdZoomToRectangle));
    PressKey(VK_ESCAPE);
    EXPECT_TRUE(IsCommandEnabled(kCmdZoomToRectangle));

    GiveCommand(kCmdZoomToRectangle);
    BeginMouseTool(LineToolProc, nullptr, LoadCursor(IDC_CROSS));
    Drag(gMainWindow, {200, 200}, {300, 300});
    EXPECT_TRUE(IsCommandEnabled(kCmdZoomToRectangle));
}

TEST(MapView, AddsUpTheClickedWay) {
    RunningProgram program({.hebrew = true});
    ZoomMapTo(gViewWidth * 2.0);
    Click(gMainWindow, {100, 300});
    ClickItem(gToolBarWindow, kToolMeasure);
    const HWND window = FindDialog("PATHDISTANCE");
    Click(gMainWindow, {700, 300});
    Click(gMainWindow, {700, 200});
    EXPECT_EQ(GetDlgItemText(window, 371), "201 m.");
    EXPECT_EQ(GetDlgItemText(window, 373), "1.41 km.");
    ClickItem(window, 366);
    EXPECT_EQ(GetDlgItemText(window, 373), "0 m.");
}

TEST(MapPainting, DrawsTheBaseMapOnlyWhenItHasChanged) {
    InstallSampleTown();
    RunningProgram program;
    int streetPixels = 0;
    for (int x = 100; x < gViewWidth - 100; x += 10) streetPixels += ShownPixel(gMainWindow, x, 200) != kMapBackground;
    EXPECT_GT(streetPixels, 3);

    int baseDrawings = 0;
    SetPaintLayer(Layer::Landmarks, [&](HDC, const RECT&) { ++baseDrawings; });
    const COLORREF before = ShownPixel(gMainWindow, 300, 200);
    Click(gMainWindow, {300, 200});
    EXPECT_NE(ShownPixel(gMainWindow, 300, 200), before);
    Click(gMainWindow, {400, 300});
    EXPECT_EQ(ShownPixel(gMainWindow, 300, 200), before);
    RedrawMap();
    PumpMessages();
    EXPECT_EQ(baseDrawings, 0);
    GiveCommand(kCmdStreetNames);
    EXPECT_EQ(baseDrawings, 1);
}

TEST(MapPainting, DrawsTheObjectsOnlyWhenTheyHaveChanged) {
    RunningProgram program;
    const int van = AddActiveTrack("Van");
    int drawings = 0;
    SetPaintLayer(Layer::Stops, [&](HDC, const RECT&) { ++drawings; });
    RedrawMap();
    PumpMessages();
    EXPECT_EQ(drawings, 1);
    for (int i = 1; i <= 5; ++i) {
        MoveTrackTo(van, 100 * i, 200, i);
        PumpMessages();
    }
    EXPECT_EQ(drawings, 1);

    // Each is followed by a paint that shows all of them.
    const GeoPoint place = PlaceAt(300, 300);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"sign", [&] { AddStreetSign(place.lat, place.lon, "Closed"); }},
        {"signs hidden", [] { GiveCommand(kCmdStreetSigns); }},
        {"named point", [&] { AddNamedPointToLayer(RGB(255, 0, 0), 30, place.lat, place.lon, "Depot"); }},
        {"region", [&] { StoreAlertRegions({MakeAlertRegion("Yard", 'C', CirclePoints(place, 500))}); }},
        {"names of regions", [] { GiveCommand(kCmdShapeNames); }},
        {"regions hidden", [] { GiveCommand(kCmdHideAlertRegions); }},
        {"streets", [] { ZoomMapTo(gMapScale / 2); }},
        {"size", [] { MoveWindow(gMainWindow, 0, 0, 1100, 700); }},
    };
    for (const auto& [what, change] : changes) {
        const std::vector<COLORREF> before = MapPixels();
        drawings = 0;
        change();
        const std::vector<COLORREF> after = MapPixels();
        EXPECT_GE(drawings, 1) << what;
        EXPECT_TRUE(after != before) << what;
        RedrawMap();
        EXPECT_TRUE(after == MapPixels()) << what;
    }
}

TEST(MapLists, AreReadInAllTheirForms) {
    InstallSampleTown();
    ReplaceFile("combomap.lst",
                "first\r\n\"my maps\\town\"\t5 -\t200\tcity.lgd\r\n\r\nmaps\\TOWN 0 - 10\nQ:\\far 99999999999 -\n\x1A");
    ReplaceFile("rastmaps.lst", "\"old sheets\\a.bmp\"\t0 -\t10\tOld town\r\nb.bmp\r\n");
    RunningProgram program;

    const std::tuple<const char*, int, int, const char*> expected[] = {{"first", 0, 65535, "def.lgd"},
                                                                       {"my maps\\town", 5, 200, "city.lgd"},
                                                                       {"maps\\TOWN", 0, 10, "city.lgd"},
                                                                       {"Q:\\far", 65535, 65535, "city.lgd"}};
    ASSERT_EQ(gVectorMapList.size(), std::size(expected));
    for (size_t i = 0; const MapListEntry& map : gVectorMapList) {
        EXPECT_EQ(std::tie(map.path, map.showFrom, map.showTo, map.legend), expected[i]);
        EXPECT_EQ(VectorMapVisible(map, 16000, MainViewBox()), i++ == 2);
        EXPECT_FALSE(VectorMapVisible(map, 16001, MainViewBox()));
    }
    EXPECT_FALSE(gVectorMapList[3].driveReady);
    ASSERT_EQ(gRasterMapList.size(), 2u);
    EXPECT_EQ(gRasterMapList[0].path + "|" + gRasterMapList[0].name, "old sheets\\a.bmp|Old town");
    EXPECT_EQ(gRasterMapList[1].name, "b.bmp");

    GiveCommand(kCmdSelectRaster);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"There are no raster maps to go to"});
}

TEST(MapLists, RasterMapsOfOneNameAreChosenTogether) {
    PlaceRasterMap("a", kDefaultCentreLat, kDefaultCentreLon);
    PlaceRasterMap("b", kDefaultCentreLat, kDefaultCentreLon + 10000);
    PlaceRasterMap("c", 18'000'000, kFullTurn - 2000);
    ReplaceFile("rastmaps.lst", "a.bmp Town\nb.bmp Town\nc.bmp Greenwich\n");
    RunningProgram program;
    WhenDialogOpens("SELECTRASTER", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 184), (std::vector<std::string>{"Town", "Greenwich"}));
        Screenshot(dialog, "raster_maps");
        ClickItem(dialog, 419);
        ChooseRow(dialog, 184, 1);
        ClickItem(dialog, 1437);
    });
    GiveCommand(kCmdSelectRaster);
    EXPECT_FALSE(gRasterMapList[0].shown || gRasterMapList[1].shown);
    EXPECT_TRUE(gRasterMapList[2].shown);
    EXPECT_TRUE(IsCommandChecked(kCmdRasterLayer));
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), (GeoPoint{17'995'000, 3000}));
}

}  // namespace

// The mouse tools on the real main window, and copying and printing the map.
#include <gtest/gtest.h>

#include "base/scan.h"
#include "integration/plugins/host.h"
#include "platform/clipboard.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/print.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/capture.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"

namespace {

struct Result {
    UINT message = 0;
    WPARAM shape = 0;
    std::vector<POINT> pixels;
    int32_t radius = 0;
};
std::vector<Result> gResults;

LRESULT ReceiverProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != kMsgToolResult && message != kMsgHistoryInRect)
        return DefWindowProc(window, message, wParam, lParam);
    Result result{message, wParam, {}, 0};
    const auto* data = reinterpret_cast<const GeoPoint*>(lParam);
    std::vector<GeoPoint> points;
    if (wParam == kShapeLine || wParam == kShapeRectangle) points = {data[0], data[1]};
    if (wParam == kShapePolygon || wParam == kShapePolyline) points = ToolPoints(lParam);
    if (wParam == kShapeCircle) {
        points = {data[0]};
        result.radius = reinterpret_cast<const ToolCircle*>(lParam)->radius;
    }
    for (const GeoPoint& point : points) result.pixels.push_back(MapPixelOf(point.lat, point.lon));
    gResults.push_back(result);
    return 0;
}

class MouseTools : public testing::Test {
protected:
    void Begin(WNDPROC tool) {
        const WNDCLASS receiverClass{.lpfnWndProc = ReceiverProc, .lpszClassName = "Receiver"};
        RegisterClass(&receiverClass);
        gResults.clear();
        BeginMouseTool(tool, CreateWindow("Receiver", "", WS_POPUP, 0, 0, 1, 1, gMainWindow), LoadCursor(IDC_CROSS));
    }

    void Mouse(UINT message, POINT point, WPARAM buttons = 0) {
        SendMessage(gMainWindow, message, buttons, MAKELPARAM(point.x, point.y));
        PumpMessages();
    }

    void Clicks(const std::vector<POINT>& points) {
        for (const POINT& point : points) {
            Mouse(WM_MOUSEMOVE, point);
            Mouse(WM_LBUTTONDOWN, point, MK_LBUTTON);
            Mouse(WM_LBUTTONUP, point);
        }
    }

    void Finish() {
        Mouse(WM_LBUTTONDBLCLK, {200, 200}, MK_LBUTTON);
        Mouse(WM_LBUTTONUP, {200, 200});
    }

    void ExpectEndedWith(WPARAM shape, const std::vector<POINT>& pixels) {
        ASSERT_EQ(gResults.size(), 1u);
        EXPECT_EQ(gResults[0].shape, shape);
        EXPECT_TRUE(gResults[0].pixels == pixels);
        EXPECT_FALSE(IsMouseToolWaiting());
        EXPECT_FALSE(GetCapture());
    }

    RunningProgram program;
};

std::string TransientText() {
    std::string text;
    for (HWND child : ChildWindows(gAlarmUserWindow)) text += GetWindowText(child);
    return text;
}

TEST_F(MouseTools, MeasuringShowsALineThatSurvivesRepaintsAndLeavesNoTrace) {
    const COLORREF map = ShownPixel(gMainWindow, 300, 200);
    Mouse(WM_LBUTTONDOWN, {200, 200}, MK_LBUTTON);
    Mouse(WM_MOUSEMOVE, {204, 196}, MK_LBUTTON);
    EXPECT_FALSE(gAlarmUserWindow);
    Mouse(WM_MOUSEMOVE, {500, 200}, MK_LBUTTON);
    EXPECT_NE(TransientText().find(Format("%.2lf", PixelsToMetres(gMainView, 0, 0, 300) * 1.0085 / 1000)),
              std::string::npos)
        << TransientText();
    EXPECT_TRUE(TransientText().ends_with("  bearing = 90\xB0"));
    RedrawBaseMap();
    PumpMessages();
    EXPECT_NE(ShownPixel(gMainWindow, 300, 200), map);
    Screenshot(gMainWindow, "measuring");
    Mouse(WM_LBUTTONUP, {500, 200});
    EXPECT_EQ(ShownPixel(gMainWindow, 300, 200), map);
}

TEST_F(MouseTools, AReleaseThatWentElsewhereDoesNotKeepTheMouse) {
    Mouse(WM_LBUTTONDOWN, {200, 200}, MK_LBUTTON);
    Mouse(WM_MOUSEMOVE, {300, 300});
    EXPECT_FALSE(GetCapture());
}

TEST_F(MouseTools, ADragGivesItsShapeAndAClickGivesUp) {
    const struct {
        WNDPROC tool;
        UINT message;
        WPARAM shape;
        std::vector<POINT> pixels;
    } cases[] = {
        {LineToolProc, kMsgToolResult, kShapeLine, {{300, 240}, {270, 200}}},
        {RectangleToolProc, kMsgToolResult, kShapeRectangle, {{300, 240}, {270, 200}}},
        {RectangleToolProcNc, kMsgHistoryInRect, kShapeRectangle, {{300, 240}, {270, 200}}},
        {CircleToolProc, kMsgToolResult, kShapeCircle, {{300, 240}}},
    };
    for (const auto& c : cases) {
        Begin(c.tool);
        Drag(gMainWindow, {300, 240}, {270, 200});
        ExpectEndedWith(c.shape, c.pixels);
        EXPECT_EQ(gResults.at(0).message, c.message);
        EXPECT_EQ(gResults.at(0).radius, c.shape == kShapeCircle ? PixelsToMetres(gMainView, 0, 0, 50) : 0);
        Begin(c.tool);
        Drag(gMainWindow, {400, 240}, {404, 236});
        ExpectEndedWith(0, {});
    }
}

TEST_F(MouseTools, APolygonIsCorrectedWithBackspaceAndNeedsThreePoints) {
    Begin(PolygonToolProc);
    SendMessage(gMainWindow, WM_CHAR, VK_BACK);
    Clicks({{200, 200}, {400, 200}, {450, 450}});
    SendMessage(gMainWindow, WM_CHAR, VK_BACK);
    Clicks({{300, 350}});
    Finish();
    ExpectEndedWith(kShapePolygon, {{200, 200}, {400, 200}, {300, 350}});

    Begin(PolygonToolProc);
    PresetToolPoints({MapPointAt({50, 50}), MapPointAt({60, 90})});
    Clicks({{200, 200}, {400, 200}});
    Finish();
    ExpectEndedWith(0, {});
}

TEST_F(MouseTools, APolylinePansAtTheEdgesWithoutAddingPoints) {
    Begin(PolygonCursorToolProc);
    PresetToolPoints({MapPointAt({100, 100})});
    Mouse(WM_MOUSEMOVE, {150, 5});
    EXPECT_EQ(GetCursor(), gEdgePanCursors[kNorth]);
    const GeoPoint top = MapPointAt({gViewWidth / 2, 0});
    Clicks({{150, 5}, {300, 300}});
    EXPECT_NEAR(MapPixelOf(top.lat, top.lon).y, gViewHeight / 2, 1);
    Finish();
    ASSERT_EQ(gResults.at(0).pixels.size(), 2u);
    EXPECT_NEAR(gResults[0].pixels[0].y, 100 + gViewHeight / 2, 1);
}

TEST_F(MouseTools, ZoomsToTheRectangleAndNamesTheUnitsInIt) {
    static std::vector<std::string> told;
    gPluginTable.push_back(
        {.name = "messagesdll", .prefix = "", .deliverMessage = [](const char* text) { told.push_back(text); }});
    MoveTrackTo(AddActiveTrack("Outside"), 700, 400, 1000);
    MoveTrackTo(AddActiveTrack("Inside"), 250, 220, 1000);
    const double scale = gMapScale * 200 / gViewWidth;
    const GeoPoint middle = MapPointAt({300, 210});

    GiveCommand(kCmdSelectUnitsByArea);
    Drag(gMainWindow, {400, 220}, {200, 200});
    EXPECT_NEAR(gMapScale, scale, 1);
    EXPECT_NEAR(MapPixelOf(middle.lat, middle.lon).x, gViewWidth / 2, 3);
    EXPECT_EQ(told, std::vector<std::string>{"SendMessage,1:Inside"});
    EXPECT_FALSE(IsMouseToolWaiting());
    gPluginTable.clear();

    GiveCommand(kCmdZoomToRectangle);
    Drag(gMainWindow, {200, 200}, {201, 300});
    EXPECT_NEAR(gMapScale, scale, 1);
    EXPECT_FALSE(IsMouseToolWaiting());
}

TEST_F(MouseTools, APickedThingIsDroppedOnlyAfterAMove) {
    static std::vector<POINT> drops;
    const POINT trembled{201, 202}, besideTheMap{gViewWidth + 50, 230};
    for (const POINT to : {POINT{200, 200}, trembled, besideTheMap, POINT{260, 230}}) {
        Mouse(WM_RBUTTONDOWN, {200, 200}, MK_RBUTTON);
        BeginDragTool("CircleCursor", [](int32_t lat, int32_t lon) { drops.push_back(MapPixelOf(lat, lon)); });
        Mouse(WM_MOUSEMOVE, to, MK_RBUTTON);
        Mouse(WM_RBUTTONUP, to);
        EXPECT_FALSE(IsMouseToolWaiting() || GetCapture());
    }
    EXPECT_TRUE((drops == std::vector{POINT{260, 230}}));
}

TEST_F(MouseTools, ACopiedRegionHoldsTheMapWithoutTheRubberBand) {
    GiveCommand(kCmdCopyRegion);
    Drag(gMainWindow, {301, 250}, {200, 200});
    HBITMAP copy = GetClipboardBitmap();
    EXPECT_TRUE((GetBitmapSize(copy) == SIZE{101, 50}));
    HDC memory = CreateCompatibleDC(nullptr);
    SelectObject(memory, copy);
    EXPECT_EQ(GetPixel(memory, 0, 0), ShownPixel(gMainWindow, 200, 200));
    DeleteDC(memory);
    DeleteObject(copy);

    Begin(CircleToolProc);
    GiveCommand(kCmdCopyRegion);
    EXPECT_EQ(gMouseTool, CircleToolProc);
}

TEST_F(MouseTools, TheMapIsPrintedInTheMiddleOfThePageAndAlwaysFits) {
    EXPECT_TRUE((PlaceOnPage({100, 50}, {350, 500}) == RECT{25, 175, 325, 325}));
    EXPECT_TRUE((PlaceOnPage({1000, 500}, {400, 600}) == RECT{0, 200, 400, 400}));
    PrintToFile("map.pdf");
    GiveCommand(kCmdPrint);
    EXPECT_NE(ReadWholeFile("map.pdf").value_or("").find("/Image"), std::string::npos);
    EXPECT_TRUE(MessageBoxTexts().empty());
}

}  // namespace

// Live tracks in the running program: moving, following, drawing, labels and the traffic log.
#include <gtest/gtest.h>

#include "mapobjects/symbols/track_symbols.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/notes.h"
#include "shell/ui/placement.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/traffic_log.h"
#include "tests/support/canvas.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/history/search.h"
#include "tracks/position.h"
#include "tracks/status/status.h"

namespace {

constexpr COLORREF kOrange = RGB(255, 128, 0), kLabelYellow = RGB(255, 255, 100), kRed = RGB(255, 0, 0);

class LiveTrack : public testing::Test {
protected:
    LiveTrack() { gTracks[van].color = kOrange; }

    RunningProgram program;
    const int van = AddActiveTrack("Van");
};

}  // namespace

TEST_F(LiveTrack, KeepsItsLastFixesATrailAndItsSpeed) {
    const TrackActivity& activity = gTrackActivity[van];
    const double step = MetresBetween(FixAtPixel(10, 50, 0), FixAtPixel(20, 50, 0));
    gMinTrailSpacing = 1.5 * step;
    for (int i = 1; i <= 51; ++i) MoveTrackTo(van, 10 * i, 50, 10 * i);
    EXPECT_EQ(activity.recentIndex, 49);
    EXPECT_EQ(activity.recentFixes[0].time, 20u);
    EXPECT_EQ(activity.trailIndex, 25);
    EXPECT_NEAR(activity.speed, step * 3.6 / 10, 0.2);

    const double speed = activity.speed;
    const PositionFix sameTime = MoveTrackTo(van, 600, 50, 510);
    EXPECT_EQ(activity.speed, speed);
    const auto tail = activity.recentFixes;
    PositionFix near;
    for (int i = 1; i <= 3; ++i) near = MoveTrackTo(van, 600 + i, 50, 510 + i);
    EXPECT_EQ(activity.CurrentFix(), near);
    EXPECT_EQ(activity.regionCheckedFix, near);
    EXPECT_EQ(ReadHistory("Van").back(), near);
    EXPECT_EQ(activity.shownFix, sameTime);
    EXPECT_TRUE(std::equal(tail.begin(), tail.end() - 1, activity.recentFixes.begin())) << "it keeps its tail";
}

TEST_F(LiveTrack, IsWhereItReportedAtEveryScale) {
    SetMapScale(100'000);
    MoveTrackTo(van, gViewWidth / 2, gViewHeight / 2, 1);
    const PositionFix unseen = MoveTrackTo(van, gViewWidth / 2 + 3, gViewHeight / 2, 2);
    EXPECT_EQ(gTrackActivity[van].CurrentFix(), unseen);
    SetMapScale(1000);
    RecentreMap(unseen.latitude, unseen.longitude);
    EXPECT_TRUE(IsShownNear(kOrange, MapPixel(unseen), 12));
}

TEST_F(LiveTrack, TheMapFollowsOnlyAtTheMomentItLeaves) {
    gFollowedTrack = van;
    MoveTrackTo(van, 100, 100, 1);
    const PositionFix outside = MoveTrackTo(van, -100, 100, 2);
    EXPECT_NEAR(MapPixel(outside).x, gViewWidth / 2, 1);

    const PositionFix elsewhere = FixAtPixel(3000, 100, 0);
    RecentreMap(elsewhere.latitude, elsewhere.longitude);
    const PositionFix unseen = MoveTrackTo(van, -3000, 100, 3);
    EXPECT_FALSE(IsPointInMapView(MapPixel(unseen)));

    const int other = AddActiveTrack("Other");
    MoveTrackTo(other, 100, 100, 1);
    FollowOnMap(other);
    RecentreMapOnPixel({100, 3000});  // he goes to an alarm before it reports again
    EXPECT_FALSE(IsPointInMapView(MapPixel(MoveTrackTo(other, -3000, 100, 2))));

    // A request to locate it is answered also while it is parked.
    LocateOnNextFix(van);
    UpdateTrackPosition(van, unseen.latitude, unseen.longitude, 4);
    EXPECT_TRUE(IsPointInMapView(MapPixel(unseen)));
    EXPECT_EQ(gMapCentreLon, unseen.longitude);
}

TEST_F(LiveTrack, AnAnswerMovesTheMapOnlyWhileTheOperatorWaitsForIt) {
    const int other = AddActiveTrack("Other");
    const auto movesMap = [&](int track) {
        static uint32_t time = 0;
        return IsPointInMapView(MapPixel(MoveTrackTo(track, -3000, 100, ++time)));
    };
    LocateOnNextFix(van);
    LocateOnNextFix(other);
    EXPECT_FALSE(movesMap(van)) << "he has asked another one since";
    EXPECT_TRUE(movesMap(other));
    EXPECT_FALSE(movesMap(other));
    LocateOnNextFix(van);
    AdvanceClock(6 * 60'000);
    EXPECT_FALSE(movesMap(van));
}

TEST_F(LiveTrack, IsFollowedAlsoWhenItLeavesTheMapBelowAWindow) {
    gFollowedTrack = van;
    MoveTrackTo(van, 300, 100, 1);
    const RECT map = ScreenRectOf(gMainWindow);
    const HWND window = CreateWindow("STATIC", "Alarms", WS_POPUP | WS_CAPTION | WS_VISIBLE, map.left, map.top, 250,
                                     gViewHeight, gMainWindow);
    PumpMessages();
    const GeoPoint before = MapPointAt({0, 0});
    MoveTrackTo(van, 100, 100, 2);
    EXPECT_EQ(MapPointAt({0, 0}), before) << "it is below the window, and still on the map";
    EXPECT_TRUE(IsPointInMapView(MapPixel(MoveTrackTo(van, -20, 100, 3))));
    EXPECT_NE(MapPointAt({0, 0}), before);
    DestroyWindow(window);
}

TEST_F(LiveTrack, TakesTheMapAlongInOneDrawing) {
    gFollowedTrack = van;
    MoveTrackTo(van, 100, 100, 1);
    PumpMessages();
    int drawings = 0;
    SetPaintLayer(Layer::Landmarks, [&](HDC, const RECT&) { ++drawings; });
    const POINT place = MapPixel(MoveTrackTo(van, -100, 100, 2));
    PumpMessages();
    EXPECT_TRUE(IsPointInMapView(place));
    EXPECT_EQ(drawings, 1);
}

TEST_F(LiveTrack, StaysInTheMiddleOfTheMapWhenPinned) {
    FollowOnMap(van);
    MoveTrackTo(van, 100, 100, 1);
    ClickItem(gToolBarWindow, kToolPinFollow);
    const POINT middle{gViewWidth / 2, gViewHeight / 2};
    const auto isInMiddle = [&] {
        return IsNearRect(MapPixel(gTrackActivity[van].CurrentFix()), {middle.x, middle.y, middle.x, middle.y}, 2);
    };
    EXPECT_TRUE(isInMiddle());
    MoveTrackTo(van, middle.x + 190, middle.y + 140, 2);
    EXPECT_FALSE(isInMiddle());
    MoveTrackTo(van, middle.x + 190, middle.y + 155, 3);
    EXPECT_TRUE(isInMiddle());
    ClickItem(gToolBarWindow, kToolPinFollow);
    MoveTrackTo(van, middle.x + 300, middle.y, 4);
    EXPECT_FALSE(isInMiddle());
}

TEST_F(LiveTrack, RepaintsLeaveWhatAFullPaintWouldShow) {
    gTrackTailMode = kOptionOn;
    gTrackDisplayFlags = kShowDirection | kJoinFixes;
    gTrackLabelItems[0] = 0x09;
    gTrackActivity[van].driverName = "WWWWWWWWWWWWWWWWWWWW";
    gTrackActivity[van].heading = 90;
    for (int i = 0; i < 60; ++i) {
        MoveTrackTo(van, 100 + i % 6 * 130, 100 + i * 7, 10 * i * i);
        PumpMessages();
    }
    const PositionFix parked = gTrackActivity[van].CurrentFix();
    gTrackActivity[van].speed = 88;  // as a report sets it; the label changes although the symbol stays
    UpdateTrackPosition(van, parked.latitude, parked.longitude, parked.time + 1);
    const std::vector<COLORREF> pieceByPiece = MapPixels();
    EXPECT_TRUE(IsShownNear(kLabelYellow, MapPixel(gTrackActivity[van].CurrentFix()), 30));
    RedrawMap();
    EXPECT_TRUE(pieceByPiece == MapPixels());
}

TEST_F(LiveTrack, ACrowdLooksAsIfEveryTrackWereDrawn) {
    gTrackDisplayFlags = kShowDirection;
    gSelectedListTrack = 500;
    for (int i = 1; i <= 600; ++i) {
        const int track = AddActiveTrack("Car" + std::to_string(i));
        MoveTrackTo(track, i * 7919 % 233 - 10, i * 104729 % 157 - 10, 1);
        gTrackActivity[track].heading = i % 3 == 0 ? i % 180 : -1;
        gTrackActivity[track].overCapacity = i % 7 == 0;
    }
    const Canvas shown(260, 200), expected(260, 200);
    gDrawnSymbolCount = 0;
    DrawTracksOnMap(shown.dc, {0, 0, shown.width, shown.height});
    EXPECT_LT(gDrawnSymbolCount, 500);

    SetSmoothing(expected.dc, true);
    const ScopedObject font(expected.dc, CreateTrackFont(12)), pen(expected.dc, CreatePen(PS_SOLID, 2, 0));
    for (int track = van + 1; track < gTrackCount; ++track) {
        const auto [x, y] = MapPixel(gTrackActivity[track].CurrentFix());
        DrawLabelledSymbol(expected.dc, x, y, gTracks[track].color, gTracks[track].symbol, gTracks[track].name, track);
        if (const auto angle = HeadingAngle(gTrackActivity[track]))
            DrawArrow(expected.dc, x, y, *angle, kHeadingLength);
    }
    for (int y = 0; y < shown.height; ++y)
        for (int x = 0; x < shown.width; ++x) ASSERT_EQ(shown.At(x, y), expected.At(x, y)) << x << ", " << y;
}

TEST_F(LiveTrack, MovesDuringTheRestAfterASlowPaintAreShownAfterIt) {
    for (const int moves : {1, 100}) {
        SetPaintLayer(Layer::EdgeZones, [](HDC, const RECT&) { AdvanceClock(40); });
        MoveTrackTo(van, 100, 100, 1000 * moves);
        PumpMessages();
        SetPaintLayer(Layer::EdgeZones, nullptr);
        for (int i = moves; i > 0; --i) MoveTrackTo(van, 300 + 10 * i, 300, 1000 * moves + 200 - i);
        EXPECT_FALSE(IsShownNear(kOrange, {310, 300}));
        RunFor(300);
        EXPECT_TRUE(IsShownNear(kOrange, {310, 300}));
        EXPECT_FALSE(IsShownNear(kOrange, {100, 100}));
    }
}

TEST_F(LiveTrack, IsDrawnOnlyWhileListedAndInItsStateColour) {
    const POINT at{200, 200};
    MoveTrackTo(van, at.x, at.y, 1);
    EXPECT_TRUE(IsShownNear(kOrange, at));

    const auto shows = [&](COLORREF colour) {
        RedrawMap();
        return IsShownNear(colour, at, 5);
    };
    TrackActivity& activity = gTrackActivity[van];
    gGatewayLoggedIn = true;
    activity.routeActive = 1, activity.routeNear = true, activity.offScheduleFlag = 2;
    EXPECT_TRUE(shows(RGB(0, 0, 255)));
    gWideRouteTolerance = true;
    EXPECT_TRUE(shows(RGB(0, 0, 255)));
    gWideRouteTolerance = false;
    gLineDiagramOption = true;
    for (int code = 1; code <= 10; ++code) gStatusColours[code - 1] = RGB(200, code, 0);
    EXPECT_TRUE(shows(RGB(200, 6, 0)));
    activity.manualStatus = 9;
    EXPECT_TRUE(shows(RGB(200, 9, 0)));
    gGatewayLoggedIn = false;

    activity.listed = false;
    EXPECT_FALSE(shows(kOrange));
}

TEST_F(LiveTrack, BlinksInsideAnEventCircle) {
    const PositionFix fix = MoveTrackTo(van, 200, 200, 1), centre = FixAtPixel(300, 200, 0);
    AddRadiusCircle({0, 0, kRed, 100});  // far off, and no reason to leave out the next
    AddRadiusCircle({centre.latitude, centre.longitude, kRed, MetresBetween(fix, centre)});
    gRadiusCirclesShown = true;
    RedrawMap();
    EXPECT_TRUE(IsShownNear(kRed, {400, 200}, 3));
    RunTicks();
    const bool lit = IsShownNear(kOrange, {200, 200});
    RunTicks();
    EXPECT_NE(IsShownNear(kOrange, {200, 200}), lit);

    gTrackActivity[van].listed = false;
    RedrawMap();
    for (int tick = 0; tick < 2; ++tick) {
        RunTicks();
        EXPECT_FALSE(IsShownNear(kOrange, {200, 200})) << "the filters hide it";
    }
}

TEST_F(LiveTrack, NearestTrackMarksTheNearestLiveOne) {
    MoveTrackTo(AddActiveTrack("Far"), 20, 20, 1);
    const PositionFix near = MoveTrackTo(van, gViewWidth / 2 + 80, gViewHeight / 2, 1);
    GiveCommand(kCmdNearestTrack);
    EXPECT_EQ(gMapCentreLon, near.longitude);
}

TEST_F(LiveTrack, LogKeepsItsLastLinesAndTheReadersPlace) {
    constexpr int kPause = 1342, kExclusive = 1343;
    const int other = AddActiveTrack("Other");
    EXPECT_EQ(TrackLogWindow(van), nullptr);
    ShowTrackStatusPanel(van);
    const HWND log = TrackLogWindow(van);
    ASSERT_NE(log, nullptr);
    const auto topText = [&] {
        const int top = SendMessage(log, EM_GETFIRSTVISIBLELINE);
        return GetWindowText(log).substr(SendMessage(log, EM_LINEINDEX, top), 4);
    };

    for (int line = 1000; line < 1600; ++line) AppendLogLine(log, std::to_string(line) + "\r\n");
    AppendLogLine(log, "\b and more");
    EXPECT_TRUE(GetWindowText(log).starts_with("1101"));
    EXPECT_TRUE(GetWindowText(log).ends_with("1599 and more"));
    EXPECT_GT(topText(), "1570");

    SendMessage(log, EM_LINESCROLL, 0, -200);
    const std::string reading = topText();
    for (int line = 0; line < 5; ++line) AppendLogLine(log, "\r\nnew");
    EXPECT_EQ(topText(), reading);

    CheckDlgButton(gSensorStatusPanel, kPause, true);
    AppendLogLine(log, "\r\nunseen");
    EXPECT_TRUE(GetWindowText(log).ends_with("new"));
    CheckDlgButton(gSensorStatusPanel, kExclusive, false);
    EXPECT_EQ(TrackLogWindow(other), log);
    CheckDlgButton(gSensorStatusPanel, kExclusive, true);
    EXPECT_EQ(TrackLogWindow(other), nullptr);
}

TEST(LargeFleet, AMoveDuringTheRestAfterASlowPaintIsShownLater) {
    RunningProgram program({.realClock = true});
    for (int i = 0; i < 2000; ++i) {
        const int track = AddActiveTrack(std::to_string(i));
        gTrackActivity[track].historyRecording = false;
        MoveTrackTo(track, 100, 100, 1);
    }
    gTracks[0].color = kOrange;
    UpdateWindow(gMainWindow);
    MoveTrackTo(0, 400, 400, 2);
    EXPECT_TRUE(RunUntil([] { return IsShownNear(kOrange, {400, 400}); }));
}

TEST(TrackLabel, HoldsTheValuesThatAreTicked) {
    const int track = AddActiveTrack("Truck7");
    TrackActivity& activity = gTrackActivity[track];
    activity.speed = 52.4, activity.driverName = "Dana", activity.driverNumber = 7, activity.trailer2 = "T2";
    gTerritories = {{"Land", 1, {{"South", 10}, {"North", 11}}}};
    gTracks[track].territoryId = 11;
    activity.passengerCount = 3, activity.openTasks = 2;
    activity.temperatures[1].value = -18.5;
    activity.inputsKnown = true, activity.unitModel = 2, activity.inputStates = 1 << 16;
    gDistanceUnit = 'K';
    ReadSwitchTexts();
    const std::pair<std::array<uint8_t, 9>, const char*> cases[] = {
        {{}, "Truck7"},
        {{0x08}, "Truck7: , 52 KM/H"},
        {{0x03, 0, 0, 0, 1}, "Truck7: , Dana, 7-(T2)"},
        {{0, 0x03}, "Truck7: , , -18.5\xB0"},
        {{0, 0x80, 0, 0x80}, "Truck7: , Input1 Off, Input17 On"},
        {{0, 0, 0, 0, 0, 1, 0, 1}, "North - Truck7 [2]"},
        {{0, 0, 0, 0, 0, 1, 1}, "Truck7 - P(3)"},
    };
    for (const auto& [items, text] : cases) {
        gTrackLabelItems = items;
        EXPECT_EQ(BuildTrackLabelText(track), text);
    }
}

TEST_F(LiveTrack, LogLinesGoToTheClientsLogFileWhileItsWindowIsOpen) {
    gDbTrafficLog = 1;
    ShowTrackStatusPanel(van);
    AppendLogLine(TrackLogWindow(van), "unseen");
    CreateRegisteredDialog("DBLOGINDEBUG", gMainWindow);
    AppendLogLine(TrackLogWindow(van), "copied");
    EXPECT_EQ(ReadWholeFile("DbLog.txt"), "copied\r\n");
}

TEST_F(LiveTrack, PickersShowTheColourOrTheSymbolOfARow) {
    const HWND list = CreateWindow("LISTBOX", "2", WS_CHILD, 0, 0, 50, 50, gMainWindow, 1);
    SendMessage(list, LB_ADDSTRING, 0, "2");
    for (const auto draw : {DrawColourSwatchItem, DrawOwnerListItem, DrawOwnerListBackground}) {
        const Canvas canvas(50, 50);
        DRAWITEMSTRUCT item{};
        std::tie(item.hwndItem, item.hDC, item.rcItem) = std::tuple(list, canvas.dc, RECT{0, 0, 50, 50});
        draw(item, kOrange);
        EXPECT_GT(canvas.Count(kOrange), 10);
        EXPECT_EQ(canvas.At(1, 1) == kOrange, draw == DrawColourSwatchItem);
    }
}

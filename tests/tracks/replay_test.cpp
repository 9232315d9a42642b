// Replaying a history through its windows, from a single step to the whole road from the gateway.
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/link_loss.h"
#include "model/options.h"
#include "platform/process.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "shell/windows/time_picker.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "tracks/history/reports.h"
#include "tracks/history/search.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"
#include "tracks/track_messages.h"
#include "tracks/track_windows.h"

namespace {

constexpr uint32_t kStart = 1'700'000'000;  // 14 November 2023, 22:13:20 UTC
constexpr COLORREF kRed = RGB(255, 0, 0), kGreen = RGB(0, 255, 0);
constexpr int kTime = 215, kSpeed = 1006, kTravelled = 1008, kTotal = 1009;  // of the readout

// Ten records, 10 s and 60 pixels apart, in the replay dialog.
class Replay : public testing::Test {
protected:
    Replay() {
        gDistanceUnit = 'K', gDateOrderAmerican = 0, gTimeZoneOffset = 3600;
        for (int i = 0; i < 10; ++i) fixes.push_back(FixAtPixel(PixelOf(i).x, PixelOf(i).y, kStart + 10 * i));
        WriteHistory("Van", fixes);
        track = AddActiveTrack("Van", kHistoryTrack);
        gTracks[track].color = RGB(0, 128, 255);
        dialog = CreateRegisteredDialog("TRACKREPLAY", gMainWindow);
        SendMessage(dialog, kShowTrackMessage, track);
    }

    static POINT PixelOf(int record) { return {100 + 60 * record, 300}; }
    int Cursor() const { return gTrackActivity[track].historyCursor / kFixSize; }
    bool IsEnabled(int id) const { return IsWindowEnabled(GetDlgItem(dialog, id)); }
    std::string Kilometres(int legs) const { return Format("%.2lf;KM", MetresBetween(fixes[0], fixes[legs]) / 1000); }

    void ChooseMethod(int method, const std::string& value, int unit, const std::string& estimate) {
        WhenDialogOpens("REPLAYMODE", [=](HWND mode) {
            ChooseRow(mode, 201, method);
            TypeInto(mode, 1006, value);
            ChooseRow(mode, 1005, unit);
            EXPECT_EQ(GetDlgItemText(mode, 1001), estimate);
            Screenshot(mode, "replay_method");
            ClickItem(mode, IDOK);
        });
        ClickItem(dialog, 426);
    }

    RunningProgram program;
    std::vector<PositionFix> fixes;
    int track = -1;
    HWND dialog{};
};

}  // namespace

TEST_F(Replay, StepsShowTheRecordAndTheWayTravelled) {
    EXPECT_EQ(GetDlgItemText(dialog, 425), "10");
    EXPECT_FALSE(IsEnabled(kReverseButton));
    for (int i = 0; i < 3; ++i) ClickItem(dialog, kForwardButton);
    ClickItem(dialog, kReverseButton);
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kTime), "14/11/23 23:13:40 ");
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kSpeed), Format("%.0lf KM/H", MetresBetween(fixes[1], fixes[2]) * 0.36));
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kTravelled), Kilometres(2));
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kTotal), Kilometres(9));
    EXPECT_TRUE(IsShownNear(kRed, PixelOf(1), 1));
    EXPECT_TRUE(IsShownNear(gTracks[track].color, PixelOf(2)));
    EXPECT_TRUE(IsShownNear(kGreen, PixelOf(3), 1));
    Screenshot(dialog, "replay_dialog");
    Screenshot(gReplayWindow, "replay_readout");

    ClickItem(dialog, kFastForwardButton);
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kTravelled), Kilometres(9));
    EXPECT_FALSE(IsEnabled(kForwardButton));
    ClickItem(dialog, kRewindButton);
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kTravelled), "0.00;KM");
    EXPECT_FALSE(IsEnabled(kRewindButton));
}

TEST_F(Replay, TheReadoutLeavesTheNoticeOfALostLinkInSight) {
    const auto top = [] {
        POINT corner{};
        ClientToScreen(gMainWindow, &corner);
        return ScreenRectOf(gReplayWindow).top - corner.y;
    };
    ClickItem(dialog, kForwardButton);
    EXPECT_EQ(top(), 0);
    ShowLinkLoss("Logged off");
    ShowLinkLossProgress("Retrying");
    RunFor(1500);
    EXPECT_EQ(top(), LinkLossHeight());
    ClearLinkLoss();
    RunFor(1500);
    EXPECT_EQ(top(), 0);
}

TEST_F(Replay, StepsLeaveWhatAFullPaintWouldShow) {
    ClickItem(dialog, kForwardButton);
    for (const int flags : {0, int(kShowDirection), int(kJoinFixes), kJoinFixes | kShowDirection}) {
        gReplayDisplayFlags = uint8_t(flags);
        RedrawMap();
        PumpMessages();
        for (int i = 0; i < 2; ++i) ClickItem(dialog, kForwardButton);
        const std::vector<COLORREF> stepByStep = MapPixels();
        RedrawMap();
        EXPECT_TRUE(stepByStep == MapPixels()) << flags;
    }
}

TEST_F(Replay, APinnedVehicleStaysInTheMiddle) {
    ClickItem(gToolBarWindow, kToolPinFollow);
    BeginReplay(track);
    for (size_t i = 1; i < fixes.size(); ++i) {
        ReplayStepForward(track);
        EXPECT_TRUE(IsPointInMapView(MapPixel(fixes[i]))) << i;
    }
}

TEST_F(Replay, RunsAtTheChosenPace) {
    const struct {
        int method;
        const char* value;
        int unit;
        const char* estimate;
        int wait;
    } cases[] = {{1, "0.5", 0, "10 seconds", 500},
                 {1, "2", 1, "20 minutes", 120'000},
                 {2, "2", 0, "45 seconds", 270},
                 {2, "99", 0, "0 seconds", 100},
                 {2, "4", 1, "6 minutes", 2160}};
    for (const auto& c : cases) {
        ChooseMethod(c.method, c.value, c.unit, c.estimate);
        RunFor(c.wait - 2, c.wait - 2);
        EXPECT_EQ(Cursor(), 1) << c.estimate;
        RunFor(4, 4);
        EXPECT_EQ(Cursor(), 2) << c.estimate;
        ClickItem(dialog, kStopButton);
        ClickItem(dialog, kRewindButton);
        RunFor(2 * c.wait, c.wait);
        EXPECT_EQ(Cursor(), 0) << c.estimate;
    }
}

TEST_F(Replay, SpanIsNarrowedByTimesAndByAnArea) {
    EXPECT_FALSE(IsEnabled(108));
    ClickItem(dialog, 508);
    WhenDialogOpens("DATETIMEPICKER4", [](HWND picker) {
        const SYSTEMTIME late{2023, 11, 0, 14, 23, 14, 35, 0};
        SendDlgItemMessage(picker, 1525, DTM_SETSYSTEMTIME, 0, &late);
        Screenshot(picker, "replay_time_picker");
        ClickItem(picker, IDOK);
    });
    ClickItem(dialog, 376);
    SetDlgItemText(dialog, 310, FormatHistoryTime(kStart + 20));  // the two the wrong way round
    ClickItem(dialog, 108);
    EXPECT_EQ(GetDlgItemText(dialog, 425), "6");
    EXPECT_EQ(Cursor(), 2);

    ClickItem(dialog, 382);
    Drag(gMainWindow, {PixelOf(4).x - 9, 280}, {PixelOf(9).x, 320});
    EXPECT_TRUE(IsWindowVisible(dialog));
    EXPECT_EQ(GetDlgItemText(dialog, 425), "4");
    EXPECT_EQ(Cursor(), 4);
    ClickItem(dialog, 382);
    Drag(gMainWindow, {200, 400}, {300, 450});
    EXPECT_EQ(MessageBoxTexts().size(), 2u);
    EXPECT_EQ(GetDlgItemText(dialog, 425), "4");

    ClickItem(dialog, 390);
    EXPECT_EQ(GetDlgItemText(dialog, 425), "10");
}

TEST_F(Replay, AnAreaMayLieAcrossTheLongitudeSeam) {
    WriteHistory("Van", {{1, 5, 9000}, {2, 5, kFullTurn - 10}, {3, 0, 0}, {4, 5, 10}, {5, 5, 9000}});
    FindHistoryInRect(track, 1, kFullTurn - 100, 9, 100);
    EXPECT_EQ(gTrackActivity[track].historyStart, 1 * kFixSize);
    EXPECT_EQ(gTrackActivity[track].historyEnd, 3 * kFixSize);
    MeasureReplaySpan(track, HistoryFile("Van"));
    EnterHistoryView();
    ASSERT_TRUE(SelectTrackInList(track));
    RunTrackCommand(kHistoryRouteButton);
    EXPECT_EQ(gMapCentreLon, 0);
}

TEST_F(Replay, AnswersAboutTheMarkedPoint) {
    SetMarkedPoint(fixes[9].latitude + 3, fixes[9].longitude);
    ClickItem(dialog, 391);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"14/11/23 23:14:50 ;"});
    SetMarkedPoint(fixes[6].latitude + 900, fixes[6].longitude);
    ClickItem(dialog, 429);
    EXPECT_EQ(Cursor(), 6);
    EXPECT_EQ(GetDlgItemText(gReplayWindow, kTravelled), Kilometres(6));
}

TEST_F(Replay, MarksAStopLongerThanTheSetting) {
    gStopMarkMinutes = 5;
    for (const int minutes : {5, 6}) {
        std::vector<PositionFix> stand = {fixes[0], fixes[5], fixes[5]};
        stand[2].time += 60 * minutes;
        WriteHistory("Van", stand);
        RedrawMap();
        EXPECT_EQ(IsShownNear(RGB(0, 0, 0), {PixelOf(5).x, PixelOf(5).y - 5}, 1), minutes == 6);
    }
}

TEST_F(Replay, GoesOnWhereItWasWhenRecordsAreSortedIn) {
    for (int i = 0; i < 3; ++i) ClickItem(dialog, kForwardButton);
    const int live = AddActiveTrack("Van");
    for (const uint32_t time : {kStart - 5, kStart + 25, kStart + 75})  // as from the unit's memory
        RecordStoredPosition(live, fixes[0].latitude, fixes[0].longitude, time);
    CloseTrackHistory(live);
    EXPECT_EQ(std::pair(gTrackActivity[track].historyStart, gTrackActivity[track].historyEnd), std::pair(12, 144));
    EXPECT_EQ(Cursor(), 5);
    ClickItem(dialog, kForwardButton);
    EXPECT_EQ(gTrackActivity[track].CurrentFix(), fixes[4]);
}

TEST_F(Replay, StatusPanelShowsNotesAndDeletesRecords) {
    const uint32_t noteIndex[] = {fixes[1].time, 4};
    ReplaceFile("Van.inf", {reinterpret_cast<const char*>(noteIndex), sizeof noteIndex});
    ReplaceFile("Van.dat", std::string("....Flat tyre\0rest", 18));
    ClickItem(dialog, 181);
    const HWND panel = gReplayStatusPanel;
    ASSERT_NE(panel, nullptr);
    ClickItem(dialog, kForwardButton);
    EXPECT_EQ(GetDlgItemText(panel, 401), "Flat tyre");
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(panel, 401)));
    Screenshot(panel, "replay_status");
    ClickItem(dialog, kForwardButton);
    EXPECT_EQ(GetDlgItemText(panel, 213), "3");
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(panel, 401)));

    std::vector<PositionFix> withLate = fixes;
    withLate.insert(withLate.begin(), {fixes[0].time - 1, 5, 5});
    WriteHistory("Van", withLate);
    ClickItem(panel, 1485);
    EXPECT_EQ(ReadHistory("Van"), withLate) << "it would not be the record that was shown";
    WriteHistory("Van", fixes);
    ClickItem(dialog, kReverseButton);
    ClickItem(dialog, kForwardButton);

    ClickItem(panel, 1485);
    fixes.erase(fixes.begin() + 2);
    EXPECT_EQ(ReadHistory("Van"), fixes);
    EXPECT_EQ(GetDlgItemText(panel, 218), "23:13:50 ");
    EXPECT_EQ(GetDlgItemText(dialog, 425), "9");
    for (int i = 0; i < 9; ++i) ClickItem(panel, 1485);
    EXPECT_EQ(ReadHistory("Van"), std::vector{fixes[0]});
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"There is only one point left"});
}

TEST_F(Replay, MiniControlsStandInForTheDialogUntilTheTrackEnds) {
    ClickItem(dialog, 377);
    ASSERT_TRUE(IsWindowVisible(gMiniReplayWindow));
    EXPECT_FALSE(IsWindowVisible(dialog));
    OpenTrackControl(gMainWindow, track);
    EXPECT_TRUE(IsWindowVisible(dialog) && !gMiniReplayWindow) << "asking for the controls brings them back";
    ClickItem(dialog, 377);
    ClickItem(gMiniReplayWindow, kPlayButton);
    Screenshot(gMiniReplayWindow, "replay_mini");
    RunFor(250);
    EXPECT_EQ(Cursor(), 3);

    StopTrack(track);
    RunFor(250);
    EXPECT_EQ(Cursor(), 3);
    EXPECT_EQ(gMiniReplayWindow, nullptr);
    EXPECT_TRUE(IsWindowVisible(dialog) && IsEnabled(IDCANCEL));
    EXPECT_FALSE(IsEnabled(kPlayButton) || IsEnabled(150));
}

TEST_F(Replay, EscapeInTheMiniControlsClosesTheDialogToo) {
    ClickItem(dialog, 377);
    PressKey(VK_ESCAPE);
    EXPECT_FALSE(gMiniReplayWindow || IsWindow(dialog));
}

TEST_F(Replay, AClosedDialogEndsItsDrawing) {
    ClickItem(dialog, 382);
    EXPECT_TRUE(IsMouseToolWaiting());
    DestroyWindow(dialog);  // as when the link is lost
    EXPECT_FALSE(IsMouseToolWaiting());
}

TEST_F(Replay, TheMapStaysWhereTheReceiverHadNoPosition) {
    WriteHistory("Van", {fixes[0], {kStart + 5, 0, 0}, fixes[1]});
    RunReplayCommand(track, kForwardButton);
    ASSERT_TRUE(gTrackActivity[track].HasFix() && gTrackActivity[track].CurrentFix().IsNull());
    const GeoPoint corner = MapPointAt({0, 0});
    for (const auto show : {ShowTrackOnMap, CentreMapOnTrack}) {
        show(track);
        EXPECT_EQ(MapPointAt({0, 0}), corner);
    }
}

TEST_F(Replay, ReportHasALineForEveryPositionOfTheSpan) {
    const auto& started = RecordStartedPrograms();
    WriteHistory("Van", {fixes[0], {kStart + 5, 0, 0}, fixes[1], fixes[2]});
    gTrackActivity[track].historyEnd = 2 * kFixSize;
    ClickItem(dialog, 431);
    const std::vector<std::string> lines = ReadTextLines("Van.txt").value();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(lines[0].starts_with("14/11/23 ;23:13:20  ;") && lines[0].ends_with(" ; ;0 KPH ;")) << lines[0];
    EXPECT_EQ(started.size(), 1u);
}

TEST_F(Replay, ReportLeavesAHistoryReportThatHasItsName) {
    ClickItem(dialog, 431);
    AppendTextLine("Van.txt", "Van; 14/11/23;23:13:20 ;0 ;KPH;");
    const auto before = ReadWholeFile("Van.txt");
    for (int i = 0; i < 2; ++i) ClickItem(dialog, 431);
    EXPECT_EQ(ReadWholeFile("Van.txt"), before);
    EXPECT_EQ(LinesOf("Van log.txt").size(), fixes.size());
}

TEST_F(Replay, ALongReportMakesWayForOtherMessagesAndEndsWhenItsWindowIsClosed) {
    std::vector<PositionFix> many;
    for (uint32_t i = 0; i < 300'000; ++i) many.push_back({kStart + i, 1000 + int32_t(i % 100), 1000});
    WriteHistory("Van", many);
    gTrackActivity[track].historyEnd = int32_t(many.size() - 1) * kFixSize;
    SetMessageHandler(WM_USER + 900, [](WPARAM, LPARAM) { ClickItem(FindDialog("TEXTLOGSTATUS"), IDCANCEL); });
    PostMessage(gMainWindow, WM_USER + 900);
    ExportHistoryText(dialog, track);
    const size_t lines = ReadTextLines("Van.txt").value().size();
    EXPECT_TRUE(lines > 0 && lines < many.size()) << lines;
}

TEST(ReplayOfLiveTrack, WhatTheGatewayReportsIsRecordedAndCanBeReplayed) {
    constexpr int kReplayHistory = 111, kEndReplay = 1126, kRecordedHere = 506;
    InstallSampleTown();
    LoggedInProgram program;
    const int car = FindTrackByName("Car1", kGatewayTrack);
    PositionFix last;
    for (int i = 1; i <= 12; ++i) {
        RunFor(10'000, 5000);
        last = FixAtPixel(150 + 40 * i, 200 + 3 * i * i, CurrentUnixTime());
        program.server.MoveTrack(program.Vehicle("Car1"), {last.time, last.latitude, last.longitude});
        ASSERT_TRUE(TickUntil([&] { return gTrackActivity[car].CurrentFix() == last; }));
    }
    EXPECT_EQ(ReadHistory("Car1").back(), last);
    Screenshot(gMainWindow, "tracks_live");

    WhenDialogOpens("HISTORYCLIENTFOUND", [](HWND question) {
        ClickItem(question, kRecordedHere);
        ClickItem(question, IDOK);
    });
    SelectTrackInList(car);
    RefreshTrackControlButtons();
    ClickItem(gTrackControlsWindow, kReplayHistory);
    ASSERT_TRUE(TickUntil([] { return gReplayWindow != nullptr; }));
    ClickItem(gTrackControlsWindow, kPlayButton);
    RunFor(6000);
    Screenshot(gMainWindow, "tracks_replay");
    ASSERT_TRUE(TickUntil([&] { return GetDlgItemText(gReplayWindow, kTime) == FormatHistoryTime(last.time); }));

    ClickItem(gTrackControlsWindow, kEndReplay);
    EXPECT_EQ(gReplayWindow, nullptr);
    EXPECT_TRUE(gTrackActivity[car].historyRecording);
}

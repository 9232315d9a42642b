// The operator at the region editor, the region commands and the windows of alerts and events.
#include <gtest/gtest.h>
#include <utime.h>

#include <filesystem>

#include "alerts/events/popups.h"
#include "alerts/events/unit_events.h"
#include "alerts/regions/crossings.h"
#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/windows/gateway_windows.h"
#include "model/language.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/sound.h"
#include "samples/standin/unit_answers.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "tests/support/db_client.h"
#include "tests/support/event_messages.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kName = 150, kList = 155, kHeadline = 151, kDraw = 285, kDelete = 144, kGoTo = 1437;

std::string RegionAtPixel(int x, int y) {
    const GeoPoint point = MapPointAt({x, y});
    return AlertRegionNameAt(point.lat, point.lon);
}

void AddCircle(const std::string& name, POINT centre, int pixels = 60) {
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion(
        name, 'C', CirclePoints(MapPointAt(centre), PixelsToMetres(gMainView, gViewWidth, gViewHeight, pixels)))));
}

HWND OpenEditor(const std::string& name, int shapeRadio) {
    GiveCommand(kCmdNewAlertRegion);
    const HWND editor = FindDialog("EDITALERT");
    TypeInto(editor, kName, name);
    ClickItem(editor, shapeRadio);
    ClickItem(editor, kDraw);
    EXPECT_FALSE(IsWindowVisible(editor));
    return editor;
}

void ClickThrough(std::initializer_list<POINT> points) {
    for (const POINT* point = points.begin(); point + 1 != points.end(); ++point) Click(gMainWindow, *point);
    DoubleClick(gMainWindow, points.end()[-1]);
}

void ShowUnitPage(HWND editor) {
    SetFocus(GetDlgItem(editor, 100));
    PressKey(VK_RIGHT);
}

TEST(RegionEditor, DrawsEachShapeWithItsPattern) {
    InstallPictureLibraries(SourcePath("samples/symbols"));
    RunningProgram program;
    const COLORREF ground = ShownPixel(gMainWindow, 230, 230);
    HWND editor = OpenEditor("Circle", 515);
    Drag(gMainWindow, {200, 200}, {280, 200});
    EXPECT_EQ(ShownPixel(gMainWindow, 230, 230), ground) << "a new region is hollow";
    ChooseRow(editor, 140, 0);
    EXPECT_NE(ShownPixel(gMainWindow, 230, 230), ground) << "the shape shows before it is saved";
    ClickItem(editor, IDOK);
    editor = OpenEditor("Box", 514);
    Drag(gMainWindow, {500, 250}, {400, 150});
    ChooseRow(editor, 140, 7);
    ChooseRow(editor, 308, 9);
    ClickItem(editor, IDOK);
    editor = OpenEditor("Corners", 517);
    ClickThrough({{100, 400}, {300, 400}, {200, 550}});
    ClickItem(editor, IDOK);
    editor = OpenEditor("Way", 516);
    ClickThrough({{400, 400}, {600, 400}, {600, 550}});
    ClickItem(editor, IDOK);
    Screenshot(gMainWindow, "regions");

    EXPECT_EQ(MessageBoxTexts(), Texts{});
    OpenAlertRegions();
    EXPECT_EQ((Texts{RegionAtPixel(200, 275), RegionAtPixel(200, 285), RegionAtPixel(410, 160), RegionAtPixel(200, 450),
                     RegionAtPixel(500, 400), RegionAtPixel(500, 480)}),
              (Texts{"Circle", "", "Box", "Corners", "Way", ""}));
    EXPECT_EQ(ShownPixel(gMainWindow, 230, 230), RGB(0, 0, 255));

    GiveCommand(kCmdHideAlertRegions);
    EXPECT_EQ(ShownPixel(gMainWindow, 230, 230), ground);
    GiveCommand(kCmdHideAlertRegions);
    StoreAlertRegions({MakeAlertRegion("Country", 'C', CirclePoints(MapPointAt({0, 0}), 400'000))});
    SetMapScale(100);
    PumpMessages();
    EXPECT_EQ(ShownPixel(gMainWindow, 230, 230), RGB(255, 0, 0)) << "a rim far outside the window";
}

TEST(RegionEditor, RefusesWhatCannotBeStoredAndKeepsEverySetting) {
    RunningProgram program;
    gDistanceUnit = 'K';
    AddCircle("Taken", {600, 300});
    const HWND editor = OpenEditor("", 515);
    Click(gMainWindow, {200, 200});  // gives up
    for (const char* name : {"", "a,b", "Taken", "Yard"}) {
        TypeInto(editor, kName, name);
        ClickItem(editor, IDOK);
    }
    ClickItem(editor, kDraw);
    Drag(gMainWindow, {200, 200}, {280, 200});
    TypeInto(editor, 1411, "The yard");
    TypeInto(editor, 1255, "15");
    ChooseRow(editor, 1702, 3);
    ReplaceFile("gate.wav", "");
    AnswerNextFileDialog(GetFullPathName("gate.wav"));
    ClickItem(editor, 367);
    ShowUnitPage(editor);
    for (const int box : {1171, 1176, 1177, 1183, 424, 416}) ClickItem(editor, box);
    TypeInto(editor, 1006, "90");
    TypeInto(editor, 1097, "7:30");
    TypeInto(editor, 1096, "25:00");
    ClickItem(editor, IDOK);
    TypeInto(editor, 1096, "18:00");
    ClickItem(editor, IDOK);
    EXPECT_EQ(MessageBoxTexts(),
              (Texts{"Give the region a name.", "A name cannot hold a comma or a semicolon.", "This name is taken.",
                     "Draw the region first.", "This value cannot be used."}));

    const AlertRegion saved = *FindAlertRegionByName("Yard");
    const AlertRegionRecord& r = saved.record;
    EXPECT_EQ((std::vector<int>{r.stillMinutes, r.groups[1], r.actions, r.days, r.options, r.speedLimit, r.startMinute,
                                r.endMinute}),
              (std::vector<int>{15, 3, 0x84, 0xBF, kParkingArea, 25, 450, 1080}));

    AdvanceClock(5000);
    DoubleClick(gMainWindow, {200, 200});
    TypeInto(FindDialog("EDITALERT"), kName, "Yard2");
    ClickItem(FindDialog("EDITALERT"), IDOK);
    OpenAlertRegions();
    ASSERT_EQ(BuildSortedAlertNameList(), (Texts{"Taken", "Yard2"}));
    AlertRegion renamed = *FindAlertRegionByName("Yard2");
    renamed.record.name[4] = 0;
    EXPECT_EQ(std::memcmp(&renamed.record, &r, sizeof r), 0);
    EXPECT_EQ(renamed.displayName + ", " + renamed.soundFile + ", " + GetAlertDisplayName("Yard"),
              "The yard, gate.wav, Yard");
}

TEST(RegionEditor, TakesUpWhatHasHappenedToTheRegionMeanwhileOrAsks) {
    constexpr int kDisplayName = 1411, kStay = 1255;
    RunningProgram program;
    AddCircle("Yard", {200, 200});
    DoubleClick(gMainWindow, {200, 200});
    HWND editor = FindDialog("EDITALERT");
    const auto changeElsewhere = [](const std::string& displayName, int minutes) {
        AlertRegion changed = *FindAlertRegionByName("Yard");
        changed.displayName = displayName;
        changed.record.stillMinutes = uint16_t(minutes);
        return UpdateAlertRegionByName(changed);
    };
    const auto stored = [] {
        const AlertRegion& region = *FindAlertRegionByName("Yard");
        return Format("%s, %d, %d", region.displayName, int{region.record.stillMinutes}, region.record.groups[1]);
    };
    ASSERT_TRUE(changeElsewhere("Theirs", 5));
    ChooseRow(editor, 1702, 3);
    ClickItem(editor, IDOK);
    EXPECT_EQ(stored(), "Theirs, 5, 3");
    EXPECT_FALSE(FindDialog("EDITALERT"));

    AdvanceClock(5000);
    DoubleClick(gMainWindow, {200, 200});
    editor = FindDialog("EDITALERT");
    TypeInto(editor, kDisplayName, "Ours");
    ChooseRow(editor, 1702, 4);
    ASSERT_TRUE(changeElsewhere("Their new one", 6));
    AnswerNextMessageBox(IDNO);
    ClickItem(editor, IDOK);
    EXPECT_EQ(stored(), "Their new one, 6, 3");
    EXPECT_EQ(GetDlgItemText(editor, kDisplayName) + GetDlgItemText(editor, kStay), "Their new one6");
    TypeInto(editor, kDisplayName, "Ours");
    ASSERT_TRUE(changeElsewhere("Their last one", 7));
    WhenDialogOpens("MessageBox", [&](HWND box) {
        changeElsewhere("Their last one", 8);
        ClickItem(box, IDYES);
    });
    ClickItem(editor, IDOK);
    EXPECT_EQ(stored(), "Ours, 8, 4");

    AdvanceClock(5000);
    DoubleClick(gMainWindow, {200, 200});
    editor = FindDialog("EDITALERT");
    ChooseRow(editor, 1702, 5);
    AlertRegion renamed = *FindAlertRegionByName("Yard");
    SetFieldText(renamed.record.name, "Court");
    ASSERT_TRUE(ReplaceAlertRegion("Yard", renamed));
    ClickItem(editor, IDOK);
    EXPECT_FALSE(FindAlertRegionByName("Yard"));
    renamed = *FindAlertRegionByName("Court");
    EXPECT_EQ(renamed.record.groups[1], 5);
    SetFieldText(renamed.record.name, "Yard");
    ASSERT_TRUE(ReplaceAlertRegion("Court", renamed));

    AdvanceClock(5000);
    DoubleClick(gMainWindow, {200, 200});
    editor = FindDialog("EDITALERT");
    DeleteAlertRegion("Yard");
    AnswerNextMessageBox(IDNO);
    ClickItem(editor, IDOK);
    EXPECT_FALSE(FindAlertRegionByName("Yard"));
    AnswerNextMessageBox(IDYES);
    ClickItem(editor, IDOK);
    EXPECT_TRUE(FindAlertRegionByName("Yard"));
    const std::string edit = "Edit the region \"Yard\"?";  // as the map calls it, and not by its display name
    const std::string deleted = "Yard has been deleted meanwhile. Store it again?";
    EXPECT_EQ(
        MessageBoxTexts(),
        (Texts{edit, edit, "Yard has been changed meanwhile. Replace it by what you see here?\n\nYard: Display name",
               edit, edit, deleted, deleted}));
}

TEST(RegionEditor, ReplacesNoNamesakeInAnotherSet) {
    RunningProgram program;
    WriteRegionSet("LocalAlerts", {}, {MakeAlertRegion("Yard", 'C', CirclePoints(MapPointAt({600, 200}), 20))});
    AddCircle("Yard", {200, 200});
    DoubleClick(gMainWindow, {200, 200});
    RunCommand(kCmdLocalAlerts);
    ClickItem(FindDialog("EDITALERT"), IDOK);
    EXPECT_EQ(MessageBoxTexts().back(), "This name is taken.");
    EXPECT_EQ(RegionAtPixel(600, 200), "Yard");
}

TEST(RegionCommands, FindDragAnnounceAndDelete) {
    LoggedInProgram program;
    AddCircle("Town", {400, 300}, 250);
    AddCircle("Inner", {400, 300});
    AddCircle("Away", {5000, 300});
    const double radius = FindAlertRegionByName("Inner")->Radius();
    gNearestTrackOption = 1;
    AnswerNextPopupMenu(0);
    GiveCommand(kCmdDragAlertRegion);
    InjectMouse(gMainWindow, WM_RBUTTONDOWN, {410, 300}, MK_RBUTTON);
    InjectMouse(gMainWindow, WM_MOUSEMOVE, {500, 400}, MK_RBUTTON);
    InjectMouse(gMainWindow, WM_RBUTTONUP, {500, 400});
    PumpMessages();
    EXPECT_TRUE(LastPopupMenuCommands().empty()) << "a menu takes the mouse from the region";
    const AlertRegion inner = *FindAlertRegionByName("Inner");
    EXPECT_EQ(inner.Centre(), MapPointAt({500, 400}));
    EXPECT_EQ(inner.Radius(), radius);

    Click(gMainWindow, {500, 400});
    AnswerNextMessageBox(IDYES);
    GiveCommand(kCmdDeleteAlertAtMark);
    WhenDialogOpens("DELETEALERTBYNAME", [](HWND dialog) {
        ChooseRow(dialog, kList, 1);
        ClickItem(dialog, kDelete);  // the default answer is No
        EXPECT_EQ(ItemTexts(dialog, kList), (Texts{"Away", "Town"}));
        AnswerNextMessageBox(IDYES);
        ClickItem(dialog, kDelete);
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdDeleteAlertByName);
    ASSERT_EQ(BuildSortedAlertNameList(), Texts{"Away"});
    WhenDialogOpens("SELECTITEMNAME", [](HWND dialog) { DoubleClickRow(dialog, kList, 0); });
    GiveCommand(kCmdGoToAlertRegion);
    EXPECT_EQ(RegionAtPixel(gViewWidth / 2, gViewHeight / 2), "Away");

    GiveCommand(kCmdAnnounceAlertRegions);
    for (const std::string& notice :
         {Format("AlertRegionUpdate,Delete,Inner,Inner,%d,dana", uint32_t{inner.record.creationTime}),
          Format("AlertRegionUpdate,Info,Away,Away,%d,dana,C,2,40", uint32_t{AlertRegions()[0].record.creationTime})}) {
        const auto holdsNotice = [&](const std::string& packet) { return packet.find(notice) != packet.npos; };
        EXPECT_TRUE(TickUntil([&] {
            return std::ranges::any_of(program.Received(PacketType::TextCommand), holdsNotice);
        })) << notice;
    }
}

TEST(RegionCommands, ImportRegionsAndNamesWithoutReplacingAny) {
    RunningProgram program;
    AddCircle("Both", {200, 200});
    std::vector<AlertRegion> others{MakeAlertRegion("New", 'C', CirclePoints(MapPointAt({600, 200}), 20)),
                                    MakeAlertRegion("Both", 'C', CirclePoints({0, 0}, 20))};
    others[0].soundFile = "new.wav";
    WriteRegionSet("other", {}, others);
    AnswerNextFileDialog("other.adb");
    GiveCommand(kCmdMergeAlerts);
    ReplaceFile("names.txt", "New;North gate;more\r\nUnknown;x\r\nBoth\r\n");
    AnswerNextFileDialog("names.txt");
    RunCommand(kCmdImportAlertNames);
    OpenAlertRegions();
    EXPECT_EQ((Texts{RegionAtPixel(200, 200), RegionAtPixel(600, 200), GetAlertDisplayName("Unknown"),
                     AlertRegions().back().soundFile}),
              (Texts{"Both", "North gate", "Unknown", "new.wav"}));
}

TEST(AlertList, TakesNoKeysAndLosesNoLineThatWasNotSeen) {
    constexpr int kLines = 402, kDeleteAll = 397;
    RunningProgram program;
    AddCircle("Yard", {300, 300});
    const int track = AddActiveTrack("Van");
    uint32_t time = CurrentUnixTime();
    const PositionFix places[] = {FixAtPixel(500, 300, 0), FixAtPixel(300, 300, 0)};  // "Go To" moves the map
    const auto cross = [&] {
        const PositionFix& place = places[++time % 2];
        UpdateTrackPosition(track, place.latitude, place.longitude, int32_t(time));
        return place;
    };
    SetFocus(gMainWindow);
    cross();
    cross();
    const HWND list = FindDialog("TRACKALERT");
    EXPECT_TRUE(IsWindowVisible(list));
    EXPECT_EQ(GetFocus(), gMainWindow);
    ClickItem(list, IDCANCEL);
    const PositionFix last = cross();
    EXPECT_EQ(ItemTexts(list, kLines).size(), 2u);
    ClickItem(list, kGoTo);
    EXPECT_EQ(gMapCentreLon, last.longitude);

    WhenDialogOpens("MessageBox", [&](HWND box) {
        cross();
        ClickItem(box, IDYES);
    });
    ClickItem(list, kDeleteAll);
    EXPECT_EQ(ItemTexts(list, kLines).size(), 1u);
    ClickItem(list, kDelete);
    EXPECT_FALSE(IsWindow(list));
}

TEST(EventMessages, GoToTheDaysFileAndAnEmergencyStandsOut) {
    RunningProgram program;
    constexpr uint32_t kSaturdayNoon = 1'600'516'800;
    constexpr char kFile[] = "eventMessage-Shabbatday.txt";
    SetUnixTime(kSaturdayNoon);
    gTimeZoneOffset = 0;
    const auto layDownLastWeek = [&] {
        ReplaceFile(kFile, Format("last week\t%lu\r\n", kSaturdayNoon - 7 * 86'400));
        const utimbuf lastWeek{0, kSaturdayNoon - 7 * 86'400};
        utime(kFile, &lastWeek);
    };
    const int van = AddActiveTrack("Van"), hidden = AddActiveTrack("Hidden");
    gTrackActivity[van].listed = false;  // a choice of link states hides it from the list, and no more
    gTrackActivity[hidden].pluginFilterMatch = 1;
    const GeoPoint place = MapPointAt({100, 100});

    layDownLastWeek();
    RecordEventMessage("Fast", kSaturdayNoon - 365 * 86'400, 1, 1, van, false, 2);
    EXPECT_EQ(ReadTextLines(kFile)->size(), 1u) << "also when the day's first event has a wrong clock";
    layDownLastWeek();
    RecordEventMessage("Door\topen\r\n", kSaturdayNoon, 1, 1, van, false, 12);
    RecordEventMessage("Fast", kSaturdayNoon, 1, 1, hidden, true, 2);
    EXPECT_FALSE(FindDialog("EVENTMANAGEMENTUSERPOPUP"));
    RecordEventMessage("Help", kSaturdayNoon, place.lat, place.lon, hidden, true, kEmergencyEventKind);
    for (int i = 0; i < 9; ++i) RecordEventMessage("Fast", kSaturdayNoon, 1, 1, van, true, 2);
    const utimbuf today{0, kSaturdayNoon};
    utime(kFile, &today);
    SetUnixTime(kSaturdayNoon + 28 * 86'400);  // the clock is wrong for a moment
    RecordEventMessage("Fast", kSaturdayNoon, 1, 1, van, false, 2);
    SetUnixTime(kSaturdayNoon);
    const Texts lines = ReadTextLines(kFile).value();
    ASSERT_EQ(lines.size(), 12u);
    EXPECT_TRUE(lines[0].starts_with("Van\t12\t09/19/20\t12:00:00 \tDoor open  \t") &&
                lines[0].ends_with("\t1600516800"))
        << lines[0];

    const HWND popup = FindDialog("EVENTMANAGEMENTUSERPOPUP");
    EXPECT_EQ(GetDlgItemText(popup, kHeadline), "Emergency: Hidden");
    RenameTrack(hidden, "Taxi");
    EXPECT_EQ(GetDlgItemText(popup, kHeadline), "Emergency: Taxi");
    EXPECT_GT(SendDlgItemMessage(popup, kList, LB_GETTOPINDEX), 0) << "the latest event is in sight";
    ClickItem(popup, kGoTo);
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), place);

    const HWND day = CreateRegisteredDialog("EVENTMANAGEMENTUSER", gMainWindow);
    ShowWindow(day, SW_SHOW);
    RecordEventMessage("Idle", kSaturdayNoon, 1, 1, van, false, 8);
    EXPECT_EQ(ItemTexts(day, kList).size(), 13u);
    ChooseRow(day, 363, 0);
    EXPECT_EQ(ItemTexts(day, kList), Texts{});
    ChooseRow(day, 363, 6);
    SetUnixTime(kSaturdayNoon + 86'400);
    RecordEventMessage("Idle", CurrentUnixTime(), 1, 1, van, false, 8);
    EXPECT_EQ(ItemTexts(day, kList).size(), 1u) << "it has gone on to Sunday";
    const RECT moved{50, 60, 1000, 560};
    MoveWindow(day, moved.left, moved.top, RectWidth(moved), RectHeight(moved));
    ClickItem(day, IDCANCEL);
    EXPECT_EQ(gEventMessagesRect, moved);

    for (int i = 1; i <= 12; ++i)
        RecordEventMessage("Help", CurrentUnixTime(), place.lat, place.lon, AddActiveTrack(Format("Ambulance %d", i)),
                           true, kEmergencyEventKind);
    const std::string headline = GetDlgItemText(popup, kHeadline);
    EXPECT_TRUE(headline.starts_with("Emergency: Ambulance 12, ") && headline.ends_with(" more")) << headline;
    EXPECT_FALSE(IsTextCutOff(GetDlgItem(popup, kHeadline)));
}

TEST(EventMessages, GoToTheLatestThoughAnotherWasChosenWeeksAgo) {
    RunningProgram program;
    const int van = AddActiveTrack("Van");
    const GeoPoint former = MapPointAt({100, 100}), latest = MapPointAt({300, 300});
    RecordEventMessage("Help", CurrentUnixTime(), former.lat, former.lon, van, true, kEmergencyEventKind);
    const HWND popup = FindDialog("EVENTMANAGEMENTUSERPOPUP");
    ClickItem(popup, kGoTo);
    AdvanceClock(25 * 86'400'000u);
    RecordEventMessage("Help", CurrentUnixTime(), latest.lat, latest.lon, van, true, kEmergencyEventKind);
    ClickItem(popup, kGoTo);
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), latest);
}

TEST(EventMessages, ComeBackWhereTheOperatorHasPutThem) {
    RunningProgram program;
    const int van = AddActiveTrack("Van");
    const GeoPoint place = MapPointAt({100, 100});
    POINT middle{gViewWidth / 2, gViewHeight / 2};
    ClientToScreen(gMainWindow, &middle);
    RecordEventMessage("Fast", CurrentUnixTime(), place.lat, place.lon, van, true, 2);
    HWND popup = FindDialog("EVENTMANAGEMENTUSERPOPUP");
    SetWindowPos(popup, nullptr, middle.x - 100, middle.y - 50, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    const RECT chosen = ScreenRectOf(popup);
    ClickItem(popup, kGoTo);
    EXPECT_EQ(ScreenRectOf(popup), chosen) << "it does not step aside";
    AdvanceClock(1000);
    ClickItem(popup, IDCANCEL);
    RecordEventMessage("Fast", CurrentUnixTime(), place.lat, place.lon, van, true, 2);
    popup = FindDialog("EVENTMANAGEMENTUSERPOPUP");
    EXPECT_EQ(ScreenRectOf(popup), chosen);
}

TEST(EventMessages, TheDaysListGoesToTheVehicleAlsoDuringAReplay) {
    LoggedInProgram program;
    const int car = Live("Car1");
    RecordEventMessage("Fast", CurrentUnixTime(), 1, 1, car, false, 2);
    const HWND day = CreateRegisteredDialog("EVENTMANAGEMENTUSER", gMainWindow);
    ShowWindow(day, SW_SHOW);
    EnterHistoryView();
    ClickItem(day, kGoTo);
    const PositionFix fix = gTrackActivity[car].CurrentFix();
    EXPECT_FALSE(gHistoryMode);
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), (GeoPoint{fix.latitude, fix.longitude}));
}

TEST(EventMessages, TheirSettingsReachTheServerWithTheUnknownBitsKept) {
    LoggedInProgram program;
    gEventManagement = {0xF1};
    WhenDialogOpens("EVENTMANAGEMENT", [](HWND dialog) {
        for (const int box : {1168, 1169, 1184 + 7}) ClickItem(dialog, box);
        ClickItem(dialog, IDOK);
    });
    RegisteredDialogBox("EVENTMANAGEMENT", gMainWindow);
    const ByteWriter expected = ByteWriter().U8(0xF4).Zeros(22).U8(3).Zeros(8);
    EXPECT_TRUE(
        TickUntil([&] { return ReadWholeFile(program.ServerFile("eventManagement")) == AsText(expected.bytes); }));
}

TEST(AlarmWindows, SoundUntilTheLastIsClosedAndKeepEachRowsPlace) {
    LoggedInProgram program;
    DbClient client;
    client.LogInAndFollow("Car1");
    const int track = FindTrackByName("Car1", kGatewayTrack);
    const auto warn = [&](int x, char unit = '\0') {
        const GeoPoint place = MapPointAt({x, 100});
        std::string warning = UnitEventReport(0, 2, "", {CurrentUnixTime() + x, place.lat, place.lon});
        warning[0] = char(kWarningEventType);
        warning[1] = unit;
        DispatchUnitMessage(kGatewaySource, warning, track);
    };
    gHidePopups = kOptionOn;
    warn(100);
    const HWND alarms = FindDialog("EMERGENCYEVENT");
    EXPECT_TRUE(IsWindowVisible(alarms)) << "an alarm is no pop-up";
    EXPECT_EQ(GetSoundLog().looping, "alert.wav");
    gHidePopups = kOptionOff;
    warn(200);
    EXPECT_EQ(GetSoundLog().looping, "alert.wav");
    const GeoPoint second = MapPointAt({200, 100});
    EXPECT_EQ(gTrackActivity[track].CurrentFix().longitude, second.lon);
    warn(300, 'X');  // another unit
    ChooseRow(alarms, kList, 0);
    ClickItem(alarms, kDelete);
    ASSERT_EQ(ItemTexts(alarms, kList).size(), 1u);
    const std::string place = SplitFields(ItemTexts(alarms, kList)[0], '\t').back();
    EXPECT_TRUE(GetDlgItemText(alarms, 1516).ends_with(place));
    gHebrew = 1;
    ChooseRow(alarms, kList, 0);
    EXPECT_TRUE(GetDlgItemText(alarms, 1516).ends_with("\xFD" + place)) << "else its parts change places";
    gHebrew = 0;
    ClickItem(alarms, kGoTo);
    EXPECT_EQ(gMapCentreLon, second.lon);
    EXPECT_NEAR(gMarkedPointX, gViewWidth / 2, 1);

    EXPECT_FALSE(SetEmergencyShopNumber("Car1", 1, "17"));
    client.TakeLines();
    for (int i = 0; i < 2; ++i) ShowUnitEmergencyWindow("Car1", second, CurrentUnixTime());
    EXPECT_EQ(client.TakeLines(), (Texts{"$ShopNumber,Car1,1", "$ShopNumber,Car1,2"}));
    const HWND emergencies = FindDialog("WMBEMERGENCY");
    EXPECT_TRUE(SetEmergencyShopNumber("Car1", 1, "17") && SetEmergencyShopNumber("Car2", 2, "18"));
    EXPECT_EQ(GetDlgItemText(emergencies, 1411), "17");
    ChooseRow(emergencies, kList, 0);
    EXPECT_TRUE(SetEmergencyShopNumber("Car1", 2, "18"));
    EXPECT_EQ(GetDlgItemText(emergencies, 1411), "17") << "he is at work on that one";
    AdvanceClock(1000);
    ClickItem(alarms, IDCANCEL);
    EXPECT_NE(GetSoundLog().looping, "");
    ClickItem(emergencies, IDCANCEL);
    EXPECT_EQ(GetSoundLog().looping, "");
}

TEST(AlarmWindows, ALesserAlarmDoesNotCutOffAnEmergencyThatSoundsOnce) {
    RunningProgram program;
    ReplaceFile("player", "#!/bin/sh\nexec sleep 9\n");
    std::filesystem::permissions("player", std::filesystem::perms(0700));
    PlaySoundsWith("player");
    ShowUnitEmergencyWindow("Car1", {}, CurrentUnixTime());
    EXPECT_EQ(SoundBeingPlayed(), "emergency.wav");
    for (const bool repeats : {false, true}) {
        AddEventWarning("Van", "Idle", 0, {}, {"alert.wav", repeats});
        EXPECT_EQ(SoundBeingPlayed(), "emergency.wav");
        EXPECT_EQ(GetSoundLog().looping, repeats ? "emergency.wav" : "") << "until somebody has seen it";
    }
    sndPlaySound(nullptr, 0);
    EXPECT_EQ(SoundBeingPlayed(), "");
}

TEST(AlarmWindows, CanBeClosedWhileAnAlarmComesEachSecond) {
    RunningProgram program;
    const auto raise = [] { AddEventWarning("Van", "Panic", 0, {}); };
    const auto closesAfter = [](uint32_t milliseconds) {
        AdvanceClock(milliseconds);
        ClickItem(FindDialog("EMERGENCYEVENT"), IDCANCEL);
        return !FindDialog("EMERGENCYEVENT");
    };
    raise();
    EXPECT_FALSE(closesAfter(200));
    EXPECT_FALSE(closesAfter(100)) << "a double click";
    raise();
    EXPECT_FALSE(closesAfter(600)) << "another one, which he has not seen";
    raise();
    EXPECT_FALSE(closesAfter(200));
    EXPECT_TRUE(closesAfter(500));
}

TEST(AlarmWindows, StayAboveAllOnlyWhileTheProgramIsMinimised) {
    RunningProgram program;
    gShowPopupsMinimised = kOptionOn;
    const auto isAboveAll = [](const char* name) {
        return (GetWindowLong(FindDialog(name), GWL_EXSTYLE) & WS_EX_TOPMOST) != 0;
    };
    ShowWindow(gMainWindow, SW_MINIMIZE);
    RaiseAlertEvent(AddActiveTrack("Van"), MakeAlertRegion("Yard", 'C', {}), RegionCrossing::Entry, 0);
    AddEventWarning("Van", "Panic", 0, {});
    RunTicks();
    EXPECT_TRUE(isAboveAll("TRACKALERT"));
    ShowWindow(gMainWindow, SW_RESTORE);
    RunTicks();
    EXPECT_FALSE(isAboveAll("TRACKALERT"));
    EXPECT_TRUE(isAboveAll("EMERGENCYEVENT")) << "which always is";
}

TEST(AlarmWindows, ThatAreMinimisedWithTheProgramComeBackWithIt) {
    LoggedInProgram program;
    const auto raise = [] {
        RaiseAlertEvent(Live("Car1"), MakeAlertRegion("Yard", 'C', {}), RegionCrossing::Entry, 0);
    };
    raise();
    GiveCommand(kCmdGatewayTalk);
    const HWND windows[] = {FindDialog("TRACKALERT"), FindDialog("GATEWAYTALK")};
    for (const HWND window : {gMainWindow, windows[0], windows[1]}) ShowWindow(window, SW_MINIMIZE);
    raise();
    ShowTalkLine("Hello");
    RunTicks();
    for (const HWND window : windows) EXPECT_TRUE(IsIconic(window)) << "it would bring the program back";
    ShowWindow(gMainWindow, SW_RESTORE);
    RunTicks();
    for (const HWND window : windows) EXPECT_FALSE(IsIconic(window));
}

TEST(AlarmWindows, TellWhoIsInAnotherProgramOfTheNewestAlarm) {
    LoggedInProgram program;
    ShowWindow(gMainWindow, SW_MINIMIZE);
    for (const std::string vehicle : {"Car1", "Car2"}) {
        StandInTrack& track = program.Vehicle(vehicle);
        program.server.SendEvent(track, UnitEventReport(9, 23, "1:50", track.unit.fix));  // too hot
        RunTicks(4);
        SetActiveWindow(FindDialog("TEMPEVENTLINELIST"));  // which is a window of its own now
    }
    EXPECT_TRUE(TakeNote().starts_with("Temperature events: Car2"));
}

TEST(AlarmsOfVehicles, BeepUntilEachHasBeenLookedAt) {
    LoggedInProgram program;
    const HWND first = ShowAlertPopup(Live("Car1")), second = ShowAlertPopup(Live("Car2"));
    ClickItem(first, kGoTo);
    EXPECT_TRUE(gAlarmPending);
    ClickItem(second, kGoTo);
    EXPECT_FALSE(gAlarmPending);
    const HWND third = ShowAlertPopup(Live("Truck1"));
    EXPECT_TRUE(gAlarmPending);
    DestroyWindow(third);
    EXPECT_FALSE(gAlarmPending) << "the others have been looked at";
}

}  // namespace

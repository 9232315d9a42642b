// The windows that fetch what a unit has stored, with a stand-in unit that has a memory; and the check of long stays.
#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "samples/standin/organisation.h"
#include "samples/standin/unit_answers.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/windows/time_picker.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"
#include "tracks/locations/still_in_alerts.h"
#include "tracks/track_windows.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/entities/window.h"

namespace {

class UnitMemoryWindows : public CommandedFleet {
protected:
    UnitMemoryWindows() { SelectTrackInList(car); }

    StandInTrack& vehicle = program.Vehicle("Car1");
    const UnitFix here = vehicle.unit.fix;
};

TEST_F(UnitMemoryWindows, StoredPositionsAreCountedFetchedAndErasedOnlyAfterAsking) {
    const uint32_t start = CurrentUnixTime() - kSecondsPerDay;
    for (uint32_t i = 0; i < 20; ++i)
        vehicle.unit.memory.StorePosition({start + 60 * i, here.latitude, here.longitude});
    RunTrackCommand(1391);
    TakeSent();
    const HWND window = FindUnitWindow(car, "POSITIONHISTORY");
    EXPECT_EQ(GetDlgItemText(window, 207), "20");
    Screenshot(window, "filled-POSITIONHISTORY");

    SetDlgItemText(window, 376, "");
    ClickItem(window, 361);
    EXPECT_EQ(MessageBoxTexts(), Texts{LoadResString(622)});
    SetDlgItemText(window, 376, FormatHistoryTime(start + 60 * 14));
    SetDlgItemText(window, 310, FormatHistoryTime(start + 60 * 2));
    WhenDialogOpens("TIMEFMT", [](HWND dialog) {
        for (const int button : {434, gDateOrderAmerican ? 1177 : 1176, +IDOK}) ClickItem(dialog, button);
    });
    GiveCommand(kCmdTimeFormat);  // the window goes on meaning the same times
    setenv("TZ", "CET-1", 1);     // also when summer time begins
    const int32_t offset = gTimeZoneOffset;
    EXPECT_TRUE(TickUntil([&] { return gTimeZoneOffset != offset; }));
    setenv("TZ", "UTC", 1);
    AcceptAirTime();
    ClickItem(window, 361);
    EXPECT_EQ(UnitMessageView(TakeSent().at(0)).u32(10), start + 60 * 2 - 1);
    TakeSent();
    const auto isFetched = [&](const PositionFix& fix) { return fix.time < start + kSecondsPerHour; };
    EXPECT_EQ(std::ranges::count_if(ReadHistory("Car1"), isFetched), 13);

    ClickItem(window, 1266);
    EXPECT_EQ(TakeSent(), Texts{});
    AnswerNextMessageBox(IDOK);
    for (const int button : {1266, 1267}) ClickItem(window, button);
    EXPECT_EQ(TakeSent(), (Texts{AssembleMessage(124, "01 00"), AssembleMessage(124, "00 00")}));
}

TEST_F(UnitMemoryWindows, TheControlPanelLeadsToTheStoredPositionsAndMessages) {
    for (uint32_t i = 0; i < 250; ++i) vehicle.unit.memory.StorePosition({1000 + i, here.latitude, here.longitude});
    WriteTextLines("messages", {"0,Arrived", "1,Loading"});
    OpenTrackControl(gMainWindow, car);
    for (const int button : {1086, 1158}) ClickItem(FindDialog("ZPUCTL"), button);
    TakeSent();
    EXPECT_EQ(GetDlgItemText(FindUnitWindow(car, "POSITIONHISTORY"), 207), "250");
    const Texts messages = ItemTexts(FindUnitWindow(car, "MESSAGELIST"), 155);
    ASSERT_EQ(messages.size(), 25u) << "two pages";
    EXPECT_TRUE(messages[21].ends_with("Loading")) << messages[21];
    Screenshot(FindUnitWindow(car, "MESSAGELIST"), "filled-MESSAGELIST");
}

TEST_F(UnitMemoryWindows, PseudoRangesAreCountedInTheirOwnWindow) {
    const HWND window = OpenUnitWindow(car, "PSEUDORANGEHISTORY");
    Report(car, 143, "@26 03 @46 07 @50 02 @54");
    EXPECT_EQ((Texts{GetDlgItemText(window, 207), GetDlgItemText(window, 476)}), (Texts{"7", "2"}));
    Screenshot(window, "filled-PSEUDORANGEHISTORY");
}

TEST(UnitMemory, AUnitBehindAKenwoodRadioIsAskedByAStatusCall) {
    SerialDevice radio(0, kDeviceMptKenwood);
    RunningProgram program;
    const int track = AddTrack("Van", kDataLinkTrack, 0);
    std::tie(gTracks[track].subKind, gTracks[track].linkType, gTracks[track].unitNumber) = std::tuple('s', 'k', 77);
    radio.ReadRaw();
    OpenUnitWindow(track, "POSITIONHISTORY");
    std::string sent;
    EXPECT_TRUE(TickUntil([&] { return (sent += radio.ReadRaw()).ends_with('\x03'); }));
    EXPECT_EQ(sent, std::string("\x02") + "C007706\x03");
}

TEST_F(UnitMemoryWindows, EventsAreFetchedAgainAfterAStopAndFromAGroup) {
    for (int i = 0; i < 20; ++i) vehicle.unit.memory.StoreEvent(UnitEventReport(0, 17, "", here));
    RunTrackCommand(1153);
    const HWND window = FindDialog("EVENTLIST");
    ClickItem(window, 287);
    AcceptAirTime();
    ClickItem(window, 361);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, 403)));
    EXPECT_TRUE(TickUntil([&] { return IsWindowEnabled(GetDlgItem(window, 403)); }));
    EXPECT_EQ(ItemTexts(window, 155).size(), 20u);
    Screenshot(window, "filled-EVENTLIST");

    PickAll("BROADCASTFETCHEVENT", true, true);
    ClickItem(window, 403);
    EXPECT_EQ(ItemTexts(window, 155).size(), 40u);
}

TEST_F(UnitMemoryWindows, EntitiesAreListedAndDeletedByTheirKindAndName) {
    const GeoPoint centre{here.latitude, here.longitude};
    BuildUnitAlertConfigCommand(car, MakeAlertRegion("a (b)", 'C', CirclePoints(centre, 100)));
    RunTrackCommand(1396);
    const HWND window = FindUnitWindow(car, kEntitiesWindow);
    OfferAreaToUnit({centre, {centre.lat + 900, centre.lon}, {centre.lat, centre.lon + 900}}, "Park");
    ClickItem(window, 278);
    TakeSent();
    ClickItem(window, 1142);
    TakeSent();
    EXPECT_EQ(ItemTexts(window, 1134), (Texts{"a (b) (circle)", "Park (polygon)"}));
    ClickItem(window, 65535);
    EXPECT_EQ(TakeSent(), Texts{}) << "all are deleted only after a Yes";

    AddListRow(window, 1134, "R7 /(route)", 0);
    AddListRow(window, 1134, "a (b) (polygon)", 0);  // its namesake
    ChooseRow(window, 1134, 0);
    EXPECT_NE(GetDlgItemText(window, 218), "");
    SendDlgItemMessage(window, 1134, LB_SETSEL, TRUE, 3);
    Screenshot(window, "filled-REGIONMENAGEMENT");
    ClickItem(window, 65535);
    EXPECT_EQ(TakeSent(), (Texts{AssembleMessage(118, "04 'R7 @20"), AssembleMessage(118, "01 'a 20 '(b) @20")}));
    EXPECT_EQ(ItemTexts(window, 1134), (Texts{"a (b) (polygon)", "Park (polygon)"}));
}

TEST_F(UnitMemoryWindows, AVehicleIsListedOnceWhenItHasStayedTooLong) {
    const PositionFix fix = gTrackActivity[car].CurrentFix();
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints({fix.latitude, fix.longitude}, 100));
    yard.record.stillMinutes = 10;
    AddAlertRegion(yard);
    gTrackActivity[car].stays = {{"Yard", CurrentUnixTime() - 9 * 60 - 50}};
    GiveCommand(kCmdStillInRegionList);
    EXPECT_EQ(ItemTexts(gStillInAlertsWindow, 155).size(), 0u);
    RunFor(61'000, 1000);
    EXPECT_EQ(ItemTexts(gStillInAlertsWindow, 155).size(), 1u);
    GiveCommand(kCmdStillInRegionList);
    EXPECT_EQ(ItemTexts(gStillInAlertsWindow, 155).size(), 1u);
}

TEST_F(UnitMemoryWindows, TheRouteOfAVehicleIsShownAndReset) {
    gTrackActivity[gContextTrack = otherCar].routeName = "R7";
    WhenDialogOpens("TRACROUTEINFO", [](HWND window) {
        EXPECT_EQ((Texts{GetDlgItemText(window, 150), GetDlgItemText(window, 2088)}), (Texts{"Car2", "R7"}));
        ClickItem(window, 390);
    });
    GiveCommand(kCmdPickedTrackRoute);
    EXPECT_EQ(gTrackActivity[otherCar].routeName, "");
}

}  // namespace

// The window helpers, the notes, and the windows for the nearest units, stops and trailers.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "base/scan.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/sound.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/notes.h"
#include "shell/ui/subclass.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "tracks/controls/controls.h"
#include "tracks/locations/nearest.h"
#include "tracks/locations/trailers.h"
#include "tracks/position.h"
#include "unitreports/positions/live.h"

namespace {

using Texts = std::vector<std::string>;

HWND EmptyWindow() {
    const WNDCLASS plain{.lpfnWndProc = DefWindowProc, .lpszClassName = "Plain"};
    RegisterClass(&plain);
    return CreateWindow("Plain", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr);
}

template <int Digit>
LRESULT AddsDigit(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT below = CallSavedWindowProc(window, AddsDigit<Digit>, message, wParam, lParam);
    return message == WM_USER ? below * 10 + Digit : below;
}

TEST(WindowHelpers, SubclassesRunNewestFirstAndLeaveInAnyOrder) {
    const HWND window = EmptyWindow();
    for (WNDPROC procedure : {AddsDigit<1>, AddsDigit<2>, AddsDigit<1>, AddsDigit<3>})
        SubclassWindow(window, procedure);
    EXPECT_EQ(SendMessage(window, WM_USER), 123);
    RemoveSubclass(window, AddsDigit<2>);
    EXPECT_EQ(SendMessage(window, WM_USER), 13);
    RemoveSubclass(window, AddsDigit<3>);
    EXPECT_EQ(SendMessage(window, WM_USER), 1);
    RemoveSubclass(window, AddsDigit<1>);
    EXPECT_EQ(GetWindowProc(window), DefWindowProc);
}

TEST(WindowHelpers, FiltersKeepTheCaretBehindTheSameCharacter) {
    const HWND window = EmptyWindow(), field = CreateWindow("EDIT", "1a2", WS_CHILD, 0, 0, 90, 20, window, 7);
    SendMessage(field, EM_SETSEL, 2, 2);
    FilterIntegerField(window, 7);
    EXPECT_EQ(GetWindowText(field), "12");
    EXPECT_EQ(SendMessage(field, EM_GETSEL), MAKELPARAM(1, 1));
    EXPECT_EQ(GetSoundLog().beeps, 1);
    SetWindowText(field, "-1.5.3+");
    FilterNumericField(window, 7);
    EXPECT_EQ(GetWindowText(field), "-1.53");
}

TEST(WindowHelpers, ListsOfAGroupMoveTogetherAndARowChangesInPlace) {
    const HWND window = EmptyWindow();
    std::vector<HWND> lists;
    for (const DWORD group : {WS_GROUP, 0u, 0u, WS_GROUP}) {
        const int place = static_cast<int>(lists.size());
        lists.push_back(CreateWindow("LISTBOX", "", WS_CHILD | WS_VISIBLE | LBS_EXTENDEDSEL | group, place * 100, 0,
                                     100, 100, window, 10 + place));
        for (int row = 0; row < 40; ++row) SendMessage(lists.back(), LB_ADDSTRING, 0, Format("%d", row));
    }
    for (int row : {11, 12, 20}) SendMessage(lists[1], LB_SETSEL, TRUE, row);
    SendMessage(lists[0], LB_SETSEL, TRUE, 3);
    SendMessage(lists[1], LB_SETITEMDATA, 12, 99);
    SendMessage(lists[1], LB_SETTOPINDEX, 10);
    ReplaceListItemText(lists[1], 12, "changed");
    EXPECT_EQ(GetItemText(lists[1], 12), "changed");
    EXPECT_EQ(SendMessage(lists[1], LB_GETITEMDATA, 12), 99);

    SyncGroupListSelection(window, lists[1]);
    std::string state;
    for (HWND list : lists)
        state += Format("%d from %d; ", SendMessage(list, LB_GETSELCOUNT), SendMessage(list, LB_GETTOPINDEX));
    EXPECT_EQ(state, "3 from 10; 3 from 10; 3 from 10; 0 from 0; ");
}

TEST(Notes, ArrowsRoundTheirOwnWay) {
    EXPECT_EQ(Format("%d %d %d", RoundHalfUp(2.5), RoundHalfUp(2.498), RoundHalfUp(-2.7)), "3 2 -2");
}

class SmallWindows : public testing::TestWithParam<bool> {
protected:
    void Picture(HWND window, const std::string& name) {
        PumpMessages();
        Screenshot(window, name + (gHebrew ? "-he" : "-en"));
    }

    RunningProgram program{{.hebrew = GetParam()}};
};
INSTANTIATE_TEST_SUITE_P(InBothLanguages, SmallWindows, testing::Bool());

TEST_P(SmallWindows, AMarkedButtonLooksPressed) {
    const HWND button = GetDlgItem(gToolBarWindow, kToolZoomIn);
    const COLORREF resting = ShownPixel(button, 4, 8);
    MarkFieldModified(gToolBarWindow, kToolZoomIn);
    MarkFieldModified(gToolBarWindow, kToolZoomIn);
    Picture(gMainWindow, "buttons");
    EXPECT_NE(ShownPixel(button, 4, 8), resting);
    ClearFieldMark(gToolBarWindow, kToolZoomIn);
    PumpMessages();
    EXPECT_EQ(ShownPixel(button, 4, 8), resting);
}

TEST_P(SmallWindows, NotesStayInsideTheMainWindow) {
    SetActiveWindow(gMainWindow);
    const HWND button = GetDlgItem(gToolBarWindow, kToolZoomIn);
    ShowControlHelp(button);
    const HWND note = gPostItWindow;
    ASSERT_TRUE(note);
    Picture(note, "postit");
    EXPECT_EQ(GetWindowText(note), gHebrew ? LoadResString(958) : "Zoom in");
    EXPECT_LT(ScreenRectOf(note).bottom, ScreenRectOf(button).top);
    EXPECT_EQ(GetActiveWindow(), gMainWindow);
    ShowControlHelp(button);
    EXPECT_EQ(gPostItWindow, note);

    SetCursorPos(ScreenRectOf(gMainWindow).right - 2, 300);
    ShowPostItMessage("A long text at the very edge", gMainWindow);
    EXPECT_FALSE(IsWindow(note));
    EXPECT_EQ(ScreenRectOf(gPostItWindow).right, ScreenRectOf(gMainWindow).right);

    PumpMessages();
    ShowRFTooltip({5000, 5000}, "ab\nlonger");
    const std::vector<HWND> children = ChildWindows(gMainWindow);
    const auto found = std::ranges::find(children, "RFTooltip", GetClassName);
    ASSERT_NE(found, children.end());
    const HWND tooltip = *found;
    EXPECT_EQ(ScreenRectOf(tooltip).right, ScreenRectOf(gMainWindow).right);
    EXPECT_EQ(ScreenRectOf(tooltip).bottom, ScreenRectOf(gMainWindow).bottom);
    Picture(tooltip, "tooltip");
    EXPECT_EQ(ShownPixel(tooltip, 2, 2), RGB(255, 255, 205));

    DestroyPostIt();
    SetActiveWindow(EmptyWindow());
    ShowPostItMessage("Not now", gMainWindow);
    EXPECT_FALSE(gPostItWindow);
}

void MoveNorthOfMark(int track, double metres) {
    UpdateTrackPosition(track, gMapCentreLat + NearestInt(metres / 6'400'000 / kRadiansPerUnit), gMapCentreLon,
                        CurrentUnixTime());
}

TEST_P(SmallWindows, TheNearestUnitsAreListedInOrderAndFollowTheirMoves) {
    gDistanceUnit = 'K';
    WhenDialogOpens("FINDNEAREST", [this](HWND dialog) {
        ClickItem(dialog, 1600);
        TypeInto(dialog, 1057, "5");
        ClickItem(dialog, 1143);
        TypeInto(dialog, 1103, "3");
        Picture(dialog, "FINDNEAREST");
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdNearestSetup);
    EXPECT_TRUE(IsCommandChecked(kCmdNearestSetup));
    MoveNorthOfMark(AddActiveTrack("Far"), 5100);
    AddActiveTrack("Silent");
    GiveCommand(kCmdNearestUnits);
    EXPECT_FALSE(gNearestWindow);
    EXPECT_EQ(MessageBoxTexts().size(), 1u);

    for (const int metres : {4000, 1000, 3000, 2000})
        MoveNorthOfMark(AddActiveTrack(Format("Car%d", metres / 1000)), metres);
    GiveCommand(kCmdNearestUnits);
    EXPECT_EQ(ItemTexts(gNearestWindow, 155), (Texts{"Car1\t1.00", "Car2\t2.00", "Car3\t3.00"}));
    ChooseRow(gNearestWindow, 155, 0);
    const int far = FindTrackByName("Far", kGatewayTrack);
    RunTicks(40);
    const double north = 500 * kUnitsPerMetre;
    ApplyUnitFix(far, {CurrentUnixTime(), gMapCentreLat + NearestInt(north), gMapCentreLon, 30, 0, kNoFixValue});
    Picture(gNearestWindow, "NEAREST");
    EXPECT_EQ(ItemTexts(gNearestWindow, 155), (Texts{"Far\t0.50", "Car1\t1.00", "Car2\t2.00"}));
    EXPECT_EQ(SendDlgItemMessage(gNearestWindow, 155, LB_GETCURSEL), 1);
    MoveNorthOfMark(far, 250);  // with an event, say
    DeactivateTrack(FindTrackByName("Car1", kGatewayTrack));
    PumpMessages();
    EXPECT_EQ(ItemTexts(gNearestWindow, 155), (Texts{"Far\t0.25", "Car2\t2.00", "Car3\t3.00"}));

    RunTicks(10);  // until he has seen the new order
    DoubleClickRow(gNearestWindow, 155, 0);
    EXPECT_EQ(gMapCentreLat, gTrackActivity[far].CurrentFix().latitude);
    WhenDialogOpens("FINDNEAREST", [](HWND dialog) {
        for (const int id : {1600, IDOK}) ClickItem(dialog, id);
    });
    GiveCommand(kCmdNearestSetup);
    EXPECT_FALSE(gNearestWindow) << "without a limit it would never change again";
}

TEST_P(SmallWindows, TrailersAreSortedByStateAndShownOnTheMap) {
    const int truck = AddActiveTrack("Truck1");
    const PositionFix truckFix = MoveTrackTo(truck, 100, 100, 1000);
    gTrackActivity[truck].trailer2 = "T-200";
    gTrailers = {
        {1, "T-100", 14'000'000, 102'000'000, false, ""}, {2, "T-200", 0, 0, true, ""}, {3, "T-300", 0, 0, true, ""}};
    gGatewayLoggedIn = true;
    SendMessage(gToolBarWindow, WM_COMMAND, kToolTrailers);
    gGatewayLoggedIn = false;
    EXPECT_EQ(ItemTexts(gTrailerInfoWindow, 2205), (Texts{"T-200", "T-300"}));

    DoubleClickRow(gTrailerInfoWindow, 2205, 0);
    DoubleClickRow(gTrailerInfoWindow, 2205, 1);
    EXPECT_EQ(gMapCentreLat, truckFix.latitude);
    DoubleClickRow(gTrailerInfoWindow, 2204, 0);
    EXPECT_EQ(gMapCentreLat, 14'000'000);

    const int listHeight = RectHeight(ScreenRectOf(GetDlgItem(gTrailerInfoWindow, 2204)));
    const RECT place = ScreenRectOf(gTrailerInfoWindow);
    MoveWindow(gTrailerInfoWindow, 20, 30, RectWidth(place), RectHeight(place) - 100);
    Picture(gTrailerInfoWindow, "TRAILERINFO");
    EXPECT_NEAR(RectHeight(ScreenRectOf(GetDlgItem(gTrailerInfoWindow, 2204))), listHeight - 100, 2);

    gTrailers.clear();
    InvalidateRect(GetDlgItem(gTrailerInfoWindow, 2205), nullptr, true);
    DoubleClickRow(gTrailerInfoWindow, 2205, 1);
    ClickItem(gTrailerInfoWindow, IDCANCEL);
    EXPECT_EQ(gTrailerInfoRect.top, 30);
}

}  // namespace

// What a subclassed control tells its dialog.
#include "shell/ui/relay.h"

#include <gtest/gtest.h>

#include "shell/ui/subclass.h"
#include "tests/support/control_gallery.h"
#include "tests/support/windows.h"

namespace {

std::vector<WPARAM> gReleases;

LRESULT NoteReleases(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_PARENTNOTIFY) gReleases.push_back(wParam);
    return CallSavedWindowProc(dialog, NoteReleases, message, wParam, lParam);
}

TEST(Relay, ClicksRestsScrollingAndReleasesReachTheDialogAndTheListWorksOn) {
    const HWND dialog = OpenGallery(), list = GetDlgItem(dialog, kList);
    for (int row = 0; row < 50; ++row) SendMessage(list, LB_ADDSTRING, 0, "row");
    SubclassWindow(dialog, NoteReleases);
    for (WNDPROC relay : {NotifyParentOnClick, NotifyParentOnHover, NotifyParentOnTimer, RelayButtonUpToParent})
        SubclassWindow(list, relay);
    const auto told = [](int code) { return std::ranges::count(gGalleryCommands, std::pair<int, int>(kList, code)); };

    Click(list, {10, 5});
    EXPECT_EQ(told(kNotifyLeftClick), 1);
    EXPECT_EQ(SendMessage(list, LB_GETCURSEL), 0);
    RightClick(list, {10, 5});
    EXPECT_EQ(told(kNotifyRightClick), 1);
    EXPECT_EQ(gReleases, (std::vector<WPARAM>{WM_LBUTTONUP, WM_RBUTTONUP}));

    InjectMouse(list, WM_MOUSEMOVE, {20, 8});
    RunFor(600);
    EXPECT_EQ(told(kNotifyHover), 1);
    InjectMouse(list, WM_MOUSEWHEEL, {20, 8}, 0, -WHEEL_DELTA);
    PumpMessages();
    EXPECT_EQ(told(kNotifyScroll), 1);
}

}  // namespace

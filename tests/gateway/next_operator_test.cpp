// Whoever logs in finds the desk as if nobody had sat there before him, whatever the other has changed or left open.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "base/scan.h"
#include "model/login_state.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/print.h"
#include "routes/editor/route_editor.h"
#include "samples/alerts/alert_writer.h"
#include "samples/mapwriter/map_writer.h"
#include "samples/objects/object_writer.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/windows/air_time.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"

namespace {

using Sight = std::map<std::string, std::string>;

// These end the log-in or the program, change what belongs to the station or the organisation, or propose a new number.
const std::set<int> kNotHis = {kCmdExit,        kCmdConnect,     kCmdDisconnect, kCmdPortSetup,
                               kCmdSensorNames, kCmdRenameTrack, kCmdTickets};

std::string StateOf(HWND control) {
    const std::string name = GetClassName(control);
    std::string state = GetWindowText(control);
    if (name == "BUTTON" && SendMessage(control, BM_GETCHECK)) state += " checked";
    if (name == "COMBOBOX") state += Format(" row %d", int(SendMessage(control, CB_GETCURSEL)));
    if (name == "LISTBOX")
        state +=
            Format(" row %d of %d", int(SendMessage(control, LB_GETCURSEL)), int(SendMessage(control, LB_GETCOUNT)));
    return state + (IsWindowEnabled(control) ? "" : " grey");
}

void NoteControls(Sight& sight, HWND window, const std::string& name) {
    for (const HWND control : ChildWindows(window))
        if (IsWindowVisible(control))
            sight[Format("%s, %s %d", name, GetClassName(control), GetDlgCtrlID(control))] = StateOf(control);
}

void CollectCommands(HMENU menu, std::vector<int>& commands) {
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        if (const HMENU subMenu = GetSubMenu(menu, i)) CollectCommands(subMenu, commands);
        if (const int id = GetMenuItemID(menu, i); id > 0) commands.push_back(id);
    }
}

std::vector<int> MenuCommands() {
    std::vector<int> commands;
    CollectCommands(GetMenu(gMainWindow), commands);
    return commands;
}

using User = std::function<void(HWND dialog, const std::string& name)>;

// Each dialog that opens meanwhile is given to the user. One that is not modal stays open.
void Try(const User& user, int command, HWND owner = gMainWindow) {
    const std::vector<HWND> before = TopLevelWindows();
    SetModalDialogHook([&](HWND dialog, const std::string& name) {
        if (name != "MessageBox") user(dialog, name);
        if (IsWindowVisible(dialog)) SendMessage(dialog, WM_COMMAND, IDCANCEL);
        if (IsWindowVisible(dialog)) EndDialog(dialog, IDCANCEL);
    });
    AnswerNextFileDialog("");
    AnswerNextColorDialog(CLR_INVALID);
    AnswerNextFontDialog("", 0);
    PostMessage(owner, WM_COMMAND, command);
    PumpMessages();
    for (const HWND window : TopLevelWindows())
        if (std::ranges::count(before, window) == 0) user(window, Format("window of %d", command));
    WatchForDialogs();
}

// What a fresh start shows: the options, the menu, the panels, the map, and the dialogs as they open.
Sight LookAround(const std::string& picture) {
    Sight sight;
    const std::string settings = PackSettings();
    for (size_t i = 0; i < settings.size(); ++i)
        if (settings[i]) sight[Format("settings %d", i)] = std::to_string(uint8_t(settings[i]));
    const HMENU menu = GetMenu(gMainWindow);
    for (const int command : MenuCommands())
        sight[Format("menu %d", command)] =
            Format("%s %d", MenuItemText(menu, command), GetMenuState(menu, command) & (MF_CHECKED | MF_GRAYED));
    NoteControls(sight, gMainWindow, "main window");
    for (const HWND window : TopLevelWindows())
        if (IsWindowVisible(window)) sight["window " + GetWindowText(window)] = "open";
    SaveWindowPicture(gMainWindow, picture);
    sight["picture"] = std::to_string(std::hash<std::string>()(ReadWholeFile(picture).value_or("")));

    for (const int command : MenuCommands()) {
        if (kNotHis.contains(command) || MenuItemText(menu, command).find("...") == std::string::npos) continue;
        if (GetMenuState(menu, command) & MF_GRAYED) continue;
        const auto look = [&](HWND dialog, const std::string& name) {
            NoteControls(sight, dialog, Format("%d %s", command, name));
            SendMessage(dialog, WM_COMMAND, IDCANCEL);
            if (IsWindow(dialog) && EndDialog(dialog, IDCANCEL)) DestroyWindow(dialog);
        };
        Try(look, command);
    }
    return sight;
}

void ChangeEverythingIn(HWND dialog, const std::string&) {
    for (const HWND control : ChildWindows(dialog)) {
        if (!IsWindow(control) || !IsWindowVisible(control) || !IsWindowEnabled(control)) continue;
        const std::string name = GetClassName(control);
        const HWND parent = GetParent(control);
        const int id = GetDlgCtrlID(control);
        if (name == "EDIT") SetWindowText(control, "7");
        if (name == "COMBOBOX" || name == "LISTBOX") {
            const bool combo = name == "COMBOBOX";
            const LRESULT last = SendMessage(control, combo ? CB_GETCOUNT : LB_GETCOUNT) - 1;
            SendMessage(control, combo ? CB_SETCURSEL : LB_SETCURSEL, last);
            SendMessage(parent, WM_COMMAND, MAKEWPARAM(id, combo ? +CBN_SELCHANGE : +LBN_SELCHANGE), control);
        }
        const int kind = int(GetWindowLong(control, GWL_STYLE)) & 0xF;
        if (name == "BUTTON" && (kind == BS_AUTOCHECKBOX || kind == BS_AUTORADIOBUTTON)) SendMessage(control, BM_CLICK);
    }
    SendMessage(dialog, WM_COMMAND, IDOK);
}

std::vector<std::string> Differences(const Sight& before, const Sight& after) {
    std::vector<std::string> lines;
    for (const auto& [what, state] : before) {
        const auto now = after.find(what);
        if (now == after.end() || now->second != state)
            lines.push_back(what + ": " + state + " -> " + (now == after.end() ? "gone" : now->second));
    }
    for (const auto& [what, state] : after)
        if (!before.contains(what)) lines.push_back(what + ": new, " + state);
    return lines;
}

class NextOperatorAfter : public testing::TestWithParam<bool> {};

TEST_P(NextOperatorAfter, FindsWhatAFreshStartShows) {
    const bool linkIsLost = GetParam();
    StandInOrganisation organisation = SmallOrganisation();
    for (StandInUser& user : organisation.users) user = {user.name, user.password, 3, true};
    InstallSampleTown();
    InstallPictureLibraries(SourcePath("samples/symbols"));
    PrintToFile("printed.pdf");
    ProgramWithServer program(organisation);
    InstallAlertRegions(SourcePath("samples/organisation/regions.txt"), "server/files");
    WriteMapObjects(SourcePath("samples/organisation/objects.txt"), "server/files");
    const auto copy = [](const std::string& from, const std::string& to) {
        CreateDirectory(to);
        for (const std::string& name : FindFiles(from + "/*")) CopyFile(from + "/" + name, to + "/" + name);
    };
    copy("server/files", "before");
    const uint32_t morning = CurrentUnixTime();
    const auto sitDown = [&] {
        SetUnixTime(morning);
        EXPECT_TRUE(program.LogIn("omer"));
        RunTicks(20);
        return LookAround(GetFullPathName("shown.png"));
    };
    const Sight fresh = sitDown();
    GiveCommand(kCmdDisconnect);
    for (const char* file : {kSettingsFile, kStartViewFile}) DeleteFile(program.ServerFile(file, "omer"));

    ASSERT_TRUE(program.LogIn("dana"));
    for (const int command : MenuCommands())
        if (!kNotHis.contains(command) && IsCommandEnabled(command)) Try(ChangeEverythingIn, command);
    for (const HWND button : ChildWindows(gToolBarWindow))
        if (GetClassName(button) == "BUTTON" && IsWindowVisible(button) && IsWindowEnabled(button))
            Try(ChangeEverythingIn, GetDlgCtrlID(button), gToolBarWindow);
    ChangeEverythingIn(gMainWindow, "");
    if (linkIsLost) {
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    } else {
        GiveCommand(kCmdDisconnect);
    }
    // What he has changed for everybody.
    for (const std::string& name : FindFiles("server/files/*")) DeleteFile("server/files/" + name);
    copy("before", "server/files");
    for (const std::string& line : Differences(fresh, sitDown())) ADD_FAILURE() << line;
}

INSTANTIATE_TEST_SUITE_P(ALogOut, NextOperatorAfter, testing::Values(false));
INSTANTIATE_TEST_SUITE_P(ALostLink, NextOperatorAfter, testing::Values(true));

TEST(NextOperator, FindsHisOwnOptionsAndMapThoughTheLinkIsLostBeforeTheyArrive) {
    LoggedInProgram program;
    const auto leave = [](int cluster, int32_t lat) {
        gLineClusterFilter = cluster;
        NoteSettingsChanged();
        SetMapCentre(lat, kDefaultCentreLon);
        GiveCommand(kCmdDisconnect);
    };
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("omer"));
    leave(3, kDefaultCentreLat + 300);
    ASSERT_TRUE(program.LogIn("dana"));
    leave(5, kDefaultCentreLat + 500);

    program.server.intercept = [](std::string_view packet) { return TypeOfPacket(packet) == PacketType::FileRequest; };
    program.BeginLogIn("omer");
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    program.server.intercept = nullptr;
    RunFor(30'000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(gLineClusterFilter, 3);
    EXPECT_EQ(gMapCentreLat, kDefaultCentreLat + 300);
}

TEST(NextOperator, DoesNotCostTheOneBeforeARouteThatIsNotSaved) {
    LoggedInProgram program;
    GiveCommand(kCmdNewRoute);
    for (const int x : {200, 400}) Click(gMainWindow, {x, 200});
    GiveCommand(kCmdDisconnect);
    EXPECT_TRUE(gGatewayLoggedIn);
    EXPECT_EQ(gRoutePoints.size(), 2u);
    AnswerNextMessageBox(IDYES);
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(gGatewayLoggedIn || gRouteShown);
    EXPECT_TRUE(gRoutePoints.empty()) << "he himself has discarded it";
}

TEST(NextOperator, IsAskedAgainAndNotRecorded) {
    LoggedInProgram program;
    WhenDialogOpens("PURGEWARNING", [](HWND dialog) {
        ClickItem(dialog, 186);
        ClickItem(dialog, IDOK);
    });
    EXPECT_TRUE(ConfirmPurge() && ConfirmPurge());
    AnswerNextFileDialog("dana.sam");
    GiveCommand(kCmdLogQueuedMessages);
    EXPECT_EQ(gMessageLogFile, GetFullPathName("dana.sam"));

    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("omer"));
    WhenDialogOpens("PURGEWARNING", [](HWND dialog) { ClickItem(dialog, IDCANCEL); });
    EXPECT_FALSE(ConfirmPurge());
    EXPECT_EQ(gMessageLogFile, "") << "else his passwords went into it";
}

}  // namespace

// An operator who presses everything, while alarms arrive and the link drops and returns. Nothing may crash or hang.
// By hand: KTZ_RANDOM_SEED=7 KTZ_RANDOM_STEPS=100000 build-sanitize/ktz_tests --gtest_filter='RandomUse.*'
#include <gtest/gtest.h>

#include <random>

#include "base/files.h"
#include "base/scan.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/menu.h"
#include "platform/print.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/gateway.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/commands.h"
#include "tracks/list/list.h"
#include "unitcomm/ports/table.h"

namespace {

int Setting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

void CollectCommands(HMENU menu, std::vector<int>& commands) {
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        if (GetMenuState(menu, i, MF_BYPOSITION) & MF_GRAYED) continue;
        if (const HMENU subMenu = GetSubMenu(menu, i)) CollectCommands(subMenu, commands);
        if (const int id = GetMenuItemID(menu, i); id > 0 && id != kCmdExit) commands.push_back(id);
    }
}

class RandomOperator {
public:
    explicit RandomOperator(ProgramWithServer& program) : program_(program) {
        SetModalDialogHook([this](HWND dialog, const std::string& name) { WorkInModal(dialog, name); });
        gTestMessageHandler = [this](MSG& message) {
            AnswerChoosers();
            handler_(message);
        };
    }
    ~RandomOperator() {
        WatchForDialogs();
        gTestMessageHandler = handler_;
    }

    void Step() {
        const int choice = Below(100);
        if (!gGatewayLoggedIn && choice < 30) program_.LogIn();
        if (choice < 12) return GiveMenuCommand();
        if (choice < 22) return PressPanelButton();
        if (choice < 30) return ClickMap();
        if (choice < 40) return LetThingsHappen();
        std::vector<HWND> windows = TopLevelWindows();
        if (windows.size() > 1) std::erase(windows, gMainWindow);
        UseControlOf(Below(4) ? windows[0] : OneOf(windows));
    }

private:
    int Below(size_t limit) { return int(random_() % limit); }

    template <class Range>
    std::ranges::range_value_t<Range> OneOf(const Range& range) {
        return std::data(range)[Below(std::size(range))];
    }

    // The toolkit's own windows would wait for a person.
    void AnswerChoosers() {
        AnswerNextFileDialog("");
        AnswerNextColorDialog(RGB(0, 128, 255));
        AnswerNextFontDialog("Arial", 20);
        AnswerNextPopupMenu(popupAnswer_);
    }

    void Note(const std::string& action) {
        if (Setting("KTZ_RANDOM_TRACE", 0)) std::fprintf(stderr, "%*s%s\n", depth_, "", action.c_str());
        popupAnswer_ = LastPopupMenuCommands().empty() ? 0 : OneOf(LastPopupMenuCommands());
        AnswerChoosers();
    }

    void GiveMenuCommand() {
        std::vector<int> commands;
        CollectCommands(GetMenu(gMainWindow), commands);
        const int command = OneOf(commands);
        Note(Format("command %d", command));
        GiveCommand(command);
    }

    void PressPanelButton() {
        const int id = OneOf(TrackCommandTable).id;
        Note(Format("button %d", id));
        if (gTrackCount > 0) SelectTrackInList(Below(gTrackCount));
        if (gGatewayLoggedIn && !gHistoryMode && IsTrackCommandAvailable(id)) RunTrackCommand(id);
    }

    void ClickMap() {
        constexpr void (*kClicks[])(HWND, POINT) = {Click, Click, RightClick, DoubleClick};
        const POINT at{Below(gViewWidth), Below(gViewHeight)};
        Note(Format("map %d %d", at.x, at.y));
        if (Below(4) == 0) return Drag(gMainWindow, at, {Below(gViewWidth), Below(gViewHeight)});
        OneOf(kClicks)(gMainWindow, at);
    }

    void LetThingsHappen() {
        Note("time passes");
        StandInTrack& vehicle = program_.server.Organisation().tracks[Below(3)];
        const UnitFix fix{CurrentUnixTime(), kDefaultCentreLat + Below(9000), kDefaultCentreLon + Below(9000), 50, 10};
        program_.server.MoveTrack(vehicle, fix);
        if (Below(3) == 0) program_.server.SendEvent(vehicle, UnitEventReport(Below(10), Below(40), "1:5", fix));
        if (Below(25) == 0) program_.server.DropClients();
        RunTicks(1 + Below(6));
    }

    void UseControlOf(HWND window) {
        constexpr const char* kTexts[] = {"", "0", "1", "12", "-1", "99999999999", "Car1", "10.0.0.1", "%s%n", "a,b;c"};
        constexpr UINT kKeys[] = {VK_RETURN, VK_ESCAPE, VK_TAB, VK_DOWN, VK_SPACE, VK_DELETE};
        std::vector<HWND> controls = ChildWindows(window);
        std::erase_if(controls, [](HWND one) {
            return !IsWindowVisible(one) || !IsWindowEnabled(one) || GetClassName(one) == "STATIC";
        });
        if (controls.empty() || !IsWindowEnabled(window)) return;
        const HWND control = OneOf(controls);
        Note(Format("\"%s\" %d", GetWindowText(window), GetDlgCtrlID(control)));
        RECT size{};
        GetClientRect(control, &size);
        (Below(8) ? Click : DoubleClick)(control,
                                         {Below(std::max(size.right, 1)), Below(std::clamp(size.bottom, 1, 60))});
        if (GetClassName(control) == "EDIT" && GetFocus() == control) {
            SendMessage(control, EM_SETSEL, 0, -1);
            InjectText(OneOf(kTexts));
            PumpMessages();
        }
        if (Below(8) == 0) PressKey(OneOf(kKeys));
    }

    void WorkInModal(HWND dialog, const std::string& name) {
        ++depth_;
        Note(name);
        for (int left = depth_ > 3 ? 0 : Below(12); left > 0 && IsWindowVisible(dialog); --left)
            Below(6) ? UseControlOf(dialog) : LetThingsHappen();
        if (IsWindowVisible(dialog)) SendMessage(dialog, WM_COMMAND, IDCANCEL);
        if (IsWindowVisible(dialog)) EndDialog(dialog, IDCANCEL);
        --depth_;
    }

    ProgramWithServer& program_;
    std::mt19937 random_{uint32_t(Setting("KTZ_RANDOM_SEED", 1))};
    const std::function<void(MSG&)> handler_ = gTestMessageHandler;
    int popupAnswer_ = 0;
    int depth_ = 0;
};

TEST(RandomUse, BreaksNothing) {
    std::vector<std::string> noDevices;
    for (int port = 1; port <= kPortCount; ++port) noDevices.push_back(Format("%d missing", port));
    WriteTextLines("comports", noDevices);
    InstallSampleTown();
    PrintToFile("printed.pdf");
    LoggedInProgram program;
    RandomOperator user(program);
    for (int step = Setting("KTZ_RANDOM_STEPS", 600); step > 0 && gMainWindow; --step) user.Step();
    EXPECT_TRUE(gMainWindow);
}

}  // namespace

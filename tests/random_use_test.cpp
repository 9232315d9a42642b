// Two operators take turns at a desk and press everything, while alarms arrive, the link drops and returns, units are
// out of reach or exchanged, and hours pass over midnight and the change of summer time. Nothing may crash or hang, no
// order may reach another vehicle than the selected one, neither may find the other's words, and a second dispatcher
// must agree with them and the server.
//
// By hand: KTZ_RANDOM_SEED=7 KTZ_RANDOM_STEPS=100000 build-sanitize/ktz_tests --gtest_filter='RandomUse.*'
#include <gtest/gtest.h>

#include <chrono>
#include <random>
#include <utility>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "integration/clients/server.h"
#include "mapobjects/objects/client_objects.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/menu.h"
#include "platform/print.h"
#include "requests/clients/keywords.h"
#include "samples/alerts/alert_writer.h"
#include "samples/mapwriter/map_writer.h"
#include "samples/objects/object_writer.h"
#include "samples/standin/fleet.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/db_client.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/order_watch.h"
#include "tests/support/unit.h"
#include "tests/support/witness.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/message_table.h"
#include "unitreports/terminal/relay_text.h"

namespace {

int Setting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

StandInOrganisation SampleFor(int level) {
    std::string error;
    StandInOrganisation organisation = LoadOrganisation(SourcePath("samples/organisation"), error).value();
    organisation.users = SmallOrganisation().users;
    organisation.users[0].level = level;
    organisation.users.push_back(organisation.users[0]);
    organisation.users.back().name = "noa";
    return organisation;
}

void CopyFiles(const std::string& from, const std::string& to) {
    for (const std::string& name : FindFiles(from + "*")) CopyFile(from + name, to + name);
}

// What lies in the data folder before the program starts, and a unit on a line of this computer.
struct CentreData {
    CentreData() {
        for (int port = 2; port <= kPortCount; ++port) AppendTextLine("comports", Format("%d missing", port));
        InstallSampleTown();
        InstallPictureLibraries(SourcePath("samples/symbols"));
        CopyFiles(SourcePath("samples/organisation/client/"), "");
        PrintToFile("printed.pdf");
    }

    StandInUnit unit;
};

// The sample organisation, whose vehicles drive, with a database client.
class Centre : CentreData, public ProgramWithServer {
public:
    Centre(int level, bool hebrew) : ProgramWithServer(SampleFor(level), {.hebrew = hebrew}) {
        DeleteFile(ServerFile("settings"));
        CopyFiles(SourcePath("samples/organisation/files/"), "server/files/");
        InstallAlertRegions(SourcePath("samples/organisation/regions.txt"), "server/files");
        WriteMapObjects(SourcePath("samples/organisation/objects.txt"), "server/files");
        fleet_.Buses().InstallLine(".");
        WriteTextLines("server/schedules.txt", fleet_.Buses().Timetable());
        server.roads = RoadNet(SampleTown());
    }

    // He may have changed his password.
    void LogInAgain() {
        server.Organisation().users = users_;
        LogIn(operator_);
    }

    // False when the server refuses the other one: then the first may go on.
    bool ChangeOperator() {
        const std::string before = std::exchange(operator_, operator_ == "dana" ? "noa" : "dana");
        LogInAgain();
        const bool accepted = gGatewayLoggedIn && gGatewayIdentity.user == operator_;
        if (!accepted) operator_ = before;
        return accepted;
    }

    // It may break once more while the log-in is under way, or within the minute after it.
    void BreakLink(size_t bytesUntilNext) {
        server.DropClients();
        server.bytesUntilCut = bytesUntilNext;
    }

    // To be called now and then.
    void DriveOn() {
        witness_.ChangeUnits();
        fleet_.DriveUntil(CurrentUnixTime());
        unit.Serve();
        if (client_ && !client_->Receive()) client_.reset();
        if (gDbListenSocket != INVALID_SOCKET && !client_) client_.emplace().Send("$L,office,word\r\n");
    }

    Witness& OtherDispatcher() { return witness_; }

    void AskAsClient(const std::string& request) {
        if (client_) client_->Send(request + "\r\n");
    }

private:
    const std::vector<StandInUser> users_ = server.Organisation().users;
    std::string operator_ = "dana";
    Fleet fleet_{server, SampleTown(), CurrentUnixTime() - 600};
    Witness witness_{*this, Setting("KTZ_RANDOM_SEED", 1)};
    std::optional<DbClient> client_;
};

void CollectCommands(HMENU menu, std::vector<int>& commands) {
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        if (GetMenuState(menu, i, MF_BYPOSITION) & MF_GRAYED) continue;
        if (const HMENU subMenu = GetSubMenu(menu, i)) CollectCommands(subMenu, commands);
        if (const int id = GetMenuItemID(menu, i); id > 0 && id != kCmdExit) commands.push_back(id);
    }
}

class RandomOperator {
public:
    RandomOperator(Centre& centre, int seed) : centre_(centre), random_(seed) {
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
        if (!gGatewayLoggedIn && choice < 30) Below(2) ? centre_.LogInAgain() : RunFor(31000, 500);
        if (Below(200) == 0) return HandOver();
        if (choice < 12) return GiveMenuCommand();
        if (choice < 24) return PressPanelButton();
        if (choice < 32) return ClickMap();
        if (choice < 45) return LetThingsHappen();
        if (choice < 49) return GiveOrder();
        const std::vector<HWND> windows = TopLevelWindows();
        UseControlOf(Below(3) ? windows[0] : OneOf(windows));
    }

private:
    int Below(size_t limit) { return int(random_() % limit); }

    template <class Range>
    auto OneOf(Range&& range) -> decltype(*std::data(range)) {
        return std::data(range)[Below(std::size(range))];
    }

    // The toolkit's own windows would wait for a person.
    void AnswerChoosers() {
        AnswerNextColorDialog(RGB(0, 128, 255));
        AnswerNextFontDialog("Arial", 20);
        AnswerNextPopupMenu(popupAnswer_);
    }

    void Note(const std::string& action) {
        constexpr const char* kFiles[] = {"", "01201000.rte", "objects", "list.txt"};
        for (int choosers = 0; choosers < 3; ++choosers) AnswerNextFileDialog(OneOf(kFiles));
        if (Setting("KTZ_RANDOM_TRACE", 0)) std::fprintf(stderr, "%*s%s\n", depth_, "", action.c_str());
        popupAnswer_ = LastPopupMenuCommands().empty() ? 0 : OneOf(LastPopupMenuCommands());
        AnswerChoosers();
    }

    // Half of the time without a log-out, because the link is lost.
    void HandOver() {
        Note("another operator");
        if (Below(2))
            GiveCommand(kCmdDisconnect);
        else
            centre_.BreakLink(SIZE_MAX);
        RunTicks(5);
        if (gGatewayLoggedIn) return;  // he would rather stay
        if (!centre_.ChangeOperator()) return;
        for (const HWND window : TopLevelWindows())
            for (const HWND control : ChildWindows(window))
                EXPECT_EQ(GetWindowText(control).find(kOrder), std::string::npos)
                    << GetWindowText(window) << " still says " << GetWindowText(control);
    }

    void GiveMenuCommand() {
        std::vector<int> commands;
        CollectCommands(GetMenu(gMainWindow), commands);
        const int command = OneOf(commands);
        Note(Format("command %d", command));
        GiveCommand(command);
    }

    void PressPanelButton() {
        const int id = gHistoryMode ? OneOf(ReplayCommandTable).id : OneOf(TrackCommandTable).id;
        Note(Format("button %d", id));
        if (const std::vector<int> tracks = ListedTracks(); !tracks.empty()) SelectTrackInList(OneOf(tracks));
        if (gGatewayLoggedIn && IsTrackCommandAvailable(id)) RunTrackCommand(id);
        PumpMessages();
    }

    // Often at a vehicle or at an icon.
    POINT PlaceOnMap() {
        const UnitFix& fix = OneOf(centre_.server.Organisation().tracks).unit.fix;
        POINT at = MapPixelOf(fix.latitude, fix.longitude);
        if (const auto& icons = gClientObjects.Records(); !icons.empty() && Below(2)) {
            const ClientObjectRecord& icon = OneOf(icons);
            at = MapPixelOf(icon.latitude, icon.longitude);
        }
        const RECT view{0, 0, gViewWidth, gViewHeight};
        return PtInRect(&view, at) && Below(2) ? at : POINT{Below(gViewWidth), Below(gViewHeight)};
    }

    void ClickMap() {
        constexpr void (*kClicks[])(HWND, POINT) = {Click, Click, RightClick, DoubleClick};
        const POINT at = PlaceOnMap();
        Note(Format("map %d %d", at.x, at.y));
        if (Below(4) == 0) return Drag(gMainWindow, at, {Below(gViewWidth), Below(gViewHeight)});
        OneOf(kClicks)(gMainWindow, at);
    }

    void LetThingsHappen() {
        Note("time passes");
        StandInServer& server = centre_.server;
        StandInTrack& vehicle = OneOf(server.Organisation().tracks);
        if (Below(3) == 0) server.SendEvent(vehicle, UnitEventReport(Below(10), Below(40), "1:5", vehicle.unit.fix));
        if (Below(3) == 0) server.SendUnitMessage(vehicle, UnitMessageView(AnyReport()).bytes());
        if (Below(6) == 0) server.SendUnitMessage(vehicle, UnitMessageView(AnyText(vehicle.unit.fix)).bytes());
        if (Below(3) == 0)
            centre_.AskAsClient(Format("%s,%s,1,2,3", OneOf(DbKeywords()), Below(4) ? vehicle.name : "*"));
        if (Below(10) == 0) centre_.OtherDispatcher().RaiseAlarm(vehicle);
        if (Below(40) == 0) centre_.BreakLink(Below(2) ? SIZE_MAX : 1 + Below(200'000));
        centre_.DriveOn();
        Below(8) ? RunTicks(1 + Below(6)) : RunFor(20000, 1000);
    }

    // Something arrives between the choice of the vehicle and the last key.
    void GiveOrder() {
        constexpr struct {
            int button;
            const char* window;
            int field;
        } kWays[] = {{kSendShortMessageButton.id, nullptr, kMessageField.id},
                     {kSendLongMessageButton.id, "MESSAGEOUT", 221},
                     {kSendMissionButton.id, "NEWMISSION", 221}};
        const auto [button, window, field] = OneOf(kWays);
        if (!gGatewayLoggedIn || gHistoryMode || ListedTracks().empty()) return;
        ChooseRow(gTrackListWindow, kTrackListBox, Below(ListedTracks().size()));
        const int track = SelectedTrack(), othersBefore = dialogsUsed_;
        if (track < 0) return;
        const std::string name = gTracks[track].name, order = Format("%s %d!", kOrder, ++orders_);
        Note(Format("\"%s\" to %s by button %d", order, name, button));
        if (window) RunTrackCommand(button);
        const auto target = [=] { return window ? FindUnitWindow(track, window) : gTrackControlsWindow; };
        SetDlgItemText(target(), field, order);
        for (int events = 1 + Below(3); events > 0; --events) LetThingsHappen();
        if (dialogsUsed_ != othersBefore || !gGatewayLoggedIn || !target()) return;  // he has done something else
        watch_.NoteOrder(order, name);
        window ? void(SendMessage(target(), WM_COMMAND, 265)) : RunTrackCommand(button);
        RunTicks(4);
        SetDlgItemText(target(), field, "");  // or he may yet send it to others
    }

    // Of a type and length that the program knows, with a few values in it. What it says of its outputs is true.
    UnitMessage AnyReport() {
        UnitMessage report;
        do report = BlankUnitMessage(99 + Below(140), kUnitMessageHead + Below(200));
        while (report[0] == kOutputsType || !FindUnitMessageRow(kGatewaySource, report, -1));
        for (int values = Below(6); values > 0; --values) report[1 + Below(report.size() - 1)] = Below(256);
        return report;
    }

    // What a driver writes on his terminal, or a word by which it speaks with the program.
    UnitMessage AnyText(const UnitFix& fix) {
        const std::string text = Below(2) ? "On my way" : Format("%s,1,2,3", OneOf(RelayKeywords()));
        return ByteWriter{BlankUnitMessage(216)}
            .U32(fix.time)
            .U32(fix.latitude)
            .U32(fix.longitude)
            .F64(7)
            .F64(12)
            .U16(text.size())
            .U8(3)
            .Bytes(text)
            .bytes;
    }

    void UseControlOf(HWND window) {
        constexpr const char* kTexts[] = {"", "0", "1", "12", "-1", "99999999999", "Car1", "10.0.0.1", "%s%n", "a,b;c"};
        constexpr UINT kKeys[] = {VK_RETURN, VK_ESCAPE, VK_TAB, VK_DOWN, VK_SPACE, VK_DELETE};
        std::vector<HWND> controls = ChildWindows(window);
        std::erase_if(controls, [](HWND one) {
            return !IsWindowVisible(one) || !IsWindowEnabled(one) || GetClassName(one) == "STATIC";
        });
        if (controls.empty() || !IsWindowEnabled(window)) return;
        const HWND ok = GetDlgItem(window, IDOK);
        const HWND control = Below(8) == 0 && std::ranges::count(controls, ok) ? ok : OneOf(controls);
        Note(Format("\"%s\" %d", GetWindowText(window), GetDlgCtrlID(control)));
        RECT size{};
        GetClientRect(control, &size);
        (Below(8) ? Click : DoubleClick)(control,
                                         {Below(std::max(size.right, 1)), Below(std::clamp(size.bottom, 1, 60))});
        if (const HWND list = GetClassName(control) == "COMBOBOX" ? DroppedList(control) : nullptr;
            list && IsWindowVisible(list))
            Click(list, {5, Below(100)});
        if (GetClassName(control) == "EDIT" && GetFocus() == control) {
            SendMessage(control, EM_SETSEL, 0, -1);
            InjectText(OneOf(kTexts));
            PumpMessages();
        }
        if (Below(8) == 0) PressKey(OneOf(kKeys));
    }

    void WorkInModal(HWND dialog, const std::string& name) {
        ++depth_;
        ++dialogsUsed_;
        Note(name);
        for (int left = depth_ > 3 ? 0 : Below(12); left > 0 && IsWindowVisible(dialog); --left)
            Below(6) ? UseControlOf(dialog) : LetThingsHappen();
        if (IsWindowVisible(dialog)) SendMessage(dialog, WM_COMMAND, Below(3) ? IDCANCEL : IDOK);
        if (IsWindowVisible(dialog)) EndDialog(dialog, IDCANCEL);
        AnswerChoosers();  // what asked may go on with a menu
        --depth_;
    }

    static constexpr char kOrder[] = "Order no.";

    Centre& centre_;
    std::mt19937 random_;
    const std::function<void(MSG&)> handler_ = gTestMessageHandler;
    OrderWatch watch_{centre_.server};
    int popupAnswer_ = 0;
    int depth_ = 0;
    int dialogsUsed_ = 0;
    int orders_ = 0;
};

// Two hours after midnight the clocks there are changed.
struct Evening {
    const char* zone;
    uint32_t start;
};
constexpr Evening kEvenings[] = {{"America/New_York", 1825559100},  // 6 November 2027, 23:45
                                 {"Asia/Jerusalem", 1806011100}};   // 25 March 2027, 23:45

// On a busy machine the steps that do not fit are left out, unless they were asked for by hand.
void UseAtRandom(int seed, int level, bool hebrew) {
    using namespace std::chrono_literals;
    constexpr int kStepsOfMinute = 250;
    seed = Setting("KTZ_RANDOM_SEED", seed);
    const Evening& evening = kEvenings[seed % std::size(kEvenings)];
    setenv("TZ", evening.zone, true);
    StopClock();
    SetUnixTime(evening.start);
    Centre centre(level, hebrew);
    centre.LogInAgain();
    RandomOperator user(centre, seed);
    const auto end = std::chrono::steady_clock::now() + (std::getenv("KTZ_RANDOM_STEPS") ? 24h : 15s);
    for (int step = Setting("KTZ_RANDOM_STEPS", 3000); step > 0 && std::chrono::steady_clock::now() < end; --step) {
        user.Step();
        if (step % kStepsOfMinute == 0) centre.OtherDispatcher().CompareNotes();
        ASSERT_TRUE(gMainWindow);
    }
}

TEST(RandomUse, BreaksNothing) {
    UseAtRandom(1, kServerLevel, false);
}

TEST(RandomUse, BreaksNothingInHebrew) {
    UseAtRandom(2, kAdministratorLevel, true);
}

}  // namespace

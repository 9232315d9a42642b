// Orders to a unit that answers, that answers late, and that they never reach: what the program shows, what the unit
// does and what the operator is told must agree.
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/program.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/track_windows.h"
#include "unitcommands/texts/message_out.h"

namespace {

enum class Answer { AtOnce, Late, Never };

class Orders : public CommandedFleet, public testing::WithParamInterface<Answer> {
protected:
    Orders() {
        SelectTrackInList(car);
        program.server.onUnitMessage = [this](StandInTrack&, std::string_view command) { last_ = command; };
    }

    StandInTrack& Vehicle() { return program.Vehicle("Car1"); }
    bool Arrives() const { return GetParam() != Answer::Never; }

    // All notes that the operator can read in that time.
    std::string Notes(int seconds) {
        std::string notes;
        for (int half = 0; half < 2 * seconds; ++half) {
            RunFor(500, 250);
            notes += TakeNote() + '\n';
        }
        return notes;
    }

    // Gives the order, and returns what the operator has read when all is over.
    std::string Give(const std::function<void()>& order) {
        RunTicks(6);
        TakeNote();
        Vehicle().silent = GetParam() != Answer::AtOnce;
        if (!Arrives())
            program.server.intercept = [](std::string_view packet) {
                return TypeOfPacket(packet) == PacketType::UnitMessage;
            };
        order();
        std::string notes = Notes(8);
        if (GetParam() == Answer::Late) {
            Vehicle().silent = false;
            program.server.SendUnitMessage(Vehicle(), ObeyCommand(last_, Vehicle().unit));
        }
        notes += Notes(60);
        Vehicle().silent = false;
        program.server.intercept = nullptr;
        return notes;
    }

private:
    std::string last_;
};
INSTANTIATE_TEST_SUITE_P(Answers, Orders, testing::Values(Answer::AtOnce, Answer::Late, Answer::Never));

TEST_P(Orders, ThatAreRepeatedAgreeOrAreToldToHaveFailed) {
    const auto unit = [this]() -> UnitState& { return Vehicle().unit; };
    const auto listed = [](const char* window, int list) {
        return ItemTexts(FindDialog(window), list) == Texts{"Car1"};
    };
    const auto chooseFirst = [](const char* window, int list, int button) {
        SendDlgItemMessage(FindDialog(window), list, LB_SETSEL, TRUE, 0);
        ClickItem(FindDialog(window), button);
    };
    std::string notes;
    const struct {
        const char* name;
        std::function<void()> open, give;
        std::function<bool()> isShown, isObeyed;
    } cases[] = {
        {"garage", [] { RunTrackCommand(1104), RunTicks(6), CloseAllUnitWindows(), RunTrackCommand(1145); },
         [&] { chooseFirst("IMMOBILIZER", 1069, 2179); }, [&] { return listed("IMMOBILIZER", 2183); },
         [&] { return unit().outputs & 1; }},
        {"engine lock", [] { RunTrackCommand(1141); }, [&] { chooseFirst("ENGINELOCK", 2167, 1137); },
         [&] { return listed("ENGINELOCK", 2168); }, [&] { return unit().engineLocked; }},
        {"engine release", [&] { unit().engineLocked = true, RunTrackCommand(1141); },
         [&] { chooseFirst("ENGINELOCK", 2168, 2159); },
         [&] { return ItemTexts(FindDialog("ENGINELOCK"), 2168).empty(); }, [&] { return !unit().engineLocked; }},
        {"place lock", [] {}, [] { RunTrackCommand(kLockCarButton); }, [&] { return gTrackActivity[car].regionLock; },
         [&] { return Arrives(); }},
        {"place release", [&] { gTrackActivity[car].regionLock = true; }, [] { RunTrackCommand(kUnlockCarButton); },
         [&] { return !gTrackActivity[car].regionLock; }, [&] { return Arrives(); }},
        {"short text", [] { SetDlgItemText(gTrackControlsWindow, kMessageField, "Come back"); },
         [] { RunTrackCommand(kSendShortMessageButton); },
         [&] { return notes.find("received successfully") != notes.npos; }, [&] { return Arrives(); }},
        {"long text", [] { RunTrackCommand(kSendLongMessageButton), TypeInto(gMessageOutWindow, 221, "Come\nback"); },
         [] { ClickItem(gMessageOutWindow, 265); }, [&] { return notes.find("received successfully") != notes.npos; },
         [&] { return Arrives(); }},
        {"application text", [] {}, [] { RunTrackCommand(kAppButton); },
         [&] { return notes.find("Packet Relay Ack") != notes.npos; }, [&] { return Arrives(); }},
    };
    for (const auto& order : cases) {
        SCOPED_TRACE(order.name);
        order.open();
        notes = Give(order.give);
        EXPECT_EQ(order.isShown(), Arrives());
        EXPECT_EQ(order.isObeyed(), Arrives());
        EXPECT_EQ(notes.find("Car1 has not acknowledged") != notes.npos, !Arrives()) << notes;
        EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
        CloseAllUnitWindows();
    }
}

// These are sent once. The window of the outputs stays until they are acknowledged.
TEST_P(Orders, ToTheOutputsLeaveTheOthersAlone) {
    Vehicle().unit.outputs = 4;
    RunTrackCommand(1104);
    RunTicks(6);
    const HWND window = FindDialog("SWITCHES");
    Give([&] {
        ClickItem(window, 1169);
        ClickItem(window, IDOK);
    });
    EXPECT_EQ(IsWindow(window), !Arrives());
    EXPECT_EQ(gTrackActivity[car].outputs, Arrives() ? 6 : 4);
    EXPECT_EQ(Vehicle().unit.outputs, Arrives() ? 6 : 4);

    RunTrackCommand(1168);
    RunTicks(6);
    EXPECT_EQ(gTrackActivity[car].outputs, 7) << "what was ordered last";
    EXPECT_EQ(Vehicle().unit.outputs, 7);
}

TEST_P(Orders, ThatSetAUnitAreShownOnlyWhenItHasThem) {
    constexpr bool kWarns = true;
    const struct {
        const char* window;
        int field;
        const char* typed;  // null: a box, which is ticked
        int sendButton;
        const char* confirmation;  // by the unit
        int openButton = 0;        // on the track controls
        bool warns = false;
    } cases[] = {{"CDPDSETTINGS", 1411, "10.1.2.3", 265, "IPs settings were received by Car1", 1159},
                 {"ZPUCONFIG", 1077, "7", 226, "settings were received by Car1", 447, kWarns},
                 {"TEMPCONFIG", 1829, "6.5", 226, "settings were received by Car1", 1119},
                 {"DRIVERCONTROL", 1257, "250", IDOK, "loaded into  Car1", 1392, kWarns},
                 {"INPUTSETTINGS", 1513, nullptr, IDOK, "Input settings Ack from unit Car1", 1154, kWarns},
                 {"MICROBURSTCONFIG", 2079, "2125550111", 226, "", 1132},
                 {"SMSSETTINGS", 160, "5550104", 1053, ""},
                 {"SMSSETTINGS", 1052, "+15550111", 1106, ""},
                 {"PHONECTL", 223, "5550102", 226, ""},
                 {"PHONESETUP", 466, "90", 226, "Phone Setup Settings were successfully loaded"},
                 {"MAP27SETTINGS", 1260, "7;77", IDOK, ""},
                 {"TETRASETTINGS", 1261, "99887766", IDOK, ""},
                 {"ZPUKTZMODEMSET", 1207, "301", IDOK, "received the new KTZ Modem settings"},
                 {"INMARSATSETTINGS", 220, "9", 265, "InMarSat settings were received by Car1"}};
    for (const auto& setting : cases) {
        SCOPED_TRACE(setting.window);
        const auto open = [&] {
            CloseAllUnitWindows();
            setting.openButton ? void(RunTrackCommand(setting.openButton)) : void(OpenUnitWindow(car, setting.window));
            RunTicks(6);
            return FindDialog(setting.window);
        };
        const std::string notes = Give([&, window = open()] {
            setting.typed ? TypeInto(window, setting.field, setting.typed) : ClickItem(window, setting.field);
            if (setting.warns) AcceptAirTime();
            ClickItem(window, setting.sendButton);
        });
        EXPECT_TRUE(!*setting.confirmation || (notes.find(setting.confirmation) != notes.npos) == Arrives()) << notes;
        const HWND again = open();
        EXPECT_EQ(setting.typed ? GetDlgItemText(again, setting.field) == setting.typed
                                : IsDlgButtonChecked(again, setting.field),
                  Arrives());
    }
}

TEST_F(CommandedFleet, OnlyTheBoxesThatTheOperatorHasChangedStay) {
    Report(car, 190, "01 00");
    const HWND window = FindDialog("SWITCHES");
    ClickItem(window, 1169);
    Report(car, 190, "04 00");  // another desk has released the engine and switched output 3 on
    EXPECT_FALSE(IsDlgButtonChecked(window, 1168));
    EXPECT_TRUE(IsDlgButtonChecked(window, 1169) && IsDlgButtonChecked(window, 1170));
}

TEST_F(CommandedFleet, ASpeedThatIsLeftAloneGoesBackAsItCame) {
    gDistanceUnit = 'M';
    OpenUnitWindow(car, "DRIVERCONTROL");
    Report(car, 197, "32 @23 15 @30 08 @38");
    EXPECT_EQ(GetDlgItemText(FindDialog("DRIVERCONTROL"), 1006), "31");
    AcceptAirTime();
    ClickItem(FindDialog("DRIVERCONTROL"), IDOK);
    EXPECT_EQ(TakeSent(), Texts{AssembleMessage(197, "32 @23 15 @30 04 @38")});
}

TEST_F(CommandedFleet, AnOrderThatNoLinkTakesIsNotCalledSent) {
    const HWND window = OpenUnitWindow(car, "INMARSATSETTINGS");
    TypeInto(window, 220, "9");
    gTrackActivity[car].linkState = kLinkOnLine - 1;
    TakeNote();
    ClickItem(window, 265);
    EXPECT_EQ(TakeNote(), "The vehicle is not active.");
}

TEST_F(CommandedFleet, ATextIsSentWholeOrNotAtAll) {
    SelectTrackInList(car);
    TakeSent();
    for (const auto& [button, most] : {std::pair(1068, 21), {1390, 30}}) {
        SetDlgItemText(gTrackControlsWindow, kMessageField, std::string(most + 1, 'x'));
        RunTrackCommand(button);
        EXPECT_NE(TakeNote().find("too long"), std::string::npos);
    }
    RunTrackCommand(kSendLongMessageButton);
    SetDlgItemText(gMessageOutWindow, 221, std::string(31, '\n') + "x");
    for (const int button : {265, 403}) ClickItem(gMessageOutWindow, button);
    EXPECT_EQ(MessageBoxTexts(), Texts(2, "The text is too long (not more than 30 lines)."));
    EXPECT_EQ(TakeSent(), Texts{});
}

TEST_F(CommandedFleet, ThePanelsSettingsReplaceThoseOfAnotherVehicle) {
    SelectTrackInList(car);
    RunTrackCommand(447);
    RunTicks(6);
    ASSERT_TRUE(FindUnitWindow(car, "ZPUCONFIG"));
    OpenTrackControl(gMainWindow, otherCar);
    ClickItem(FindDialog("ZPUCTL"), 1085);
    RunTicks(6);
    EXPECT_TRUE(FindUnitWindow(otherCar, "ZPUCONFIG") && !FindUnitWindow(car, "ZPUCONFIG"));
}

// A late answer to the closed window must not open one of its own for each vehicle.
TEST_F(CommandedFleet, TheClosedLockWindowAsksNoMore) {
    for (const char* name : {"Car1", "Car2", "Truck1"}) program.Vehicle(name).silent = true;
    RunTrackCommand(1141);
    EXPECT_EQ(TakeSent().size(), 3u);
    CloseAllUnitWindows();
    RunFor(6000);
    EXPECT_EQ(TakeSent(), Texts{});
}

TEST_F(CommandedFleet, AVehicleOnLineKeepsItsOrdersAndItsPlaceWhenItIsActivated) {
    program.Vehicle("Car1").silent = true;
    SelectTrackInList(car);
    RunTrackCommand(kLockCarButton);
    RunTrackCommand(kActivateButton);
    EXPECT_EQ(gTrackActivity[car].messageQueue.size(), 1u);
    EXPECT_TRUE(gTrackActivity[car].HasFix());
}

}  // namespace

// What the operator had when the link was lost, and what becomes of it.
#include <gtest/gtest.h>

#include <optional>
#include <set>

#include "alerts/events/popups.h"
#include "alerts/regions/editor.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "gateway/files/unsent.h"
#include "gateway/link_loss.h"
#include "gateway/server_files.h"
#include "gateway/session.h"
#include "integration/plugins/host.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_filters.h"
#include "model/unit_message_types.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/sound.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/folders.h"
#include "tests/support/link_loss.h"
#include "tests/support/other_operator.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/layout_files.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/fixes.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/locations/nearest.h"
#include "tracks/replay/server_history.h"
#include "tracks/setup/server_tracks.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/ports/poll.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/unit_command.h"
#include "unitreports/events/event_codes.h"

namespace {

using Texts = std::vector<std::string>;

constexpr char kLossHead[] = "It is not certain that these were done. They are not repeated:\n\n";

class LostLink : public LinkLoss {
protected:
    LostLink() : LinkLoss(Organisation()) {
        program.server.onUnitMessage = [this](StandInTrack& track, std::string_view message) {
            commands.emplace(track.name, message);
        };
        const StandInTrack& yard = program.Vehicle("Truck1");
        region = MakeAlertRegion("Yard", 'C', CirclePoints({yard.unit.fix.latitude, yard.unit.fix.longitude}, 20));
        EXPECT_TRUE(AddAlertRegion(region));
    }

    static StandInOrganisation Organisation() {
        StandInOrganisation organisation = SmallOrganisation();
        organisation.tracks.push_back(organisation.tracks[0]);
        organisation.tracks.back().name = "Spare";
        organisation.tracks.back().active = false;
        return organisation;
    }

    void DriveIntoYard(const char* name) {
        UnitFix fix = program.Vehicle("Truck1").unit.fix;
        fix.time = CurrentUnixTime();
        program.server.MoveTrack(program.Vehicle(name), fix);
    }

    // How many different orders of a type the vehicle has got; a repetition is the same order.
    auto Orders(const std::string& vehicle, uint8_t type) const {
        return std::ranges::count_if(commands, [&](const auto& command) {
            return command.first == vehicle && uint8_t(command.second[0]) == type;
        });
    }

    AlertRegion region;
    std::set<std::pair<std::string, std::string>> commands;
};

// Without the passing note below them.
std::string TakeFailures() {
    const std::string note = TakeNote();
    return note.substr(0, note.rfind('\n'));
}

Texts CrossingLines() {
    return ItemTexts(FindDialog("TRACKALERT"), 402);
}

// The link is lost behind one of the steps, before the server has read what it was sent, or right after that.
class BusyMinute : public LostLink, public testing::WithParamInterface<std::tuple<int, bool>> {};

TEST_P(BusyMinute, EndsAsIfTheLinkHadHeld) {
    const auto [lostBehind, serverHasRead] = GetParam();
    program.Vehicle("Car2").history.push_back({1000, 5, 5});
    UnitFix fix = program.Vehicle("Car1").unit.fix;
    ++fix.time;
    program.server.MoveTrack(program.Vehicle("Car1"), fix);
    RunTicks(2);
    const std::vector<PositionFix> recorded = ReadHistory("Car1");
    ASSERT_EQ(recorded.size(), 2u);
    const std::function<void()> steps[] = {
        [] { QueueTextMessage(Live("Car1"), BuildOneLineMessage("Go home")); },
        [] { QueuePacketRelayText(Live("Car2"), "Lock,240101120000"); },
        [] { SendTicketToUnit("Car1", 17, kUsualDisplayBlock, "Deliver", ""); },
        [&] { SendRegionsToUnit(Live("Truck1"), {region}); },
        [&] { DriveIntoYard("Car2"); },
        [] { ActivateTrack(Live("Spare")); },
        [] { SendTrackRename("Car1", "Taxi"), RunTicks(2); },  // one that has not arrived is taken back
        [] {
            MarkServerFileChanged("messages");
            ReplaceFile("messages", "0,Hello\r\n");
            QueueFileUploadAs("messages", "");
        },
        [] { RequestTrackHistory("Car2", 900, 1100); },
    };
    for (int step = 0; step < std::ssize(steps); ++step) {
        steps[step]();
        if (step == lostBehind) {
            if (serverHasRead) RunTicks(2);
            Lose();
            ComeBack();
        }
        RunFor(5000, 500);
    }
    RunFor(10000, 500);

    EXPECT_EQ(Orders("Car1", kFreeTextType) + Orders("Taxi", kFreeTextType), 1);
    EXPECT_EQ(Orders("Car1", kTicketType) + Orders("Taxi", kTicketType), 1);
    EXPECT_EQ(Orders("Truck1", kDefineCircleType), 1);
    EXPECT_TRUE(program.Vehicle("Car2").unit.engineLocked);
    for (const TrackActivity& unit : gTrackActivity) EXPECT_TRUE(unit.messageQueue.empty());
    EXPECT_EQ(gTrackActivity[Live("Taxi")].openTasks, 1);
    EXPECT_EQ(gTickets.at(0).state, Ticket::Acknowledged);

    const Texts crossings = CrossingLines();
    EXPECT_TRUE(crossings.size() == 1 && crossings[0].starts_with("Car2")) << testing::PrintToString(crossings);
    EXPECT_TRUE(Live("Car1") < 0 && program.server.FindTrack("Taxi") && !program.server.FindTrack("Car1"));
    EXPECT_EQ(ReadHistory("Taxi"), recorded);
    EXPECT_EQ(ReadHistory("Car2").at(0).time, 1000u);
    EXPECT_EQ(ReadWholeFile(program.ServerFile("messages")), "0,Hello\r\n");
    EXPECT_TRUE(gTrackActivity[Live("Spare")].IsActive());
    EXPECT_EQ(MessageBoxTexts(), Texts{});
    GiveCommand(kCmdDisconnect);
    EXPECT_TRUE(program.Vehicle("Spare").active);
}

INSTANTIATE_TEST_SUITE_P(Steps, BusyMinute, testing::Combine(testing::Range(0, 9), testing::Bool()));

TEST_F(LostLink, IsNoLogOutForTheSameUserWhoConnectsByHand) {
    gFollowedTrack = Live("Car2");
    SelectTrackInList(Live("Truck1"));
    OpenMessageOutWindow(Live("Car2"));
    TypeInto(gMessageOutWindow, 221, "Half a t");
    EditAlertRegion(region);
    SendTicketToUnit("Car1", 17, kUsualDisplayBlock, "Deliver", "");
    DeactivateTrack(Live("Truck1"));
    RunTicks(5);
    Lose();
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(gFollowedTrack, Live("Car2"));
    EXPECT_EQ(SelectedTrack(), Live("Truck1"));
    EXPECT_FALSE(gTrackActivity[Live("Truck1")].IsActive());
    ASSERT_TRUE(gMessageOutWindow);
    EXPECT_EQ(std::pair(TrackOfUnitWindow(gMessageOutWindow), GetDlgItemText(gMessageOutWindow, 221)),
              std::pair(Live("Car2"), std::string("Half a t")));
    EXPECT_TRUE(gTickets.size() == 1 && gTickets[0].track == Live("Car1"));
    EXPECT_EQ(gTrackActivity[Live("Car1")].openTasks, 1);
    EXPECT_EQ(EditedRegion()->storedName, "Yard");

    CreateRegisteredDialog("ALERTSMANAGEMENT", gMainWindow);
    SendMessage(gToolBarWindow, WM_COMMAND, kToolTrailers);
    EXPECT_TRUE(FindDialog("ALERTSMANAGEMENT") && FindDialog("TRAILERINFO"));
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(FindDialog("ALERTSMANAGEMENT") || FindDialog("TRAILERINFO"));
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(gFollowedTrack < 0 && gTickets.empty() && !gMessageOutWindow) << "a log-out forgets it";
    EXPECT_FALSE(EditedRegion());
}

TEST_F(LostLink, DoesNotSendAnOrderToAVehicleThatHadTheNameBefore) {
    ASSERT_EQ(SendTrackRename("Car1", "Taxi"), "");
    ASSERT_TRUE(TickUntil([] { return SendTrackRename("Car2", "Car1").empty(); })) << "the first has arrived";
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    Lose();
    ComeBack();
    RunFor(10000, 500);
    const auto& tracks = program.server.Organisation().tracks;
    EXPECT_EQ(std::pair(tracks[0].name, tracks[0].unit.engineLocked), std::pair(std::string("Taxi"), false));
    EXPECT_EQ(std::pair(tracks[1].name, tracks[1].unit.engineLocked), std::pair(std::string("Car2"), true));
}

TEST_F(LostLink, DoesNotLockAnEngineHoursAfterTheOrder) {
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    Lose();
    AdvanceClock(3'600'000);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_TRUE(TickUntil([] { return TakeNote().starts_with("Car1 has not acknowledged the engine lock"); }));
    RunFor(10'000, 500);
    EXPECT_FALSE(program.Vehicle("Car1").unit.engineLocked);
}

TEST_F(LostLink, InTheComputersSleepDoesNotEndTheOrders) {
    program.Vehicle("Car1").silent = true;
    QueueTextMessage(Live("Car1"), BuildOneLineMessage("Go home"));
    RunTicks(3);
    commands.clear();
    program.Vehicle("Car1").silent = false;
    AdvanceClock(5 * 60'000);
    RunTicks(1);
    EXPECT_FALSE(gGatewayLoggedIn);
    ComeBack();
    RunFor(10'000, 500);
    EXPECT_EQ(Orders("Car1", kFreeTextType), 1);
}

// Each vehicle gets an order of another kind: one that is repeated, one that is not, an emergency text.
TEST_F(LostLink, HoldsBackTheOrdersThatAreGivenMeanwhile) {
    const auto order = [] {
        QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
        SendNow(Live("Car2"), BlankUnitMessage(kPlaySoundType, 20));
        OpenMessageOutWindow(Live("Truck1"));
        TypeInto(gMessageOutWindow, 221, "Stop at once");
        CheckDlgButton(gMessageOutWindow, 1018, true);
        ClickItem(gMessageOutWindow, 265);
        CloseUnitWindow(gMessageOutWindow);
    };
    const auto arrived = [&] {
        return std::tuple(Orders("Car1", kPacketRelayType), Orders("Car2", kPlaySoundType),
                          Orders("Truck1", kEmergencyType));
    };
    Lose();
    order();
    TakeNote();
    EXPECT_FALSE(SendNow(Live("Car2"), BlankUnitMessage(kAskConfigurationType)));
    EXPECT_EQ(TakeNote(), "You are not logged in.");
    ComeBack();
    RunFor(60'000, 500);
    EXPECT_EQ(arrived(), std::tuple(1, 1, 1));
    EXPECT_EQ(TakeNote(), "");

    commands.clear();
    Lose();
    order();
    AdvanceClock(3'600'000);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    RunTicks(5);
    EXPECT_EQ(TakeFailures(),
              "Car1 has not acknowledged the engine lock\nCar2 has not acknowledged the sound\n"
              "Truck1 has not acknowledged the text");
    RunFor(10'000, 500);
    EXPECT_EQ(arrived(), std::tuple(0, 0, 0));
}

// The orders behind the first two have not been sent for as long as the queue moves.
TEST_F(LostLink, DoesNotTakeAnOrderForAnOldOneThatHasWaitedForItsTurn) {
    program.Vehicle("Car1").silent = true;
    for (const char* text : {"One", "Two", "Three"}) QueuePacketRelayText(Live("Car1"), text);
    RunFor(40'000, 500);
    gTrackActivity[Live("Car1")].messageQueue[2].lastSend -= 3'600'000;
    Lose();
    program.Vehicle("Car1").silent = false;
    ComeBack();
    RunFor(40'000, 500);
    EXPECT_EQ(Orders("Car1", kPacketRelayType), 3);
}

TEST_F(LostLink, GivesAnOrderAllItsTriesAnew) {
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    RunFor(45'000, 500);
    Lose();
    ComeBack();
    RunFor(30'000, 500);
    EXPECT_FALSE(gTrackActivity[Live("Car1")].messageQueue.empty());
}

TEST_F(LostLink, DoesNotTakeAnOrderForTheSameThatItMayHaveSwallowed) {
    program.Vehicle("Car2").silent = true;
    const auto order = [] { return SendNow(Live("Car2"), BlankUnitMessage(kPlaySoundType, 20)); };
    EXPECT_TRUE(order());
    RunTicks(3);
    Lose();
    commands.clear();
    EXPECT_TRUE(order());
    ComeBack();
    RunTicks(5);
    EXPECT_EQ(Orders("Car2", kPlaySoundType), 1);
}

TEST_F(LostLink, MayBeLostAgainBeforeTheServerHasAnnouncedItsVehicles) {
    for (const auto& [before, name] : {std::pair("Car1", "Taxi"), {"Car2", "Car1"}}) {
        ASSERT_TRUE(TickUntil([&] { return SendTrackRename(before, name).empty(); })) << "the last one has arrived";
        RunTicks(3);
    }
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    for (const size_t bytes : {60, 200, 400, 800}) {
        Lose();
        program.server.bytesUntilCut = bytes;
        RunFor(31'000, 500);
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; })) << bytes;
    }
    ComeBack();
    RunFor(10'000, 500);
    const auto& tracks = program.server.Organisation().tracks;
    EXPECT_EQ(std::tuple(tracks[0].name, tracks[0].unit.engineLocked), std::tuple("Taxi", false));
    EXPECT_EQ(std::tuple(tracks[1].name, tracks[1].unit.engineLocked), std::tuple("Car1", true));
    EXPECT_EQ(Orders("Car1", kPacketRelayType), 1);
}

TEST_F(LostLink, LetsTheOperatorLeaveHisDesk) {
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    Lose();
    EXPECT_TRUE(IsCommandEnabled(kCmdDisconnect));
    EXPECT_FALSE(gLinkLossNotice.headline.empty());
    MessageBoxTexts().clear();
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(MessageBoxTexts().at(0), std::string(kLossHead) + "Car1 has not acknowledged the engine lock");
    EXPECT_TRUE(gLinkLossNotice.headline.empty());
    EXPECT_EQ(gTrackCount, 0);
    EXPECT_TRUE(IsCommandEnabled(kCmdConnect) && !IsCommandEnabled(kCmdDisconnect));
    RunFor(120'000, 500);
    EXPECT_FALSE(gGatewayLoggedIn) << "nobody is there";
    ASSERT_TRUE(program.LogIn());
    RunFor(10'000, 500);
    EXPECT_FALSE(program.Vehicle("Car1").unit.engineLocked);
}

TEST_F(LostLink, NamesWhatWasNotRepeatedYetToWhoeverLeavesRightAfterIt) {
    GiveCommand(kCmdGatewayTalk);
    TypeInto(FindDialog("GATEWAYTALK"), 1402, "I take King St");
    ClickItem(FindDialog("GATEWAYTALK"), 265);
    Lose();
    program.server.intercept = [](std::string_view packet) { return TypeOfPacket(packet) == PacketType::FileRequest; };
    RunFor(31'000, 500);
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    MessageBoxTexts().clear();
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(MessageBoxTexts().at(0), std::string(kLossHead) + "dana: I take King St");
}

// Whoever comes by, and cannot or will not log in, does not disturb the work.
TEST_F(LostLink, OutlivesTheLogInDialogOfAnother) {
    OpenMessageOutWindow(Live("Car2"));
    TypeInto(gMessageOutWindow, 221, "Half a t");
    Lose();
    WhenDialogOpens("LOGINCLIENT", [](HWND dialog) {
        TypeInto(dialog, 1411, "omer");
        TypeInto(dialog, 192, "wrong");
        ClickItem(dialog, IDOK);
        EXPECT_TRUE(TickUntil([] { return !MessageBoxTexts().empty(); }));
        ClickItem(dialog, IDCANCEL);
    });
    MessageBoxTexts().clear();
    ShowLoginDialog();
    EXPECT_EQ(GetDlgItemText(gMessageOutWindow, 221), "Half a t");
    ComeBack();
    EXPECT_EQ(gUserName, "dana");
    EXPECT_EQ(GetDlgItemText(gMessageOutWindow, 221), "Half a t");
}

// The windows that need the server say so instead of waiting, and keep what was typed.
TEST_F(LostLink, LeavesTheWindowsOfTheServerOpen) {
    const std::tuple<const char*, int, int> windows[] = {
        {"NEWPASSWORD", 193, IDOK}, {"ACCOUNTS", 192, 278}, {"BROADCASTMESSAGE", 221, IDOK}, {"VALIDIPS", 192, IDOK}};
    for (const auto& [name, field, button] : windows) {
        WhenDialogOpens(name, [&](HWND dialog) {
            for (const int id : {1411, 194, 193, 192, 221})
                if (GetDlgItem(dialog, id)) TypeInto(dialog, id, "typed");
            if (GetDlgItem(dialog, 1409)) TypeInto(dialog, 1409, "3");
            SendDlgItemMessage(dialog, 155, LB_SETSEL, true, 0);
            Lose();
            MessageBoxTexts().clear();
            ClickItem(dialog, button);
            EXPECT_EQ(MessageBoxTexts().size(), 1u) << name;
            ComeBack();
            EXPECT_EQ(GetDlgItemText(dialog, field), "typed") << name;
            ClickItem(dialog, IDCANCEL);
        });
        RegisteredDialogBox(name, gMainWindow);
    }
}

TEST_F(LostLink, DoesNotPassForTheFetchOrTheSendingOfARoute) {
    gUserLevel = kServerLevel;
    ReplaceFile("12.rte", "");
    ReplaceFile("buslines.lin", "12,\r\n");
    for (const auto& [name, closeButton] : {std::pair{"FETCHRTE", int{IDCANCEL}}, {"SENDRTE", 3}}) {
        WhenDialogOpens(name, [&, closeButton](HWND dialog) {
            ASSERT_NE(SendDlgItemMessage(dialog, 155, LB_SETSEL, true, 0), LB_ERR);
            Lose();
            MessageBoxTexts().clear();
            ClickItem(dialog, IDOK);
            EXPECT_EQ(MessageBoxTexts(), Texts{"You are not logged in."});
            EXPECT_EQ(SendDlgItemMessage(dialog, 155, LB_GETSELCOUNT), 1);
            ComeBack();
            gUserLevel = kServerLevel;
            ClickItem(dialog, closeButton);
        });
        RegisteredDialogBox(name, gMainWindow);
    }
}

TEST_F(LostLink, DoesNotMakeAReleasedEngineALockedOne) {
    program.Vehicle("Car1").silent = true;
    ASSERT_TRUE(SendNow(Live("Car1"), BlankUnitMessage(kOutputsType, 12)));
    Lose();
    ComeBack();
    program.server.SendUnitMessage(program.Vehicle("Car1"), UnitMessageView(BlankUnitMessage(kOutputsType)).bytes());
    RunTicks(5);
    EXPECT_EQ(gTrackActivity[Live("Car1")].outputs, 0);
}

TEST_F(LostLink, DoesNotOpenTheEngineLockWhereTheButtonReleases) {
    gEngineReleaseMode = true;
    Lose();
    SelectTrackInList(Live("Car2"));
    RunTrackCommand(kEngineLockButton.id);
    EXPECT_TRUE(FindDialog("ENGINERELEASE") && !FindDialog("ENGINELOCK"));
    ComeBack();
    EXPECT_FALSE(gEngineReleaseMode) << "the server tells it anew";
}

// His layout has no button for them.
TEST_F(LostLink, LeavesTheReplaysOfAnAdministrator) {
    GiveCommand(kCmdDisconnect);
    ReplaceFile(program.ServerFile("track.tlb"), std::string(2, '\0'));
    ASSERT_TRUE(program.LogIn());
    Lose();
    for (int replay = 0; replay < 2; ++replay) {
        EXPECT_TRUE(gReplayHistoryAllowed);
        EnterHistoryView();
        EndReplayMode();
    }
}

TEST_F(LostLink, LeavesItKnownHowManyInputsAUnitHas) {
    const auto change = [&](bool on) {
        program.server.SendEvent(program.Vehicle("Car1"), UnitEventReport(5, 0, {"\0\1\0\0\1", on ? 5u : 2u}, {}));
        RunTicks(5);
        return gTrackActivity[Live("Car1")].unitModel;
    };
    EXPECT_EQ(change(true), 2);
    Lose();
    ComeBack();
    EXPECT_EQ(change(false), 2);
}

// Also one that has got another unit meanwhile, while a new vehicle has got its former name.
TEST_F(LostLink, LeavesAVehicleTheNameThatTheServerHasHeard) {
    const int car = Live("Car1");
    for (const bool heard : {false, true}) {
        ASSERT_EQ(SendTrackRename("Car1", "Taxi"), "");
        EXPECT_NE(SendTrackRename("Taxi", "Van"), "") << "the first is on its way";
        EXPECT_NE(SendTrackRename("Car2", "Car1"), "") << "the server knows another one by it";
        if (heard) RunTicks(3);
        Lose();
        EXPECT_EQ(SendTrackRename("Taxi", "Van"), "You are not logged in.");
        program.Vehicle(heard ? "Taxi" : "Car1").unitNumber = 0;
        if (heard) program.server.Organisation().tracks.push_back({.name = "Car1"});
        MessageBoxTexts().clear();
        AdvanceClock(600'000);
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        EXPECT_EQ(Live(heard ? "Taxi" : "Car1"), car);
        EXPECT_EQ(MessageBoxTexts(),
                  heard ? Texts{} : Texts{"Car1 is not called Taxi after all. The server has not taken the name."});
    }
}

TEST_F(LostLink, DoesNotRepeatAnAssignmentBehindALaterOne) {
    Lose();
    SendTrackGroup(Live("Car1"), 2, 21);
    program.server.bytesPerServe = 40;  // the files take some time
    RunFor(31'000, 500);
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    SendTrackGroup(Live("Car1"), 1, 21);
    program.server.bytesPerServe = SIZE_MAX;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    RunTicks(5);
    EXPECT_EQ(std::pair(program.Vehicle("Car1").truckType, gTracks[Live("Car1")].truckTypeId), std::pair(1u, 1u));
}

TEST_F(LostLink, TellsThatANameWasTakenMeanwhile) {
    ASSERT_EQ(SendTrackRename("Car1", "Taxi"), "");
    Lose();
    program.Vehicle("Car2").name = "Taxi";
    MessageBoxTexts().clear();
    ComeBack();
    EXPECT_EQ(MessageBoxTexts(), Texts{"Car1 is not called Taxi after all. The server has not taken the name."});
    EXPECT_TRUE(Live("Car1") >= 0 && Live("Taxi") >= 0);
}

TEST_F(LostLink, LeavesAVehicleItsOrdersThoughAnotherOperatorRenamesIt) {
    const int car = Live("Car1");
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(car, "Lock,240101120000");
    RunTicks(3);
    ASSERT_EQ(SendTrackRename("Car1", "Van"), "");
    Lose();
    program.Vehicle("Car1").name = "Taxi";
    program.Vehicle("Taxi").silent = false;
    MessageBoxTexts().clear();
    ComeBack();
    EXPECT_EQ(MessageBoxTexts(), Texts{"Taxi is not called Van after all. The server has not taken the name."});
    EXPECT_EQ(Live("Taxi"), car);
    RunFor(10'000, 500);
    EXPECT_TRUE(program.Vehicle("Taxi").unit.engineLocked);
}

TEST_F(LostLink, GivesAnOrderToItsVehicleThoughAnotherHasGotTheName) {
    const int car = Live("Car1"), other = Live("Car2");
    ASSERT_EQ(SendTrackRename("Car2", "Van"), "");
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(car, "Lock,240101120000");
    RunFor(150'000, 500);
    Lose();
    program.Vehicle("Car1").silent = false;
    program.Vehicle("Car1").name = "Old";
    program.Vehicle("Van").name = "Car1";
    MessageBoxTexts().clear();
    ComeBack();
    EXPECT_EQ(MessageBoxTexts(), Texts{}) << "the server had taken the name Van";
    EXPECT_EQ(std::pair(Live("Old"), Live("Car1")), std::pair(car, other));
    RunFor(10'000, 500);
    EXPECT_TRUE(program.Vehicle("Old").unit.engineLocked);
    EXPECT_FALSE(program.Vehicle("Car1").unit.engineLocked);
}

TEST_F(LostLink, GivesAnOrderToItsVehicleThoughTwoHaveExchangedTheirNames) {
    const int car = Live("Car1"), other = Live("Car2");
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(car, "Lock,240101120000");
    RunTicks(3);
    Lose();
    program.Vehicle("Car1").silent = false;
    program.Vehicle("Car1").name = "Tmp";
    program.Vehicle("Car2").name = "Car1";
    program.Vehicle("Tmp").name = "Car2";
    ComeBack();
    EXPECT_EQ(std::pair(Live("Car2"), Live("Car1")), std::pair(car, other));
    RunFor(10'000, 500);
    EXPECT_TRUE(program.Vehicle("Car2").unit.engineLocked);
    EXPECT_FALSE(program.Vehicle("Car1").unit.engineLocked);
}

// The names are put right when all are announced.
TEST_F(LostLink, HoldsNoReportForThatOfAnotherVehicleWhileTheyAreAnnounced) {
    const int car = Live("Car1"), other = Live("Car2");
    program.server.SendUnitMessage(program.Vehicle("Car1"), AssembleMessage(kOutputsType, "00 00"));
    Lose();
    ComeBack();
    gGatewayTracksReady = false;
    StandInTrack& first = program.Vehicle("Car1");
    StandInTrack& second = program.Vehicle("Car2");
    std::swap(first.name, second.name);
    program.server.SendUnitMessage(second, AssembleMessage(kOutputsType, "01 00"));
    program.server.SendEvent(second, UnitEventReport(4, 16, "", second.unit.fix));
    program.server.SendUnitMessage({.name = "Car1"}, UnitEventReport(4, 16, "", second.unit.fix));
    program.server.MoveTrack(second, {CurrentUnixTime() + 1, 14'700'000, 103'000'000});
    RunTicks(2);
    const auto alarms = [] { return ItemTexts(FindDialog("EMERGENCYEVENT"), 155).size(); };
    EXPECT_EQ(alarms(), 2u) << "an alarm does not wait";
    for (const StandInTrack& track : program.server.Organisation().tracks) {
        const ByteWriter unit = ByteWriter()
                                    .Text(track.name, kNameField)
                                    .U8(kVariableIpLink)
                                    .Text(std::to_string(track.unitNumber), kUnitIdField)
                                    .U32(track.unitNumber)
                                    .Text("", kUnitAddressField);
        program.server.Broadcast(TrackSetupPacket(track) + Packet(PacketType::TrackInfo, unit));
    }
    program.server.Broadcast(Packet(PacketType::SetupComplete));
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    EXPECT_EQ(std::pair(Live("Car2"), Live("Car1")), std::pair(car, other));
    EXPECT_EQ(std::pair(gTrackActivity[car].outputs, gTrackActivity[other].outputs),
              std::pair(uint16_t{0}, uint16_t{1}));
    EXPECT_EQ(std::pair(gTrackActivity[car].lastEventCode, gTrackActivity[other].lastEventCode),
              std::pair(int16_t{0}, int16_t{16}));
    EXPECT_NE(gTrackActivity[car].CurrentFix().latitude, 14'700'000);
    EXPECT_EQ(gTrackActivity[other].CurrentFix().latitude, 14'700'000);
}

TEST_F(LostLink, GivesNoOrderOfASoldVehicleToTheOneThatHasItsNameNow) {
    const int other = Live("Car2");
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    RunTicks(3);
    Lose();
    std::vector<StandInTrack>& vehicles = program.server.Organisation().tracks;
    std::erase_if(vehicles, [](const StandInTrack& vehicle) { return vehicle.name == "Car1"; });
    program.Vehicle("Car2").name = "Car1";
    ComeBack();
    EXPECT_EQ(TakeFailures(), "Car1 (2) has not acknowledged the engine lock") << "as its history is called now";
    EXPECT_EQ(Live("Car1"), other);
    RunFor(10'000, 500);
    EXPECT_FALSE(program.Vehicle("Car1").unit.engineLocked);
}

TEST_F(LostLink, KeepsVehiclesApartThatAnotherOperatorHasRenamedToo) {
    ASSERT_EQ(SendTrackRename("Car1", "Taxi"), "");
    ASSERT_EQ(SendTrackRename("Car2", "Van"), "");
    RunTicks(3);
    Lose();
    program.Vehicle("Taxi").name = "Car1";
    program.Vehicle("Van").name = "Taxi";
    ComeBack();
    EXPECT_TRUE(Live("Car1") >= 0 && Live("Taxi") >= 0);
}

TEST_F(LostLink, FindsTheVehicleOfAHistoryAgainThoughTheServerHasANewOne) {
    program.Vehicle("Car2").history = {{1000, 5, 5}};
    RequestTrackHistory("Car2", 900, 1100);
    Lose();
    std::vector<StandInTrack>& tracks = program.server.Organisation().tracks;
    tracks.insert(tracks.begin(), tracks[0]);
    tracks[0].name = "Van";
    ComeBack();
    RunFor(5000, 500);
    EXPECT_EQ(ReadHistory("Car2").at(0).time, 1000u);
    EXPECT_GT(ReadHistory("Car1").at(0).time, 1000u);
}

TEST_F(LostLink, HoldsUpAHistoryThatIsAskedForMeanwhile) {
    program.Vehicle("Car2").history = {{CurrentUnixTime() - 60, 5, 5}};
    WhenDialogOpens("HISTORYCLIENTFOUND", [&](HWND dialog) {
        Lose();
        ClickItem(dialog, IDOK);
        ComeBack();
        EXPECT_TRUE(TickUntil([=] { return !IsWindowVisible(dialog); }));
        EndDialog(dialog, IDCANCEL);
    });
    StartReplay(Live("Car2"));
    EXPECT_TRUE(gHistoryMode);
}

TEST_F(LostLink, StillFetchesTheHistoryOfAVehicleThatHasAnotherNameNow) {
    program.Vehicle("Car2").history = {{1000, 5, 5}};
    program.server.intercept = [](std::string_view packet) {
        return TypeOfPacket(packet) == PacketType::HistoryRequest;
    };
    RequestTrackHistory("Car2", 900, 1100);
    ASSERT_EQ(SendTrackRename("Car2", "Taxi"), "");
    RunTicks(3);
    Lose();
    program.server.intercept = nullptr;
    program.server.bytesPerServe = 40;  // the vehicles take some time
    RunFor(31'000, 500);
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    program.server.bytesPerServe = SIZE_MAX;
    RunFor(5000, 500);
    EXPECT_EQ(ReadHistory("Taxi").at(0).time, 1000u);
}

TEST_F(LostLink, LeavesAReplay) {
    EnterHistoryView();
    const int replayed = FindTrackByName("Car1", kHistoryTrack);
    BeginReplay(replayed);
    Lose();
    ComeBack();
    EXPECT_TRUE(gHistoryMode && gFollowedTrack == replayed);
}

TEST_F(LostLink, LeavesWhatIsShownOfVehiclesBesideTheMap) {
    GiveCommand(kCmdStatusPanel);
    ShowTrackInStatusWindow(Live("Car2"));
    SelectTrackInList(Live("Car1"));
    ToggleTrackInfoBox();
    const Texts info = ItemTexts(gTrackListWindow, kTrackInfoBox);
    Lose();
    ComeBack();
    EXPECT_EQ(gStatusTrack, Live("Car2"));
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackInfoBox), info);
}

TEST_F(LostLink, GreysTheNearestVehicles) {
    gNearestLimit = 99999;
    GiveCommand(kCmdNearestUnits);
    const HWND list = GetDlgItem(gNearestWindow, 155);
    const auto isGrey = [&] {
        PumpMessages();
        const HDC dc = GetDC(list);
        int darkest = 255;
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 60; ++x) darkest = std::min<int>(darkest, GetRValue(GetPixel(dc, x, y)));
        ReleaseDC(list, dc);
        return darkest > 100;
    };
    EXPECT_FALSE(isGrey());
    Lose();
    EXPECT_TRUE(isGrey());
    GiveCommand(kCmdNearestUnits);
    EXPECT_TRUE(isGrey());
    ComeBack();
    EXPECT_FALSE(isGrey());
}

TEST_F(LostLink, LeavesTheChoicesAboveTheVehicleList) {
    const auto listed = [] { return ItemTexts(gTrackListWindow, kTrackListBox); };
    ChooseRow(gTrackListWindow, kTerritoryCombo, 1);
    ChooseRow(gTrackListWindow, kStatusCombo, 1);
    ASSERT_EQ(listed(), (Texts{"Car1", "Car2", "Spare"}));
    Lose();
    ComeBack();
    EXPECT_EQ(std::pair(listed(), gStatusFilter), std::pair(Texts{"Car1", "Car2", "Spare"}, 1));
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(std::pair(listed().size(), gStatusFilter), std::pair(size_t{4}, 0)) << "another operator may log in";
}

TEST_F(LostLink, LeavesTheMapWhereTheOperatorHasPannedIt) {
    gFollowedTrack = Live("Car2");
    const PositionFix fix = gTrackActivity[gFollowedTrack].CurrentFix();
    const auto drive = [&](int east) {
        AdvanceClock(1000);
        program.server.MoveTrack(program.Vehicle("Car2"), {CurrentUnixTime(), fix.latitude, fix.longitude + east});
        RunTicks(3);
    };
    drive(10);
    RecentreMap(fix.latitude + 100'000, fix.longitude);
    const GeoPoint middle = MapPointAt({gViewWidth / 2, gViewHeight / 2});
    Lose();
    ComeBack();
    drive(20);
    EXPECT_EQ(gFollowedTrack, Live("Car2"));
    EXPECT_NEAR(MapPointAt({gViewWidth / 2, gViewHeight / 2}).lat, middle.lat, 10);
}

TEST_F(LostLink, ComesBackThoughTheMapViewCannotBeSaved) {
    RunCommand(kCmdZoomIn);
    DeleteFile(kStartViewFile);
    CreateDirectory(kStartViewFile);
    WhenDialogOpens("MessageBox", [](HWND) { EXPECT_FALSE(gGatewayLoggedIn) << "the box holds up the program"; });
    Lose();
    ComeBack();
}

TEST_F(LostLink, LeavesAlarmsThatLeadToTheirVehiclesForWhoeverIsThere) {
    DriveIntoYard("Car2");
    RunTicks();
    const HWND alarm = ShowAlertPopup(Live("Car1"));
    ShowUnitMessagePopup(Live("Truck1"), "Flat tyre");
    const auto leadsTo = [](const char* name, const std::function<void()>& choose) {
        SetMapCentre(0, 0);
        choose();
        const PositionFix fix = gTrackActivity[Live(name)].CurrentFix();
        return gMapCentreLat == fix.latitude && gMapCentreLon == fix.longitude;
    };
    const auto expectAllLead = [&](const char* inYard) {
        EXPECT_TRUE(leadsTo(inYard, [] { ClickItem(FindDialog("TRACKALERT"), 1437); }));
        EXPECT_TRUE(leadsTo("Car1", [&] { ClickItem(alarm, 1437); }));
        EXPECT_TRUE(leadsTo("Truck1", [] { DoubleClickRow(FindDialog("MESSAGEIN"), 221, 0); }));
    };
    Lose();
    ComeBack();
    expectAllLead("Car2");
    SendTrackRename("Car2", "Taxi");
    RunTicks();
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("omer"));
    expectAllLead("Taxi");

    ShowAlertPopup(Live("Car1"));
    EXPECT_FALSE(IsWindow(alarm)) << "the next alarm takes its place";
}

TEST_F(LostLink, LeavesTheMapWhereTheOperatorHasMovedItMeanwhile) {
    Lose();
    const GeoPoint caller{kDefaultCentreLat + 20000, kDefaultCentreLon + 20000};
    ShowMapPoint(caller.lat, caller.lon);
    GiveCommand(kCmdZoomIn);
    RecentreMapOnPixel({gViewWidth / 4, gViewHeight / 2});
    const double scale = gMapScale;
    const int column = MapPixelOf(caller.lat, caller.lon).x;
    ComeBack();
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), caller);
    EXPECT_EQ(gMapScale, scale);
    EXPECT_NEAR(MapPixelOf(caller.lat, caller.lon).x, column, 1);
}

TEST_F(LostLink, LeavesNoVehicleOnTheReferenceMap) {
    GiveCommand(kCmdReferenceMap);
    const POINT place = ReferenceMapPixel(gTrackActivity[Live("Car1")].CurrentFix());
    const auto shown = [&] { return ShownPixel(gReferenceWindow, place.x, place.y); };
    const COLORREF vehicle = shown();
    Lose();
    EXPECT_NE(shown(), vehicle);
}

TEST_F(LostLink, LeavesTheListToTheChoicesAboveItAndALogOutDoesNot) {
    gTerritoryFilter = gTerritories[0].id;
    FillTrackListFilters();
    ChooseStatusFilter(1);
    const auto listed = ListedTracks();
    ASSERT_LT(listed.size(), size_t(gTrackCount));
    for (int loss = 0; loss < 2; ++loss) {
        Lose();
        ComeBack();
        EXPECT_EQ(ListedTracks(), listed);
        EXPECT_EQ(gStatusFilter, 1);
    }
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(ListedTracks().size(), size_t(gTrackCount));
}

TEST_F(LostLink, LeavesTheOptionsThatWereChangedMeanwhile) {
    for (const bool hasFile : {true, false}) {
        if (!hasFile) {
            GiveCommand(kCmdDisconnect);
            DeleteFile(program.ServerFile(kSettingsFile, "dana"));
            ASSERT_TRUE(program.LogIn());
        }
        const auto before = gSoundOn, other = gShowIncomingMessages;
        Lose();
        ComeBack();
        EXPECT_FALSE(IsUnsent(kSettingsFile));
        Lose();
        GiveCommand(kCmdSound);
        ComeBack();
        EXPECT_NE(gSoundOn, before);
        EXPECT_EQ(gShowIncomingMessages, other);
        EXPECT_TRUE(IsUnsent(kSettingsFile)) << "the log-out offers to send them";
    }
}

TEST_F(LostLink, MakesNoQuestionOfAWindowThatWasMovedMeanwhile) {
    GiveCommand(kCmdReferenceMap);
    Lose();
    ComeBack();
    ASSERT_TRUE(TickUntil([] { return !IsUnsent(kSettingsFile); }));
    Lose();
    MoveWindow(gReferenceWindow, 300, 200, 250, 180);
    GiveCommand(kCmdReferenceMap);
    const RECT place = gRefMapRect;
    ComeBack();
    EXPECT_EQ(gRefMapRect, place);
    EXPECT_TRUE(TickUntil([] { return !IsUnsent(kSettingsFile); }));
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(MessageBoxTexts(), Texts{});
}

TEST_F(LostLink, HoldsUpWhatWasWrittenToColleagues) {
    ReplaceFile("OrganizationTlbs", "dana,\r\nomer,\r\n");
    GiveCommand(kCmdGatewayTalk);
    TypeInto(FindDialog("GATEWAYTALK"), 1402, "I take King St");
    ClickItem(FindDialog("GATEWAYTALK"), 265);
    WhenDialogOpens("BROADCASTMESSAGE", [](HWND dialog) {
        SendDlgItemMessage(dialog, 155, LB_SETSEL, true, 1);
        TypeInto(dialog, 221, "Bridge closed");
        ClickItem(dialog, IDOK);
    });
    RegisteredDialogBox("BROADCASTMESSAGE", gMainWindow);
    Lose();
    program.server.bytesPerServe = 40;  // the files take some time
    RunFor(31'000, 500);
    ASSERT_TRUE(TickUntil([] { return gGatewayTracksReady; }));
    TypeInto(FindDialog("GATEWAYTALK"), 1402, "And Mill Rd");
    ClickItem(FindDialog("GATEWAYTALK"), 265);
    program.server.bytesPerServe = SIZE_MAX;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    RunTicks();
    const auto got = [&](PacketType type, const std::string& text) {
        return std::ranges::count_if(program.Received(type),
                                     [&](const std::string& packet) { return packet.find(text) != packet.npos; });
    };
    EXPECT_EQ(got(PacketType::TextMessage, "dana: I take King St"), 1);
    EXPECT_EQ(got(PacketType::TextMessage, "dana: And Mill Rd"), 1);
    EXPECT_EQ(got(PacketType::UserText, "dana: Bridge closed"), 1);
}

TEST_F(LostLink, LeavesThePlannerTheLogInThatTheServerHasAccepted) {
    Lose();
    WhenDialogOpens("LOGINCLIENT", [](HWND dialog) { ClickItem(dialog, IDCANCEL); });
    ShowLoginDialog();
    ComeBack();
    const auto& started = RecordStartedPrograms();
    StartPlanner("vehicle", "Car1");
    ASSERT_EQ(started.size(), 1u);
    EXPECT_TRUE(started[0].at(1).starts_with("dana~secret~")) << started[0][1];
}

// His vehicles have the numbers of those that it was given to.
TEST_F(LostLink, LeavesTheNextOperatorNoOrderThatHasNotBeenSent) {
    Lose();
    ASSERT_TRUE(SendNow(Live("Car2"), BlankUnitMessage(kPlaySoundType, 20)));
    ASSERT_TRUE(program.LogIn("omer"));
    RunFor(10'000, 500);
    EXPECT_EQ(Orders("Car2", kPlaySoundType), 0);
}

// An open window holds up the orders, and with them the news of them.
TEST_F(LostLink, TellsNobodyAfterTheLogOutWhatASoldVehicleHasNotDone) {
    gUnitRetriesPaused = true;
    QueuePacketRelayText(Live("Car2"), "Lock,240101120000");
    Lose();
    Replace("Car2", "Sold");
    ComeBack();
    GiveCommand(kCmdDisconnect);
    TakeNote();
    gUnitRetriesPaused = false;
    RunTicks();
    EXPECT_EQ(TakeNote(), "");
}

TEST_F(LostLink, NamesWhatCannotBeGivenBack) {
    const auto order = [&](bool isRepeated) {
        program.Vehicle("Car2").silent = true;
        isRepeated ? QueuePacketRelayText(Live("Car2"), "Lock,240101120000")
                   : SendNow(Live("Car2"), BlankUnitMessage(kOutputsType, 12));
        RunTicks(5);
        Lose();
        MessageBoxTexts().clear();
    };
    order(true);
    Replace("Car2", "Sold");
    ComeBack();
    EXPECT_EQ(TakeFailures(), "Car2 has not acknowledged the engine lock") << "nothing else is lost with the vehicle";

    program.Vehicle("Sold").name = "Car2";
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    order(false);
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(MessageBoxTexts(), Texts{std::string(kLossHead) + "Car2 has not acknowledged the outputs"});
    EXPECT_TRUE(gTrackActivity[Live("Car2")].messageQueue.empty());
}

// Either the disk is full when the link comes back, or the server does not send these files again.
TEST_F(LostLink, LeavesTheAlarmsOfInputsAndTheOptions) {
    GiveCommand(kCmdDisconnect);
    ReplaceFile(program.ServerFile("switches"), "$Panic\r\n");
    ASSERT_TRUE(program.LogIn());
    const std::string options = PackSettings();
    for (const bool isDiskFull : {true, false}) {
        Lose();
        std::optional<FullDisk> disk;
        if (isDiskFull) disk.emplace(0);
        program.server.intercept = [=](std::string_view packet) {
            return !isDiskFull && TypeOfPacket(packet) == PacketType::FileRequest &&
                   (packet.find("switches") != packet.npos || packet.find(kSettingsFile) != packet.npos);
        };
        RunFor(130'000, 500);
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        EXPECT_TRUE(AreSameSettings(options, PackSettings()));

        GetSoundLog() = {};
        gSoundOn = kOptionOn;
        const std::string panic(AsText(ByteWriter().U8(0).U24(1).U24(1).U8(0).bytes));
        StandInTrack& car = program.Vehicle("Car1");
        car.unit.fix.time = CurrentUnixTime();
        program.server.SendEvent(car, UnitEventReport(kInputsClass, 0, panic, car.unit.fix));
        EXPECT_TRUE(TickUntil([] { return FindDialog("EMERGENCYEVENT") != nullptr; }));
        EXPECT_EQ(GetSoundLog().looping, "input.wav");
        DestroyWindow(FindDialog("EMERGENCYEVENT"));
    }
}

TEST_F(LostLink, LeavesAVehicleItsNameThoughItHasGotTheUnitOfAnother) {
    const std::vector<std::string> names = {"Car1", "Car2", "Truck1"};
    std::vector<int> tracks;
    for (const std::string& name : names) tracks.push_back(Live(name.c_str()));
    Lose();
    uint32_t unit = 7777;  // a new one, and each moves on to the next vehicle
    for (const std::string& name : names) unit = std::exchange(program.Vehicle(name).unitNumber, unit);
    ComeBack();
    for (size_t i = 0; i < names.size(); ++i) EXPECT_EQ(Live(names[i].c_str()), tracks[i]) << names[i];
}

TEST_F(LostLink, LeavesAVehicleItsNameThoughAnotherHasGotItInAnotherLetterCase) {
    const int car1 = Live("Car1"), car2 = Live("Car2");
    Lose();
    program.Vehicle("Car2").name = "car1";
    ComeBack();
    EXPECT_EQ(std::pair(Live("Car1"), Live("car1")), std::pair(car1, car2));
}

TEST_F(LostLink, BringsNoLayoutBackThatAColleagueHasDeleted) {
    const std::string listOnServer = program.ServerFile(kUserLayoutList);
    for (const bool isLinkLost : {false, true}) {
        GiveCommand(kCmdDisconnect);
        ReplaceFile(program.ServerFile("night.tlb"), "layout");
        ReplaceFile(listOnServer, "night.tlb\r\n");
        ASSERT_TRUE(program.LogIn());
        RequestServerFile(kUserLayoutList);
        ASSERT_TRUE(TickUntil([] { return FileExists("night.tlb"); }));
        if (isLinkLost) Lose();
        DeleteFile(program.ServerFile("night.tlb"));
        ReplaceFile(listOnServer, "day.tlb\r\n");
        if (isLinkLost) ComeBack();
        RequestServerFile(kUserLayoutList);
        RunTicks(5);
        ASSERT_TRUE(WriteLayout("mine.tlb", TrackCommandTable, {TrackCommandTable[isLinkLost]}));
        SendLayoutsToServer(gMainWindow);
        ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
        EXPECT_FALSE(FileExists(program.ServerFile("night.tlb")));
        EXPECT_EQ(ReadTextLines(listOnServer), (Texts{"day.tlb", "mine.tlb"}));
    }
}

}  // namespace

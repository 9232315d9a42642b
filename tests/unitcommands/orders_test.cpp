// Orders to a unit that answers, that answers late, and that they never reach: what the program shows, what the unit
// does and what the operator is told must agree.
#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/config.h"
#include "shell/view/main_map.h"
#include "shell/windows/operator_windows.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/bus_lines.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/db_client.h"
#include "tests/support/keeping_unit.h"
#include "tests/support/program.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/entities/window.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

enum class Answer { AtOnce, Late, Never };

class Orders : public CommandedFleet, public testing::WithParamInterface<Answer> {
protected:
    Orders() {
        SelectTrackInList(car);
        program.server.onUnitMessage = [this](StandInTrack&, std::string_view command) {
            commands_.emplace_back(command);
        };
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
        commands_.clear();
        Vehicle().silent = GetParam() != Answer::AtOnce;
        if (!Arrives())
            program.server.intercept = [](std::string_view packet) {
                return TypeOfPacket(packet) == PacketType::UnitMessage;
            };
        order();
        std::string notes = Notes(8);
        if (GetParam() == Answer::Late) {
            Vehicle().silent = false;
            program.server.SendUnitMessage(Vehicle(), ObeyCommand(commands_.back(), Vehicle().unit));
        }
        order_ = commands_.empty() ? "" : commands_.front();
        notes += Notes(60);
        Vehicle().silent = false;
        program.server.intercept = nullptr;
        return notes;
    }

    // As it happens when the link is slow and the order was repeated.
    void AnswerAgain() {
        if (Arrives()) program.server.SendUnitMessage(Vehicle(), ObeyCommand(order_, Vehicle().unit));
        RunTicks(6);
    }

private:
    Texts commands_;
    std::string order_;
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
    const auto isTold = [&](const char* note) { return [&notes, note] { return notes.find(note) != notes.npos; }; };
    const auto arrives = [&] { return Arrives(); };
    const auto press = [](const char* window, int button) { return [=] { ClickItem(FindDialog(window), button); }; };
    const auto pressOnPanel = [&](int button) { OpenTrackControl(gMainWindow, car), press("ZPUCTL", button)(); };
    const auto writeTicket = [](const char* window) { SetDlgItemText(FindDialog(window), 221, "Go there"); };
    const auto ticketIs = [](Ticket::State state) { return [=] { return gTickets.back().state == state; }; };
    const auto writeList = [](const char* window) {
        return [=] { TypeInto(OpenUnitWindow(-1, window), 150, "Arrived"), ClickItem(FindDialog(window), 278); };
    };
    const auto listIsTaken = [](const char* window) {
        return [=] { return GetDlgItemText(FindDialog(window), 221) == "Car1 has acknowledged the list"; };
    };
    std::vector<GeoPoint> coast;
    for (int32_t i = 0; i < 40; ++i) coast.push_back({kDefaultCentreLat + 100 * i, kDefaultCentreLon + i % 2 * 500});
    gClientMode = 1;
    ReplaceFile("new.app", "program");
    ReplaceFile("sound.ini", "1,2,3,4,5,6");
    gRadiusCircles = {{kDefaultCentreLat, kDefaultCentreLon, 0, 100}};
    gSelectedRadiusCircle = 0;

    const struct {
        const char* name;
        std::function<void()> open, give;
        std::function<bool()> isShown, isObeyed;
    } cases[] = {
        {"garage", [] { RunTrackCommand(1104), RunTicks(6), CloseWindowsOfOperator(), RunTrackCommand(1145); },
         [&] { chooseFirst("IMMOBILIZER", 1069, 2179); }, [&] { return listed("IMMOBILIZER", 2183); },
         [&] { return unit().outputs & 1; }},
        {"engine lock", [] { RunTrackCommand(1141); }, [&] { chooseFirst("ENGINELOCK", 2167, 1137); },
         [&] { return listed("ENGINELOCK", 2168); }, [&] { return unit().engineLocked; }},
        {"engine release", [&] { unit().engineLocked = true, RunTrackCommand(1141); },
         [&] { chooseFirst("ENGINELOCK", 2168, 2159); },
         [&] { return ItemTexts(FindDialog("ENGINELOCK"), 2168).empty(); }, [&] { return !unit().engineLocked; }},
        {"engine release by hand", [&] { OpenUnitWindow(car, "ENGINERELEASE"); }, press("ENGINERELEASE", 2159),
         isTold("Packet Relay Ack"), arrives},
        {"place lock", [] {}, [] { RunTrackCommand(kLockCarButton); }, [&] { return gTrackActivity[car].regionLock; },
         arrives},
        {"place release", [&] { gTrackActivity[car].regionLock = true; }, [] { RunTrackCommand(kUnlockCarButton); },
         [&] { return !gTrackActivity[car].regionLock; }, arrives},
        {"short text", [] { SetDlgItemText(gTrackControlsWindow, kMessageField, "Come back"); },
         [] { RunTrackCommand(kSendShortMessageButton); }, isTold("received successfully"), arrives},
        {"long text", [] { RunTrackCommand(kSendLongMessageButton), TypeInto(gMessageOutWindow, 221, "Come\nback"); },
         [] { ClickItem(gMessageOutWindow, 265); }, isTold("received successfully"), arrives},
        {"distress text", [] { RunTrackCommand(kSendLongMessageButton), ClickItem(gMessageOutWindow, 1018); },
         [] { TypeInto(gMessageOutWindow, 221, "Stop"), ClickItem(gMessageOutWindow, 265); },
         isTold("The Emergency was received"), arrives},
        {"fixed message",
         [&] {
             WhenDialogOpens("FIXEDMESSAGES", [](HWND window) {
                 TypeInto(window, 150, "Car1"), TypeInto(window, 1897, "Hi"), ClickItem(window, 1758);
             });
         },
         [] { RunTrackCommand(kFixedMessagesButton); }, arrives, arrives},
        {"application text", [] { SetDlgItemText(gTrackControlsWindow, kMessageField, "Come back"); },
         [] { RunTrackCommand(kAppButton); }, isTold("Packet Relay Ack"), arrives},
        {"data of the terminal", [] { RunTrackCommand(kComDataButton); }, press("COMDATA", 1085),
         isTold("Packet Relay Ack"), arrives},
        {"settings of the terminal",
         [] {
             RunTrackCommand(kTransitConfigButton);
             for (const int field : {1706, 2079}) TypeInto(FindDialog("CONFIGTRANSIT"), field, "3");
         },
         press("CONFIGTRANSIT", 226), isTold("Packet Relay Ack"), arrives},
        {"wireless network",
         [] {
             RunTrackCommand(kWiFiConfigButton);
             for (const auto& [field, text] : {std::pair(1707, "10.0.0.1"), {1709, "Yard"}, {1710, "key"}})
                 SetDlgItemText(FindDialog("COMWIFICONFIG"), field, text);
         },
         press("COMWIFICONFIG", 226), isTold("Packet Relay Ack"), arrives},
        {"mobile network",
         [&] { pressOnPanel(1298), RunTicks(6), TypeInto(FindDialog("GPRSSETTINGS"), 1705, "new.apn"); },
         press("GPRSSETTINGS", 265), arrives,
         [&] { return unit().settings.Answer(AssembleMessage(140, ""))->find("new.apn") != std::string::npos; }},
        {"ticket", [&] { GiveCommand(kCmdTickets), writeTicket("TICKETMANAGEMENT"); }, press("TICKETMANAGEMENT", 265),
         ticketIs(Ticket::Acknowledged), arrives},
        {"end of a ticket", [] { GiveCommand(kCmdTickets), ChooseRow(FindDialog("TICKETMANAGEMENT"), 155, 0); },
         [&] { AnswerNextMessageBox(IDYES), press("TICKETMANAGEMENT", 144)(); }, ticketIs(Ticket::Closed), arrives},
        {"mission", [&] { RunTrackCommand(kSendMissionButton), writeTicket("NEWMISSION"); }, press("NEWMISSION", 265),
         ticketIs(Ticket::Acknowledged), arrives},
        {"message list", writeList("EDITMESSAGELIST"), press("EDITMESSAGELIST", 265), listIsTaken("EDITMESSAGELIST"),
         arrives},
        {"list of answers", writeList("EDITWMBMESSAGELIST"), press("EDITWMBMESSAGELIST", 265),
         listIsTaken("EDITWMBMESSAGELIST"), arrives},
        {"regions",
         [&] {
             AddAlertRegion(MakeAlertRegion("Area", 'C', CirclePoints(coast[0], 100))), AdvanceClock(1000);
             AddAlertRegion(MakeAlertRegion("Coast", 'P', coast)), ShowSendAlertListDialog(car), AcceptAirTime();
             SendDlgItemMessage(FindDialog("SELECTALERTLIST"), 155, LB_SELITEMRANGE, true, MAKELPARAM(0, 1));
         },
         press("SELECTALERTLIST", IDOK), [&] { return UnitCountersText(car) == "Car1\t1/1\t1/1\t40/40"; }, arrives},
        {"area of the map", [&] { RunTrackCommand(kRoutesAndAlertsButton), OfferAreaToUnit(coast, "Park"); },
         press("REGIONMENAGEMENT", 278), arrives, arrives},
        {"end of all regions",
         [&] {
             unit().memory.FollowEntities(AssembleMessage(127, "01 'Yard @24"));
             RunTrackCommand(kRoutesAndAlertsButton), press("REGIONMENAGEMENT", 1142)();
         },
         [&] { AnswerNextMessageBox(IDYES), press("REGIONMENAGEMENT", 65535)(); },
         [] { return ItemTexts(FindDialog("REGIONMENAGEMENT"), 1134).empty(); }, arrives},
        {"route", [] { WriteRouteFile("01201000.rte", StraightRoute(kOutward)); },
         [&] { SendRoutesToUnit(car, {kOutward}); },
         [&] { return gTrackActivity[car].routeLoad.routes.at(0).finished; }, arrives},
        {"distance by pulses", [&] { OpenUnitWindow(car, "INPUTSTATUS"); }, press("INPUTSTATUS", 2237),
         isTold("Packet Relay Ack"), arrives},
        {"alert circle", [] {}, [] { RunTrackCommand(kSendAlertButton); }, isTold("region event was added"), arrives},
        {"stop list", [] {}, [] { RunTrackCommand(kRemoveStopListButton); }, isTold("acknowledged stop list 0"),
         arrives},
        {"sound", [] {}, [] { RunTrackCommand(kSendSoundButton); }, arrives, arrives},
        {"capture", [] {}, [] { RunTrackCommand(kCaptureButton); }, isTold("Capture Ack from ID: Car1"), arrives},
        {"new start of the receiver", [] {}, [&] { pressOnPanel(390); }, isTold("GPS in the Car1 unit"), arrives},
        {"application", [&] { AnswerNextFileDialog("new.app"), pressOnPanel(1645); },
         press("DOWNLOADAPPLICATION", IDOK), [] { return !FindDialog("DOWNLOADAPPLICATION"); },
         [&] { return unit().application.bytes == "program"; }},
    };
    for (const auto& order : cases) {
        SCOPED_TRACE(order.name);
        order.open();
        notes = Give(order.give);
        EXPECT_EQ(order.isShown(), Arrives());
        EXPECT_EQ(order.isObeyed(), Arrives());
        EXPECT_EQ(notes.find("Car1 has not acknowledged") != notes.npos, !Arrives()) << notes;
        AnswerAgain();
        EXPECT_EQ(order.isShown(), Arrives());
        EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
        CloseWindowsOfOperator();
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

    const int withEngine = Arrives() ? 7 : 5;  // what has failed is not switched by the next
    RunTrackCommand(1168);
    RunTicks(6);
    EXPECT_EQ(gTrackActivity[car].outputs, withEngine);
    EXPECT_EQ(Vehicle().unit.outputs, withEngine);

    CloseUnitWindow(window);
    RunTrackCommand(1104);
    RunTicks(6);
    Report(car, 190, "");
    EXPECT_EQ(gTrackActivity[car].outputs, withEngine) << "it had acknowledged that already";
    EXPECT_TRUE(FindDialog("SWITCHES")) << "the operator has begun anew";
}

TEST_P(Orders, ThatSetAUnitAreShownOnlyWhenItHasThem) {
    constexpr bool kWarns = true;
    const Texts kWindowsThatWait = {"TEMPCONFIG", "ENGINECONFIG1708", "MICROBURSTCONFIG"};
    WriteTextLines("devices.lst", {"Printer 1", "Scale 7"});
    gClientMode = 1;
    const struct {
        const char* window;
        int field;
        const char* typed;  // null: a box, which is ticked; of a list the row
        int sendButton;
        const char* confirmation;  // by the unit; null when it takes such settings in silence
        int openButton = 0;        // on the track controls, or on the unit's panel
        bool warns = false;
        const char* page = nullptr;  // of the window, with the field
        int model = 0;
    } cases[] = {
        {"CDPDSETTINGS", 1411, "10.1.2.3", 265, "IPs settings were received by Car1", 1159},
        {"ZPUCONFIG", 1077, "7", 226, "settings were received by Car1", 447, kWarns},
        {"ZPUVREMCONFIG", 1077, "7", 226, "settings were received by Car1", 447, kWarns, "VREMGENERAL", 2},
        {"TEMPCONFIG", 1829, "6.5", 226, "settings were received by Car1", 1119},
        {"ENGINECONFIG1708", 1413, "7", 226, "Engine Settings were received by Car1", 1122, false, "ENGINECONFIGSPEED"},
        {"EXTERNALDEVICE", 155, "1", 265, "External Device in Car1 was Changed", 1259},
        {"DRIVERCONTROL", 1257, "250", IDOK, "loaded into  Car1", 1392, kWarns},
        {"INPUTSETTINGS", 1513, nullptr, IDOK, "Input settings Ack from unit Car1", 1154, kWarns},
        {"MICROBURSTCONFIG", 2079, "2125550111", 226, "configuration has been sent to Car1", 1132},
        {"SMSSETTINGS", 160, "5550104", 1053, ""},
        {"SMSSETTINGS", 1052, "+15550111", 1106, ""},
        {"PHONECTL", 223, "5550102", 226, ""},
        {"PHONESETUP", 466, "90", 226, "Phone Setup Settings were successfully loaded"},
        {"MAP27SETTINGS", 1260, "7;77", IDOK, nullptr},
        {"TETRASETTINGS", 1261, "99887766", IDOK, nullptr},
        {"ZPUKTZMODEMSET", 1207, "301", IDOK, "received the new KTZ Modem settings"},
        {"INMARSATSETTINGS", 220, "9", 265, "InMarSat settings were received by Car1"}};
    for (const auto& setting : cases) {
        SCOPED_TRACE(setting.window);
        Vehicle().unit.settings = {};
        Vehicle().unit.settings.model = setting.model;
        const auto open = [&] {
            CloseWindowsOfOperator();
            if (!setting.openButton) OpenUnitWindow(car, setting.window);
            if (setting.openButton == 1259)
                OpenTrackControl(gMainWindow, car), ClickItem(FindDialog("ZPUCTL"), setting.openButton);
            else
                RunTrackCommand(setting.openButton);
            RunTicks(6);
            return FindDialog(setting.page ? setting.page : setting.window);
        };
        const bool isList = setting.field == 155;
        const std::string notes = Give([&, form = open()] {
            if (isList)
                ChooseRow(form, setting.field, std::stoi(setting.typed));
            else
                setting.typed ? TypeInto(form, setting.field, setting.typed) : ClickItem(form, setting.field);
            if (setting.warns) AcceptAirTime();
            ClickItem(FindDialog(setting.window), setting.sendButton);
        });
        if (std::ranges::count(kWindowsThatWait, setting.window)) {
            EXPECT_EQ(FindDialog(setting.window) != nullptr, !Arrives());
        }
        const auto isTold = [&](const char* note) { return notes.find(note) != notes.npos; };
        if (setting.confirmation) {
            EXPECT_TRUE(!*setting.confirmation || isTold(setting.confirmation) == Arrives()) << notes;
            EXPECT_EQ(isTold("Car1 has not acknowledged"), !Arrives()) << notes;
        }
        const HWND again = open();
        const std::string shown = isList ? std::to_string(SendDlgItemMessage(again, setting.field, LB_GETCURSEL))
                                         : GetDlgItemText(again, setting.field);
        EXPECT_EQ(setting.typed ? shown == setting.typed : IsDlgButtonChecked(again, setting.field), Arrives());
        AnswerAgain();
        EXPECT_TRUE(IsWindow(again)) << "the operator has begun anew";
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

// What is to be acknowledged is the order, whatever the unit has reported meanwhile. A lost order is no state.
TEST_F(CommandedFleet, AReportDoesNotTakeThePlaceOfAnOrderThatIsUnderWay) {
    program.Vehicle("Car1").silent = true;
    for (const bool arrives : {true, false}) {
        Report(car, 190, "00 00");
        ClickItem(FindDialog("SWITCHES"), 1169);
        ClickItem(FindDialog("SWITCHES"), IDOK);
        if (!arrives) RunFor(60'000, 1000);
        Report(car, 190, "00 00");
        if (arrives) Report(car, 190, "");
        EXPECT_EQ(gTrackActivity[car].outputs, arrives ? 2 : 0);
        TakeSent();
        SelectTrackInList(car);
        RunTrackCommand(1168);
        EXPECT_EQ(TakeSent(), Texts{AssembleMessage(190, arrives ? "03 00" : "01 00")});
        Report(car, 190, "");
        CloseWindowsOfOperator();
    }
}

TEST_F(CommandedFleet, WhatAUnitAcknowledgesToAnotherDeskIsNotTheOrderThatHasFailedHere) {
    program.Vehicle("Car1").silent = true;
    Report(car, 190, "00 00");
    RunTrackCommand(1145);
    const HWND window = FindDialog("IMMOBILIZER");
    ChooseRow(window, 1069, 0);
    ClickItem(window, 2179);
    RunFor(60'000, 1000);
    EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
    Report(car, 190, "");
    EXPECT_EQ(gTrackActivity[car].outputs, 0);
    EXPECT_EQ(ItemTexts(window, 1069), Texts{"Car1"});
}

TEST_F(CommandedFleet, AnOrderForTheEngineIsBuiltUponTheOneThatStillWaits) {
    program.Vehicle("Car1").silent = true;
    Report(car, 190, "00 00");
    QueueUnitMessage(AssembleMessage(190, "01 @12"), AckPattern(190), car);
    RunTicks(3);
    SendNow(car, AssembleMessage(190, "03 @12"));
    EXPECT_EQ(EngineOutputCommand(gTrackActivity[car], false, false)[10], 2);
}

// In a tunnel the siren is switched once, and then the engine locked, ten times.
TEST_F(CommandedFleet, AnOrderForOutputsHasNotFailedWhileAnotherStillCarriesIt) {
    program.Vehicle("Car1").silent = true;
    Report(car, 190, "00 00");
    SendNow(car, AssembleMessage(190, "02 @12"));
    RunFor(40'000, 1000);
    QueueUnitMessage(EngineOutputCommand(gTrackActivity[car], true, false), AckPattern(190), car);
    RunFor(17'000, 1000);
    EXPECT_EQ(TakeNote().find("has not acknowledged"), std::string::npos);
    Report(car, 190, "");
    RunFor(60'000, 1000);
    EXPECT_EQ(TakeNote().find("has not acknowledged"), std::string::npos);
    EXPECT_EQ(gTrackActivity[car].outputs, 3);
}

TEST_F(CommandedFleet, ATextForTheTerminalIsCarriedByNoOther) {
    program.Vehicle("Car1").silent = true;
    SendNow(car, AssembleMessage(166, "01 41"));
    RunFor(40'000, 1000);
    QueuePacketRelayText(car, "B");
    RunFor(17'000, 1000);
    EXPECT_NE(TakeNote().find("has not acknowledged"), std::string::npos);
}

// A colleague has switched the same output, so the unit reports that before it answers here.
TEST_F(CommandedFleet, TheAnswerToAnOrderThatTheUnitReportsAsDoneIsNotThatToTheEngineLockBehindIt) {
    program.Vehicle("Car1").silent = true;
    Report(car, 190, "00 00");
    SendNow(car, AssembleMessage(190, "02 @12"));
    Report(car, 190, "02 00");
    QueueUnitMessage(EngineOutputCommand(gTrackActivity[car], true, false), AckPattern(190), car);
    RunTicks(3);
    Report(car, 190, "");
    EXPECT_TRUE(FindQueuedUnitMessage(AckPattern(190), car));
    Report(car, 190, "");
    EXPECT_FALSE(FindQueuedUnitMessage(AckPattern(190), car));
}

TEST_F(CommandedFleet, WhoeverSwitchesOutputsAsksTheUnitForAllDesks) {
    Report(car, 190, "00 00");
    ClickItem(FindDialog("SWITCHES"), 1168);
    ClickItem(FindDialog("SWITCHES"), IDOK);
    EXPECT_EQ(TakeSent(), (Texts{AssembleMessage(190, "01 00"), AssembleMessage(190, "")}));
    program.Vehicle("Car1").unit.outputs = 4;  // by another desk at the same moment
    Report(car, 190, "");
    RunTicks(6);
    EXPECT_EQ(std::pair(gTrackActivity[car].outputsKnown, gTrackActivity[car].outputs), std::pair(true, uint16_t{4}));

    RunFor(125'000, 1000);
    TakeSent();
    Report(car, 190, "");
    EXPECT_EQ(std::pair(gTrackActivity[car].outputsKnown, TakeSent()), std::pair(false, Texts{}))
        << "the other desk asks";
    RunTrackCommand(1145);
    EXPECT_EQ(ItemTexts(FindDialog("IMMOBILIZER"), 2169), (Texts{"Car1", "Car2", "Truck1"}));
}

TEST_F(CommandedFleet, TheOutputsOfAVehicleThatIsNotFollowedAreForgottenOnceOthersSwitchThem) {
    Report(car, 190, "01 00");
    gTrackActivity[car].inputsKnown = true;
    DeactivateTrack(car);
    EXPECT_TRUE(gTrackActivity[car].outputsKnown);
    EXPECT_FALSE(gTrackActivity[car].inputsKnown) << "they change by themselves";
    program.server.SendUnitMessage(program.Vehicle("Car1"), AssembleMessage(190, ""));
    RunTicks(6);
    ActivateTrack(car);
    EXPECT_FALSE(gTrackActivity[car].outputsKnown);
}

TEST_F(CommandedFleet, AfterALostLinkTheEngineButtonAsksForTheOutputsBeforeItSwitchesThem) {
    SelectTrackInList(car);
    Report(car, 190, "00 00");
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    RunFor(30'000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    program.Vehicle("Car1").unit.outputs = 1;  // a colleague has kept the engine from starting
    TakeSent();
    RunTrackCommand(kOutputButton);
    EXPECT_EQ(TakeSent(), Texts{AssembleMessage(190, "")});
    RunTicks(6);
    RunTrackCommand(kOutputButton);
    EXPECT_EQ(TakeSent().front(), AssembleMessage(190, "00 00"));
}

TEST_F(CommandedFleet, AfterALostLinkEnginesAreListedOnlyAsTheyAnswer) {
    RunTrackCommand(1141);
    TakeSent();
    const HWND window = FindDialog("ENGINELOCK");
    ASSERT_EQ(ItemTexts(window, 2167), (Texts{"Car1", "Car2", "Truck1"}));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_EQ(ItemTexts(window, 2167), Texts{});
    program.Vehicle("Car1").silent = true;
    program.Vehicle("Car2").unit.engineLocked = true;  // by a colleague
    RunFor(30'000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    TakeSent();
    EXPECT_EQ(std::pair(ItemTexts(window, 2167), ItemTexts(window, 2168)), std::pair(Texts{"Truck1"}, Texts{"Car2"}));
}

TEST_F(CommandedFleet, AnOrderThatADeactivatedVehicleHasNotAcknowledgedIsTold) {
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(car, "Unlock");
    RunTicks(3);
    TakeNote();
    DeactivateTrack(car);
    RunTicks(3);
    EXPECT_EQ(TakeNote(), "Car1 has not acknowledged the engine release");
}

TEST_F(CommandedFleet, TheEndOfARunWithdrawsItsSelectionButNotTheDeletion) {
    program.Vehicle("Car1").silent = true;
    gTrackActivity[car].routeName = kOutward;
    QueueSelectionDelete(car, {.route = kOutward, .time = 28800});
    QueueRouteSelection(car, {.route = kOutward, .time = 28800});
    ResetTrackRouteState(car);
    ASSERT_EQ(gTrackActivity[car].messageQueue.size(), 1u);
    EXPECT_EQ(gTrackActivity[car].messageQueue[0].message[0], kDeleteSelectionType);
}

TEST_F(CommandedFleet, ALogOutNamesTheOrdersThatStillWait) {
    program.Vehicle("Car1").silent = true;
    for (const int track : {car, otherCar}) QueuePacketRelayText(track, "Unlock");
    TakeSent();
    OpenMessageOutWindow(car);
    TypeInto(gMessageOutWindow, 221, "Come back");
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(MessageBoxTexts(), Texts{"It is not certain that these were done. They are not repeated:\n\n"
                                       "Car1 has not acknowledged the engine release\n\n"
                                       "Not sent:\n\nCar1: Come back"});
}

TEST_F(CommandedFleet, AnOrderThatStillWaitsForItsTurnIsNotSettledByTheAnswerToAnotherDesk) {
    program.Vehicle("Car1").silent = true;
    Report(car, 190, "00 00");
    QueuePacketRelayText(car, "Unlock");
    RequestUnitInputs(car);
    RunTrackCommand(1145);
    ChooseRow(FindDialog("IMMOBILIZER"), 1069, 0);
    ClickItem(FindDialog("IMMOBILIZER"), 2179);
    Report(car, 190, "");
    EXPECT_TRUE(FindQueuedUnitMessage(AckPattern(190), car) && !(gTrackActivity[car].outputs & 1));
}

TEST_F(CommandedFleet, TheOrderOfAClientSwitchesNoEngineWhenAReportOvertakesIt) {
    program.Vehicle("Car1").silent = true;
    Report(car, 190, "00 00");
    DbClient client;
    client.LogIn();
    client.Ask("$A,Car1,0,0,1,0");
    for (const char* words : {"00 00", ""}) Report(car, 190, words);
    EXPECT_EQ(gTrackActivity[car].outputs, 2);
}

TEST_F(CommandedFleet, OneAcknowledgementSettlesOneOrder) {
    program.Vehicle("Car1").silent = true;
    ClickItem(OpenUnitWindow(car, "ENGINERELEASE"), 2159);
    ClickItem(OpenUnitWindow(car, "INPUTSTATUS"), 2237);
    RunTicks(6);
    Report(car, 166, "");
    EXPECT_EQ(gTrackActivity[car].messageQueue.size(), 1u);
    RunTicks(6);
    Report(car, 166, "");
    EXPECT_EQ(gTrackActivity[car].messageQueue.size(), 0u);
}

TEST_F(CommandedFleet, ALockedEngineStaysChosenWhileTheAnswerMayMeanAnotherText) {
    RunTrackCommand(1141);
    TakeSent();
    program.Vehicle("Car1").silent = true;
    const HWND window = FindDialog("ENGINELOCK");
    SendDlgItemMessage(window, 2167, LB_SETSEL, TRUE, 0);
    Report(car, 166, "");
    ASSERT_EQ(SelectedUnits(window, 2167).size(), 1u) << "that was a text of another station";
    QueuePacketRelayText(car, "Hello");
    TakeSent();
    ClickItem(window, 1137);
    for (const size_t chosen : {1, 0}) {
        TakeSent();
        Report(car, 166, "");
        EXPECT_EQ(SelectedUnits(window, 2167).size(), chosen);
        RunFor(15'000, 500);
    }
}

TEST_F(CommandedFleet, ACancelledTicketIsNotSentAgain) {
    program.Vehicle("Car1").silent = true;
    for (const char* text : {"Go there", "Come back"}) SendTicketToUnit("Car1", 7, kUsualDisplayBlock, text, "");
    RunTicks(6);
    SendTicketCancelToUnit("Car1", 7);
    EXPECT_EQ(gTrackActivity[car].messageQueue.size(), 1u);
}

// The answer to the deletion is lost, so it is sent again.
TEST_F(CommandedFleet, RegionsThatAreSentBehindADeletionStayInTheUnit) {
    StandInTrack& vehicle = program.Vehicle("Car1");
    vehicle.silent = true;
    const HWND window = OpenUnitWindow(car, kEntitiesWindow);
    AnswerNextMessageBox(IDYES);
    ClickItem(window, 65535);
    RunTicks(6);
    vehicle.silent = false;
    const GeoPoint place{kDefaultCentreLat, kDefaultCentreLon};
    SendRegionsToUnit(car, {MakeAlertRegion("Yard", 'C', CirclePoints(place, 100))});
    RunFor(15'000, 500);
    const std::string held = ObeyCommand(AssembleMessage(kAskRegionListType, "@14"), vehicle.unit);
    EXPECT_NE(held.find("Yard"), held.npos);
    EXPECT_EQ(gTrackActivity[car].regionsAcked, 1);
}

TEST_F(CommandedFleet, OfOrdersThatUndoEachOtherTheLastHasTheLastWord) {
    StandInTrack& vehicle = program.Vehicle("Car1");
    vehicle.silent = true;
    SelectTrackInList(car);
    for (const int button : {kUnlockCarButton, kLockCarButton, kUnlockCarButton, kUnlockCarButton})
        RunTrackCommand(button);
    for (const uint8_t type : {kDeleteRegionType, kDefineCircleType, kDeleteRegionType}) {
        const Texts sent = TakeSent();
        ASSERT_TRUE(sent.size() == 1 && uint8_t(sent[0][0]) == type);
        program.server.SendUnitMessage(vehicle, ObeyCommand(sent[0], vehicle.unit));
    }
    EXPECT_EQ(TakeSent(), Texts{});
    EXPECT_FALSE(gTrackActivity[car].regionLock);
}

TEST_F(CommandedFleet, AVehicleIsReleasedThoughARegionIsStillOnItsWayToIt) {
    program.Vehicle("Car1").silent = true;
    SelectTrackInList(car);
    SendRegionsToUnit(car, {MakeAlertRegion("Yard", 'P', CirclePoints({kDefaultCentreLat, kDefaultCentreLon}, 100))});
    RunTrackCommand(kUnlockCarButton);
    EXPECT_TRUE(std::ranges::any_of(TakeSent(), [](auto& one) { return uint8_t(one[0]) == kDeleteRegionType; }));
}

// In a tunnel. What else waits is given up with the silence.
TEST_F(CommandedFleet, OrdersForTheEngineLeaveFirstAndHaveTenTriesEach) {
    std::string sent;
    program.Vehicle("Car1").silent = true;
    program.server.onUnitMessage = [&](StandInTrack&, std::string_view command) { sent += command[11]; };
    for (const char* text : {"1", "2", "3", "4", "Lock,240101120000", "Unlock"}) QueuePacketRelayText(car, text);
    RunFor(120'000, 500);
    EXPECT_EQ(sent, "LLLLLLLLLLUUUUUUUUUU");
}

// Three of each kind: there, back and there again.
TEST_F(CommandedFleet, WhatWaitsForAVehicleReachesItAsItWasGivenAndQuestionsAtOnce) {
    std::string arrived;
    program.server.onUnitMessage = [&](StandInTrack&, std::string_view command) {
        const uint8_t type = command[0];
        arrived += type == kInputStatusType ? '?' : command[11] ? command[11] : '.';
    };
    program.server.intercept = [](std::string_view packet) { return TypeOfPacket(packet) == PacketType::UnitMessage; };
    for (const char* text : {"Lock,", "Unlock", "Lock,"}) QueuePacketRelayText(car, text);
    for (const char* text : {"Come back", "Stay there", "Come back"})
        QueueTextMessage(car, BuildShortTextMessage({text}));
    for (const char* text : {"Old", "New", "Old"})
        for (const std::string entry : {text, ""}) SendDbListEntryToUnit(car, entry.empty(), 0, 0, entry);
    RequestUnitInputs(car);
    RunFor(12'000, 500);
    program.server.intercept = nullptr;
    RunFor(60'000, 500);
    for (const std::string order : {"LUL", "CSC", "O.N.O."}) {
        std::string alike = arrived;
        std::erase_if(alike, [&](char letter) { return order.find(letter) == order.npos; });
        // An order for the engine is repeated until its answer cannot be that to another.
        alike.erase(std::ranges::unique(alike).begin(), alike.end());
        EXPECT_EQ(alike, order);
    }
    EXPECT_LT(arrived.find('?'), arrived.rfind('L')) << arrived;
}

TEST_F(CommandedFleet, ARefusalEndsTheWholeOrderAndIsTold) {
    std::vector<GeoPoint> coast;
    for (int32_t i = 0; i < 40; ++i) coast.push_back({kDefaultCentreLat + 100 * i, kDefaultCentreLon + i % 2 * 500});
    const AlertRegion region = MakeAlertRegion("Coast", 'P', coast);
    AddAlertRegion(region);
    WriteRouteFile("01201000.rte", StraightRoute(kOutward));
    program.Vehicle("Car1").silent = true;
    SelectTrackInList(car);
    const std::vector<UnitMessageNode>& queue = gTrackActivity[car].messageQueue;
    const auto sendRegion = [&] { SendRegionsToUnit(car, {region}); };
    const auto sendRoute = [&] { SendRoutesToUnit(car, {kOutward}); };
    const struct {
        std::function<void()> give;
        uint8_t refused;  // the type of that part
        uint8_t refusal;
        std::string note;
    } cases[] = {
        {sendRegion, kDefinePolygonType, kRegionRefusedType,
         "Car1 has refused region Coast\nThere is no more Space for adding Coast"},
        {sendRegion, kPolygonPointsType, kPolygonPointsRefusedType, "Car1 has refused region Coast"},
        {sendRoute, kRouteHeaderType, kRegionRefusedType,
         "Car1 has refused route 01201000\nThere is no more Space for adding 01201000"},
        {sendRoute, kRouteCoordinatesType, kRouteCoordinatesRefusedType, "Car1 has refused route 01201000"},
        {sendRoute, kBusStopsType, kBusStopsType, "Car1 has refused route 01201000\nNak Bus Stops From Car1 !!!"},
        {[] { RunTrackCommand(kLockCarButton); }, kDefineCircleType, kRegionRefusedType,
         "Car1 has refused the vehicle lock"},
    };
    constexpr size_t kKind = 10, kTaken = 16;
    for (const auto& [give, refused, refusal, note] : cases) {
        SCOPED_TRACE(note);
        give();
        for (bool isRefused = false; !isRefused && !queue.empty();) {
            TakeSent();
            TakeNote();
            UnitMessage answer = queue[0].ackPattern;
            isRefused = queue[0].message[0] == refused;
            if (queue[0].message[0] == kRouteHeaderType) answer[kKind] = 11;  // it wants the names of the stops too
            if (isRefused) answer[0] = refusal;
            if (isRefused && refusal == kBusStopsType) answer[kTaken] = 0;
            DispatchUnitMessage(kGatewaySource, answer, car);
        }
        EXPECT_TRUE(queue.empty());
        EXPECT_EQ(TakeNote(), note);
    }
    EXPECT_EQ(GetDlgItemText(FindDialog("LOCKLIST"), 262), "Car1 has refused the vehicle lock");
}

TEST_F(CommandedFleet, WhatTheUnitDoesNotHaveIsNotDeletedAgain) {
    program.Vehicle("Car1").silent = true;
    gTrackActivity[car].regionLock = true;
    SelectTrackInList(car);
    RunTrackCommand(kUnlockCarButton);
    TakeSent();
    Report(car, kRegionNotDeletedType, "01 'Njpi328 @20");
    EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
    EXPECT_FALSE(gTrackActivity[car].regionLock);
}

TEST_F(CommandedFleet, AListThatWasEmptiedIsNotSentAgain) {
    SendDbListEntryToUnit(car, 0, 0, 0, "");
    RunTicks(6);
    EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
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
    Report(car, 190, "00 00");
    DbClient client;
    client.LogInAndFollow("Car1");
    gTrackActivity[car].linkState = kLinkOnLine - 1;
    for (const auto& [form, button] : {std::pair(window, 265), {FindDialog("SWITCHES"), +IDOK}}) {
        TakeNote();
        ClickItem(form, button);
        EXPECT_EQ(TakeNote(), "The vehicle is not active.");
    }
    EXPECT_EQ(client.TakeLines(), Texts{}) << "nothing was switched";
}

TEST_F(CommandedFleet, AnOrderThatCannotWaitForItsVehicleIsNotForgottenInSilence) {
    Report(car, 190, "00 00");
    RunTrackCommand(1141);
    TakeSent();
    DeactivateTrack(car);
    RunTrackCommand(1145);
    SelectTrackInList(otherCar);
    const HWND outputs = FindDialog("IMMOBILIZER"), engines = FindDialog("ENGINELOCK");
    for (const auto& [window, list] : {std::pair(outputs, 1069), {engines, 2167}})
        SendDlgItemMessage(window, list, LB_SETSEL, TRUE, 0);
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { ClickItem(outputs, 2179); }, "The vehicle is not active."},
        {[&] { ClickItem(engines, 1137); }, "The vehicle is not active."},
        {[&] { gTrackActivity[otherCar].recentIndex = -1, RunTrackCommand(kLockCarButton); },
         "The vehicle is not active, or its position is unknown."}};
    for (const auto& [order, note] : cases) {
        TakeNote();
        order();
        EXPECT_EQ(TakeNote(), note);
    }
    EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
}

TEST_F(CommandedFleet, TheEngineThatIsReleasedIsThatOfTheChosenVehicle) {
    gEngineReleaseMode = true;
    for (const int track : {car, otherCar}) {
        SelectTrackInList(track);
        RunTrackCommand(1141);
        TakeSent();
        ClickItem(FindDialog("ENGINERELEASE"), 2159);
        TakeSent();
        EXPECT_EQ(receivers, Texts{gTracks[track].name});
    }
    gEngineReleaseMode = false;
}

TEST_F(CommandedFleet, ATextIsSentWholeOrNotAtAll) {
    SelectTrackInList(car);
    TakeSent();
    for (const auto& [button, most] : {std::pair(1068, 21), {1390, 30}, {2259, 99}}) {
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

TEST_F(CommandedFleet, AnAnswerOpensTheWindowThatAskedForItWhateverElseIsOpen) {
    SelectTrackInList(car);
    for (const int button : {+kInputSettingsButton, 1141, +kMovementControlButton, +kRoutesAndAlertsButton}) {
        RunTrackCommand(button);
        TakeSent();
    }
    RunTrackCommand(kInputStatusButton);
    const HWND movement = FindDialog("DRIVERCONTROL");
    std::vector<int> ticked;
    for (int box = 1169; box <= 1180; ++box)
        if (IsDlgButtonChecked(movement, box)) ticked.push_back(box);
    ASSERT_FALSE(ticked.empty());
    CheckDlgButton(movement, ticked[0], false);
    ClickItem(FindDialog("REGIONMENAGEMENT"), 181);
    SelectTrackInList(otherCar);
    RunTrackCommand(kInputSettingsButton);
    TakeSent();
    EXPECT_TRUE(FindUnitWindow(car, "INPUTSTATUS"));
    EXPECT_TRUE(FindUnitWindow(car, "ZPUREGIONSTATUS"));
    EXPECT_FALSE(IsDlgButtonChecked(movement, ticked[0])) << "the operator has cleared it";
    EXPECT_TRUE(FindUnitWindow(otherCar, "INPUTSETTINGS"));
}

TEST_F(CommandedFleet, SettingsThatAreBeingTypedStayWhenTheyAreAskedForAgain) {
    SelectTrackInList(car);
    RunTrackCommand(447);
    RunTicks(6);
    TypeInto(FindUnitWindow(car, "ZPUCONFIG"), 1077, "7");
    RunTrackCommand(447);
    OpenTrackControl(gMainWindow, car);
    ClickItem(FindDialog("ZPUCTL"), 1085);
    RunTicks(6);
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    RunTicks(6);
    EXPECT_EQ(GetDlgItemText(FindUnitWindow(car, "ZPUCONFIG"), 1077), "7");
}

// What is typed there would be lost, and the fetching of a history would end.
TEST_F(CommandedFleet, AnOpenWindowThatIsAskedForAgainComesToTheFrontAsItIs) {
    SelectTrackInList(car);
    for (const auto& [button, name] : {std::pair<int, const char*>(kWiFiConfigButton, "COMWIFICONFIG"),
                                       {kIpSettingsButton, "CDPDSETTINGS"},
                                       {kVoiceButton, "VOICECALLING"},
                                       {kTransitConfigButton, "CONFIGTRANSIT"},
                                       {kMovementControlButton, "DRIVERCONTROL"},
                                       {kPositionHistoryButton, "POSITIONHISTORY"},
                                       {kRoutesAndAlertsButton, "REGIONMENAGEMENT"}}) {
        RunTrackCommand(button);
        const HWND window = FindUnitWindow(car, name);
        ASSERT_TRUE(window) << name;
        SetActiveWindow(gMainWindow);
        RunTrackCommand(button);
        EXPECT_EQ(FindUnitWindow(car, name), window) << name;
        EXPECT_EQ(GetActiveWindow(), window) << name;
    }
}

TEST_F(CommandedFleet, AnOpenWindowThatIsAskedForAgainAsksAUnitThatHasNotAnswered) {
    SelectTrackInList(car);
    for (const auto& [button, name, field] :
         {std::tuple<int, const char*, int>(kIpSettingsButton, "CDPDSETTINGS", 1412),
          {kMovementControlButton, "DRIVERCONTROL", 1256}}) {
        for (const bool silent : {true, false}) {
            program.Vehicle("Car1").silent = silent;
            RunTrackCommand(button);
            if (silent) Report(car, 117, "@48");  // only the first part of the movement settings arrives
            TakeSent();
            EXPECT_EQ(GetDlgItemText(FindUnitWindow(car, name), field).empty(), silent) << name;
        }
    }
}

TEST_F(CommandedFleet, TheConfigurationTakesThePlaceOfTheSensorsSettings) {
    SelectTrackInList(car);
    RunTrackCommand(1119);
    RunTicks(6);
    ASSERT_TRUE(FindUnitWindow(car, "TEMPCONFIG"));
    RunTrackCommand(447);
    RunTicks(6);
    EXPECT_TRUE(FindUnitWindow(car, "ZPUCONFIG") && !FindUnitWindow(car, "TEMPCONFIG"));
}

// A late answer to the closed window must not open one of its own for each vehicle.
TEST_F(CommandedFleet, TheClosedLockWindowAsksNoMore) {
    for (const char* name : {"Car1", "Car2", "Truck1"}) program.Vehicle(name).silent = true;
    RunTrackCommand(1141);
    EXPECT_EQ(TakeSent().size(), 3u);
    CloseWindowsOfOperator();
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

// In a tunnel the first is repeated, and nobody answers its repetitions.
TEST_F(CommandedFleet, WhatWaitsBehindARepeatedTextIsSentOnce) {
    std::string arrived;
    program.server.onUnitMessage = [&](StandInTrack&, std::string_view command) { arrived += command[11]; };
    program.server.intercept = [](std::string_view packet) { return TypeOfPacket(packet) == PacketType::UnitMessage; };
    for (const char* text : {"1", "2", "3"}) QueuePacketRelayText(car, text);
    RunFor(32'000, 500);
    program.server.intercept = nullptr;
    RunFor(30'000, 500);
    EXPECT_EQ(arrived, "123");
}

TEST_F(CommandedFleet, AUnitThatAnswersLateIsLockedSoonAllTheSame) {
    KeepingUnit unit(program.server, "Car1");
    unit.secondsToAnswer = 20;
    program.server.intercept = [&](std::string_view packet) { return unit.Takes(packet); };
    const auto isLocked = [&] {
        unit.Serve();
        RunFor(1000, 500);
        return unit.keeps["engine"].state == "locked";
    };
    QueuePacketRelayText(car, "Come back");
    while (!gTrackActivity[car].messageQueue.empty()) ASSERT_FALSE(isLocked());
    QueuePacketRelayText(car, "Lock,240101120000");
    int seconds = 1;
    while (!isLocked()) ASSERT_LT(++seconds, 10);
}

TEST_F(CommandedFleet, ATextForAParkedVehicleOutlivesALostLink) {
    program.server.SetLinkState(program.Vehicle("Car1"), kLinkPoweredOff);
    RunTicks(4);
    program.server.DropClients();
    program.server.bytesPerServe = 0;
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    QueueTextMessage(car, BuildShortTextMessage({"Come back"}));
    RunFor(70'000, 500);
    program.server.bytesPerServe = SIZE_MAX;
    RunFor(30'000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_TRUE(std::ranges::any_of(TakeSent(), [](auto& one) { return one.find("Come back") != one.npos; }));
}

}  // namespace

// Regions, lists and tickets on their way to the units behind the stand-in server, and what comes back.
#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "model/login_state.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/view/main_map.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/setup/server_tracks.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/dispatch/lock_list.h"
#include "unitcommands/dispatch/notices.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/texts/message_out.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kList = 155, kText = 221, kSend = 265;

ByteWriter Head(uint8_t type) {
    return ByteWriter().U8(type).Zeros(9);
}

std::string Bytes(const ByteWriter& writer) {
    return std::string(AsText(writer.bytes));
}

bool Has(const std::string& text, const std::string& part) {
    return text.find(part) != text.npos;
}

class Dispatch : public testing::Test {
protected:
    void SetUp() override {
        ReplaceFile(program.ServerFile("messages"), "0,Arrived\r\n1: Leaving\r\n");
        ASSERT_TRUE(program.LogIn());
        car = Live("Car1");
        SelectTrackInList(car);
        program.server.onUnitMessage = [this](StandInTrack&, std::string_view message) {
            commands_.emplace_back(message);
        };
    }

    // What the units have been sent since this was last asked.
    Texts Commands() {
        RunTicks(4);
        return std::exchange(commands_, {});
    }

    void Report(const ByteWriter& message) {
        program.server.SendUnitMessage(program.Vehicle("Car1"), Bytes(message));
        RunTicks(3);
    }

    ProgramWithServer program;
    int car = -1;

private:
    Texts commands_;
};

TEST_F(Dispatch, RegionsReachTheChosenUnitsAndAreCounted) {
    const GeoPoint at{kDefaultCentreLat + 90000, kDefaultCentreLon};
    std::vector<GeoPoint> points;
    for (int32_t i = 0; i < 40; ++i) points.push_back({at.lat + 100 * i, at.lon + i % 2 * 500});
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion("Yard", 'C', CirclePoints(at, 100))));
    AdvanceClock(1000);
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion("Coast", 'P', points)));
    AdvanceClock(1000);
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion("Road", 'T', points)));
    program.Vehicle("Car2").silent = true;

    ShowSendAlertListDialog(car);
    const HWND window = FindDialog("SELECTALERTLIST");
    ClickItem(window, IDOK);
    EXPECT_EQ(MessageBoxTexts().size(), 1u) << "no region is chosen";
    SendDlgItemMessage(window, kList, LB_SELITEMRANGE, true, MAKELPARAM(0, 2));
    SendDlgItemMessage(window, 156, LB_SETSEL, true, 1);
    WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
    ClickItem(window, IDOK);
    ASSERT_TRUE(TickUntil([&] { return gTrackActivity[car].entityDownloadPending == 0; }));
    EXPECT_EQ(ItemTexts(window, 181),
              (Texts{"Car1\t1/1\t2/2\t80/80", "Car2\t0/1\t0/2\t0/80", "Truck1\t0/0\t0/0\t0/0"}));
    Screenshot(window, "send-regions");

    DestroyWindow(window);
    ShowSendAlertListDialog(-1);
    program.Vehicle("Car2").silent = false;
    ASSERT_TRUE(TickUntil([&] { return gTrackActivity[Live("Car2")].entityDownloadPending == 0; }));
    const HWND again = FindDialog("SELECTALERTLIST");
    EXPECT_TRUE(IsWindow(again)) << "the operator has chosen nobody yet";
    SendDlgItemMessage(again, 156, LB_SETSEL, true, 0);
    DeselectSentUnit(car);
    EXPECT_FALSE(IsWindow(again));
}

TEST_F(Dispatch, TheMessageListIsEditedSavedAndAcknowledged) {
    GiveCommand(kCmdMessageList);
    const HWND window = FindDialog("EDITMESSAGELIST");
    EXPECT_EQ(ItemTexts(window, kList), (Texts{"0\tArrived", "1\tLeaving"}));
    TypeInto(window, 150, "Need fuel, soon");
    ClickItem(window, 278);
    ChooseRow(window, kList, 0);
    ClickItem(window, 1529);
    Commands();
    ClickItem(window, kSend);
    EXPECT_EQ(ReadWholeFile("messages"), "0,Leaving\r\n1,Need fuel, soon\r\n");
    EXPECT_EQ(ReadWholeFile("unsent.txt"), "Acme,dana\r\nmessages\r\n");
    ASSERT_TRUE(TickUntil([&] { return GetDlgItemText(window, kText) == "Car1 has acknowledged the list"; }));
    const auto entry = [](int index, const char* text) { return Bytes(Head(130).U8(index).Text(text, 33)); };
    EXPECT_EQ(Commands(), (Texts{entry(0, "Leaving"), entry(1, "Need fuel, soon"), entry(2, "")}));
    Screenshot(window, "message-list");

    GiveCommand(kCmdMessageList);
    const HWND twin = FindDialog("EDITWMBMESSAGELIST");
    WhenDialogOpens("BROADCASTMESSAGELIST", [](HWND picker) {
        SendDlgItemMessage(picker, kList, LB_SELITEMRANGE, true, MAKELPARAM(1, 2));
        ClickItem(picker, IDOK);
        EXPECT_TRUE(TickUntil([&] { return !IsWindowVisible(picker); }));
        EndDialog(picker, IDCANCEL);
    });
    ClickItem(twin, 403);
    const Texts sent = Commands();
    EXPECT_TRUE(sent.size() == 6 && uint8_t(sent[0][0]) == 212);
}

TEST_F(Dispatch, AVehicleIsLockedAndReleasedFromTheLockList) {
    RunTrackCommand(1140);
    const HWND window = FindDialog("LOCKLIST");
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, 2159)));
    ClickItem(window, 1137);
    ASSERT_TRUE(TickUntil([&] { return IsWindowEnabled(GetDlgItem(window, 2159)); }));
    EXPECT_EQ(ItemTexts(window, kList), Texts{"Car1"});
    ClickItem(window, 2159);
    EXPECT_TRUE(TickUntil([&] { return ItemTexts(window, kList).empty() && !gTrackActivity[car].regionLock; }));
}

TEST_F(Dispatch, AClickInTheLockListThatChoosesNoneLeavesNoVehicleToRelease) {
    for (const char* name : {"Car1", "Car2", "Truck1"}) gTrackActivity[Live(name)].regionLock = true;
    RunTrackCommand(1140);
    const HWND window = FindDialog("LOCKLIST");
    ChooseRow(window, kList, 2);
    EXPECT_EQ(GetDlgItemText(window, 319), "Truck1");
    SetRegionLock(Live("Car1"), false);  // a colleague has released it
    RunFor(300);
    Click(GetDlgItem(window, kList), {20, 5});
    EXPECT_EQ(GetDlgItemText(window, 319), "");
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, 2159)));
}

TEST_F(Dispatch, TheOpenLockListForgetsTheVehicleWhenAnotherIsChosen) {
    for (const char* name : {"Car1", "Car2"}) gTrackActivity[Live(name)].regionLock = true;
    RunTrackCommand(1140);
    const HWND window = FindDialog("LOCKLIST");
    ChooseRow(window, kList, 0);
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, 2159)));
    SelectTrackInList(Live("Car2"));
    RunTrackCommand(1140);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, 2159))) << "it would release Car1";
}

TEST_F(Dispatch, WhatIsNeverAcknowledgedIsToldOnce) {
    gShowIncomingMessages = kOptionOff;
    program.Vehicle("Car1").silent = true;
    const auto notes = [&] {
        Texts seen;
        for (int second = 0; second < 200; ++second) {
            RunFor(1000, 500);
            if (const std::string note = TakeNote(); !note.empty()) seen.push_back(note);
        }
        return seen;
    };
    TakeNote();
    QueueTextMessage(car, BuildOneLineMessage("Hello"));
    EXPECT_EQ(notes(), Texts{"Car1 has not acknowledged the text"});
    program.Vehicle("Car2").silent = true;
    for (const char* name : {"Car1", "Car2"}) QueueTextMessage(Live(name), BuildOneLineMessage("Hello"));
    EXPECT_EQ(notes(), Texts{"Car1 has not acknowledged the text\nCar2 has not acknowledged the text"});
    for (uint8_t index = 0; index < 8; ++index) SendDbListEntryToUnit(car, index, 0, 0, index < 7 ? "Entry" : "");
    EXPECT_EQ(notes(), Texts{"Car1 has not acknowledged the list"});
    EXPECT_TRUE(gTrackActivity[car].messageQueue.empty());
    SendTicketToUnit("Car1", 5, kUsualDisplayBlock, "Go", "");
    EXPECT_EQ(notes(), Texts{"Car1 has not acknowledged ticket 5"});
    EXPECT_EQ(gTickets.at(0).state, Ticket::NotAcknowledged);
    Report(Head(213).U32(5).U16(0));
    EXPECT_EQ(gTickets.at(0).state, Ticket::Acknowledged) << "late";
    RequestUnitInputs(car);
    EXPECT_EQ(notes(), Texts{}) << "the program asks that by itself";
}

TEST_F(Dispatch, ARetryDoesNotCoverTheNoteOfWhatHasFailed) {
    for (const auto& [name, milliseconds] : {std::pair("Car1", 8000), {"Car2", 45'500}}) {
        program.Vehicle(name).silent = true;
        QueueTextMessage(Live(name), BuildOneLineMessage("Hello"));
        RunFor(milliseconds, 250);
    }
    EXPECT_TRUE(TakeNote().starts_with("Car1 has not acknowledged the text\n"));
}

TEST_F(Dispatch, TicketsOfTwoStationsInOneSecondHaveTheirOwnNumbers) {
    SetUnixTime(CurrentUnixTime());
    const uint32_t ours = NextTicketNumber();
    AdvanceClock(30);
    EXPECT_NE(NextTicketNumber(), ours);
}

TEST_F(Dispatch, ATicketIsAcknowledgedAnsweredAndCancelled) {
    DbClient client;
    client.LogIn();
    ASSERT_TRUE(IsCommandEnabled(kCmdTickets)) << "the menu has it";
    GiveCommand(kCmdTickets);
    const HWND window = FindDialog("TICKETMANAGEMENT");
    const auto shows = [&](const char* part) {
        return TickUntil([&] { return Has(ItemTexts(window, kList).at(0), part); });
    };
    TypeInto(window, 1409, "42");
    SetDlgItemText(window, kText, "Fetch a parcel\r\nat the market");
    client.TakeLines();
    Commands();
    ClickItem(window, kSend);
    ASSERT_TRUE(shows("\tAcknowledged\tFetch a parcel at the market"));
    EXPECT_EQ(Commands(), Texts{Bytes(Head(213)
                                          .U32(42)
                                          .U8(2)
                                          .U8(20)
                                          .U16(4000)
                                          .U16(50)
                                          .U16(1000)
                                          .U16(50)
                                          .U32(0)
                                          .Text("Fetch a parcel", 38)
                                          .Text("at the market", 38))});
    Report(Head(213).U32(42).U16(1));
    EXPECT_EQ(gTrackActivity[car].openTasks, 1) << "a repeated answer counts once";

    Report(Head(213).U32(42).U8(3).U8(0).Zeros(12).Text("", 18));
    Report(Head(213)
               .U32(42)
               .U8(0)
               .U8(0)
               .U32(CurrentUnixTime())
               .U32(kDefaultCentreLat)
               .U32(kDefaultCentreLon)
               .Text("Yes, soon", 62));
    EXPECT_TRUE(shows("\tAnswered\t[Yes, soon]"));
    EXPECT_TRUE(Has(ItemTexts(FindDialog("MESSAGEIN"), 221).at(1), "Ticket 42: Yes, soon"));
    EXPECT_EQ(Commands().at(0), Bytes(Head(213).U32(42).U8(3).U8(0)));
    EXPECT_EQ(gTrackActivity[car].CurrentFix().latitude, kDefaultCentreLat);
    Screenshot(window, "tickets");

    ChooseRow(window, kList, 0);
    AnswerNextMessageBox(IDYES);
    ClickItem(window, 144);
    EXPECT_TRUE(shows("\tClosed\t"));
    EXPECT_EQ(gTrackActivity[car].openTasks, 0);
    EXPECT_EQ(client.TakeLines(), (Texts{"$TicketAck,Car1,42", "$TicketAck,Car1,42", "$TicketResponse,Car1,42,3",
                                         "$TicketTextResponse,Car1,42,Yes\\c soon", "$TicketClosure,Car1,42"}));

    RunTrackCommand(1070);
    TypeInto(FindDialog("NEWMISSION"), kText, "Go there");
    Commands();
    ClickItem(FindDialog("NEWMISSION"), kSend);
    EXPECT_EQ(Commands().at(0).substr(28), Bytes(ByteWriter().Text("Go there", 38).Text("405209.98,-735728.28", 38)));
}

TEST_F(Dispatch, OnlyATicketThatWasAcknowledgedCountsAsOpenUntilItIsClosed) {
    SendTicketToUnit("Car1", 42, kUsualDisplayBlock, "Go", "");
    ASSERT_TRUE(TickUntil([&] { return gTrackActivity[car].openTasks == 1; }));
    program.Vehicle("Car1").silent = true;
    SendTicketToUnit("Car1", 43, kUsualDisplayBlock, "Wait", "");
    SendTicketCancelToUnit("Car1", 43);
    Report(Head(213).U32(43));
    EXPECT_EQ(gTrackActivity[car].openTasks, 1);
    Report(Head(213).U32(42));
    EXPECT_EQ(gTrackActivity[car].openTasks, 0);
}

TEST_F(Dispatch, TheTicketOfAnotherStationCountsOnceThoughItIsAcknowledgedTwice) {
    for (int i = 0; i < 2; ++i) Report(Head(213).U32(77).U16(1));
    EXPECT_EQ(gTrackActivity[car].openTasks, 1);
    for (int i = 0; i < 2; ++i) Report(Head(213).U32(77));
    EXPECT_EQ(gTrackActivity[car].openTasks, 0);
}

TEST_F(Dispatch, ATicketThatIsSentAgainIsStillOneTask) {
    for (const char* text : {"Go", "Go there"}) {
        SendTicketToUnit("Car1", 42, kUsualDisplayBlock, text, "");
        RunTicks(6);
    }
    EXPECT_EQ(gTrackActivity[car].openTasks, 1);
    EXPECT_EQ(gTickets.at(0).state, Ticket::Acknowledged);

    program.Vehicle("Car1").silent = true;
    SendTicketCancelToUnit("Car1", 42);
    SendTicketToUnit("Car1", 42, kUsualDisplayBlock, "Come back", "");
    Commands();
    for (int i = 0; i < 2; ++i) Report(Head(213).U32(42));  // the cancellation was sent twice
    EXPECT_EQ(gTrackActivity[car].openTasks, 0);
    EXPECT_EQ(gTickets.at(0).state, Ticket::Sent);
    Report(Head(213).U32(42).U16(1));
    EXPECT_EQ(gTrackActivity[car].openTasks, 1);
    EXPECT_EQ(gTickets.at(0).state, Ticket::Acknowledged);
    Report(Head(213).U32(42));
    EXPECT_EQ(gTickets.at(0).state, Ticket::Closed);
}

TEST_F(Dispatch, ALateAnswerToATicketDoesNotReplaceANewerOne) {
    SendTicketToUnit("Car1", 42, kUsualDisplayBlock, "Go", "");
    RunTicks(6);
    const uint32_t now = CurrentUnixTime();
    const char* const onDisplay = "!\xEF\xEB";  // as the driver's display has it
    for (const auto& [time, answer] : {std::pair(now - 60, "On my way"), {now, onDisplay}, {now - 60, "On my way"}})
        Report(Head(213).U32(42).U16(0).U32(time).U32(kDefaultCentreLat).U32(kDefaultCentreLon).Text(answer, 62));
    EXPECT_EQ(gTickets.at(0).answer, "\xEB\xEF!");
    EXPECT_FALSE(FindDialog("MESSAGEIN")) << "it was not the operator who sent the ticket";
}

TEST_F(Dispatch, ATicketStaysWithItsVehicleThroughARename) {
    program.Vehicle("Car1").silent = true;
    GiveCommand(kCmdTickets);
    SendTicketToUnit("Car1", 42, kUsualDisplayBlock, "Go", "");
    RunTicks(3);
    ASSERT_EQ(SendTrackRename("Car1", "Taxi"), "");
    RunTicks(3);
    program.Vehicle("Taxi").silent = false;
    RunFor(15000);
    const Texts rows = ItemTexts(FindDialog("TICKETMANAGEMENT"), kList);
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_TRUE(rows[0].starts_with("42\tTaxi\t") && Has(rows[0], "\tAcknowledged\tGo")) << rows[0];
}

TEST_F(Dispatch, CommandsHaveTheirBytes) {
    const DisplayBlock display{0xFF, {0xFFFF, 2, 3, 4}};
    EXPECT_EQ(SendTicketToUnit("Car1", 1, display, std::string(33, '\n'), ""), kTicketTooLong);
    for (const char* key : {"023026120000", "0101261200", "01012612000x", "010126240000"})
        EXPECT_EQ(SendTicketToUnit("Car1", 1, display, "", key), kTicketBadTime) << key;
    EXPECT_EQ(SendTicketToUnit("Nobody", 1, display, "", ""), kTicketNoTrack);
    Commands();
    EXPECT_EQ(SendTicketToUnit("Car1", 1, display, "", "010200000001"), kTicketQueued);
    EXPECT_EQ(ByteReader(Commands().at(0), 24).U32(), 946'771'201u);

    const std::string settings(17, 's');
    SendUnitConfigCommand(car, settings);
    SendPrinterDataCommand(car, 7, 2, "ab");
    RequestTemperatureLog(car, 300);
    EXPECT_EQ(Commands(),
              (Texts{Bytes(Head(103).Zeros(4).Bytes(settings).U8(127)), Bytes(Head(103).Bytes(settings).U8(127)),
                     Bytes(Head(103).Zeros(4).Bytes(settings).U8(127).Zeros(10)),
                     Bytes(Head(163).U32(7).U8(2).U8(2).Bytes("ab")), Bytes(Head(233).U16(300))}));

    SendUnitListCommand(car, Texts(32, "Line"), {0xFF, {0xFFFF, 2, 3, 4}});
    SendUnitListEntry(car, "One", {5, {1, 2, 3, 4}});
    const Texts texts = Commands();
    EXPECT_EQ(texts.at(0).size(), 20u + 38 * 31);
    EXPECT_EQ(texts.at(0).substr(11, 3), "\xFF\xFF\xCF");
    EXPECT_EQ(texts.at(1).substr(42), Bytes(ByteWriter().U16(5).U16(1).U16(2).U16(3).U16(4)));

    SendEmergencyText();
    EXPECT_EQ(Commands(), Texts{});
    gLastEmergencyText = "Stop";
    SendEmergencyText();
    EXPECT_EQ(Commands().size(), 3u);
}

TEST_F(Dispatch, ReportsAndQuestionsBecomeLinesForTheClients) {
    DbClient client;
    client.LogIn();
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints({1000, 1000}, 100));
    yard.displayName = "Our yard";
    ASSERT_TRUE(AddAlertRegion(yard));
    client.TakeLines();
    Commands();
    SendUrMessage(1, 1000, 1000);
    SendRsnmMessage(2, 1000, 1000, 0);
    SendRsnmMessage(3, 90000, 1000, 1);
    SendEntryInfo(1, car);
    SendEntryInfo(-1, car);
    Report(Head(226).U8(1).U8(1).Bytes("NY").U32(120));
    Report(Head(226).U8(2).U8(0).U16(1));
    Report(Head(226).U8(0).U8(200).Bytes("NY").U32(120));
    Report(Head(199).U8(200).U8(36).U32(CurrentUnixTime()).U32(5).U32(6).F32(0).F32(1.5).Zeros(20));
    const Texts lines = client.TakeLines();
    const Texts starts = {"$UR,1,Our yard,",
                          "$RSNM,2,Yard,",
                          "$RSNM,3,None,",
                          "$EntryInfo,1,Car1,Leaving",
                          "$EntryInfo,-1,Car1,",
                          "$FuelTax,Car1,1,NY,120,",
                          "$DatedFuelTax,Car1,0,700102,No States",
                          "$Analog,Car1,"};
    ASSERT_EQ(lines.size(), starts.size());
    for (size_t i = 0; i < lines.size(); ++i) EXPECT_TRUE(lines[i].starts_with(starts[i])) << lines[i];
    EXPECT_EQ(gTrackActivity[car].CurrentFix().longitude, 6);

    const std::string event = Bytes(Head(169).U32(9).U8(2).U8(1).Zeros(12).Text("Gate", 14));
    Commands();
    Report(ByteWriter().Bytes(event));
    EXPECT_EQ(Commands(), Texts{event.substr(0, 24)});
    EXPECT_EQ(TakeNote(), "Car1, stop list 9: event 1 at stop 2 Gate");
}

TEST_F(Dispatch, TripsAreNotedOnceAndCallsForSupportStay) {
    for (const uint32_t trip : {12, 1, 12}) AppendTripRecord(car, "10011000", trip, 99);
    AppendTripRecord(car, "../up", 1, 99);
    EXPECT_EQ(ReadWholeFile("10011000.trp"), "12,Car1,99\r\n1,Car1,99\r\n");
    EXPECT_FALSE(FileExists("../up.trp") || gSupportListLoaded);

    ReplaceFile("support.txt", "Maintenance,555-0100\r\n");
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn() && gSupportListLoaded);
    gShowIncomingMessages = kOptionOff;
    TellSupportCall(Live("Car1"), "Maintenance", 3600);
    PumpMessages();
    ASSERT_EQ(MessageBoxTexts().size(), 1u);
    EXPECT_TRUE(MessageBoxTexts()[0].ends_with(", 555-0100"));
}

TEST_F(Dispatch, TheSmallWindowsAskTheTerminalAndShowTheOdometer) {
    RunTrackCommand(1129);
    RunTrackCommand(1127);
    const HWND settings = FindDialog("CONFIGTRANSIT");
    Commands();
    ClickItem(FindDialog("COMDATA"), 1086);
    TypeInto(settings, 1706, "3");
    ClickItem(settings, 226);
    TypeInto(settings, 2079, "4");
    ClickItem(settings, 226);
    EXPECT_EQ(Commands(), (Texts{Bytes(Head(166).U8(10).Bytes("CoM,RwData")),
                                 Bytes(Head(166).U8(18).Bytes("CoM,TransitCfg,3,4"))}));

    program.Vehicle("Car1").silent = true;
    gDistanceUnit = 'K';
    RunTrackCommand(1157);
    Report(Head(199).Zeros(16).F64(123'400).F64(0));
    EXPECT_TRUE(TickUntil([] { return GetDlgItemText(FindDialog("GETMILAGE"), 1009) == "123.4 km"; }));
    EXPECT_FALSE(FindDialog("INPUTSTATUS"));  // it would lie over the odometer
}

TEST_F(Dispatch, GroupsAreNamedAndHidden) {
    RunTrackCommand(1118);
    GiveCommand(kCmdAlertGroups);
    TypeInto(FindDialog("GROUPSETTINGS"), 1414, "Depots");
    ClickItem(FindDialog("GROUPSETTINGS"), IDOK);
    EXPECT_EQ(GetDlgItemText(FindDialog("ALERTGROUPDISPLAY"), 1179), "2  Depots");
    ClickItem(FindDialog("ALERTGROUPDISPLAY"), 1179);
    GiveCommand(kCmdDisconnect);
    gAlertGroupNames = {};
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(std::tuple(gAlertGroupNames[1][1], gAlertGroupShown[1][1], gAlertGroupShown[1][0]),
              std::tuple("Depots", 0, 1));
}

TEST_F(Dispatch, AVehicleIsFoundByItsNameOrItsDriver) {
    gTrackActivity[Live("Car2")].driverName = "Truckle";
    gTrackActivity[Live("Truck1")].driverNumber = 2;
    const auto find = [](int command, const char* wanted) {
        WhenDialogOpens(command == kCmdFindTrack ? "FINDTRACKINLIST" : "FINDTRACKKODINLIST", [=](HWND dialog) {
            TypeInto(dialog, 150, wanted);
            ClickItem(dialog, 208);
            EndDialog(dialog, IDCANCEL);
        });
        GiveCommand(command);
        return gTracks[SelectedTrack()].name;
    };
    EXPECT_EQ(find(kCmdFindTrack, "truck"), "Truck1");
    EXPECT_EQ(gMapCentreLat, gTrackActivity[Live("Truck1")].CurrentFix().latitude);
    EXPECT_EQ(find(kCmdFindTrack, "truckle"), "Truck1");
    EXPECT_EQ(MessageBoxTexts(), Texts{"No Car found !!!"});
    EXPECT_EQ(find(kCmdFindTrackOrDriver, "truckle"), "Car2");
    EXPECT_EQ(find(kCmdFindTrackOrDriver, "2"), "Truck1");
}

TEST_F(Dispatch, ALogOutLeavesNoWindowWithAVehicle) {
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion("Yard", 'C', CirclePoints({1000, 1000}, 100))));
    for (const int button : {1016, 1070, 1127, 1129, 1140, 1157}) RunTrackCommand(button);
    GiveCommand(kCmdTickets);
    ShowSendAlertListDialog(car);
    const Texts names = {"EDITMESSAGELIST", "NEWMISSION", "CONFIGTRANSIT",    "COMDATA",
                         "LOCKLIST",        "GETMILAGE",  "TICKETMANAGEMENT", "SELECTALERTLIST"};
    for (const std::string& name : names) EXPECT_TRUE(IsWindowVisible(FindDialog(name))) << name;

    GiveCommand(kCmdDisconnect);
    for (const std::string& name : names) EXPECT_FALSE(FindDialog(name)) << name;
}

}  // namespace

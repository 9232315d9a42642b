// The texts of terminals and drivers: drivers, cargo, trailers, alarms, passengers, and what a free text can ask for.
#include "alerts/events/unit_events.h"
#include "alerts/regions/map.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/objects/client_objects.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/sound.h"
#include "shell/main_window/main_window.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/locations/trailers.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/dispatch/notices.h"
#include "unitcommands/texts/text_lists.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/terminal/relay_text.h"

namespace {

struct Terminal : ReportingUnit {
    void SendFreeText(uint8_t kind, std::string_view text, uint32_t number = 0) {
        Send(Padded(
            Report(132).U8(0).U8(kind).Text(text, 40).U32(fix.time).U32(fix.latitude).U32(fix.longitude).U32(number),
            84));
    }
    void AddRegion(const std::string& name, int32_t northOfFix = 0) {
        ASSERT_TRUE(
            AddAlertRegion(MakeAlertRegion(name, 'C', CirclePoints({fix.latitude + northOfFix, fix.longitude}, 100))));
    }
    Texts Events() { return ReadTextLines(FindFiles("eventMessage-*").at(0)).value(); }
};

TEST_F(Terminal, ATextMovesTheTrackAndReachesClientsPluginsAndLog) {
    SendText("Hello,\r\n$K,Car2,0");
    EXPECT_EQ(Activity().CurrentFix(), (PositionFix{fix.time, fix.latitude, fix.longitude}));
    const Texts lines = ClientLines();
    ASSERT_EQ(lines.size(), 1u) << "a text forges no line";
    EXPECT_TRUE(HoldInOrder(lines, {"$Z,Car1,", ",12,", ",7,", "Hello\\c\\r\\n\\dK"}));
    EXPECT_TRUE(HoldInOrder(PluginLines(), {"$Z,Car1,", "$Z,Car1,", ",7,12,3,Hello,  $K,Car2,0,0,"}));
    EXPECT_TRUE(HoldInOrder({Log()}, {"Pin Variable Relay Msg"}));

    SendText("x,LogIn,5", 0x8000);
    EXPECT_TRUE(HoldInOrder(ClientLines(), {",782c4c6f67496e2c35,"}));
    EXPECT_EQ(Activity().driverNumber, 0) << "raw bytes hold no keywords";
    Send(Report(216).Zeros(28).U16(9).U8(0).Bytes("short"));
    EXPECT_EQ(ClientLines(), Texts{});

    WriteTextLines("appResponse.txt", {"of the request before"});
    gAppBroadcastFlag = true;
    for (const char* answer : {"one", "two"}) SendText(answer, 0x4000);
    EXPECT_EQ(ReadWholeFile("appResponse.txt"), "Car1 ==> one\r\nCar1 ==> two\r\n");
}

TEST_F(Terminal, DriversLogInAndOut) {
    const struct {
        const char* text;
        int number;
        const char* name;
        int assignment;
        const char* pluginLine;
        bool asksGateway;
    } steps[] = {
        {"x,01,1234,Alpha,B", 1234, "Alpha .B", 0, "LogInLine,Car1,1234,,Alpha .B\n", true},
        {"x,01,99", 1234, "Alpha .B", 0, "", true},
        {"x,02", 1234, "Alpha .B", 0, "", false},
        {"x,y,02,", 1234, "Alpha .B", 0, "", false},
        {"x,02,", 0, "", 0, "LogInLine,Car1,LogOut\n", false},
        {"x,LogIn,8,Beta", 8, "Beta", 0, "LogInLine,Car1,8,,Beta\n", true},
        {"x,LogIn,9", 9, "Beta", 0, "LogInLine,Car1,9,,\n", true},
        {"x,LogIn,77,5512,a,b", 77, "Beta", 5512, "Assignment,Car1,5512\n", true},
        {"JZR,x,LogIn,6,,,98765", 6, "Beta", 98765, "LogInLine,Car1,6,,\n", true},
        {"WMB,x,NewAsmtAccept,41,12", 12, "Beta", 41, "", false},
        {"x,LogOut,", 0, "", 0, "LogInLine,Car1,LogOut\n", false},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.text);
        SendText(step.text);
        EXPECT_EQ(Activity().driverNumber, step.number);
        EXPECT_EQ(Activity().driverName, step.name);
        EXPECT_EQ(Activity().listNumber, step.assignment);
        const Texts lines = PluginLines();
        EXPECT_TRUE(HoldInOrder(lines, {step.pluginLine}));
        for (const char* news : {"LogInLine,", "Assignment,"})
            EXPECT_EQ(bool(HoldInOrder(lines, {news})), std::string_view(step.pluginLine).starts_with(news)) << news;
        EXPECT_EQ(bool(HoldInOrder(GatewayTexts(), {"Client,LogInRequest,Car1"})), step.asksGateway);
    }
    gOrvelLogin = true;
    SendText("x,LogIn,8,Beta");
    EXPECT_EQ(Activity().driverNumber, 0);
}

TEST_F(Terminal, CargoAndPassengersShowInTheTrack) {
    const std::tuple<const char*, const char*, int> steps[] = {
        {"rn,sttemp,12345,", "345", 0},     {"RN,EnTemp,-7,", "-7", 0},        {"RN,EnTemp,x", "-7", 0},
        {"THStatus,7,LH", "7", 103},        {"THStatus,8,??", "8", 103},       {"a,CoolStatus,1,4", "8", 4},
        {"Brenvok,Distribution,5", "5", 4}, {"WMB,Schedule,12,0,A", "12A", 4}, {"mendor,trip,", "", 4}};
    Activity().routeDepartureTime = 1;
    for (const auto& [text, column, state] : steps) {
        SendText(text);
        EXPECT_EQ(Activity().lineName, column) << text;
        EXPECT_EQ(Activity().coolingStatus, state) << text;
        EXPECT_EQ(Activity().coolingAlarmLetter, text[0] == 'r' ? 'H' : 0) << text;
    }
    EXPECT_EQ(Activity().routeDepartureTime, 0u) << "the trip is over";
    WriteTextLines("BusMaxPsngr.txt", {"Car11,x,1,2", "Car1,x,40,50"});
    for (const int count : {57, 50}) {
        SendText("JZR,PassengerCount,1,2," + std::to_string(count));
        EXPECT_EQ(Activity().passengerCount, count);
        EXPECT_EQ(Activity().overCapacity, count > 50);
    }
    WriteTextLines("support.txt", {"Maintenance,555-0100"});
    LoadSupportList();
    for (const char* call : {"WMB,Maint", "JZR,EndMaint", "WMB,EndSuper,1"}) SendText(call);
    EXPECT_TRUE(HoldInOrder(MessageBoxTexts(), {"Car1", "555-0100", "Car1, EndMaint", "Car1, EndSuper"}));
}

TEST_F(Terminal, TrailersAreHookedAndLeftWhereTheVehicleStands) {
    gTrailers = {{42, "Trailer4242", 0, 0, false, "Yard"}, {43, "T43", 0, 0, false, "Yard"}};
    for (const char* text : {"RQD,Hooked,a*b*42", "Hooked,42", "TowIDS,1,43", "Hooked,44"}) SendText(text);
    EXPECT_EQ(std::pair(Activity().trailer1, Activity().trailer2),
              std::pair(std::string("Trailer4242"), std::string()));
    EXPECT_TRUE(gTrailers[0].hooked && gTrailers[0].place.empty() && !gTrailers[1].hooked);
    EXPECT_TRUE(HoldInOrder(PluginLines(), {"Trailer Hooked:Car1,42", "Trailer Hooked:Car1,44"}));

    AddRegion("Dock");
    for (const char* text : {"Hooked,43", "Unhooked,42"}) SendText(text);
    EXPECT_EQ(std::pair(Activity().trailer1, Activity().trailer2), std::pair(std::string(), std::string("T43")));
    EXPECT_TRUE(!gTrailers[0].hooked && gTrailers[0].place == "Dock" && gTrailers[0].latitude == fix.latitude);
    for (const char* text : {"TowIDS,1,42", "TowIDS,0"}) {
        SendText(text);
        EXPECT_EQ(gTrailers[0].hooked, text[7] == '1');
    }
    fix.latitude += 5000;
    for (const char* text : {"TowIDS,0", "TowIDS,1,43"}) SendText(text);
    EXPECT_EQ(gTrailers[0].latitude, fix.latitude - 5000) << "it stays where it was left";
    EXPECT_EQ(Activity().trailer1, "T43");
    gTrailers[1].name = "Renamed";
    SendText("TowIDS,0");
    EXPECT_EQ(Activity().trailer1, "");
}

TEST_F(Terminal, ATrailerIsWhereTheLatestTextSaysWhoeverSendsItsOwnLate) {
    fix.time -= 1800;
    gTrailers = {{42, "T42", 0, 0, false, "Yard"}};
    SendText("Hooked,42");
    const int other = Live("Car2");
    const auto fromOther = [&](const char* text, uint32_t time) {
        RunKeywordChain({.track = other, .vehicle = "Car2", .text = text, .time = time});
    };
    fromOther("Hooked,42", fix.time + 600);
    EXPECT_EQ(std::pair(Activity().trailer1, gTrackActivity[other].trailer1),
              std::pair(std::string(), std::string("T42")));
    HandleTrailerNotification("42,T42,0,0,1,");  // as at each log-in
    fix.time += 300;
    SendText("Unhooked,42");
    EXPECT_TRUE(gTrailers[0].hooked);
    EXPECT_EQ(gTrackActivity[other].trailer1, "T42");
    fromOther("Unhooked,42", fix.time + 900);
    EXPECT_FALSE(gTrailers[0].hooked);

    fromOther("Hooked,42", CurrentUnixTime() + 86400);  // its clock is a day ahead
    fix.time = CurrentUnixTime() + 1;
    SendText("Unhooked,42");
    EXPECT_FALSE(gTrailers[0].hooked);

    gTrailers = {{44, "T44", 0, 0, false, "Yard"}};
    SendText("Hooked,44");
    HandleTrailerNotification("44,Renamed,0,0,1,");
    EXPECT_EQ(Activity().trailer1, "Renamed");
    SendText("Unhooked,44");
    EXPECT_EQ(Activity().trailer1, "");
}

TEST_F(Terminal, AlarmsAreRecordedAsTheOrganisationWantsAndReadInEnglish) {
    gEventManagement[2 + 13] = kEventRecorded;
    for (const char* text : {"PressurePro,1,0*35*0*80*10*23*0", "UnauthorizedIgnition"}) SendText(text);
    EXPECT_EQ(Events().size(), 1u);

    gEventManagement[2 + 23] = gEmergencyOptions = kEventRecorded | kEventAlerts;
    for (const char* text : {"PressurePro,1,0*35*0*80*10*23*0;0*9*0*32*83*11*0;0*7*0*32*04*12*0",
                             "x,TPMS,4,0,100.0,0,0,0,0,0", "x,TPMS,4,0,100.0,0,2,0,1,0", "afct,emergency,"})
        SendText(text);
    EXPECT_EQ(Events().size(), 7u);
    EXPECT_TRUE(HoldInOrder(Events(), {"35 Psi 26.0\xB0"
                                       "C Axle 2 Tire 3",
                                       "Pressur Event Low Pressure1-Tralier", "7 Psi", "Low Battery",
                                       "\xEC\xE7\xF5 \xE0\xE5\xE9\xF8 \xF7-\xE9 14.5  L2 ", "Car1\t21\t"}));
    const auto place = [&] { return SplitFields(Events().back(), '\t').at(5); };
    const std::string known = place();
    fix = {};
    SendText("AFCT,Emergency,");
    EXPECT_TRUE(Events().size() == 8 && !known.empty() && place() == known) << "where the vehicle was last";
    const char kPopup[] = "EVENTMANAGEMENTUSERPOPUP";
    EXPECT_TRUE(HoldInOrder(ItemTexts(FindDialog(kPopup), 155), {"Tyre pressure front right 14.5  L2 puncture"}));
    for (const char* text : {"AFCT,Emergency,", "x,TPMS,4,0,100.0,0,2,0,1,0"}) {
        DestroyWindow(FindDialog(kPopup));
        SendText(text);
        AddEventWarning("Car2", "Stolen", 0, {});
        AdvanceClock(1000);
        ClickItem(FindDialog("EMERGENCYEVENT"), IDCANCEL);
        EXPECT_EQ(GetSoundLog().looping, "emergency.wav") << "another alarm is still on the screen";
        ClickItem(FindDialog(kPopup), IDCANCEL);
        EXPECT_EQ(GetSoundLog().looping, "");
    }
}

TEST_F(Terminal, OnlyTheServerStationRenamesAVehicleAndNeverToAPath) {
    SendText("VehicleName,BUS12345");
    gUserLevel = kServerLevel;
    SendText("VehicleName,../x");
    EXPECT_EQ(gTracks[track].name, "Car1");
    RunKeywordChain({track, "Car1", "VehicleName,BUS12345"});
    EXPECT_EQ(gTracks[track].name, "BUS1234");
}

TEST_F(Terminal, TransitDataFillOnlyTheWindowOfTheirVehicle) {
    const HWND window = CreateRegisteredDialog("COMDATA", gMainWindow, track);
    for (const char* text : {"CoM,RwData,3,12.34, 5.66", "CoM,SpreadData,1,2,3", "CoM,InfoDevData,4,5"}) SendText(text);
    Texts fields;
    for (const int id : {1727, 1728, 1729, 1707, 1706, 2079}) fields.push_back(GetDlgItemText(window, id));
    EXPECT_EQ(fields, (Texts{"3", "12.3", "5.7", "", "4", "5"}));

    DestroyWindow(window);
    const HWND other = CreateRegisteredDialog("COMDATA", gMainWindow, Live("Car2"));
    PluginLines();
    SendText("CoM,RwData,3,12.34, 5.66");
    EXPECT_EQ(GetDlgItemText(other, 1727), "");
    EXPECT_EQ(PluginLines().size(), 1u) << "the clients' line, but no summary";
}

TEST_F(Terminal, TextsForOtherVehiclesAndAirTimeNoticesAreNoMessages) {
    gTrackActivity[AddActiveTrack("07")].linkState = kLinkOnLine;
    SendFreeText(1, "Meet me at the market after your next trip", 7);
    EXPECT_TRUE(
        HoldInOrder(GatewayTexts(), {"07", std::string("Meet me at the market a <-Car1\0\x14\x01\xA0\x0F", 35)}));
    SendFreeText(200, "90%");
    RunTicks();
    EXPECT_TRUE(HoldInOrder(MessageBoxTexts(), {"Car1->", "   ID->90%. !!!!!!!!"}));
    EXPECT_TRUE(HoldInOrder({ReadWholeFile("AirTime.txt").value()}, {"ID->90%"}));
    EXPECT_FALSE(FindDialog("MESSAGEIN"));
    EXPECT_EQ(ClientLines(), Texts{});
}

TEST_F(Terminal, AWrongPlaceIsToldToDriverAndOperator) {
    const auto answerTo = [&](uint8_t kind, uint32_t number) {
        SendFreeText(kind, "Here", number);
        const std::vector<UnitMessage> replies = Commands(193);
        return replies.empty() ? "" : UnitMessageView(replies[0]).text(49, 38);
    };
    EXPECT_EQ(answerTo(3, 1234), "No Terminal in your location...");
    EXPECT_EQ(GetDlgItemText(FindDialog("KTZMESSAGEBOX"), 221), "Message from ID:Car1... No Terminal in that location");
    AddRegion("1234");
    AddRegion("999", 5000);
    EXPECT_EQ(answerTo(2, 1234), "");
    EXPECT_EQ(answerTo(2, 999), "You are in 1234 NOT in 999!!!");
    EXPECT_EQ(answerTo(2, 5), "No Customer by that name...");
    EXPECT_EQ(ItemTexts(FindDialog("MESSAGEIN"), 221).size(), 4u);

    ASSERT_TRUE(DeleteAlertRegion("1234"));
    AddRegion("District");
    AddRegion("1234");
    EXPECT_EQ(answerTo(2, 1234), "") << "he is in both";
}

TEST_F(Terminal, WhereADriverArrivesIsTheCurrentRegion) {
    AddRegion("12");
    AddRegion("999", 5000);
    SendFreeText(2, "Here", 999);
    EXPECT_EQ(std::exchange(gCurrentAlertRegion, ""), "12");
    SendFreeText(8, "Here", 999);
    EXPECT_EQ(gCurrentAlertRegion, "12");
    ASSERT_TRUE(DeleteAlertRegion("12"));
    SendFreeText(8, "Here", 5);
    EXPECT_EQ(gCurrentAlertRegion, "12");
    SendFreeText(8, "Here", 999);
    EXPECT_EQ(gCurrentAlertRegion, "999");
}

TEST_F(Terminal, AMessageThatIsNotShownIsKeptForTheDay) {
    gShowIncomingMessages = kOptionOff;
    SendFreeText(0, "Flat tyre");
    gShowIncomingMessages = kOptionOn;
    gHidePopups = kOptionOn;
    SendFreeText(0, "Need help");
    EXPECT_FALSE(FindDialog("MESSAGEIN"));
    EXPECT_TRUE(HoldInOrder({ReadWholeFile(TodaysMessagesFile()).value_or("")}, {"Car1->", "Flat tyre", "Need help"}));
}

TEST_F(Terminal, EachMessageOfARenamedVehicleGetsItsNewName) {
    for (const char* text : {"Flat tyre", "Need help"}) SendFreeText(0, text);
    RenameTrack(track, "Van9");
    for (const std::string& row : ItemTexts(FindDialog("MESSAGEIN"), 221))
        EXPECT_TRUE(row.starts_with("Van9->")) << row;
}

TEST_F(Terminal, ADateDoesNotRunIntoAHebrewName) {
    RenameTrack(track, "\xF8\xEB\xE1 13");
    DispatchUnitMessage(-1, Padded(Report(132).U16(0).Text("Understood", 40), 84), track);
    EXPECT_TRUE(HoldInOrder(ItemTexts(FindDialog("MESSAGEIN"), 221), {"\xF8\xEB\xE1 13\xFD->"}));
    EXPECT_TRUE(HoldInOrder({ReadWholeFile(TodaysMessagesFile()).value_or("")}, {"\xF8\xEB\xE1 13->"}));
    Screenshot(FindDialog("MESSAGEIN"), "hebrew-name");
}

TEST_F(Terminal, AHebrewMessageBeginsWithItsNumber) {
    SendFreeText(0, "!\xE4\xF9\xF7 1 \xEC\xF7 2");  // as it stands on the driver's display
    const std::string text = "2 \xF7\xEC 1 \xF7\xF9\xE4!";
    EXPECT_TRUE(HoldInOrder(ItemTexts(FindDialog("MESSAGEIN"), 221), {"\t\xFE" + text}));
    EXPECT_TRUE(HoldInOrder({ReadWholeFile(TodaysMessagesFile()).value_or("")}, {"  " + text}));
}

TEST_F(Terminal, ADriverMakesARegionOnceAndAPoint) {
    for (const char* text : {"no name", "new#Warehouse 12", "#Warehouse 13"}) SendFreeText(7, text);
    EXPECT_EQ(TakeNote(), "Alert Name already  in use !!!");
    SendFreeText(7, std::string("#") + kLockRegionName);
    ASSERT_EQ(BuildSortedAlertNameList(), Texts{"Warehouse "});
    EXPECT_NEAR(AlertRegions()[0].Radius(), 250, 1);
    for (int i = 0; i < 2; ++i) SendFreeText(9, "#Pothole in the road 7");
    EXPECT_TRUE(HoldInOrder({ReadWholeFile("client.idb").value_or("")}, {"Pothole in the road"}));
    EXPECT_EQ(GetFileInfo("client.idb").value().size, 4 + 36) << "a repeated message brings no second flag";

    const GeoPoint last{fix.latitude, fix.longitude};
    for (const uint32_t time : {fix.time + 1, 0u}) {
        fix = {time, 0, 0};
        SendFreeText(7, "#Without GPS");
        const AlertRegion* region = FindAlertRegionByName("Without GP");
        ASSERT_TRUE(region);
        EXPECT_EQ(region->Centre(), last);
        DeleteAlertRegion("Without GP");
    }
}

// Units repeat their messages, and the log-in brings regions and icons late.
TEST_F(Terminal, WhatADriverAsksForWaitsForTheServersFiles) {
    program->server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    for (const uint8_t kind : {7, 9, 9})
        DispatchUnitMessage(
            -1,
            Padded(Report(132).U8(0).U8(kind).Text("#Gate", 40).U32(fix.time).U32(fix.latitude).U32(fix.longitude), 84),
            track);
    RunFor(31'000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(BuildSortedAlertNameList(), Texts{"Gate"});
    EXPECT_EQ(ListClientObjectNames(), Texts{"Gate"});
    EXPECT_EQ(gClientObjects.Records().size(), 1u);
}

}  // namespace

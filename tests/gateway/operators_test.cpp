// Operators of one organisation: what they see of each other, and the windows in which they manage it.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <random>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/link_loss.h"
#include "gateway/login.h"
#include "gateway/services.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/switches.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "routes/schedules/route_alerts.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/user_file.h"
#include "tests/support/db_client.h"
#include "tests/support/other_operator.h"
#include "tests/support/other_station.h"
#include "tests/support/tracks.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/locations/locations.h"
#include "tracks/setup/exclusive_tracks.h"
#include "tracks/setup/server_tracks.h"
#include "unitreports/events/event_codes.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kVehicle = 150, kList = 155, kName = 1411, kPassword = 192, kAddress = 1173, kAdd = 278, kDelete = 1529;

class Operators : public testing::Test {
protected:
    void SetUp() override {
        ReplaceFile(program.ServerFile("OrganizationTlbs"), "dana,\r\nomer,\r\n");
        ASSERT_TRUE(program.LogIn());
    }

    ProgramWithServer program;
};

TEST_F(Operators, SeeEachOthersRenameAndAssignment) {
    OtherOperator omer(program);
    GiveCommand(kCmdRenameTrack);
    const HWND rename = FindDialog("RENAMETRACKNAME");
    ChooseRow(rename, kVehicle, 0);
    for (const char* name : {"car2", "../up", "a,b", "", "Alerts", "Taxi"}) {
        TypeInto(rename, kName, name);
        ClickItem(rename, IDOK);
    }
    EXPECT_EQ(MessageBoxTexts().size(), 5u);
    EXPECT_EQ(ItemTexts(rename, kVehicle), (Texts{"Car2", "Taxi", "Truck1"}));
    EXPECT_EQ(omer.Received(PacketType::Rename),
              Texts{Packet(PacketType::Rename, ByteWriter().Text("Car1", 17).Text("Taxi", 17))});
    EXPECT_NE(SendTrackRename("Taxi", "Seventeen letters"), "");

    omer.Send(PacketType::Rename, ByteWriter().Text("Car2", 17).Text("Van", 17));
    EXPECT_GE(Live("Van"), 0);

    GiveCommand(kCmdAssociateTrack);
    const HWND associate = FindDialog("ASSOCIATETRACKNAME");
    ChooseRow(associate, kVehicle, 0);
    EXPECT_EQ(ItemTexts(associate, 1702), Texts{"Hills"});
    ChooseRow(associate, 1704, 1);
    ClickItem(associate, IDOK);
    EXPECT_EQ(gTracks[Live("Taxi")].territoryId, 21u);
    EXPECT_EQ(omer.Received(PacketType::TrackGroup).size(), 1u);
    EXPECT_EQ(program.Vehicle("Taxi").subTerritory, 21u);
    EXPECT_EQ(program.Vehicle("Taxi").truckType, 1u);

    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_TRUE(IsWindow(rename) && IsWindow(associate));
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(IsWindow(rename) || IsWindow(associate));
}

TEST_F(Operators, GiveNamesAtTheSameMomentAndTheFasterCounts) {
    const struct {
        std::string ours, ourName, theirs, theirName;
    } cases[] = {
        {"Car1", "Van", "Car2", "Van"},
        {"Car1", "Taxi", "Car1", "Bus"},
        {"Truck1", "lorry", "Bus", "Lorry"},  // the server takes both, but they would share a history
    };
    for (const auto& [ours, ourName, theirs, theirName] : cases) {
        SCOPED_TRACE(ourName);
        program.Vehicle(theirs).name = theirName;
        program.server.Broadcast(Packet(PacketType::Rename, ByteWriter().Text(theirs, 17).Text(theirName, 17)));
        ASSERT_EQ(SendTrackRename(ours, ourName), "");
        RunTicks(5);
        EXPECT_EQ(WrongVehicles(KnownVehicles(), program.server), "");
        ASSERT_FALSE(MessageBoxTexts().empty());
        EXPECT_NE(MessageBoxTexts().back().find(" is not called " + ourName + " after all."), std::string::npos);
    }
}

TEST_F(Operators, TalkAndSendEachOtherNotices) {
    OtherOperator omer(program);
    omer.SendText("", kTalkTextKind, "omer: Car7 needs help");
    EXPECT_EQ(std::exchange(MessageBoxTexts(), {}), Texts{"omer: Car7 needs help"});
    GiveCommand(kCmdGatewayTalk);
    const HWND talk = FindDialog("GATEWAYTALK");
    TypeInto(talk, 1402, "Who has Car1?");
    ClickItem(talk, 265);
    EXPECT_EQ(omer.Received(PacketType::TextMessage).at(0).substr(24), std::string("dana: Who has Car1?") + '\0');
    omer.SendText("", kTalkTextKind, "omer: I do");
    const std::string log = GetDlgItemText(talk, 221);
    EXPECT_TRUE(log.find("dana: Who has Car1?\r\n") != log.npos && log.ends_with("omer: I do")) << log;
    EXPECT_EQ(log.find("Car7"), log.npos);

    WhenDialogOpens("BROADCASTMESSAGE", [](HWND dialog) {
        SendDlgItemMessage(dialog, kList, LB_SETSEL, true, 1);
        TypeInto(dialog, 221, "Lunch");
        ClickItem(dialog, IDOK);
    });
    RegisteredDialogBox("BROADCASTMESSAGE", gMainWindow);
    EXPECT_EQ(omer.Received(PacketType::UserText).size(), 1u);
    gShowIncomingMessages = kOptionOff;
    for (const auto& [user, kind] : {std::pair{"dana", 64}, {"dana", 1}, {"nobody", 63}})
        omer.Send(PacketType::UserText, ByteWriter().Text(user, 13).Text("9999", 17).U8(kind).CString("Coming"));
    EXPECT_EQ(MessageBoxTexts(), Texts{"Coming"});
}

TEST_F(Operators, TextsAndNotificationsChangeWhatTheyName) {
    OtherOperator omer(program);
    DbClient client;
    client.LogIn();
    client.TakeLines();
    omer.SendText("Car1", '#', "17,Noa,");
    omer.SendText("Car1", '*', "Line 5");
    omer.SendText("Car2", 25, "");
    omer.SendText("Gone", 25, "");
    const TrackActivity& car = gTrackActivity[Live("Car1")];
    EXPECT_EQ(std::tuple(car.driverNumber, car.driverName, car.lineName, car.lineBlocked),
              std::tuple(17, "Noa", "Line 5", false));
    EXPECT_TRUE(gTrackActivity[Live("Car2")].lineBlocked);
    omer.SendText("999", 25, "");
    EXPECT_FALSE(gTrackActivity[Live("Car2")].lineBlocked);

    gTerritories = {{.name = "South", .id = 1, .subTerritories = {{.id = 7}}}};
    gTracks[Live("Car1")].territoryId = 7;
    gExclusiveTracks.territories = {"South"};
    AnnounceExclusiveTracks();
    const size_t announced = omer.Received(PacketType::TextMessage).size();
    omer.SendText("999", 25, "");
    EXPECT_EQ(omer.Received(PacketType::TextMessage).size(), announced + 1) << "ours stay with us";
    omer.SendText("Car1", 25, "");
    EXPECT_TRUE(car.lineBlocked);
    omer.SendText("999", 25, "");
    EXPECT_EQ(omer.Received(PacketType::TextMessage).size(), announced + 1) << "he has had it since";
    EXPECT_FALSE(car.lineBlocked);

    for (const char* text : {"Orvel_Login,", "EngineRelease,1", "WMB,1", "WMB,x", "$Note,one\r\n$Forged\r\n",
                             "Trailer,1,Red,405200.00,-735700.00,0,Yard", "Trailer,2,A name too long,0,0,1,",
                             "Trailer,1,Blue,405200.00,-735700.00,0,", "Trailer,3,Lost,1e30,0,0,", "Trailer,4"})
        omer.SendCommand(text);
    EXPECT_TRUE(gOrvelLogin && gEngineReleaseMode && gWmbMode);
    EXPECT_EQ(client.TakeLines(), Texts{"$Note,one  $Forged"});
    ASSERT_EQ(gTrailers.size(), 2u);
    EXPECT_EQ(std::tuple(gTrailers[0].name, gTrailers[0].latitude, gTrailers[0].place),
              std::tuple("Blue", 14'712'000, ""));
    EXPECT_EQ(gTrailers[1].name, "A name too ");
    omer.SendText("999", '5', "-5,8,12");
    EXPECT_EQ(gCoolingLimits.maximum, 8);

    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(gOrvelLogin || gEngineReleaseMode || gWmbMode || !gTrailers.empty());
}

TEST_F(Operators, GetBackTheVehiclesThatTheUserBeforeFollowedAlone) {
    gExclusiveTracks.territories = {"South"};
    AnnounceExclusiveTracks();
    ASSERT_TRUE(gHasBlockedLines);
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_FALSE(gHasBlockedLines);
    const Texts texts = program.Received(PacketType::TextMessage);
    EXPECT_TRUE(std::ranges::any_of(
        texts, [](const std::string& packet) { return PacketBody(packet).Text(kNameField) == "999"; }));
}

TEST_F(Operators, HearWhereATrailerWasPutDownAndTheRunsOfALine) {
    program.server.Organisation().trailers = {{7, "Red", 405200, -735700, true, "Yard"}};
    WriteTextLines("server/schedules.txt", {"01201000,Bus 1-0700-0730-1", "01202000,Bus 1-0740-0810-2"});
    OtherOperator omer(program);
    for (const char* command : {"Client,TrailerUpdate,Red,405230.00,-735600.00", "Client,TrailerUpdate,Blue,1.00,1.00",
                                "ExpLineSchedReq,01202000,5", "ExpLineSchedReq,012,5"})
        omer.SendCommand(command);
    ASSERT_EQ(gTrailers.size(), 1u);
    EXPECT_EQ(std::tuple(gTrailers[0].name, gTrailers[0].latitude, gTrailers[0].hooked),
              std::tuple("Red", 14'715'000, false));
    const Texts heard = omer.Received(PacketType::TextCommand);  // the first came with the log-in
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_EQ(PacketBody(heard[1]).CString(), "ExpLineSched,01202000,Bus 1-0740-0810-2");
}

TEST_F(Operators, DamagedTextsOfEveryKindDoNoHarm) {
    GiveCommand(kCmdGatewayTalk);
    std::minstd_rand random;
    const Texts pieces = {",",    ";",    "-1",   "0",    "7",        "99999999999",         "1e300",
                          "%s%n", "Car1", "../x", "\r\n", "\xE0\xE1", std::string(2000, 'x')};
    const Texts starts = {
        "",     "Trailer,", "ExpLineSched,", "RouteUpdated",  "Route-Info-Response,", "TruckLine,", "TempHumiRegions,",
        "WMB,", "$",        "RouteSched,",   "StatusColors:", "Manual_Status:"};
    for (int i = 0; i < 1500; ++i) {
        std::string text = starts[i % starts.size()];
        for (int count = random() % 12; count > 0; --count) text += pieces[random() % pieces.size()];
        const char* recipient = i % 7 ? "Car1" : "Seventeen letters";
        program.server.Broadcast(Packet(PacketType::TextCommand, ByteWriter().Bytes(text)));
        program.server.Broadcast(
            Packet(PacketType::TextMessage, ByteWriter().Text(recipient, 17).U8(26 + i % 53).Bytes(text)));
    }
    program.server.Broadcast(Packet(PacketType::PasswordAnswer, ByteWriter().U8(0)));
    program.server.Broadcast(Packet(PacketType::UserText, ByteWriter().Bytes(std::string(31, '@'))));
    program.server.Broadcast(Packet(PacketType::TextCommand, ByteWriter().CString("Orvel_Login")));
    ASSERT_TRUE(TickUntil([] { return gOrvelLogin; }));
    EXPECT_EQ(gGatewayIdentity.password, "secret");
}

TEST_F(Operators, ANewPasswordAlsoServesTheLoginThatComesBackByItself) {
    WhenDialogOpens("NEWPASSWORD", [](HWND dialog) {
        const auto ask = [&](const char* old, const char* first, const char* second) {
            TypeInto(dialog, 192, old);
            TypeInto(dialog, 193, first);
            TypeInto(dialog, 194, second);
            ClickItem(dialog, IDOK);
        };
        ask("secret", "new", "other");
        EXPECT_EQ(MessageBoxTexts().size(), 1u);
        ask("wrong", "new", "new");
        EXPECT_TRUE(TickUntil([&] { return GetDlgItemText(dialog, 262).starts_with("The server has refused"); }));
        EXPECT_EQ(gGatewayIdentity.password, "secret");
        ask("secret", "new", "new");
        EXPECT_TRUE(TickUntil([&] { return !IsWindowVisible(dialog); }));
    });
    GiveCommand(kCmdChangePassword);
    EXPECT_EQ(program.server.Organisation().users[0].password, "new");
    LoadNetworkConfig();
    EXPECT_EQ(gNetworkConfig.password, "") << "nobody has asked to save it";

    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_TRUE(TickUntil(IsLoginComplete));
}

TEST_F(Operators, AnAdministratorManagesAccountsAndLayouts) {
    WhenDialogOpens("USERTLBS", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, kList), (Texts{"dana", "lea", "noa"}));
        SendDlgItemMessage(dialog, kList, LB_SETSEL, true, 1);
        ChooseRow(dialog, 156, 1);
        SendDlgItemMessage(dialog, kList, LB_SETSEL, false, 1);
        SendDlgItemMessage(dialog, kList, LB_SETSEL, true, 2);
        ChooseRow(dialog, 156, 2);
        ClickItem(dialog, IDOK);
        SendMessage(dialog, 883, "noa");
        EXPECT_EQ(SendDlgItemMessage(dialog, 156, LB_GETCURSEL), LB_ERR);
        ClickItem(dialog, IDCANCEL);
    });
    WhenDialogOpens("ACCOUNTS", [](HWND dialog) {
        for (const auto& [name, level] : {std::pair("../noa", "2"), {"lena", "4"}, {"noa", "2"}}) {
            SetDlgItemText(dialog, kName, name);
            TypeInto(dialog, kPassword, "word");
            TypeInto(dialog, 1409, level);
            ClickItem(dialog, kAdd);
        }
        for (const char* name : {"dana", "omer"}) {
            SetDlgItemText(dialog, kName, name);
            AnswerNextMessageBox(IDYES);
            ClickItem(dialog, kDelete);
        }
        ClickItem(dialog, 183);
        ClickItem(dialog, IDCANCEL);
    });
    ReplaceFile(program.ServerFile("OrganizationTlbs"), "dana,\r\nomer,\r\nlea,\r\n");  // by another administrator
    GiveCommand(kCmdAccounts);
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    EXPECT_EQ(ReadWholeFile(program.ServerFile("OrganizationTlbs")), "dana,\r\nlea,lev1\r\nnoa,lev2\r\n");
    EXPECT_FALSE(OtherOperator(program, "omer").IsLoggedIn());
    OtherOperator noa(program, "noa", "word");
    ASSERT_TRUE(noa.IsLoggedIn());
    noa.Send(PacketType::UserAccount, ByteWriter().U8('D').Text("dana", 17).Zeros(18));
    EXPECT_EQ(program.server.Organisation().users.size(), 2u);
}

TEST_F(Operators, AnAdministratorsOwnPasswordIsTheOneThatHeSetWhileAnotherWaited) {
    constexpr UINT kAgain = WM_USER + 901;
    const auto setOwnPassword = [](const char* password) {
        const HWND dialog = FindDialog("ACCOUNTS");
        SetDlgItemText(dialog, kName, "dana");
        TypeInto(dialog, kPassword, password);
        TypeInto(dialog, 1409, "3");
        ClickItem(dialog, kAdd);
    };
    SetMessageHandler(kAgain, [&](WPARAM, LPARAM) { setOwnPassword("second"); });
    program.server.intercept = [first = true](std::string_view packet) mutable {
        if (TypeOfPacket(packet) == PacketType::UserAccount && std::exchange(first, false))
            PostMessage(gMainWindow, kAgain);
        return false;
    };
    WhenDialogOpens("ACCOUNTS", [&](HWND dialog) {
        setOwnPassword("first");
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdAccounts);
    EXPECT_EQ(program.server.Organisation().users[0].password, "second");
    EXPECT_EQ(gGatewayIdentity.password, "second");
}

TEST_F(Operators, ALinkThatIsLostWhileTheUsersAreAskedForLeavesThemAsTheyAre) {
    constexpr UINT kDrop = WM_USER + 901;
    SetMessageHandler(kDrop, [this](WPARAM, LPARAM) { program.server.DropClients(); });
    WhenDialogOpens("ACCOUNTS", [&](HWND dialog) {
        RunTicks(3);
        program.server.intercept = [](std::string_view) {
            PostMessage(gMainWindow, kDrop);
            return true;
        };
        SetDlgItemText(dialog, kName, "noa");
        TypeInto(dialog, kPassword, "word");
        TypeInto(dialog, 1409, "2");
        ClickItem(dialog, kAdd);
        EXPECT_EQ(GetDlgItemText(dialog, kName), "noa");
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdAccounts);
    EXPECT_TRUE(IsWindowEnabled(gMainWindow));
    EXPECT_FALSE(gGatewayLoggedIn || FileExists("unsent.txt"));
    EXPECT_EQ(ReadWholeFile(program.ServerFile("OrganizationTlbs")), "dana,\r\nomer,\r\n");
}

TEST_F(Operators, AnAccountIsDeletedAlsoWhenTheLinkIsLostAtThatMoment) {
    program.server.intercept = [&](std::string_view packet) {
        if (TypeOfPacket(packet) != PacketType::UserAccount) return false;
        program.server.bytesUntilCut = 1;
        return true;
    };
    WhenDialogOpens("ACCOUNTS", [&](HWND dialog) {
        RunTicks(3);
        SetDlgItemText(dialog, kName, "omer");
        AnswerNextMessageBox(IDYES);
        ClickItem(dialog, kDelete);
        EXPECT_FALSE(gGatewayLoggedIn);
        EXPECT_EQ(GetDlgItemText(dialog, 262), "The server does not answer.");
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdAccounts);
    program.server.intercept = nullptr;
    RunFor(30000, 500);
    ASSERT_TRUE(TickUntil([] { return IsLoginComplete() && !FileExists("unsent.txt"); }));
    EXPECT_FALSE(OtherOperator(program, "omer").IsLoggedIn());
}

TEST_F(Operators, ANewPasswordMayHoldOrNotWhenItsAnswerIsLost) {
    const std::string& password = program.server.Organisation().users[0].password;
    for (const auto& [wanted, arrives, losses] :
         {std::tuple("new", true, 1), std::tuple("newer", false, 1), std::tuple("newest", false, 2)}) {
        program.server.intercept = [&](std::string_view packet) {
            if (TypeOfPacket(packet) != PacketType::NewPassword) return false;
            program.server.bytesUntilCut = 1;
            return !arrives;
        };
        WhenDialogOpens("NEWPASSWORD", [&](HWND dialog) {
            TypeInto(dialog, 192, password);
            for (const int id : {193, 194}) TypeInto(dialog, id, wanted);
            ClickItem(dialog, IDOK);
            for (int loss = 1; loss <= losses; ++loss) {
                EXPECT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
                if (loss == losses) program.server.intercept = nullptr;
                RunFor(31000, 500);
            }
            EXPECT_TRUE(TickUntil([=] { return !IsWindowVisible(dialog); })) << "it has its answer";
        });
        GiveCommand(kCmdChangePassword);
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        EXPECT_TRUE(TickUntil([&] { return gGatewayIdentity.password == wanted; }));
        EXPECT_EQ(password, wanted);
        EXPECT_EQ(gNetworkConfig.password, wanted);
    }
}

TEST_F(Operators, WhoTakesOverAtTheStationKeepsHisOwnRightsAndTheAccountStaysThatOfTheLogin) {
    const auto takeOver = [](const char* name, const char* password) {
        WhenDialogOpens("CHANGEAUTHORIZE", [=](HWND dialog) {
            TypeInto(dialog, kName, name);
            TypeInto(dialog, 192, password);
            ClickItem(dialog, IDOK);
        });
        GiveCommand(kCmdChangeUser);
    };
    const auto rights = [] {
        return std::pair(gUserIsAdmin, GetMenuState(GetMenu(gMainWindow), 6, MF_BYPOSITION) & MF_GRAYED);
    };
    const auto loseLink = [&] {
        const auto before = rights();
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        EXPECT_EQ(rights(), before) << "he works on";
        ASSERT_TRUE(TickUntil(IsLoginComplete));
    };
    WriteUsers({{"ann", "a", 3}, {"bob", "b", 1}});
    takeOver("ann", "a");
    WhenDialogOpens("ACCOUNTS", [](HWND dialog) {
        SetDlgItemText(dialog, kName, "dana");
        TypeInto(dialog, kPassword, "new");
        TypeInto(dialog, 1409, "3");
        ClickItem(dialog, kAdd);
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdAccounts);
    EXPECT_EQ(gGatewayIdentity.password, "new") << "the log-in after a lost link needs it";
    loseLink();

    ReplaceFile("lev1.tlb", "");
    takeOver("bob", "b");
    EXPECT_EQ(gCurrentLayoutFile, "lev1.tlb");
    EXPECT_FALSE(IsCommandEnabled(kCmdAccounts));
    loseLink();
    EXPECT_TRUE(gUserName == "bob" && gUserLevel == 1 && !gUserIsAdmin);
    EXPECT_TRUE(GetMenuState(GetMenu(gMainWindow), 6, MF_BYPOSITION) & MF_GRAYED);
    EXPECT_EQ(gCurrentLayoutFile, "lev1.tlb");

    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(gUserName, "omer");
    EXPECT_FALSE(GetMenuState(GetMenu(gMainWindow), 6, MF_BYPOSITION) & MF_GRAYED);
}

TEST_F(Operators, OthersHaveNoWayToTheAccounts) {
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_FALSE(IsCommandEnabled(kCmdAccounts));
    for (const char* name : {"ACCOUNTS", "USERTLBS"}) EXPECT_EQ(RegisteredDialogBox(name, gMainWindow), IDCANCEL);

    WhenDialogOpens("LOGINS", [](HWND dialog) {
        const Texts rows = ItemTexts(dialog, kList);
        EXPECT_TRUE(rows.size() == 3 && rows[1].ends_with("\tdana\tLogged out\tAcme"));
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdLogins);
}

TEST_F(Operators, PermittedAddressesAreCheckedAndKeptPrivate) {
    WhenDialogOpens("VALIDIPS", [](HWND dialog) {
        const Texts entries[] = {{"10.0.*.*", "a", "b"},        {"10.0.0.256", "a", "b"},
                                 {"10.0.0.1", "a b", "c"},      {"10.0.0.1", "a", std::string(20, 'p')},
                                 {"10.0.0.1", "a", "pa$word"},  {"10.0.0.*", "office", "old"},
                                 {"10.0.0.*", "office", "new"}, {"10.0.0.*", "other", "x"},
                                 {"10.0.0.7", "office", "x"},   {"*.*.*.*", "guest", "guest"},
                                 {"10.0.1.7", "late", "x"},     {"*.*.*.*", "guest", "guest"}};
        for (const Texts& entry : entries) {
            TypeInto(dialog, kAddress, entry[0]);
            TypeInto(dialog, kName, entry[1]);
            TypeInto(dialog, kPassword, entry[2]);
            ClickItem(dialog, kAdd);
        }
        EXPECT_EQ(ItemTexts(dialog, kList), (Texts{"10.0.0.*\toffice", "*.*.*.*\tguest"}));
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdValidIps);
    EXPECT_EQ(MessageBoxTexts().size(), 8u);
    EXPECT_EQ(gValidIps.at(0).password, "new");
    GiveCommand(kCmdSaveOnServer);
    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    for (const std::string& path : Texts{"Validips", program.ServerFile("Validips", "dana")}) {
        struct stat status {};
        ASSERT_EQ(stat(NativePath(path).c_str(), &status), 0);
        EXPECT_EQ(status.st_mode & 0777, 0600u);
    }

    WhenDialogOpens("AUTHORIZE", [](HWND dialog) {
        TypeInto(dialog, kAddress, "10.1.*.*");
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdAuthorize);
    EXPECT_EQ(ReadWholeFile("authoriz"), std::string("\2\12\1\0\0", 5));
    WhenDialogOpens("ZPUIPSERVER", [](HWND dialog) {
        TypeInto(dialog, kAddress, "10.0.0.9");
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdUnitIpServer);
    LoadNetworkConfig();
    EXPECT_EQ(gNetworkConfig.unitIpServerAddress, 0x0A000009u);
}

TEST_F(Operators, KeepWhatAnotherChangesWhileTheyHaveTheWindowOpen) {
    const auto events = [](uint8_t first, uint8_t second) { return ByteWriter().U8(first).U8(second).Zeros(30).bytes; };
    const auto territories = [](const char* name) {
        return std::string(AsText(ByteWriter().U32(1).Text(name, 20).Zeros(981).bytes));
    };
    const auto sensors = [](const char* first, const char* second) {
        return std::string(AsText(ByteWriter().Text(first, 30).Text(second, 30).Zeros(150).bytes));
    };
    const struct {
        const char *window, *file, *user;
        std::string before, theirs, merged;  // what follows it is of no interest
        std::function<void(HWND)> edit;
    } cases[] = {
        {"EVENTMANAGEMENT", "eventManagement", "", std::string(AsText(events(0, 3))), std::string(AsText(events(3, 3))),
         std::string(AsText(events(3, 15))), [](HWND dialog) { ClickItem(dialog, 1187); }},
        {"TEMPERATURETEXT", "temperature.text", "", sensors("", ""), sensors("Freezer", ""),
         sensors("Freezer", "Cabin"), [](HWND dialog) { TypeInto(dialog, 1908, "Cabin"); }},
        {"SWITCHTEXT", "switches", "", "Open\r\nShut\r\nOn\r\nOff\r\n", "Up\r\nShut\r\nOn\r\nOff\r\n",
         "Up\r\nShut\r\nPumping\r\nOff\r\n",
         [](HWND dialog) {
             ChooseRow(dialog, 1424, 1);
             TypeInto(dialog, 1449, "Pumping");
             ClickItem(dialog, 1020);
         }},
        {"EDITMESSAGELIST", "messages", "", "0,Go\r\n1,Stop\r\n", "0,Go\r\n1,Stop\r\n2,Lunch\r\n",
         "0,Go\r\n1,Lunch\r\n",
         [](HWND dialog) {
             ChooseRow(dialog, kList, 1);
             ClickItem(dialog, kDelete);
         }},
        {"VALIDIPS", "Validips", "dana", "10.0.0.1 a b\r\n", "10.0.0.1 a b\r\n10.0.0.2 c d\r\n", "10.0.0.2 c d\r\n",
         [](HWND dialog) {
             ChooseRow(dialog, kList, 0);
             ClickItem(dialog, kDelete);
         }},
        // Here the operator is asked whose counts, and "No" is the default.
        {"EXCLUSIVETRACKS", "tracks.info", "dana", territories("North"), territories("South"), territories("South"),
         [](HWND dialog) { ClickItem(dialog, 452); }},
        {"TOOLBARCONFIG", "track.tlb", "", std::string("\1\0", 2), std::string("\2\0", 2), std::string("\2\0", 2),
         [](HWND dialog) { ClickItem(dialog, 1206); }},
    };
    OtherOperator omer(program);
    for (const auto& [window, file, user, before, theirs, merged, edit] : cases) {
        SCOPED_TRACE(window);
        const std::string onServer = program.ServerFile(file, user);
        const auto change = [&](const std::string& content) {
            ReplaceFile(onServer, content);
            omer.SendText("999", kFileTurnKind, Format("C,7,%s,%s", user, file));
            ASSERT_TRUE(TickUntil([&] { return ReadWholeFile(file) == content; }));
        };
        change(before);
        WhenDialogOpens(window, [&](HWND dialog) {
            edit(dialog);
            change(theirs);
            ClickItem(dialog, IDOK);
            if (IsWindowVisible(dialog)) ClickItem(dialog, IDCANCEL);
        });
        RegisteredDialogBox(window, gMainWindow);
        GiveCommand(kCmdSaveOnServer);
        ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
        EXPECT_TRUE(ReadWholeFile(onServer)->starts_with(merged)) << *ReadWholeFile(onServer);
    }
}

TEST_F(Operators, ALostLinkStaysOnTheMapUntilItIsBack) {
    constexpr COLORREF kRed = RGB(0xDC, 0x26, 0x26);
    constexpr POINT kOnBand = {10, 30};
    gShowIncomingMessages = kOptionOff;
    EXPECT_FALSE(IsShownNear(kRed, kOnBand));
    program.server.DropClients();
    program.server.bytesPerServe = 0;
    RunFor(32000, 1000);
    EXPECT_TRUE(IsShownNear(kRed, kOnBand));
    EXPECT_TRUE(gLinkLossNotice.headline.starts_with("Logged off Automatic by gateway"));
    EXPECT_EQ(gLinkLossNotice.progress, "Retrying login to the gateway...");
    program.server.bytesPerServe = SIZE_MAX;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_FALSE(IsShownNear(kRed, kOnBand));
}

TEST(RouteAlerts, AreHandledAndFinishedForEverybody) {
    LoggedInProgram program(SmallOrganisation(), {.hebrew = true});
    OtherOperator omer(program);
    gShowRouteSchedAlerts = 1;
    const int car = Live("Car1");
    omer.SendText("Car1", '<', "RouteSched,7,10011000, Car1, 10:00:00");
    ASSERT_TRUE(HasRouteAlert(car, kLeftRouteAlert));
    omer.SendText("Car1", '=', "7");
    const HWND window = FindDialog("ROUTESCHEDALERT");
    EXPECT_EQ(ItemTexts(window, 2364), Texts{"****10011000, Car1, 10:00:00"});

    ChooseRow(window, 2364, 0);
    SendMessage(window, WM_COMMAND, 1332);
    EXPECT_EQ(omer.Received(PacketType::TextMessage).size(), 1u);
    omer.SendText("Car1", '<', "RouteSched,7,10011000, Car1, 10:05:00");
    omer.SendText("Car1", '>', "1");
    EXPECT_FALSE(HasRouteAlert(car, kLeftRouteAlert)) << "back on its route";

    // A vehicle that is heard here tells of its return itself, whatever else was finished under the same code.
    gRouteChecking = true;
    const auto report = [&](uint8_t code) {
        StandInTrack& vehicle = program.Vehicle("Car1");
        program.server.SendEvent(vehicle, UnitEventReport(0, code, "10011000", vehicle.unit.fix));
    };
    report(kRouteLeft);
    omer.SendText("Car1", '<', "RouteSched,7,10011000, Car1, 10:10:00");
    omer.SendText("Car1", '<', "RouteSched,1,10011000, Car1, 11:00:00, (20)");
    omer.SendText("Car1", '>', "1");
    EXPECT_TRUE(HasRouteAlert(car, kLeftRouteAlert) && !HasRouteAlert(car, kLateForNextRunAlert));
    omer.SendText("Car1", '<', "RouteSched,1,10011000, Car1, 12:00:00, (20)");
    report(kRouteRegained);
    for (int operators = 0; operators < 2; ++operators) omer.SendText("Car1", '>', "1");
    EXPECT_TRUE(!HasRouteAlert(car, kLeftRouteAlert) && HasRouteAlert(car, kLateForNextRunAlert));

    for (const char* text : {"10011000,5000", "../up,6000"}) omer.SendText("Car1", 'I', text);
    EXPECT_EQ(std::tuple(gTrackActivity[car].routeName, gTrackActivity[car].routeDepartureTime),
              std::tuple("10011000", 5000));
}

TEST(Announcement, AVehicleThatIsOnLineCountsAsHeard) {
    StandInOrganisation organisation = SmallOrganisation();
    organisation.tracks[0].unit.fix = {};
    LoggedInProgram program(organisation);
    gNoContactMinutes = 1;
    RunFor(30000, 1000);
    EXPECT_EQ(gTrackActivity[Live("Car1")].linkState, kLinkOnLine);
    RunFor(40000, 1000);
    EXPECT_EQ(gTrackActivity[Live("Car1")].linkState, kLinkLost);
}

}  // namespace

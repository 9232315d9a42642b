// The commands and the address requests that a plug-in gives in words.
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/clients/fields.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/unit_message.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "tests/support/keywords.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tracks/list/list.h"

namespace {

class PluginTexts : public KeywordTest {
protected:
    Lines Give(const std::string& text) {
        host.HostMessage(text.c_str());
        return TakeSent();
    }

    const PluginHost& host = HostOf("P");
    const int car = Live("Car1");
};

TEST_F(PluginTexts, ReachUnitsAndTheGateway) {
    const std::pair<std::string, Lines> cases[] = {
        {"SendSuperNotification:Ice", {"Dadov@9999 63:Ice"}},
        {"x FetchUserFileFromUser:omer,dana", {"packet 52/40 28 00 00 00 'omer' -- 'dana'"}},
        {"FetchUserFileFromUser:omer", {}},
        {"SendPsnMsg2Sign:No,Next stop", {}},
        {"TriggerStartOfRoute:Car1,longer than nine", {}},
        {"StatusColors:1,2,3,4,5,6,7,8,9", {}},
        {"StatusColors:1,,3,4,5,6,7,8,9,10", {"999 65:StatusColors:1,,3,4,5,6,7,8,9,10"}},
        {"Manual_Status:No,3", {"Manual_Status:No,3"}},
        {"RtMgr,Hello,there", {"RtMgr,Hello"}},
        {"RtMgr,Hello,RtMgr,Goodbye", {"RtMgr,Goodbye"}},
        {"Anything,else", {"Anything,else"}},
    };
    gStatusColours[1] = 77;
    for (const auto& [text, packets] : cases) EXPECT_EQ(Give(text), packets) << text;
    EXPECT_EQ(gStatusColours, (std::array<uint32_t, 10>{1, 77, 3, 4, 5, 6, 7, 8, 9, 10}));

    EXPECT_TRUE(Give("SendPsnMsg2Sign:Car1,Next stop").at(0).ends_with("'WMB,Next stop'"));
    std::string signature = DbLocalClock(false) + ",dana,";
    RenameTrack(car, "Bus 7");
    const Lines ended = Give("TriggerEndOfRoute:Bus 7");
    RenameTrack(car, "Car1");
    EXPECT_EQ(ended.at(0), "TriggerEndOfRouteFromDll,Bus 7," + signature);
    EXPECT_TRUE(ended.at(1).ends_with("'TriggerEndOfRoute'"));

    signature = DbLocalClock(false) + ",dana,";
    const std::string status = "Manual_Status:Car1,3";
    EXPECT_EQ(Give(status), (Lines{"Client,ManualStatusUpdate,Car1,3," + signature, "999 66:" + status, status}));
    EXPECT_EQ(gTrackActivity[car].manualStatus, 3);
    EXPECT_EQ(TakePluginCalls("Message"), Lines{"P Message " + status});

    gTimeZoneOffset = 7200;
    host.HostMessage("TriggerStartOfRoute:Car1,01201000");
    const UnitMessageView start = gTrackActivity[car].messageQueue.at(0).message;
    EXPECT_EQ(
        Format("%d %s %lu %ld", start.type(), start.text(10, 10), start.u32(20) - CurrentUnixTime(), start.i32(28)),
        "178 01201000 7200 -1");
}

TEST_F(PluginTexts, AreAnsweredPassedOnAndLogged) {
    AlertRegion yard = MakeAlertRegion("Y1", 'C', CirclePoints({1000, 1000}, 100));
    yard.displayName = "Yard";
    Give("RequestAlertList");
    ASSERT_TRUE(AddAlertRegion(yard));
    EXPECT_EQ(TakePluginCalls("Message").front(), "P Message Alerts:");
    Give("RequestAlertList");
    EXPECT_EQ(TakePluginCalls("Message"), Lines{"P Message Alerts:Y1-Yard;"});

    GiveCommand(kCmdDbDebug);
    gDbTrafficLog = 1;
    Give("SendMessageToVB:News,one\r\n$Forged");
    EXPECT_EQ(client.NextLine(), "$News,one  $Forged");
    RunTicks(3);
    EXPECT_TRUE(GetDlgItemText(FindDialog("DBLOGINDEBUG"), 221).starts_with("SendMessageToVB:News"));
    EXPECT_TRUE(ReadWholeFile("dllLog.txt").value().starts_with("Before ==> "));
}

TEST_F(PluginTexts, FilterTheList) {
    Give("FilterListOn:Car2;No;Car1");
    EXPECT_EQ(ListedTracks(), std::vector{Live("Car2")});
    Give("FilterListOff:");
    EXPECT_GE(ListedTracks().size(), 3u);
}

TEST_F(PluginTexts, BeginAndEndTrips) {
    for (const auto& [name, lat] : {std::pair{"007", 100000}, {"012", 110000}})
        ASSERT_TRUE(AddAlertRegion(MakeAlertRegion(name, 'C', CirclePoints({lat, 100000}, 100))));
    TakeSent();
    const TrackActivity& activity = gTrackActivity[car];
    EXPECT_EQ(Give("MT-Status:Car1,1,L5,Milk,42,7"), Lines{});
    EXPECT_FALSE(activity.routeActive);

    gUserLevel = kServerLevel;
    EXPECT_EQ(Give("MT-Status:Car1,1,L5,Milk,42,7,12").at(0), "Car1 50:1,L5,Milk,42,00701012");
    EXPECT_TRUE(activity.routeActive && activity.lineAssigned);
    EXPECT_EQ(Give("MT-Status:Car1,2,,,,,").at(0), "Car1 50:2,L5,,0,00701012");
    EXPECT_FALSE(activity.routeActive || activity.lineAssigned);
}

TEST_F(PluginTexts, OfAnotherOperatorTakeEffectHereAndGoNoFurther) {
    const std::tuple<const char*, char, const char*> texts[] = {{"999", 'A', "StatusColors:9,,,,,,,,,"},
                                                                {"999", 'B', "Manual_Status:Car1,4"},
                                                                {"Car1", '2', "3,L5,Milk,42,00701012"}};
    for (const auto& [recipient, kind, text] : texts)
        program.server.Broadcast(
            Packet(PacketType::TextMessage, ByteWriter().Text(recipient, kNameField).U8(kind).CString(text)));
    ASSERT_TRUE(TickUntil([this] { return gTrackActivity[car].routeActive; }));
    EXPECT_EQ(Format("%d %d %s", gStatusColours[0], gTrackActivity[car].manualStatus, gTrackActivity[car].routeName),
              "9 4 00701012");
    EXPECT_EQ(TakeSent(), Lines{});
}

TEST_F(PluginTexts, ExchangeFilesOfTheDataFolderOnly) {
    for (const char* name : {"a.lst2", "b.lst2", "mine.txt", "ours.txt", "maps/secret.txt"}) ReplaceFile(name, "old");
    for (const char* name : {"a.lst2", "b.lst2", "new.txt", "Evil.dll"}) ReplaceFile(program.ServerFile(name), "new");
    ReplaceFile(program.ServerFile("own.txt", "dana"), "new");
    for (const char* text :
         {"FetchFileFromServer:*.lst2", "FetchFileFromServer:Evil.dll", "FetchFileFromServer:new.txt",
          "FetchUserFileFromServer:own.txt", "SendFileToServer:maps/secret.txt", "SendFileToServer:ours.txt",
          "SendUserFileToServer:mine.txt"})
        host.HostMessage(text);
    ASSERT_TRUE(TickUntil([&] { return IsLoginComplete() && FileExists(program.ServerFile("mine.txt", "dana")); }));
    for (const char* name : {"a.lst2", "b.lst2", "new.txt", "own.txt"}) EXPECT_EQ(ReadWholeFile(name), "new") << name;
    EXPECT_TRUE(FileExists(program.ServerFile("ours.txt")));
    EXPECT_FALSE(FileExists("Evil.dll") || FileExists(program.ServerFile("secret.txt")));
}

TEST_F(PluginTexts, FindAddresses) {
    const std::pair<const char*, const char*> cases[] = {
        {"StringToScreenOrder:\xE0\xE1", "\xE1\xE0"},
        {"0,,ALDERFORD,,,,5", "$DllLATLON-Response,0,405217.04,-735806.96,5\r\n"},
        {"0,,Atlantis,,,,5", "$A,Dll-ADDRESSTOLATLON,Atlantis,5,City Not Found\r\n"},
        {"0,,,,,,5", "$A,Dll-ADDRESSTOLATLON,S,5\r\n"},
        {"0,,Alderford,,,5", "$Dll-ADDRESSTOLATLON,S\r\n"},
        {nullptr, "$Dll-ADDRESSTOLATLON,S\r\n"},
    };
    for (const auto& [request, answer] : cases) EXPECT_STREQ(host.AddressToLatLon(request), answer);
    EXPECT_TRUE(
        std::string(host.AddressToLatLon("0,town,,Riverside Dr,,30,6")).starts_with("$DllLATLON-Response,0,4052"));
}

}  // namespace

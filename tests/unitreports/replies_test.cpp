// A unit's acknowledgements and small replies: settings, outputs, downloads of regions, lines for the clients.
#include <set>

#include "alerts/events/popups.h"
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/switches.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/message_table.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

using Replies = ReportingUnit;

TEST_F(Replies, EveryMessageHasItsHandlerButThoseThatAreOnlyLogged) {
    // By the shortest length of their rows.
    const std::set<std::string> onlyLogged = {"110/10", "137/34", "177/16", "195/34", "207/28",
                                              "210/12", "230/38", "230/90", "235/11"};
    std::set<const UnitMessageRow*> seen;
    std::set<std::string> without;
    for (const bool awaited : {false, true}) {
        Activity().awaited.questions.set(kEngineType, awaited);
        for (int type = 0; type <= UINT8_MAX; ++type)
            for (UnitMessage message = BlankUnitMessage(type); message.size() < 700; message.push_back(0))
                if (const UnitMessageRow* row = FindUnitMessageRow(kGatewaySource, message, track);
                    row && seen.insert(row).second && !row->handler)
                    without.insert(Format("%d/%d", type, message.size()));
    }
    EXPECT_EQ(without, onlyLogged);
}

TEST_F(Replies, SettingsAreConfirmedToOperatorAndPicker) {
    const std::pair<uint8_t, const char*> notes[] = {
        {114, "The new settings were received by Car1"},
        {191, "Input settings Ack from unit Car1"},
        {198, "The new driver controls have been successfully loaded into  Car1"},
        {235, "External Device in Car1 was Changed"}};
    TakeNote();
    Send(Report(235));
    EXPECT_EQ(TakeNote(), "");
    const auto confirm = [&](uint8_t type) {
        WhenDialogOpens("BROADCASTINPUTSETTINGS", [&](HWND picker) {
            SendDlgItemMessage(picker, kUnitPickerList, LB_SETSEL, TRUE,
                               FindRowByData(GetDlgItem(picker, kUnitPickerList), track));
            ClickItem(picker, IDOK);
            program->server.SendUnitMessage(program->Vehicle("Car1"), UnitMessageView(BlankUnitMessage(type)).bytes());
            EXPECT_TRUE(TickUntil([&] { return SendDlgItemMessage(picker, kUnitPickerList, LB_GETSELCOUNT) == 0; }));
            EndDialog(picker, 0);
        });
        PickUnits(gMainWindow, {.name = "BROADCASTINPUTSETTINGS", .ackType = type, .send = [](int) {}});
        PumpMessages();
        return TakeNote();
    };
    for (const auto& [type, note] : notes) {
        QueueUnitMessage(BlankUnitMessage(type, 30), AckPattern(type), track);
        EXPECT_EQ(confirm(type), note);
        EXPECT_TRUE(Activity().messageQueue.empty());
        confirm(type);  // it may come after the order was given up
    }
}

TEST_F(Replies, AnAcknowledgementClosesOnlyTheWindowOfItsUnit) {
    for (const auto& [type, name] :
         {std::pair{234, "ENGINECONFIG1939"}, {232, "TEMPCONFIG"}, {236, "HM1500CONFIG"}, {190, "SWITCHES"}}) {
        for (const int owner : {Live("Car2"), track}) {
            const HWND window = CreateDialogParam(name, gMainWindow, nullptr);
            ASSERT_TRUE(window) << name;
            RegisterUnitWindow(owner, name, window);
            SendOrderOnce(BlankUnitMessage(type, 40), AckPattern(type), track);
            Send(Report(type));
            EXPECT_EQ(DestroyWindow(window), owner != track) << name;
        }
    }
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"$K,Car1,15"}));
}

TEST_F(Replies, ListsOfDifferentLengthEndOnceEach) {
    gPluginTable.back().name = "MessagesDll";
    for (uint8_t index = 0; index < 4; ++index) SendDbListEntryToUnit(track, index, 0, 0, index < 3 ? "Entry" : "");
    for (uint8_t index = 0; index < 2; ++index)
        SendDbListEntryToUnit(Live("Car2"), index, 0, 0, index < 1 ? "Entry" : "");
    std::string told;
    for (const uint8_t number : {0, 1, 2, 3, 3}) {
        PluginLines();
        Send(Padded(Report(131).U8(number), 12));
        told += HoldInOrder(PluginLines(), {"Car1, Ack message list"}) ? 'x' : '-';
    }
    EXPECT_EQ(told, "---x-");
}

TEST_F(Replies, SmallReportsBecomeLinesForTheClients) {
    const std::pair<UnitMessage, const char*> reports[] = {
        {Report(163).U32(9).U8(2).U8(7).bytes, "$ZPUPrintAck,Car1,9,510,3\n"},
        {Padded(Report(164).U16(1).U16(0).U16(300), 24), "$AirTimeResponse,Car1,300\n"},
        {BlankUnitMessage(211, 128), "$C,Car1,"},
        {Report(215).bytes, "$ZPU-Log-Ack,Car1\n"},
        {Report(230).Bytes("\1\2\3\4").bytes, "$ZPU-CHLIST-MSG-Ack,Car1,1,2,3\n"},
        {Report(230).U8(4).U8(0x85).U32(77).U32(86400).U32(360000).U32(720000).U32(3200).U8(45).U8(4).bytes,
         "$ZPU-List-Msg,Car1,4,5,1,77,02/01/70 00:00:00,0010000.00,00020000.00,9,3200,"},
        {Padded(Report(230).U8(4).U8(0x85).U32(77), 34), "$ZPU-List-Msg,Car1,4,5,1,77,01/01/00 00:00:00,"},
        {Padded(Report(158).U8(3).Text("Zone", 9), 24), "$K,Car1,5,Zone\n"},
        {Padded(Report(159).U8(3).Text("A\r\n$K", 9), 24), "$K,Car1,6,A  $K\nThere is no Entity with the name A  $K\n"},
        {Report(214).U16(0).bytes, "$ZPU-POWER,Car1,0,\n"}};
    for (const auto& [report, line] : reports) {
        Send(report);
        EXPECT_TRUE(HoldInOrder(ClientLines(), {line}));
    }
    EXPECT_EQ(Activity().linkState, kLinkPoweredOff);
    EXPECT_EQ(Commands(214), std::vector<UnitMessage>{BlankUnitMessage(214)});

    Send(Padded(Report(127).U8(4).Text("R1", 9), 24));
    EXPECT_EQ(ClientLines(), Texts{}) << "a route is no region";
    Send(Report(166).U8(2).U8(1));
    EXPECT_EQ(Commands(166), std::vector<UnitMessage>{Report(166).U8(2).U8(1).bytes});
}

TEST_F(Replies, TheOutputButtonAsksFirstAndThenSwitches) {
    SelectTrackInList(track);
    RunTrackCommand(1168);
    Send(Report(190).U16(0b110));
    const HWND window = FindUnitWindow(track, "SWITCHES");
    EXPECT_TRUE(!IsDlgButtonChecked(window, 1168) && IsDlgButtonChecked(window, 1170));

    RunTrackCommand(1168);
    for (int repeat = 0; repeat < 2; ++repeat) {
        Send(Report(190));
        EXPECT_EQ(Activity().outputs, 0b111);
    }
    const UnitMessage question = Report(190).bytes;
    EXPECT_EQ(Commands(190), (std::vector<UnitMessage>{question, Report(190).U16(0b111).bytes, question, question}));
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(Replies, AnOutputCountsAsSwitchedOnlyOnceTheUnitHasTheOrder) {
    Send(Report(190).U16(0));
    const auto confirm = [&] {
        Send(Report(190));
        return Activity().outputs;
    };
    const auto order = [&](bool on) { return SendNow(track, EngineOutputCommand(Activity(), on, false)); };
    ASSERT_TRUE(order(true) && order(false));
    EXPECT_EQ(confirm(), 1) << "the second still waits";
    RunTicks(2);
    EXPECT_EQ(confirm(), 0);

    QueueUnitMessage(EngineOutputCommand(Activity(), true, false), AckPattern(190), track);
    for (int send = 0; send < 2; ++send) {
        RunTicks(2);
        AdvanceClock(5000);
    }
    EXPECT_EQ(confirm(), 1);
    ASSERT_TRUE(order(false));
    EXPECT_EQ(confirm(), 1) << "that is the answer to the repetition";
    AdvanceClock(7000);
    RunTicks(2);
    EXPECT_EQ(confirm(), 0);
}

// Else a list or a route that is being sent to the unit would wait behind it.
TEST_F(Replies, EachPositionAnswersTheQuestionForIt) {
    for (const int sends : {2, 1, 0}) {
        QueueUnitMessage(BlankUnitMessage(kAskPositionType), AckPattern(kPositionType, 32), track);
        for (int send = 0; send < sends; ++send) {
            RunTicks(2);
            AdvanceClock(5000);
        }
        Send(Report(kPositionType).U32(++fix.time).U32(fix.latitude).U32(fix.longitude).U8(0).U8(0));
        EXPECT_TRUE(Activity().messageQueue.empty()) << sends;
    }
}

TEST_F(Replies, TheImmobilizerListsFollowTheReports) {
    const HWND window = CreateRegisteredDialog("IMMOBILIZER", gMainWindow);
    Send(Padded(Report(190).U8(0x81).U8(1), 16));
    EXPECT_EQ(ItemTexts(window, 2183), Texts{"Car1"});
    EXPECT_EQ(std::tuple(Activity().unitModel, Activity().outputs), std::tuple(3, 0x181));
    EXPECT_FALSE(FindDialog("SWITCHES4500"));
    ChooseRow(window, 2183, 0);
    ClickItem(window, 2181);
    RunTicks(2);
    Send(Report(190));
    EXPECT_TRUE(ItemTexts(window, 1069) == Texts{"Car1"} && ItemTexts(window, 2183).empty());
}

TEST_F(Replies, ADownloadEndsWhenAllIsAcknowledgedHoweverOften) {
    std::vector<GeoPoint> points;
    for (int point = 0; point < 30; ++point)
        points.push_back({fix.latitude + point * point, fix.longitude + 40000 * (point % 2)});
    std::vector regions = {MakeAlertRegion("Circle", 'C', CirclePoints(points[0], 100)),
                           MakeAlertRegion("Line", 'T', points), MakeAlertRegion("Shape", 'P', points)};
    const HWND window = CreateDialogParam("SELECTALERTLIST", gMainWindow, nullptr);
    for (const int list : {156, 181}) AddListRow(window, list, "Car1", track);
    SendDlgItemMessage(window, 156, LB_SETSEL, TRUE, 0);
    CheckDlgButton(window, 1168, true);
    const auto download = [&](uint32_t firstId) {
        for (AlertRegion& region : regions) {
            region.record.creationTime = firstId + region.record.shape;
            BuildUnitAlertConfigCommand(track, region);
        }
    };
    download(100);  // which is still under way
    Activity().entityDownloadPending = 3;
    for (const char shape : {'C', 'T', 'P'}) Activity().entityDownloadList.push_back({"", uint32_t(shape)});
    download(0);

    Send(Padded(Report(127).U8(1).Text("Circle", 9).U32('X'), 24));
    EXPECT_EQ(Activity().regionsAcked, 0) << "of an earlier download";

    std::string counters;
    while (!Activity().messageQueue.empty()) {
        ASSERT_TRUE(IsWindow(window));
        counters = ItemTexts(window, 181).at(FindRowByData(GetDlgItem(window, 181), track));
        const std::string answer = UnitAnswer(UnitMessageView(Activity().messageQueue[0].message).bytes(), {});
        const size_t waiting = Activity().messageQueue.size();
        for (int repeat = 0; repeat < 2; ++repeat) Send(answer);
        ASSERT_EQ(Activity().messageQueue.size(), waiting - 1);
    }
    EXPECT_EQ(counters, "Car1\t1/1\t2/2\t56/60");
    EXPECT_TRUE(!IsWindow(window) && Activity().entityDownloadPending == 0);
}

TEST_F(Replies, ALockedVehicleStandsOnceInTheLockList) {
    const HWND window = CreateRegisteredDialog("LOCKLIST", gMainWindow);
    for (const char* name : {"njpi328", kLockRegionName, kLockRegionName}) {
        EXPECT_EQ(ItemTexts(window, 155).size(), Activity().regionLock);
        Send(Padded(Report(127).U8(1).Text(name, 9), 24));
    }
    EXPECT_EQ(ItemTexts(window, 155), Texts{"Car1"});
    for (const char* deleted : {kLockRegionName, ""}) {
        const HWND own = ShowAlertPopup(track, "ALARMWATCH"), newer = ShowAlertPopup(Live("Car2"), "ALARMWATCH");
        Send(Padded(Report(119).U8(*deleted != 0).Text(deleted, 9), 20));
        EXPECT_EQ(ItemTexts(window, 155), Texts{});
        EXPECT_TRUE(!IsWindow(own) && IsWindow(newer)) << deleted;
    }
}

TEST(LinkWait, TheLastAcknowledgementReleasesTheUnit) {
    StandInUnit unit;
    RunningProgram program;
    const int track = StartOwnVehicle(unit);
    gLinkWait = {gMainWindow, 5};
    for (const uint8_t number : {4, 5}) {
        EXPECT_TRUE(gTrackActivity[track].IsActive());
        unit.Send(Report(135).U16(number).bytes);
        unit.Run();
    }
    EXPECT_FALSE(gTrackActivity[track].IsActive() || gLinkWait.window);
}

}  // namespace

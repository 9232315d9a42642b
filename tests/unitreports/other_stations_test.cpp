// Units' answers reach every station. Those to another one open, fill and close no window here.
#include <gtest/gtest.h>

#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "platform/window.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/operator_windows.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"

namespace {

using OtherStations = ReportingUnit;

const struct {
    const char* window;
    int type;
    const char* body;
} kAnswers[] = {
    {"ZPUCONFIG", 103, "01 01 01 01 @18 05 @46"},
    {"ZPUVREMCONFIG", 103, "01 01 01 01 @44"},
    {"Q57CONFIG", 103, "01 @34"},
    {"SMSSETTINGS", 107, "'111 @126"},
    {"PHONECTL", 107, "'111 @126"},
    {"GPSHELTH", 115, "01 00 00 00 01 @84"},
    {"DRIVERCONTROL", 117, "@33 19 05 @48"},
    {"DRIVERCONTROL", 197, "19 A5 05 @38"},
    {"SMSSETTINGS", 141, "D2 04 '+155 @42"},
    {"GPRSSETTINGS", 141, "D2 04 '+155 @134"},
    {"POSITIONHISTORY", 143, "@26 05 @30 05 @54"},
    {"MPTCTL", 145, "B1 04 @18"},
    {"PHONESETUP", 161, "58 02 1E 00"},
    {"CDPDSETTINGS", 162, "0A 00 00 01 @26"},
    {"AIRTIMEUSAGEREAD", 164, "05 00 @24"},
    {"MAP27SETTINGS", 189, "D2 04 05 @26"},
    {"TETRASETTINGS", 189, "D2 04 05 @26"},
    {"INPUTSETTINGS", 191, "03 40 04 00"},
    {"INMARSATSETTINGS", 192, "07 01 5A 00"},
    {"ZPUINMARSATSET", 192, "07 01 5A 00"},
    {"ZPUKTZMODEMSET", 203, "0F 01 2C 01"},
    {"TEMPCONFIG", 232, "20 @32"},
    {"TEMPHUMICONFIG", 232, "10 @28"},
    {"ENGINECONFIG1708", 234, "50 05 @40"},
    {"ENGINECONFIG1939", 234, "50 05 @44"},
    {"PT1000CONFIG", 236, "E8 03"},
    {"HM1500CONFIG", 236, "E8 03 2C 01"},
    {"EXTERNALDEVICE", 235, "07 00"},
    {"EXTERNALDEVICE4000", 235, "07 01 09 07"},
};

// Which pages it has, and what stands in their fields.
std::string ContentOf(HWND window) {
    std::string content;
    for (const HWND child : ChildWindows(window)) {
        const HWND parent = GetParent(child);
        const int id = GetDlgCtrlID(child);
        content += std::to_string(id) + '=' + GetWindowText(child) + (IsDlgButtonChecked(parent, id) ? " on" : "");
        for (const std::string& item : ItemTexts(parent, id)) content += ';' + item;
        content += '\n';
    }
    return content;
}

}  // namespace

TEST_F(OtherStations, GetAnswersThatLeaveTheWindowsHereAlone) {
    WriteTextLines("devices.lst", {"Printer 1", "GPS", "Scale 7"});
    WriteTextLines("devices4000.lst", {"Printer 1", "GPS", "Scale 7"});
    gTrackActivity[Live("Car2")].awaited.questions.set();  // the answer of one vehicle is not that of another
    for (const auto& [name, type, body] : kAnswers) {
        SCOPED_TRACE(Format("%s %d", name, type));
        const std::string answer = AssembleMessage(type, body);
        Activity().awaited = {};
        Send(answer);
        EXPECT_FALSE(FindDialog(name));

        // It asks by itself when it opens.
        const HWND window = OpenUnitWindow(track, name);
        Settle();
        Activity().awaited = {};
        const std::string before = ContentOf(window);
        Send(answer);
        EXPECT_EQ(ContentOf(window), before);
        Activity().awaited.questions.set();
        Send(answer);
        EXPECT_NE(ContentOf(FindDialog(name)), before) << "but ours is shown";
        CloseWindowsOfOperator();
        Send(answer);
        EXPECT_FALSE(FindDialog(name)) << "one question, one answer";
    }
}

TEST_F(OtherStations, GetAnswersAlsoBehindAnOrderFromHere) {
    // The inputs are to report nothing, so the order is all zeros.
    const HWND settings = OpenUnitWindow(track, "INPUTSETTINGS");
    WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
    ClickItem(settings, IDOK);
    Send(Report(191));
    Send(Padded(Report(191), 14));
    EXPECT_FALSE(FindDialog("INPUTSETTINGS"));

    Activity().awaited.questions.set(237);
    Send(Padded(Report(237), 22));
    SetDlgItemText(FindDialog("MICROBURSTCONFIG"), 2079, "2125550111");
    ClickItem(FindDialog("MICROBURSTCONFIG"), 226);
    Send(Padded(Report(237), 22));
    EXPECT_FALSE(FindDialog("MICROBURSTCONFIG"));
    TakeNote();
    Send(Padded(Report(237), 22));
    EXPECT_EQ(TakeNote(), "") << "nothing has been sent since";

    SelectTrackInList(Live("Car2"));
    const HWND ofOther = OpenUnitWindow(Live("Car2"), "MICROBURSTCONFIG");
    Activity().awaited.questions.set(237);
    Send(Padded(Report(237), 22));
    EXPECT_EQ(FindDialog("MICROBURSTCONFIG"), ofOther) << "the operator is busy with another vehicle";
}

TEST_F(OtherStations, GetTheAcknowledgementsOfTheirOwnTexts) {
    QueueTextMessage(track, BuildOneLineMessage("Come back"), true);
    const uint8_t number = gUnitMessageNumber - 1;
    TakeNote();
    for (const uint8_t acknowledged : {uint8_t(number + 7), number}) {
        Send(Report(133).U8(acknowledged).U8(0));
        EXPECT_EQ(TakeNote() == "The message was received successfully !!!", acknowledged == number);
    }
}

TEST(TextsOfTwoStations, BeginWithDifferentNumbers) {
    std::set<int> numbers;
    for (int station = 0; station < 2; ++station) {
        RunningProgram program;
        numbers.insert(gUnitMessageNumber);
        AdvanceClock(1000);
    }
    EXPECT_EQ(numbers.size(), 2u);
}

TEST_F(OtherStations, FollowAVehicleAloneWhoseMessagesStillCountHere) {
    Activity().lineBlocked = true;
    Activity().lastEventCode = 0;
    program->server.SendEvent(program->Vehicle("Car1"), UnitEventReport(0, 15, "", fix));
    EXPECT_TRUE(TickUntil([&] { return Activity().lastEventCode == 15; }));
}

TEST_F(OtherStations, SwitchTheOutputsOfAVehicleThatIsInactiveHere) {
    Activity().outputsKnown = true;
    StopTrack(track);
    program->server.SendUnitMessage(program->Vehicle("Car1"), UnitMessageView(BlankUnitMessage(kOutputsType)).bytes());
    EXPECT_TRUE(TickUntil([&] { return !Activity().outputsKnown; }));
}

TEST_F(OtherStations, AreToldOfAVehicleThatIsNotSetUpOnceInHalfAMinute) {
    int told = 0;
    for (int second = 0; second < 40; ++second) {
        program->server.SendUnitMessage({.name = "Van"}, UnitMessageView(BlankUnitMessage(kHelloType)).bytes());
        program->server.SendUnitMessage(program->Vehicle("Car1"), UnitMessageView(BlankUnitMessage(210, 12)).bytes());
        RunFor(1000, 250);
        told += TakeNote() == "ZPU Van is found, but not set up";
    }
    EXPECT_EQ(told, 2);
}

TEST_F(OtherStations, GetAnswersAlsoLongAfterAQuestionFromHere) {
    WriteTextLines("messages", {"0,Loaded"});
    const UnitMessage page = Padded(Report(151).U8(0).U8(1).U32(fix.time), 126);
    const std::string inputs = AssembleMessage(191, "03 40 04 00");
    for (const bool late : {false, true}) {
        SendShortUnitCommand(track, kInputSettingsType);
        AskMessagePage(track, 0);
        RunFor(late ? 305'000 : 60'000, 10'000);
        Send(page);
        Send(inputs);
        for (const char* name : {"MESSAGELIST", "INPUTSETTINGS"}) EXPECT_EQ(FindDialog(name) != nullptr, !late) << name;
        CloseWindowsOfOperator();
    }
}

// They would be requested once for every station, over the air.
TEST_F(OtherStations, GetPagesThatAreNotGoneOnWithHere) {
    WriteTextLines("messages", {"0,Loaded"});
    const HWND events = OpenUnitWindow(Live("Car2"), "EVENTLIST");
    const auto page = [&](uint8_t type, size_t length, uint8_t count) {
        UnitMessage report = BlankUnitMessage(type, length);
        report[10] = count;
        for (size_t at = 12; at + 4 <= length; at += 4) PutField<uint32_t>(report, at, fix.time);
        return report;
    };
    Settle();
    for (const uint8_t type : {120, 129, 146, 150}) Commands(type);
    for (const UnitMessage& answer :
         {page(149, 124, 8), page(149, 12 + 17 * 28, 17), page(149, 14 + 17 * 36, 17), page(151, 126, 0),
          page(136, 124, 8), page(122, 120, 9), page(117, 48, 1), page(199, 42, 1), page(233, 14, 0)}) {
        SCOPED_TRACE(int(answer[0]));
        Send(answer);
        for (const uint8_t type : {120, 129, 146, 150}) EXPECT_TRUE(Commands(type).empty()) << int(type);
        for (const char* name :
             {"MESSAGELIST", "ZPUREGIONSTATUS", "INPUTSTATUS", "INPUT4000STATUS", "TEMPLOG", "FETCHFINISH"})
            EXPECT_FALSE(FindDialog(name)) << name;
        EXPECT_TRUE(ItemTexts(events, 155).empty());
    }
}

TEST_F(OtherStations, GetAcknowledgementsThatCloseNoWindowHere) {
    for (const auto& [type, name] : {std::pair{232, "TEMPCONFIG"},
                                     {234, "ENGINECONFIG1708"},
                                     {236, "HM1500CONFIG"},
                                     {190, "SWITCHES"},
                                     {237, "MICROBURSTCONFIG"}}) {
        const HWND window = OpenUnitWindow(track, name);
        Activity().awaited = {};
        Send(Padded(Report(type), type == 237 ? 22 : 10));
        EXPECT_TRUE(IsWindow(window)) << name;
    }
}

TEST_F(OtherStations, ReadTheEngineAndTheTemperaturesForThemselves) {
    const UnitMessage readings = Padded(Report(234), 32),
                      log = Padded(Report(233).U16(0).U16(0x81).U32(86400).U16(-5), 20);
    Send(readings);
    EXPECT_FALSE(FindDialog("ENGINESTATUS"));
    Activity().awaited.questions.set();
    Activity().awaited.engineReadings = true;
    for (int repeat = 0; repeat < 2; ++repeat) {
        Send(readings);
        Send(log);
    }
    EXPECT_EQ(ItemTexts(FindDialog("ENGINESTATUSMAIN"), 155).size(), 1u);
    EXPECT_EQ(ItemTexts(FindDialog("TEMPLOG"), 155).size(), 1u);
}

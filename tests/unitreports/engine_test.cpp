// Engine data and temperatures, from their bytes to track, windows, files and clients.
#include "base/files.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/process.h"
#include "samples/standin/lorry.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/subclass.h"
#include "shell/windows/chosen_track.h"
#include "tests/support/reporting_unit.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "unitreports/events/event_codes.h"

namespace {

struct Engine : ReportingUnit {
    ByteWriter& Sample(ByteWriter& report, uint8_t code, uint16_t rpmWord = 1500) {
        return report.U32(fix.latitude)
            .U32(fix.longitude)
            .U32(fix.time)
            .U8(80)
            .U8(45)
            .U8(code)
            .U8(-3)
            .U16(rpmWord)
            .U32(12345);
    }
    ByteWriter Event(uint8_t code, uint16_t rpmWord = 1500) {
        ByteWriter report = Report(234);
        return Sample(report, code, rpmWord);
    }
    ByteWriter Block(uint8_t key) {
        return Report(231).U32(fix.time).U32(0).U32(fix.latitude).U32(fix.longitude).U8(80).U8(45).U32(0).U8(key);
    }
    // The top row, behind the vehicle and the time.
    std::string Top(const std::string& page) {
        const Texts rows = ItemTexts(FindDialog(page), 155);
        return rows.empty() ? "" : rows[0].substr(rows[0].find('\t', 5) + 1);
    }
    bool Moved() { return Activity().CurrentFix().time == fix.time; }
};

TEST_F(Engine, EarlyEventsAreAcknowledgedAndShownWhenWanted) {
    Send(Event(1));
    EXPECT_EQ(Commands(234), std::vector<UnitMessage>{Report(234).U32(fix.time).U16(1).bytes});
    EXPECT_FALSE(Moved() || FindDialog("ENGINESTATUS"));

    Activity().awaited.engineReadings = true;
    Send(Padded(Event(0, 0x4000 | 900).U8(0xF0), 36));
    EXPECT_TRUE(Moved() && Commands(234).empty());
    EXPECT_TRUE(Top("ENGINESTATUSMAIN").starts_with("\t12.3 (K.)\t80 (KM)\t")) << Top("ENGINESTATUSMAIN");
    EXPECT_EQ(Top("ENGINESTATUSRPM"), "\t-3\t900");
    EXPECT_EQ(Top("ENGINESTATUSGENERAL"), "\t\t0\t100");

    ClickItem(FindDialog("ENGINESTATUS"), 1168);
    EXPECT_TRUE(gSettingsChanged);
    gDistanceUnit = 'M';
    Send(Event(1));
    EXPECT_TRUE(Top("ENGINESTATUSMAIN").starts_with("Speeding \t7.7 (M.)\t50 (MPH)\t"));
}

TEST_F(Engine, LaterEventsAreRecordedOrFillAllPages) {
    gShowEngineEvents = gDateOrderAmerican = 1;
    const ByteWriter hot = Event(20).U8(0x0A).U8(0x85).U8(6).U8(0).Bytes("\1\2\3\4\5\6\7\x88").U8(100).U8(-40);
    Send(hot);
    EXPECT_EQ(Top("ENGINESTATUSBRAKELINING"), "1\t2\t3\t4\t5\t6\t7\t8");
    EXPECT_EQ(Top("ENGINESTATUSLIQUID"), "212\t\t\t\t-40\t");
    EXPECT_EQ(Top("ENGINESTATUSBRAKE"), "1\t0\t5\t6");
    EXPECT_EQ(Top("ENGINESTATUSGENERAL"), "\t\t66");
    EXPECT_TRUE(HoldInOrder(PluginLines(), {"Engine Event:Car1,Engine Hot ,", "\tEngine Hot \t12.3", "\t1\t0\t5\t6"}));
    EXPECT_TRUE(HoldInOrder({Log()}, {"Engine Hot ", "New Engine Event Msg2"}));

    gEventManagement[1] = 0x10;
    Send(hot);
    Send(Padded(Event(87), 112));
    EXPECT_EQ(ItemTexts(FindDialog("ENGINESTATUSMAIN"), 155).size(), 1u);
    EXPECT_TRUE(HoldInOrder(ReadTextLines(FindFiles("eventMessage-*").at(0)).value(),
                            {"\t22\t", "Engine Hot ", "Susp Refusal "}));
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"$EngineReading,Car1,", ",12345,22.2,90,-3,1500,N,SuspRefusal,"}));

    Commands(234);
    fix.time |= 0x80000000;
    Send(Padded(Event(20, 0x4000), 112));
    EXPECT_EQ(Commands(234).size(), 1u);
    EXPECT_EQ(ClientLines(), Texts{});
}

TEST_F(Engine, FaultsAndReadings) {
    gShowEngineFaults = gAutoShowEngineReadings = 1;
    Send(Padded(Event(128, 0x8000 | 700).U16(0xEB05), 38));
    EXPECT_TRUE(Top("ENGINEFAULT").starts_with("-3\t700\tY\t128\t261\t5\tP\tY\t")) << Top("ENGINEFAULT");
    EXPECT_EQ(Commands(234), std::vector<UnitMessage>{Report(234).U32(fix.time).U16(0x6B05).bytes});
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"$EngineFault,Car1,", ",12345,22,90,-3,700,Y,128,261,5,P,Y"}));

    ByteWriter readings = Report(234).U8(3).U8(0);
    for (int sample = 0; sample < 3; ++sample) {
        ++fix.time;
        fix.latitude += 2000;
        Sample(readings, 0);
    }
    for (const size_t length : {12, 79, 78}) Send(Padded(length == 12 ? Report(234) : readings, length));
    EXPECT_EQ(Commands(234), std::vector<UnitMessage>{Report(234).U32(fix.time - 2).U16(0).bytes});
    EXPECT_EQ(ItemTexts(FindDialog("ENGINESTATUSRPM"), 155).size(), 3u);
    EXPECT_TRUE(Moved());

    for (const int shown : {1, 0}) {
        gAutoShowEngineReadings = shown;
        DestroyWindow(FindDialog("ENGINESTATUS"));
        Activity().awaited.engineReadings = true;
        Send(Padded(readings, 78));
        EXPECT_EQ(bool(FindDialog("ENGINESTATUS")), bool(shown));
        Send(Padded(Event(0), 46));
        EXPECT_EQ(ItemTexts(FindDialog("ENGINESTATUSBRAKE"), 155).size(), 1u)
            << "the answer to the operator's question";
    }
}

int gAreasDrawn = 0;
LRESULT NoteDrawnAreas(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    gAreasDrawn += message == WM_DRAWITEM;
    return CallSavedWindowProc(window, NoteDrawnAreas, message, wParam, lParam);
}

TEST_F(Engine, TemperaturesComeWithPositions) {
    Send(Block(0).U8(1).U16(-185));
    EXPECT_TRUE(Moved() && Activity().sensorDisplay == 1);
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"$Temperature,Car1,", ",-18.5,"}));

    ByteWriter many = Block(1).U8(9);
    for (int sensor = 1; sensor <= 9; ++sensor) many.U16(sensor << 10 | ((-5 * sensor) & 0x3FF));
    Send(many);
    Send(Block(1).U8(2).U16(0));
    EXPECT_TRUE(HoldInOrder(ClientLines(), {",-0.5;-1.0;-1.5;-2.0;-2.5;-3.0;-3.5,"}));
    EXPECT_EQ(Activity().temperatures[6].aux2, 7);

    Send(Block(1).U8(2).U16(2 << 10 | 42).U16(5 << 10 | 43));
    EXPECT_TRUE(Activity().temperatures[1].value == 4.2 && Activity().temperatures[4].value == 4.3);
    EXPECT_EQ(Activity().temperatures[0].value, kNoTemperature) << "the first sensor tells nothing";

    const HWND areas = CreateRegisteredDialog("REFHEBAREA", gMainWindow, track);
    gTemperatureNames[0] = "Front";
    Send(Block(2).U8(1).U16(1 << 10 | 42).U8(65).U8(0));
    EXPECT_TRUE(Activity().temperatures[0].value == 4.2 && Activity().temperatures[0].aux1 == 65);
    EXPECT_EQ(Activity().temperatures[1].value, kNoTemperature);
    EXPECT_EQ(Commands(231).size(), 1u);
    EXPECT_NE(GetActiveWindow(), areas);
    Screenshot(areas, "refrigerated-areas");

    SubclassWindow(areas, NoteDrawnAreas);
    gAreasDrawn = 0;
    gTempSensorCount = 7;
    Send(UnitEventReport(kTemperatureClass, kHeat, "1:9", fix));
    RunTicks();
    EXPECT_GT(gAreasDrawn, 0) << "with the reading that has raised the alarm";
    EXPECT_TRUE(GetDlgItemText(gSensorStatusPanel, 1272).starts_with("9.00"));
}

TEST_F(Engine, TheLorryAnswersTheButtonsForItsLogAndItsEngine) {
    Send(Report(233).U16(0).U16(0x81).U32(86400).U16(-5));
    Send(Report(233).U16(0).U16(0x82).U32(86400).U16(-5));
    EXPECT_EQ(ReadWholeFile("Car1Temp.log"), "02/01/70  0:00:00 ;-0.5\r\n");
    EXPECT_FALSE(FindDialog("TEMPLOG")) << "nobody has asked";

    StandInTrack& lorry = program->Vehicle("Car1");
    lorry.silent = false;
    lorry.unit.isLorry = true;
    lorry.unit.fix = fix;
    SelectTrackInList(track);
    for (const int button : {1120, 1123}) RunTrackCommand(button);
    ASSERT_TRUE(TickUntil([] { return FindDialog("ENGINESTATUS") != nullptr; }));
    EXPECT_EQ(ItemTexts(FindDialog("TEMPLOG"), 155).size(), 24u);
    Send(LorryTemperatureReport(fix));
    EXPECT_NEAR(Activity().temperatures[1].value, -18.5, 1.6);
    for (const char* name : {"TEMPLOG", "ENGINESTATUS"}) Screenshot(FindDialog(name), name);

    const auto& started = RecordStartedPrograms();
    ClickItem(FindDialog("TEMPLOG"), 175);
    ASSERT_EQ(started.size(), 1u);
    EXPECT_TRUE(started[0].back().ends_with("/Car1Temp.log")) << started[0].back();
}

}  // namespace

// Temperatures, engine data, distances and payments, as the clients and the plug-ins get them.
#include <gtest/gtest.h>

#include <numeric>

#include "base/byte_writer.h"
#include "integration/clients/engine_lines.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "integration/plugins/temperatures.h"
#include "model/options.h"
#include "platform/file.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/db_client.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"

namespace {

using Lines = std::vector<std::string>;

constexpr uint32_t kTime = 1709647629;                          // 5 March 2024, 14:07:09
constexpr int32_t kLatitude = 11544550, kLongitude = 12522000;  // 32 04 05.5 north, 34 47 east

TEST(MeasurementLines, HaveTheirFields) {
    LoggedInProgram program;
    DbClient client, stranger;
    client.LogIn();
    const int car = Live("Car1");
    gTrackActivity[car].heading = 45;
    gDistanceUnit = 'M';
    const auto states = [] { return ByteWriter{BlankUnitMessage(226)}; };

    ReportTemperatureToDb(car, kTime, std::vector{1.0, 2.5, -3.0}, "cold");
    ReportTemperatureValueToDb(car, kTime, 4, "");
    ReportTemperatureLogToDb(car, {1, 2, 3, 65535});
    ReportAnalogToDb(car, std::vector{1.5f, 12.f}, kTime, kLatitude, kLongitude, 10, 7);
    ReportAnalogToDb(car, {}, kTime, kLatitude, kLongitude, 10, 7);
    ReportFuelTaxToDb(car, states().U8(1).U8(0).bytes);
    ReportFuelTaxToDb(car, states().U8(0).U8(200).Bytes("NY").U32(12).Bytes("$,").U32(3).Bytes("NJ").bytes);
    ReportDatedFuelTaxToDb(car, states().U8(3).U8(1).U16(kTime / 86400).Bytes("NY").U32(12).bytes);
    ByteWriter payment{BlankUnitMessage(211)};
    payment.U16(3).U32(kTime).U32(kLatitude).U32(kLongitude).U32(2500).F64(3200).Text("4580", 20).Text("a,b", 70);
    ReportCRecordToDb(car, payment.U8(8).U8(9).bytes);
    ReportCrystalPointToDb(kLatitude, kLongitude, 500, 3);
    ReportBinFileToDb("Car1bin.txt", 2);
    EXPECT_EQ(
        client.TakeLines(),
        (Lines{"$Temperature,Car1,030524140709,1.0;2.5;-3.0,cold", "$Temperature,Car1,030524140709,4.0,",
               "$TemperatureLog,Car1,1,2,3,65535",
               "$Analog,Car1,0320405.50,00344700.00,10030524140709,7,,,,,,1.50;12.00,45",
               "$Analog,Car1,0320405.50,00344700.00,10030524140709,7,,,,,,,45", "$FuelTax,Car1,1,No States in ZPU",
               "$FuelTax,Car1,0,NY,12,\\d\\c,3,", "$DatedFuelTax,Car1,1,240305,NY,12,",
               "$C,Car1,0320405.50,00344700.00,030524140709,,,,,,25,1,4580,a\\cb,8,9,2.00,3",
               "$CRYSTAL,2,3,0320405.50,00344700.00,500", "$CAS,BIN," + GetCurrentDirectory() + "\\,Car1bin.txt,2,2"}));
    EXPECT_EQ(stranger.TakeLines(), Lines{});
}

TEST(MeasurementLines, ConvertEachItemOfAnEngineReading) {
    LoggedInProgram program;
    DbClient client;
    client.LogIn();
    const EngineSample sample{Live("Car1"), kLatitude, kLongitude, kTime, 1234, 36, 90, -2, 1500, true};
    const std::string head = ",Car1,0320405.50,00344700.00,030524140709,,,,,,1234,";

    EngineReading reading{sample, 1};
    std::iota(reading.values.begin(), reading.values.end(), 0);  // each item is its own number
    reading.eightBytes = {1, 2, 3, 4, 5, 6, 7, 8};
    reading.secondTime = kTime + 1;
    ReportEngineReadingToDb(reading);
    EXPECT_EQ(client.NextLine(),
              "$EngineReading" + head +
                  "10.0,90,-2,1500,Y,Speeding,,9,10,14,15,16,17,18,19,20,1,2,3,4,5,6,7,8,22,23,24,25,26,"
                  "108,28,5.8,30,31,-8,33,136,1.8,72,-249.7,1,195,41,42,43,44,5,7,23,48,49,50,408,52,53,"
                  "54,55,13,57,58,59,60,122,124,63,64,65,66,536,544,552,560,71,72,030524140710");

    reading = {sample, 200};
    reading.values[27] = 25;
    ReportEngineReadingToDb(reading);
    const std::string line = client.NextLine();
    EXPECT_NE(line.find(",Unknown,,0,0,0,0,0,0,0,0,0,,,,,,,,,0,0,0,0,0,172,"), line.npos) << line;
    EXPECT_TRUE(line.ends_with(",0,"));

    ReportEngineFaultToDb({sample, 128, 110, 3, true, false});
    EXPECT_EQ(client.NextLine(), "$EngineFault" + head + "10,90,-2,1500,Y,128,110,3,P,N");
}

TEST(MeasurementTables, ReachThePlugins) {
    InstallPlugin("Refrigerator");
    InstallPlugin("Tow");
    LoggedInProgram program;
    TakePluginCalls();
    const int car = Live("Car1");
    std::vector<PluginTempStatus> sensors;
    for (uint32_t sensor = 1; sensor <= 15; ++sensor) sensors.push_back({sensor, sensor * -1.5, 40});

    ShowTempStatus(car, sensors);
    EXPECT_TRUE(SetTempHumiRange(car, std::vector<PluginTempRange>(15, {2, -18, 4.5, 0, 0})));
    EXPECT_EQ(TakePluginCalls(),
              (Lines{"Refrigerator ShowTempStatus Car1 7 7 -10.5", "Tow ShowTempStatus Car1 7 7 -10.5",
                     "Refrigerator SetTempHumiRange Car1 15 2 -18.0 4.5"}));
    gPluginTable.erase(gPluginTable.begin());
    EXPECT_FALSE(SetTempHumiRange(car, {}));
    ShowTempHumiStatus(car, std::span(sensors).first(2));
    ShowTempHumiRegions("Car1");
    ShowTruckLine("Car1,12");
    EXPECT_EQ(TakePluginCalls(), (Lines{"Tow ShowTempHumiStatus Car1 2 1 -1.5 40", "Tow ShowTempHumiRegions Car1 7 0",
                                        "Tow ShowTruckLine Car1,12"}));
}

struct BothRangePlugins {
    BothRangePlugins() {
        InstallPlugin("Bractoni");
        InstallPlugin("Refrigerator");
    }
};
struct SensorLimits : BothRangePlugins, CommandedFleet {};

TEST_F(SensorLimits, ReachOnePluginWhenSentAndTheOtherWhenTheUnitHasThem) {
    constexpr int kSendButton = 226;
    const auto send = [&](const char* window, const char* report) {
        Report(car, 232, report);
        TakePluginCalls();
        ClickItem(FindUnitWindow(car, window), kSendButton);
        TakeSent();
        return TakePluginCalls("SetTempHumiRange");
    };
    EXPECT_EQ(send("TEMPHUMICONFIG", "10 00 1B AC 50 00 14 00 05 06 0F 10 5A 28 0A 0B 1E 1F"),
              (Lines{"Refrigerator SetTempHumiRange Car1 1 0 2.0 8.0", "Bractoni SetTempHumiRange Car1 1 1 2.0 8.0"}));
    EXPECT_EQ(send("TEMPCONFIG", "10 00 5B 10 2B 00 C9 FF 05 06 0F 10"),
              Lines{"Bractoni SetTempHumiRange Car1 1 1 -5.5 4.3"});
}

}  // namespace

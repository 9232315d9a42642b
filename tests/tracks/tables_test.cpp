// The track tables, the natural order of names and the texts that name a track's source.
#include <gtest/gtest.h>

#include <algorithm>

#include "base/natural_order.h"
#include "tests/support/tracks.h"
#include "tracks/link.h"
#include "unitcomm/ports/port_table.h"

TEST(TrackTables, NamesAreFoundExactlyButAddedOnceInAnyCase) {
    const int live = AddTrack("Van", kGatewayTrack, kGatewaySource), replay = AddTrack("Van", kHistoryTrack, -1);
    EXPECT_EQ(AddTrack("VAN", kGatewayTrack, kGatewaySource), live);
    EXPECT_EQ(FindTrackByName("VAN", kGatewayTrack), -1);
    EXPECT_EQ(FindTrackByName("Van", kGatewayTrack), live);
    EXPECT_EQ(FindTrackByName("Van", kHistoryTrack), replay);
    EXPECT_EQ(FindVehicle("vAN"), live);

    const int cut = AddTrack("A name of twenty one.", kGatewayTrack, kGatewaySource);
    EXPECT_EQ(AddTrack("A name of twenty one.", kGatewayTrack, kGatewaySource), cut);
    EXPECT_EQ(gTracks[cut].name, "A name of twenty");
}

TEST(TrackTables, IndexStaysSortedThroughGrowthAndRenaming) {
    for (int i = 0; i < 300; ++i)
        AddTrack((i % 3 ? "Car" : "\xE0") + std::to_string(i * 7919 % 1000), kGatewayTrack, -1);
    // The name lies in the table that grows.
    for (int i = 0; i < 300; ++i) AddTrack(gTracks[i].name, kHistoryTrack, -1);
    RenameTrack(5, "Bus");
    EXPECT_TRUE(std::ranges::is_sorted(gTrackNameIndex, {}, [](int track) { return gTracks[track].name; }));
    for (int track = 0; track < 600; ++track)
        EXPECT_EQ(FindTrackByName(gTracks[track].name, gTracks[track].kind), track);
}

TEST(TrackTables, OnlyAnInactiveTrackWithASourceIsStartedAnew) {
    const int track = AddTrack("Van", kGatewayTrack, kGatewaySource);
    gTrackActivity[track].messageQueue.emplace_back();
    AddTrack("Van", kGatewayTrack, 3);
    EXPECT_EQ(gTrackActivity[track].sourcePort, kGatewaySource);
    EXPECT_EQ(gTrackActivity[track].messageQueue.size(), 1u);

    StopTrack(track);
    EXPECT_FALSE(gTrackActivity[track].historyRecording);
    AddTrack("Van", kGatewayTrack, 3);
    EXPECT_EQ(gTrackActivity[track].sourcePort, 3);
    EXPECT_TRUE(gTrackActivity[track].historyRecording);
    EXPECT_TRUE(gTrackActivity[track].messageQueue.empty());

    const int replay = AddTrack("Van", kHistoryTrack, kGatewaySource);
    EXPECT_FALSE(gTrackActivity[replay].IsActive());
    WriteHistory("Van", {});
    AddTrack("Van", kHistoryTrack, kGatewaySource);
    EXPECT_TRUE(gTrackActivity[replay].IsOnLine());
    EXPECT_FALSE(gTrackActivity[replay].historyRecording);
}

TEST(TrackTables, LookUpsByUnitAndDriverPassOverReplays) {
    AddTrack("Old", kHistoryTrack, -1);
    const int track = AddTrack("Van", kGatewayTrack, -1);
    gTracks[track].unitId = "Ab12";
    gTrackActivity[0].driverName = gTrackActivity[track].driverName = "Dana";
    EXPECT_EQ(FindTrackByUnitNumber("0"), track);
    EXPECT_EQ(FindTrackByUnitNumber("none"), -1);
    EXPECT_EQ(FindTrackByDriverNumber("0,rest"), track);
    EXPECT_EQ(FindTrackByDriverName("DANA"), track);
    EXPECT_EQ(FindGatewayTrackByUnitId("aB12"), track);
}

TEST(TrackTables, StoppingFreesThePortThatTheTrackHad) {
    for (const auto& [kind, model] : {std::pair{kGpsTrack, '\0'}, {kDataLinkTrack, 'R'}, {kDataLinkTrack, 'a'}}) {
        const int track = AddTrack("Unit", kind, 2);
        gTracks[track].subKind = model;
        gPortLines[2].lineState = kPortCarriesData;
        StopTrack(track);
        EXPECT_EQ(gPortLines[2].lineState, kPortFree);
        EXPECT_FALSE(gTrackActivity[track].IsActive() || gTrackActivity[track].IsOnLine());
        StopTrack(track);  // now without a port
    }
}

TEST(TrackSource, IsNamedByKindModelAndLink) {
    const struct {
        char kind, model, link;
        const char* text;
    } cases[] = {{'F', 0, 0, "History"},
                 {'G', 0, 0, "Com1-NMEA 183"},
                 {'T', 0, 0, "Automatic"},
                 {'T', 0, 'V', "U7-VarIP 42"},
                 {'T', 0, 'P', ""},
                 {'D', '?', 0, "Remote"},
                 {'D', 's', 'P', "U7-GSM 0521"},
                 {'D', 's', 'k', "U7-MPT1327  42"},
                 {'D', 's', 'V', "ZPU-VarIP 42"},
                 {'D', 'a', 0, "Torvi 3456"},
                 {'D', 'b', 0, "Benefon -SMS 123456"}};
    gPortSetup[0] = {kDeviceNmea, uint32_t(DeviceKindIndex(kDeviceNmea)), 4800};
    TrackRecord& record = gTracks[AddTrack("Van", kGatewayTrack, -1)];
    record.unitId = "U7", record.unitNumber = 42, record.address = "0521", record.unitText = "123456";
    for (const auto& c : cases) {
        record.kind = c.kind, record.subKind = c.model, record.linkType = c.link;
        EXPECT_EQ(DescribeTrackSource(record), c.text);
    }
}

TEST(NaturalOrder, SplitsAndComparesTrailingNumbers) {
    const std::pair<const char*, std::array<size_t, 3>> splits[] = {{"Van12", {3, 3, 2}}, {"Car-007", {3, 3, 4}},
                                                                    {"T0100", {1, 2, 3}}, {"Bus", {3, 3, 0}},
                                                                    {"000", {0, 3, 0}},   {"", {}}};
    for (const auto& [text, parts] : splits) {
        const NumericSuffix split = SplitNumericSuffix(text);
        EXPECT_EQ((std::array{split.leadingLength, split.numberStart, split.numberLength}), parts) << text;
    }
    for (const auto& [a, b] : {std::pair{"A9", "a10"},
                               {"a12", "B1"},
                               {"A10", "A1x"},
                               {"A-1", "A01000"},
                               {"Z1",
                                "\xE0"
                                "1"}}) {
        EXPECT_LT(CompareNatural(a, b), 0) << a;
        EXPECT_GT(CompareNatural(b, a), 0) << a;
    }
    EXPECT_EQ(CompareNatural("A007", "a7"), 0);
}

// Alert regions on their way into a unit.
#include <gtest/gtest.h>

#include "alerts/regions/record.h"
#include "base/geo/projection.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "samples/standin/unit_answers.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/entities/entity_commands.h"

namespace {

class Entities : public testing::Test {
protected:
    static AlertRegion Region(const std::string& name, char shape, std::vector<GeoPoint> points) {
        AlertRegion region = MakeAlertRegion(name, shape, std::move(points));
        AlertRegionRecord& record = region.record;
        record.creationTime = 0x04030201;
        record.actions = 0x87;
        record.margin = 300;
        record.delaySeconds = 9;
        record.days = 0x85;
        record.startMinute = 60;
        record.endMinute = 600;
        record.speedLimit = 25;
        record.options = 0x21;
        return region;
    }

    // From byte 10 on.
    std::string Body(size_t index) { return std::string(UnitMessageView(Queue().at(index).message).bytes(10)); }
    std::vector<UnitMessageNode>& Queue() { return gTrackActivity[track].messageQueue; }

    // The unit must recognise every command, and answer with what the queue waits for.
    void ExpectAllAcknowledged() {
        for (const UnitMessageNode& node : std::exchange(Queue(), {}))
            EXPECT_EQ(UnitAnswer(UnitMessageView(node.message).bytes(), {}), UnitMessageView(node.ackPattern).bytes());
    }

    RunningProgram program;
    const int track = AddActiveTrack("Car1");
    const std::string nameAndTime = "LongName" + HexBytes("00 87 01 02 03 04");
    const std::string settings = HexBytes("2C 01 09 85 3C 00 58 02 19 21");
};

TEST_F(Entities, CirclesAndRectanglesAreOneCommandEach) {
    BuildUnitAlertConfigCommand(track, Region("LongName10", 'R', {{0x100, 0x300}, {0x200, 0x400}}));
    EXPECT_EQ(Body(0), nameAndTime + HexBytes("00 02 00 00 00 01 00 00 00 04 00 00 00 03 00 00") + settings);

    // Across longitude 0.
    BuildUnitAlertConfigCommand(track, Region("LongName10", 'C', {{0, kFullTurn - 1000}, {6500, 3000}}));
    EXPECT_EQ(Body(1), nameAndTime + HexBytes("B2 0C 00 00 E8 03 00 00 F0 03 00 00") + settings);

    ClientEntity entity{.name = "Dock", .flags = {1, 0, 3}, .days = 255, .kind = 2, .coordinates = {1, 2, 3, 4}};
    EXPECT_EQ(BuildUnitConfigCommandBits("Nobody", entity), kEntityNoTrack);
    EXPECT_EQ(BuildUnitConfigCommandBits("Car1", entity), kEntityQueued);
    const UnitMessageView sent(Queue().at(2).message);
    EXPECT_EQ(std::tuple(sent.u8(19), sent.i32(24), sent.i32(28), sent.i32(32), sent.i32(36), sent.u8(43)),
              std::tuple(5, 1, 3, 4, 2, 127));
    EXPECT_EQ(BuildUnitConfigCommand("Car1", "Nowhere", {}, {}), kEntityNoRegion);
    ExpectAllAcknowledged();
}

TEST_F(Entities, TheUnitCanRebuildEveryPointFromTheBlocks) {
    const struct {
        const char* name;
        char shape;
        int points, jumpAt;
        std::vector<size_t> lengths;
    } cases[] = {
        {"LongName10", 'P', 30, -1, {36, 126, 122}},
        {"Far", 'P', 20, 1, {36, 122, 122}},
        {"TX", 'P', 14, -1, {20, 126}},
        {"Road", 'T', 45, 20, {34, 126, 126}},
    };
    for (const auto& [name, shape, count, jumpAt, lengths] : cases) {
        std::vector<GeoPoint> points, rebuilt;
        for (int i = 0; i < count; ++i)
            points.push_back({1'000'000 - 32'767 * i - (jumpAt >= 0 && i >= jumpAt), 5'000 + i % 3 * 700});
        const AlertRegion region = Region(name, shape, points);
        TrackActivity& activity = gTrackActivity[track];
        activity.entityDownloadPending = 1;
        activity.pointsTotal = 0;
        activity.entityDownloadList = {{name, region.record.creationTime}};
        BuildUnitAlertConfigCommand(track, region);

        std::vector<size_t> sent;
        for (const UnitMessageNode& node : Queue()) {
            const UnitMessageView block(node.message);
            sent.push_back(block.size());
            if (!node.sticky) continue;
            EXPECT_EQ(block.u16(16), rebuilt.size());
            EXPECT_EQ(block.u8(10) >> 1, name == std::string("TX"));
            for (int i = 0; i < block.u8(11); ++i) {
                rebuilt.push_back(block.u8(10) & 1 && i > 0 ? GeoPoint{rebuilt.back().lat + block.i16(22 + 4 * i),
                                                                       rebuilt.back().lon + block.i16(24 + 4 * i)}
                                                            : GeoPoint{block.i32(18 + 8 * i), block.i32(22 + 8 * i)});
            }
        }
        EXPECT_EQ(sent, lengths) << name;
        EXPECT_EQ(rebuilt, points) << name;
        EXPECT_EQ(activity.pointsTotal, count);
        EXPECT_EQ(activity.entityDownloadList[0].points, Queue().back().message[11]);
        if (count == 30) {
            EXPECT_EQ(Body(0), nameAndTime + HexBytes("1E 00") + settings);
        }
        if (shape == 'T') {
            EXPECT_EQ(Body(0).substr(9), HexBytes("43 01 02 03 04 2C 01 2D 00 3C 00 58 02 05 00"));
        }
        ExpectAllAcknowledged();
    }
}

TEST_F(Entities, ARegionThatIsSentAgainBeginsAnew) {
    std::vector<GeoPoint> points;
    for (int i = 0; i < 100; ++i) points.push_back({1'000'000 + 40'000 * i, 5'000});
    const AlertRegion region = Region("Harbour", 'P', points), other = Region("Harb", 'R', {{1, 2}, {3, 4}});
    SendRegionsToUnit(track, {region, other});
    const std::vector<UnitMessageNode> all = Queue();
    ASSERT_GT(all.size(), 5u);
    Queue().erase(Queue().begin(), Queue().begin() + 3);  // these have arrived
    SendRegionsToUnit(track, {region});
    EXPECT_EQ(Queue()[0].message, all.back().message);  // the rectangle waits as before
    ASSERT_EQ(Queue().size(), all.size());
    for (size_t i = 1; i < all.size(); ++i) EXPECT_EQ(Queue()[i].message, all[i - 1].message) << i;
    EXPECT_EQ(gTrackActivity[track].pointsTotal, 100);
}

}  // namespace

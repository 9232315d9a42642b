// What the street maps stand on: the byte reader, the memory of files, geometry, the order of names, the legend.
#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "mapengine/city_codes.h"
#include "mapengine/draw/palette.h"
#include "mapengine/legend.h"
#include "mapengine/name_order.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/streets/markers.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"

using namespace std::string_view_literals;

TEST(ByteReader, ReadsLittleEndianAndGivesZerosPastTheEnd) {
    ByteReader reader(
        "\xFE\xFF\x01\x02\x03"
        "ab\0x"
        "cd\0"
        "ef"sv);
    EXPECT_EQ(reader.I16(), -2);
    EXPECT_EQ(reader.U24(), 0x030201u);
    EXPECT_EQ(reader.Text(4), "ab");
    EXPECT_EQ(reader.CString(), "cd");
    EXPECT_TRUE(reader.Ok());
    EXPECT_EQ(ByteReader(reader).CString(), "ef");
    EXPECT_EQ(reader.U32(), 0u);
    EXPECT_FALSE(reader.Ok());
    EXPECT_FALSE(reader.Seek(0).Ok());
    EXPECT_FALSE(ByteReader("ab"sv, 1).Skip(SIZE_MAX).Ok());
    EXPECT_FALSE(ByteReader("ab"sv, 3).Ok());
}

TEST(MapFile, NoticesAChangeInPlaceAndARemoval) {
    ReplaceFile("a", "one");
    const MapFile first = OpenMapFile("a");
    EXPECT_EQ(OpenMapFile("a"), first);
    File("a", FileMode::Update).Write("two");
    EXPECT_EQ(AsText(OpenMapFile("a").Bytes()), "two");
    DeleteFile("a");
    EXPECT_FALSE(OpenMapFile("a"));
    EXPECT_EQ(AsText(first.Bytes()), "one");
}

TEST(StreetGeometry, BoxesMeetAcrossLongitudeZero) {
    const MapBounds wrapped{10, 0, 100, kFullTurn - 100};
    const std::pair<MapBounds, bool> cases[] = {{{10, 0, 200, 100}, true},
                                                {{10, 0, 200, 101}, false},
                                                {{20, 11, 50, 0}, false},
                                                {{10, 0, kFullTurn - 100, 101}, true},
                                                {{10, 0, 1, kFullTurn - 1}, true}};
    for (const auto& [box, meets] : cases) {
        EXPECT_EQ(BoxIntersectsView(box, wrapped), meets) << box.west;
        EXPECT_EQ(BoxIntersectsView(wrapped, box), meets) << box.west;
    }
}

TEST(StreetGeometry, DistanceFractionAndSide) {
    const struct {
        GeoPoint point;
        double metres, fraction;
        int side;
    } cases[] = {{{0, 0}, 0, 0, kLeftSide},
                 {{0, 1000}, 0, 1, kLeftSide},
                 {{0, 250}, 0, 0.25, kLeftSide},
                 {{325, 500}, 100, 0.5, kLeftSide},
                 {{-325, 750}, 100, 0.75, kRightSide},
                 {{0, 1325}, 100.5, 1, kLeftSide},
                 {{0, kFullTurn - 325}, 100.5, 0, kLeftSide}};
    for (const auto& expected : cases) {
        const SegmentDistance found = DistanceToSegment(expected.point, {0, 0}, {0, 1000});
        EXPECT_NEAR(found.metres, expected.metres, 0.5) << expected.point.lon;
        EXPECT_NEAR(found.fraction, expected.fraction, 1e-9) << expected.point.lon;
        EXPECT_EQ(found.side, expected.side) << expected.point.lon;
    }
}

TEST(StreetNames, ShieldTexts) {
    const std::pair<const char*, const char*> cases[] = {{"Broadway", "Broadway"},
                                                         {"I-95 North", "95"},
                                                         {"A 1234567890", "123456789"},
                                                         {"Garden State PKWY", "GSP"},
                                                         {"Belt PKWY", "BeP"},
                                                         {"st hwy Old Mill TPKE", "OMT"},
                                                         {"ST HWY ", ""},
                                                         {"-", "-"}};
    for (const auto& [name, text] : cases) EXPECT_EQ(AbbreviateStreetName(name), text);
}

TEST(StreetNames, Order) {
    const std::string_view sorted[] = {"",        " z", "_z",   "1st",          "a",       "A b", "Coop", "Co-op",
                                       "Coopers", "z",  "\xE0", "\xE0\xC8\xE1", "\xE0\xE2"};
    for (size_t i = 1; i < std::size(sorted); ++i) {
        EXPECT_EQ(CompareNamesNoCase(sorted[i - 1], sorted[i]), -1) << sorted[i];
        EXPECT_EQ(CompareNamesNoCase(sorted[i], sorted[i - 1]), 1) << sorted[i];
    }
    EXPECT_EQ(CompareNamesNoCase("MAIN \xE0\xC8", "main \xE0"), 0);
    EXPECT_EQ(ComparePrimaryNoCase("O'Brien St", "obr"), 0);
    EXPECT_EQ(ComparePrimaryNoCase("ob", "O'Brien St"), -1);
    EXPECT_EQ(CompareFirstLetterCapitalsFirst("main", "Mill"), 1);
    EXPECT_EQ(CompareUpperCase("z", "_"), -1);
    EXPECT_EQ(CompareUpperCase("\xE0", "z"), 1);
}

TEST(StateCodes, BothWays) {
    EXPECT_EQ(FindStateCode("ca"), 6);
    EXPECT_EQ(FindStateCode("WY"), 56);
    for (const char* unknown : {"GU", ""}) EXPECT_EQ(FindStateCode(unknown), kNoState);
    EXPECT_EQ(StateAbbreviation(72), "PR");
    for (int unknown : {-1, 3, 73}) EXPECT_EQ(StateAbbreviation(unknown), "");
}

TEST(Legend, ThreeLayoutsHoldTheSameStyle) {
    const COLORREF line = PaletteColor(20), centre = PaletteColor(30);
    const ByteWriter records[] = {ByteWriter().U24(9).U8(30).U16(500).U8(20).U8(5 << 5 | 2 << 3 | 3),
                                  ByteWriter().U32(9).U16(500).U32(line).U8(3).U8(2).U8(5),
                                  ByteWriter().U32(9).U16(500).U32(line).U32(centre).U8(3).U8(2).U8(5)};
    for (const ByteWriter& record : records) {
        ReplaceFile("a.lgd", AsText(ByteWriter().Zeros(record.Size() * 2047).Bytes(record.bytes).bytes));
        const StreetStyleRecord style = Legend("a.lgd").Style(StyleIndex(7, 255));
        EXPECT_EQ(std::tuple(style.textOffset, style.lineColour, style.widthCode, style.streetClass),
                  std::tuple(9u, line, 3, 5));
        EXPECT_EQ(style.centreColour, record.Size() == 13 ? 0 : centre);
        EXPECT_TRUE(style.VisibleAt(499));
        EXPECT_FALSE(style.VisibleAt(500));
    }
    ReplaceFile("a.lgd", "another size");
    EXPECT_FALSE(Legend("a.lgd").Valid());
}

TEST(Legend, TextsLieBesideIt) {
    WriteLegend("a.lgd", {{StyleIndex(3, 10), {{}, "Golf course"}}});
    EXPECT_EQ(ReadAreaLegendText(3 + 8, 10, "a.lgd"), "Golf course");
    EXPECT_FALSE(ReadAreaLegendText(3, 11, "a.lgd"));
    DeleteFile("a.lgt");
    EXPECT_FALSE(ReadAreaLegendText(3, 10, "a.lgd"));
}

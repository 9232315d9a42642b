// The unit frame, the checked reader, and the escapes of client lines.
#include <gtest/gtest.h>

#include "model/field_escape.h"
#include "tests/support/unit.h"

namespace {

using Texts = std::vector<std::string>;
using namespace std::string_literals;

Texts Bodies(const std::string& bytes, size_t piece) {
    FrameDecoder decoder;
    Texts bodies;
    for (size_t at = 0; at < bytes.size(); at += piece)
        for (auto rest = std::string_view(bytes).substr(at, piece); !rest.empty();)
            if (decoder.Decode(rest) == FrameDecoder::Result::Frame) bodies.emplace_back(decoder.body().bytes());
    return bodies;
}

TEST(UnitFrames, EncodesRunsAndMarkers) {
    const std::pair<std::string, const char*> cases[] = {
        {"AAAA", "FF FC 04 41 FE"},
        {"AA", "FF 41 41 FE"},
        {HexBytes("01 FF FC FE FD"), "FF 01 FD 30 FD 33 FD 31 FD 32 FE"},
        {std::string(300, ' '), "FF FC FD 30 20 FC 2D 20 FE"},
        {std::string(252, '\xFE'), "FF FC FD 33 FD 31 FE"},
    };
    for (const auto& [message, frame] : cases) {
        EXPECT_EQ(EncodeUnitFrame(message), HexBytes(frame));
        EXPECT_EQ(Bodies(HexBytes(frame), 1), Texts{message});
    }
    EXPECT_EQ(EncodeUnitFrameWithoutRuns(HexBytes("01 FF FC FE 41 41 41")),
              HexBytes("FF 01 FD 30 FC FD 31 41 41 41 FE"));
    EXPECT_EQ(EncodeUnitFrame("d"s, HexBytes("00 00 00 FF")), HexBytes("FF 00 00 00 FD 30 64 FE"));
}

TEST(UnitFrames, TheNextGoodFrameIsUnderstoodAfterAnything) {
    const std::pair<std::string, Texts> cases[] = {
        {HexBytes("FF 64 FC 00 05 41 FE"), {"dAAAAA"}},
        {HexBytes("41 FE FD FC"), {}},
        {HexBytes("FF FE"), {}},
        {HexBytes("FF 41 FD"), {}},
        {HexBytes("FF 41 FC"), {}},
        {HexBytes("FF 41 FC 09"), {}},
        {"\xFF" + std::string(599, 'x') + "\xFE", {std::string(599, 'x')}},
        {"\xFF" + std::string(600, 'x') + "\xFE", {}},
        {HexBytes("FF FC FA 41 FC FA 41 FC FA 41 FE"), {}},
    };
    for (auto [bytes, bodies] : cases) {
        bodies.push_back("01");
        for (const size_t piece : {1, 7, 4096}) EXPECT_EQ(Bodies(bytes + HexBytes("FF 30 31 FE"), piece), bodies);
    }
}

TEST(UnitFrames, FieldsPastTheEndReadAsZeroAndTextsCannotBreakLines) {
    const std::string bytes = "\x01\x02"s + "a\r\nb";
    const UnitMessageView message(bytes);
    EXPECT_EQ(message.u16(0), 0x0201);
    EXPECT_EQ(message.u32(3), 0u);
    EXPECT_EQ(message.f64(SIZE_MAX), 0);
    EXPECT_EQ(message.text(2, 80), "a  b");
    EXPECT_EQ(message.text(9, 80), "");
}

TEST(FieldEscapes, GoBothWays) {
    const std::string bytes = "a,b\0$*;\\\r\n"s;
    EXPECT_EQ(EscapeField(bytes), R"(a\cb\0\d\a\s\\\r\n)");
    EXPECT_EQ(UnescapeField(EscapeField(bytes)), bytes);
    EXPECT_EQ(EscapeText(bytes), R"(a\cb)");
    EXPECT_EQ(UnescapeField(R"(x\C\q\)"), "x,q");
}

TEST(FieldEscapes, NameListsStaySortedAndCutLongNames) {
    NameList list;
    RemoveNameFromList(list, "A");
    for (const char* name : {"B", "\xE0", "A", "B", "12345678901234567", "12345678901234568"})
        AddNameToList(list, name);
    RemoveNameFromList(list, "AA");
    EXPECT_EQ(list, (NameList{"1234567890123456", "A", "B", "\xE0"}));
    RemoveNameFromList(list, "12345678901234569");
    EXPECT_EQ(list.size(), 3u);
}

}  // namespace

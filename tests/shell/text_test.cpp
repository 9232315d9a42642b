// Formatting, scanning, text files, display order and the sort.
#include <gtest/gtest.h>

#include <fstream>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "tests/support/folders.h"

namespace {

using Texts = std::vector<std::string>;

TEST(Format, WritesLikePrintfWithLongsOf32Bits) {
    const char unterminated[3] = {'a', 'b', 'c'};
    EXPECT_EQ(Format("%ld %lu %hd %hu %lx %02X", -1, -1, 70000, -1, -1, 10), "-1 4294967295 4464 65535 ffffffff 0A");
    EXPECT_EQ(Format("%d %d", 4294967295u, int64_t{1} << 40), "-1 1099511627776");
    EXPECT_EQ(Format("[%5d][%-5d][%05d][%+d][%.3d]", -42, 42, -42, 42, 7), "[  -42][42   ][-0042][+42][007]");
    EXPECT_EQ(Format("%lf %.2lf %06.3lf %.0f %7.2f", 1.5, -0.126, 4.2541, 159.6, 3.0f),
              "1.500000 -0.13 04.254 160    3.00");
    EXPECT_EQ(Format("%Fs|%.2s|%4s|%.*s|%s|%c|100%%", std::string("a"), "xyz", "r", 1, "pq", unterminated, 'K'),
              "a|xy|   r|p|abc|K|100%");
}

TEST(Format, SurvivesArgumentsThatDoNotMatch) {
    EXPECT_EQ(Format("%s %d %.1f %d", 12, 2.9, 3, "text"), "12 2 3.0 text");
    EXPECT_EQ(Format("%s,%d,%", static_cast<const char*>(nullptr)), ",,");
    EXPECT_LT(Format("%999999999999d%.999999f", 1, 1e308).size(), 20000u);
}

TEST(Scan, FillsVariablesAndCountsThem) {
    std::string name;
    char cut[4];
    int16_t small = 0;
    uint32_t large = 0;
    double real = 0;
    char letter = 0;
    int used = 0;
    EXPECT_EQ(Scan("$X,bus 7,abcdefg, -3,4000000000,+2.5e1,N rest", "$%*c,%[^,],%[a-z],%hd,%lu,%lf,%c %n", name, cut,
                   &small, large, &real, letter, used),
              6);
    EXPECT_EQ(Format("%s|%s|%d|%lu|%.1f|%c|%d", name, cut, small, large, real, letter, used),
              "bus 7|abc|-3|4000000000|25.0|N|41");

    int a = 0, b = 0, c = 0;
    EXPECT_EQ(Scan("0930ff", "%2d%2d%x", a, b, c), 3);
    EXPECT_EQ(Format("%d %d %d", a, b, c), "9 30 255");
}

TEST(Scan, StopsAtTheFirstMismatchAndLeavesTheRest) {
    for (const char* text : {"a,,3", "a;b,3", "a,b,x", "a,b,-", "a,b,nan", "a,b,1e999", "a,b", ""}) {
        std::string first, second;
        double number = 77;
        EXPECT_LT(Scan(text, "%[^,;],%[^,],%lf", first, second, number), 3) << text;
        EXPECT_EQ(number, 77) << text;
    }
    int only = 0;
    EXPECT_EQ(Scan("1 2", "%d %d", only), 1);
}

TEST(SplitFields, KeepsEmptyFields) {
    EXPECT_EQ(SplitFields("a,,b,"), (Texts{"a", "", "b", ""}));
    EXPECT_EQ(SplitFields("a;b;c", ';', 2), (Texts{"a", "b"}));
}

TEST(Files, NamesFromOutsideMustBePlain) {
    for (const char* name : {"Bus 7.bin", "a..b", "\xE0\xE1"}) EXPECT_TRUE(PlainFileName(name)) << name;
    for (const char* name :
         {"", ".", "..", ".hidden", "a/b", "a\\b", "C:a", "a*", "a?", "a\"", "<", ">", "|", "a\n", "a\x7F"})
        EXPECT_FALSE(PlainFileName(name)) << name;
    EXPECT_FALSE(PlainFileName(std::string("a\0b", 3)));
}

TEST(Files, PathsComeApart) {
    EXPECT_EQ(FileNamePart("C:\\maps\\north/town.idx"), "town.idx");
    EXPECT_EQ(FileNamePart("C:town"), "town");
    EXPECT_EQ(FolderPart("town"), "");
    EXPECT_EQ(WithoutExtension("v1.2/town.old.idx"), "v1.2/town.old");
    EXPECT_EQ(WithoutExtension("v1.2/town"), "v1.2/town");
}

TEST(Files, LinesAreReadWithEitherLineEndAndAppended) {
    EXPECT_FALSE(ReadTextLines("log.txt"));
    std::ofstream("log.txt") << "ab\r\n\ncd";
    EXPECT_EQ(ReadTextLines("LOG.TXT"), (Texts{"ab", "", "cd"}));
    ASSERT_TRUE(WriteTextLines("log.txt", {"one"}));
    ASSERT_TRUE(AppendTextLine("Log.txt", "two"));
    EXPECT_EQ(ReadTextLines("log.txt"), (Texts{"one", "two"}));
    EXPECT_FALSE(AppendTextLine("missing/log.txt", "x"));
    {
        const FullDisk full(12);
        EXPECT_FALSE(AppendTextLine("Log.txt", "a long line"));
    }
    ASSERT_TRUE(AppendTextLine("Log.txt", "three"));
    EXPECT_EQ(LinesOf("Log.txt").back(), "three");
}

TEST(DisplayOrder, TurnsHebrewButNotNumbersOrLatin) {
    EXPECT_EQ(ConvertToDisplayOrder("Bus 12, (late) \xDF\xFB!"), "Bus 12, (late) \xDF\xFB!");
    EXPECT_EQ(ConvertToDisplayOrder("\xE0\xE1 12 (\xE2\xE3) abc!"), "!abc (\xE3\xE2) 12 \xE1\xE0");
    EXPECT_EQ(ConvertToDisplayOrder("abc \xE0"), "\xE0 abc");
}

TEST(DisplayOrder, AFieldIsCutFirstAndFilledUp) {
    std::string field = "xxxxx";
    ConvertFieldToDisplayOrder(field.data(), "", 4);
    EXPECT_EQ(field, "xxxxx");
    ConvertFieldToDisplayOrder(field.data(), "\xE0\xE1\xE2\xE3\xE4\xE5", 4);
    EXPECT_EQ(field, "\xE3\xE2\xE1\xE0x");
    ConvertFieldToDisplayOrder(field.data(), "ab", 4);
    EXPECT_EQ(field, std::string("ab\0\0x", 5));
}

TEST(TextCase, IsIgnoredInSearchAndOrder) {
    EXPECT_EQ(FindTextNoCase("Main Street", "STR"), 5u);
    EXPECT_EQ(FindTextNoCase("", ""), 0u);
    EXPECT_EQ(FindTextNoCase("St", "Street"), std::string::npos);
    EXPECT_LT(CompareNoCase("abc", "ABCD"), 0);
    EXPECT_GT(CompareNoCase("\xE0", "Z"), 0);
}

TEST(SortRecords, KeepsEqualRecordsInOrder) {
    Texts records{"b1", "a1", "c1", "b2", "a2", "b3"};
    SortRecords(records, [](const std::string& a, const std::string& b) { return a[0] - b[0]; });
    EXPECT_EQ(records, (Texts{"a1", "a2", "b1", "b2", "b3", "c1"}));
}

}  // namespace

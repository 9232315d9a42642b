// Heap files, record tables and the file sorter.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "base/byte_writer.h"
#include "mapengine/store/file_sorter.h"
#include "mapengine/store/indexed_table.h"
#include "tests/support/windows.h"

namespace {

TEST(HeapFile, PlacesBlocksAsStoredFilesHaveThem) {
    File heap = OpenOrCreateDataFile("heap");
    EXPECT_EQ(AllocDataBlock(heap, 1), 8u);
    EXPECT_EQ(ReadWholeFile("heap"), std::string("\0\0\0\0\0\0\6\0\0\0\0\0", 12));
    EXPECT_EQ(AllocDataBlock(heap, 65533), 14u);
    EXPECT_EQ(AllocDataBlock(heap, 65534), 12u + 65535 + 6);
    EXPECT_EQ(heap.Size(), 12 + 65535 + 65540);

    for (const auto& [length, position] : {std::pair{15u, 8u}, {14u, 14u}}) {  // leaves 5 bytes over, or 6
        ResetDataFile(heap);
        const uint32_t first = AllocDataBlock(heap, 20);
        AllocDataBlock(heap, 4);
        FreeDataBlock(heap, first);
        EXPECT_EQ(AllocDataBlock(heap, length), position);
    }
}

TEST(HeapFile, ABlockThatMergedIntoTheLargeFormIsNotOverfilled) {
    File heap = OpenOrCreateDataFile("heap");
    const uint32_t a = AllocDataBlock(heap, 65528), b = AllocDataBlock(heap, 4), kept = StoreDataText(heap, "kept");
    FreeDataBlock(heap, a);
    FreeDataBlock(heap, b);
    EXPECT_GT(StoreDataBlock(heap, std::string(65533, 'x')), kept);
    EXPECT_EQ(ReadDataText(heap, kept, 50), "kept");
}

TEST(HeapFile, KeepsEveryBlockThroughRandomUseAndEndsEmpty) {
    File heap = OpenOrCreateDataFile("heap");
    std::mt19937 random(7);
    std::map<uint32_t, std::string> blocks;
    for (int step = 0; step < 1500 || !blocks.empty(); ++step) {
        if (step < 1500 && (blocks.empty() || random() % 100 < 55)) {
            const std::string text(random() % (random() % 8 == 0 ? 90000 : 60), char('a' + step % 26));
            ASSERT_TRUE(blocks.emplace(StoreDataText(heap, text), text).second);
        } else {
            const auto block = blocks.extract(std::next(blocks.begin(), random() % blocks.size()));
            ASSERT_TRUE(ReadDataText(heap, block.key(), block.mapped().size() + 9) == block.mapped());
            FreeDataBlock(heap, block.key());
        }
    }
    EXPECT_EQ(ReadWholeFile("heap"), std::string(6, '\0'));
    EXPECT_TRUE(MessageBoxTexts().empty());
}

TEST(HeapFile, SurvivesDamageAndReportsOverlaps) {
    File heap = OpenOrCreateDataFile("heap");
    std::vector<uint32_t> positions;
    for (int i = 0; i < 5; ++i) positions.push_back(AllocDataBlock(heap, 6));
    FreeDataBlock(heap, positions[1]);
    FreeDataBlock(heap, positions[3]);
    const std::string sound = *ReadWholeFile("heap");
    for (const uint32_t nonsense : {0u, 7u, 5000u}) FreeDataBlock(heap, nonsense);
    EXPECT_EQ(ReadWholeFile("heap"), sound);
    FreeDataBlock(heap, positions[1]);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"Data file discrepency (3)"});

    gReportDataFileFault = [](const std::string&) {};
    for (size_t at = 0; at < sound.size(); ++at) {
        for (const char byte : {'\0', char(positions[1] - 2), '\xFF'}) {
            heap.Truncate(0);
            heap.WriteAt(0, sound.data(), sound.size());
            heap.WriteAt(at, &byte, 1);
            for (const int i : {2, 4, 0}) FreeDataBlock(heap, positions[i]);
            EXPECT_NE(AllocDataBlock(heap, 30), 0u);
            EXPECT_LT(heap.Size(), 100);
        }
    }
}

struct Tag {
    int32_t lat, lon, number;
};

TEST(RecordTable, FindsRangesInMemoryAndInItsFile) {
    RecordTable<Tag> table = *LoadRecordTable<Tag>("missing");
    int number = 0;
    for (const auto& [lat, lon] : {std::pair{1, 5}, {1, 3}, {1, 5}, {-4, 125'000'000}, {2, 60'000'000}, {9, 0}})
        InsertRecordSorted(table, Tag{lat, lon, number++});
    ASSERT_TRUE(SaveRecordTable(table, "tags"));

    const std::vector expected{3, 1, 2, 0};
    std::vector<int> inMemory, inFile;
    ForEachRecordInRange(*LoadRecordTable<Tag>("tags"), -4, 120'000'000, 2, 1'000'000,
                         [&](const Tag& tag, int) { inMemory.push_back(tag.number); });
    ForEachFileRecordInRange("tags", sizeof(Tag), -4, 120'000'000, 2, 1'000'000,
                             [&](std::string_view, int index) { inFile.push_back(table[index].number); });
    EXPECT_EQ(inMemory, expected);
    EXPECT_EQ(inFile, expected);

    for (const int outside : {-1, 6}) DeleteRecord(table, outside);
    ForEachRecordInRange(table, -9, 0, 9, INT32_MAX, [&](const Tag&, int index) { DeleteRecord(table, index); });
    EXPECT_EQ(table.size(), 3u);
}

TEST(RecordTable, AShortFileIsFilledUpAndAnAbsurdOneRefused) {
    ReplaceFile("short", AsText(ByteWriter().U32(2).U32(7).bytes));
    const auto table = LoadRecordTable<Tag>("short");
    ASSERT_EQ(table->size(), 2u);
    EXPECT_EQ(table->at(0).lat + table->at(1).lat, 7);
    ReplaceFile("absurd", "\xFF\xFF\xFF\xFF");
    EXPECT_FALSE(LoadRecordTable<Tag>("absurd"));
}

#pragma pack(push, 1)
struct Shape : IndexedRecord {
    char letter = 0;
};
#pragma pack(pop)

TEST(IndexedTable, KeepsShapesAndFindsThemAcrossLongitudeZero) {
    auto table = *LoadIndexedTable<Shape>("shapes", "points");
    const auto insert = [&](char letter, int32_t west, int32_t east) {
        Shape shape{{}, letter};
        const GeoPoint corners[] = {{0, west}, {0, east}, {100, east}, {100, west}};
        return InsertIndexedRecord(table, shape, corners, 99);
    };
    const auto lettersIn = [&](int32_t west, int32_t east) {
        std::string letters;
        ForEachRecordInBox(table, 50, west, 60, east,
                           [&](const Shape& shape, const auto&, int) { letters += shape.letter; });
        return letters;
    };
    ASSERT_TRUE(insert('a', 129'500'000, 100'000) && insert('b', 50'000, 200'000) && insert('c', 900'000, 950'000));
    Shape empty;
    EXPECT_FALSE(InsertIndexedRecord(table, empty, {}, 0));
    ASSERT_TRUE(SaveIndexedTable(table, "shapes"));
    table = *LoadIndexedTable<Shape>("shapes", "points");

    EXPECT_EQ(lettersIn(0, 10), "a");
    EXPECT_EQ(lettersIn(150'000, 900'000), "bc");
    EXPECT_EQ(lettersIn(129'000'000, 60'000), "ab");
    EXPECT_EQ(lettersIn(300'000, 400'000), "");
    EXPECT_EQ(FindRecordContainingPoint(table, 50, 70'000)->letter, 'b');
    MoveIndexedRecord(table, 0, 99);
    EXPECT_EQ(FindRecordContainingPoint(table, 50, 70'000)->letter, 'a');

    table.data.Truncate(table.data.Size() - 1);
    DeleteIndexedRecord(table, 0);
    EXPECT_EQ(lettersIn(0, 1'000'000), "a");
    File("shapes", FileMode::Append).Write("x");
    EXPECT_FALSE(LoadIndexedTable<Shape>("shapes", "points"));
}

int CompareTwoBytes(const uint8_t* a, const uint8_t* b) {
    return std::memcmp(a, b, 2);
}

// Records of a key of two bytes, their length, and filling.
std::string Records(const std::vector<int>& keys, bool varying) {
    std::string bytes = "head";
    for (const int key : keys) {
        const int length = varying ? 3 + key % 60 : 12;
        bytes += std::string{char(key >> 8), char(key), char(length)} + std::string(length - 3, char(key));
    }
    return bytes;
}

TEST(FileSorter, SortsFilesOfManyRuns) {
    std::mt19937 random(3);
    for (const bool varying : {false, true}) {
        for (const bool dropDuplicates : {false, true}) {
            std::vector<int> keys(9000);
            for (int& key : keys) key = random() % 20000;
            ReplaceFile("data", Records(keys, varying));
            const RecordLength length = varying ? [](const uint8_t* record) { return record[2]; } : RecordLength();
            ASSERT_TRUE(SortFile("data", 4, varying ? 64 : 12, length, CompareTwoBytes, {}, dropDuplicates));
            std::ranges::sort(keys);
            if (dropDuplicates) keys.erase(std::unique(keys.begin(), keys.end()), keys.end());
            EXPECT_TRUE(ReadWholeFile("data") == Records(keys, varying)) << varying << dropDuplicates;
            EXPECT_EQ(FindFiles("*"), std::vector<std::string>{"data"});
        }
    }
}

TEST(FileSorter, LateRecordsTakeOnePassAndEqualOnesKeepTheirOrder) {
    ReplaceFile("data", "22a11b22c11d");
    std::string told;
    EXPECT_TRUE(SortFile("data", 0, 3, {}, CompareTwoBytes, [&](const std::string& text) { told += text; }));
    EXPECT_EQ(ReadWholeFile("data"), "11b11d22a22c");
    EXPECT_EQ(told, "Sorting data\r\nSorting data:     0 splits\r\ndata has been sorted\n");
}

TEST(FileSorter, LeavesTheFileAloneWhenItFails) {
    ReplaceFile("data", "22a11b2");
    EXPECT_FALSE(SortFile("data", 0, 3, {}, CompareTwoBytes));
    EXPECT_FALSE(SortFile(
        "data", 0, 3, [](const uint8_t*) { return 3; }, CompareTwoBytes));
    EXPECT_FALSE(SortFile("missing", 0, 3, {}, CompareTwoBytes));
    ASSERT_EQ(symlink("/dev/full", NativePath("temp2.dt1").c_str()), 0);
    EXPECT_FALSE(SortFile("data", 1, 3, {}, CompareTwoBytes));
    EXPECT_EQ(ReadWholeFile("data"), "22a11b2");
}

}  // namespace

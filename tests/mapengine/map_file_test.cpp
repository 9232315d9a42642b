// Large map files are used in place, whatever happens to them meanwhile.
#include "mapengine/map_file.h"

#include <gtest/gtest.h>

#include <numeric>

#include "platform/file.h"

TEST(MapFile, ALargeOneMayBeShortenedReplacedAndRemovedWhileItIsRead) {
    constexpr size_t kSize = 1 << 20;
    const auto sum = [](const MapFile& file) {
        return std::accumulate(file.Bytes().begin(), file.Bytes().end(), size_t{0});
    };
    ReplaceFile("big.streets", std::string(kSize, 1));
    const MapFile whole = OpenMapFile("big.streets");
    EXPECT_EQ(sum(whole), kSize);

    ASSERT_TRUE(File("big.streets", FileMode::Update).Truncate(100'000));
    EXPECT_EQ(sum(whole), 100'000u);
    EXPECT_EQ(OpenMapFile("big.streets").Bytes().size(), 100'000u);

    ReplaceFile("big.streets", std::string(kSize, 2));
    const MapFile replaced = OpenMapFile("big.streets");
    DeleteFile("big.streets");
    EXPECT_EQ(sum(replaced), 2 * kSize);
    EXPECT_FALSE(OpenMapFile("big.streets"));
}

// Files by any spelling, and replacing them safely.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/file.h"
#include "platform/process.h"

namespace {

TEST(PlatformFiles, AreFoundInAnySpelling) {
    ASSERT_TRUE(CreateDirectory("Maps") && ReplaceFile("maps\\Town.BND", "x") && ReplaceFile("\xE0\xE1.bin", "y"));
    for (const std::string& name : {std::string("MAPS/town.bnd"), std::string("maps\\TOWN.bnd."),
                                    "C:" + GetCurrentDirectory() + "\\maps\\..\\MAPS\\town.bnd"})
        EXPECT_EQ(ReadWholeFile(name), "x") << name;
    EXPECT_TRUE(std::filesystem::exists("\u05D0\u05D1.bin"));
    EXPECT_EQ(FindFiles("MAPS\\*.bnd"), std::vector<std::string>{"Town.BND"});
    EXPECT_EQ(FindFiles("*.*"), std::vector<std::string>{"\xE0\xE1.bin"});
    EXPECT_FALSE(ReadWholeFile("maps") || ReadWholeFile("") || FileExists("D:\\town.bnd"));

    ASSERT_TRUE(SetCurrentDirectory("maps"));
    EXPECT_TRUE(FileExists("town.bnd"));
    EXPECT_TRUE(std::filesystem::exists("Maps")) << "the folder of the process stays";
}

TEST(PlatformFiles, ChangesByOthersInALargeFolderAreNoticed) {
    for (int number = 0; number < 200; ++number) File("Car" + std::to_string(number), FileMode::Append).Write("x");
    std::ofstream("Late") << "y";
    std::filesystem::rename("Car7", "CAR7");
    std::filesystem::remove("Car8");
    EXPECT_EQ(ReadWholeFile("late"), "y");
    EXPECT_EQ(ReadWholeFile("car7"), "x");
    EXPECT_FALSE(FileExists("car8"));
}

TEST(PlatformFiles, AFailedReplacementKeepsTheOldFile) {
    ASSERT_TRUE(ReplaceFile("users", "old", FileAccess::OwnerOnly));
    EXPECT_EQ(std::filesystem::status("users").permissions(), std::filesystem::perms(0600));
    std::filesystem::create_directory("users.new~");
    EXPECT_FALSE(ReplaceFile("USERS", "new"));
    EXPECT_EQ(ReadWholeFile("users"), "old");
}

TEST(PlatformFiles, ADocumentsNameIsNeverAnOptionOrACommand) {
    ASSERT_TRUE(ReplaceFile("--help; rm x", ""));
    EXPECT_FALSE(OpenDocument("missing"));
    EXPECT_TRUE(OpenDocument("--help; rm x"));
    EXPECT_EQ(RecordStartedPrograms().back().back(), GetCurrentDirectory() + "/--help; rm x");
}

}  // namespace

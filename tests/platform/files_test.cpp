// Files by any spelling, and replacing them safely.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/testing.h"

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

TEST(PlatformFiles, AChosenFileIsFoundWhateverLettersItsNameHas) {
    std::filesystem::create_directory("\u041B\u0438\u043D\u0438\u0438");
    const std::string names[] = {"\u041F\u043B\u0430\u043D.txt", "\u0417\u043E\u043D\u0430.txt",
                                 "\u041B\u0438\u043D\u0438\u0438/caf\u00E9.txt"};
    std::vector<std::string> chosen;
    for (const std::string& name : names) {
        EnterInFileDialog(name);
        chosen.push_back(GetSaveFileName({}).value_or(""));
        EXPECT_TRUE(ReplaceFile(chosen.back(), name));
    }
    for (size_t i = 0; i < std::size(names); ++i) {
        EXPECT_TRUE(std::filesystem::exists(names[i]));
        EnterInFileDialog(names[i]);
        EXPECT_EQ(GetOpenFileName({.flags = OFN_FILEMUSTEXIST}), chosen[i]);
        EXPECT_EQ(ReadWholeFile(chosen[i]), names[i]);
    }
    ReplaceFile(chosen[0].substr(0, chosen[0].rfind('.')) + ".crd", "");
    EXPECT_TRUE(std::filesystem::exists("\u041F\u043B\u0430\u043D.crd"));
}

TEST(PlatformFiles, ADocumentsNameIsNeverAnOptionOrACommand) {
    ASSERT_TRUE(ReplaceFile("--help; rm x", ""));
    EXPECT_FALSE(OpenDocument("missing"));
    EXPECT_TRUE(OpenDocument("--help; rm x"));
    EXPECT_EQ(RecordStartedPrograms().back().back(), GetCurrentDirectory() + "/--help; rm x");
}

}  // namespace

// Texts that the program writes for people, and its Hebrew as it reads on the screen.
#include "base/files.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "shell/view/file_choosers.h"
#include "tests/support/program.h"

namespace {

TEST(WrittenText, IsReadableInAnEditorAndForTheProgramAlsoWhenItWasExtended) {
    RunningProgram program;
    RecordStartedPrograms();
    const std::string hebrew = FromUtf8("4 מונית"), degrees = "21\xB0";
    ASSERT_TRUE(WriteTextLines("report.txt", {"Car1", hebrew}));
    ShowWrittenText("report.txt");
    const size_t size = ReadWholeFile("report.txt")->size();
    ASSERT_TRUE(AppendTextLine("report.txt", degrees));
    ShowWrittenText("report.txt", size);
    EXPECT_EQ(*ReadWholeFile("report.txt"),
              "\xEF\xBB\xBF"
              "Car1\r\n4 מונית\r\n21°\r\n");
    EXPECT_EQ(ReadTextLines("report.txt"), (std::vector<std::string>{"Car1", hebrew, degrees}));

    ASSERT_TRUE(WriteTextLines("plain.txt", {"Car1"}));
    ShowWrittenText("plain.txt");
    EXPECT_EQ(*ReadWholeFile("plain.txt"), "Car1\r\n");
}

TEST(WrittenText, LeavesWhatAnEditorHasStoredWithoutTheMarkAsItIs) {
    RunningProgram program;
    RecordStartedPrograms();
    const std::string notes = "מונית 4 – Zürich\n";
    ASSERT_TRUE(ReplaceFile("notes.txt", notes));
    ASSERT_TRUE(AppendTextLine("notes.txt", "21\xB0"));
    ShowWrittenText("notes.txt", notes.size());
    EXPECT_EQ(*ReadWholeFile("notes.txt"), "\xEF\xBB\xBF" + notes + "21°\r\n");
}

TEST(WrittenText, HebrewHasItsPunctuationInReadingOrderOnTheScreenOnly) {
    constexpr int kEntry = 1212;
    SetHebrewInterface(true);
    EXPECT_EQ(ToUtf8(LoadResString(kEntry)), "כניסה ל:");
    EXPECT_EQ(ToUtf8(LoadPassedOnString(kEntry)), ":כניסה ל");
    SetHebrewInterface(false);
    EXPECT_EQ(LoadResString(kEntry), "Entry to:");
}

}  // namespace

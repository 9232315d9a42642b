// Opens every template in both languages and looks at it as a careful user would.
#include <gtest/gtest.h>

#include <set>
#include <span>
#include <sstream>

#include "base/text.h"
#include "gateway/files/server_file_table.h"
#include "model/language.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "tests/support/canvas.h"
#include "tests/support/folders.h"
#include "tests/support/windows.h"
#include "tracks/controls/command_table.h"

namespace {

struct Ids {
    std::set<int> all, mayOverlap;
};

std::map<std::string, Ids> ExpectedIds() {
    std::map<std::string, Ids> ids;
    std::istringstream lines(ReadWholeFile(SourcePath("tests/resources/control_ids.txt")).value());
    for (std::string line, name; std::getline(lines, line);) {
        std::istringstream words(line);
        if (!(words >> name) || name == "#") continue;
        for (std::string word; words >> word;) {
            ids[ToUpperCase(name)].all.insert(std::stoi(word));
            if (word.ends_with('*')) ids[ToUpperCase(name)].mayOverlap.insert(std::stoi(word));
        }
    }
    return ids;
}

bool Contains(const RECT& outer, const RECT& inner) {
    RECT both;
    return !UnionRect(&both, &outer, &inner) || both == outer;
}

bool IsFrameAround(HWND control, HWND other) {
    return GetClassName(control) == "BUTTON" && (GetWindowLong(control, GWL_STYLE) & BS_TYPEMASK) == BS_GROUPBOX &&
           Contains(ScreenRectOf(control), ScreenRectOf(other));
}

std::string Describe(HWND control) {
    return std::to_string(GetDlgCtrlID(control)) + " \"" + ToUtf8(GetWindowText(control)) + "\"";
}

void Inspect(HWND dialog, const Ids& ids) {
    for (const int id : ids.all)
        EXPECT_TRUE(GetDlgItem(dialog, id) || (id == 0xFFFF && GetDlgItem(dialog, -1))) << "no control " << id;
    EXPECT_TRUE(IsHebrewInterface() || !HasHebrewLetter(GetWindowText(dialog)));
    std::vector<HWND> shown;
    for (const HWND control : ChildWindows(dialog)) {
        if (GetParent(control) != dialog) continue;
        EXPECT_TRUE(IsHebrewInterface() || !HasHebrewLetter(GetWindowText(control))) << Describe(control);
        EXPECT_FALSE(IsTextCutOff(control)) << Describe(control) << " is cut off";
        if (!IsWindowVisible(control) || ids.mayOverlap.contains(GetDlgCtrlID(control))) continue;
        const RECT rect = ScreenRectOf(control);
        EXPECT_TRUE(Contains(ScreenRectOf(dialog), rect)) << Describe(control) << " lies outside";
        for (const HWND other : shown) {
            RECT common, otherRect = ScreenRectOf(other);
            EXPECT_TRUE(!IntersectRect(&common, &rect, &otherRect) || IsFrameAround(control, other) ||
                        IsFrameAround(other, control))
                << Describe(control) << " overlaps " << Describe(other);
        }
        shown.push_back(control);
    }
}

// What the calls of Translate in the code may give it: the texts between their brackets. Literals in a row are one.
std::vector<std::string> TranslatedTexts(const std::string& code) {
    constexpr std::string_view kCall = "Translate(";
    std::vector<std::string> texts;
    for (size_t at = 0; (at = code.find(kCall, at)) != code.npos;) {
        at += kCall.size();
        bool isInText = false, goesOn = false;
        for (int depth = 1; depth > 0; ++at) {
            if (code[at] == '"') {
                isInText = !isInText;
                if (!std::exchange(goesOn, true)) texts.emplace_back();
            } else if (isInText) {
                at += code.compare(at, 2, "\\\"") == 0;  // hebrew.txt has the other escapes as the code has them
                texts.back() += code[at];
            } else if (code[at] != ' ' && code[at] != '\n') {
                depth += (code[at] == '(') - (code[at] == ')');
                goesOn = false;
            }
        }
    }
    return texts;
}

TEST(Templates, ScriptsAreSoundAndHaveTheirHebrewAndPictures) {
    for (const std::string& problem : ResourceProblems()) ADD_FAILURE() << problem;
}

TEST(Templates, EveryTextOfTheCodeHasItsLineInTheAlphabet) {
    std::set<std::string> texts;
    std::istringstream lines(ReadWholeFile(SourcePath("resources/hebrew.txt")).value());
    for (std::string before, text, rest; std::getline(std::getline(lines, text, '\t'), rest); before = text) {
        EXPECT_TRUE(texts.insert(text).second) << text << " has two lines";
        EXPECT_LE(strcasecmp(before.c_str(), text.c_str()), 0) << text << " stands behind " << before;
    }
    for (const std::string& text : TranslatedTexts(SourceCode())) EXPECT_TRUE(texts.contains(text)) << text;
    for (const FileSyncEntry& file : ServerFileTable())
        EXPECT_TRUE(file.group.empty() || texts.contains(std::string(file.group))) << file.group;
}

TEST(Templates, TheEnglishInterfaceShowsNoHebrewTextAndPassesItOnAsItStands) {
    constexpr int kEmergency = 1359, kLastText = 9999;
    const auto conversions = [](const std::string& text) { return std::ranges::count(text, '%'); };
    for (int id = 0; id <= kLastText; ++id) {
        EXPECT_FALSE(HasHebrewLetter(LoadResString(id))) << id;
        EXPECT_EQ(conversions(LoadResString(id)), conversions(LoadPassedOnString(id))) << id;
    }
    EXPECT_EQ(LoadResString(kEmergency), "Emergency");
    EXPECT_EQ(ToUtf8(LoadPassedOnString(kEmergency)), "התראה");
}

TEST(Templates, EveryPictureShowsSomething) {
    constexpr int kSize = 24;
    const std::vector<std::string> files = FindFiles(SourcePath("resources/pictures/*.svg"));
    ASSERT_FALSE(files.empty());
    for (const std::string& file : files) {
        const Canvas canvas(kSize, kSize);
        DrawBitmap(canvas.dc, 0, 0, LoadBitmap(file.substr(0, file.rfind('.')), kSize, kSize));
        EXPECT_FALSE(canvas.IsBlank()) << file;
    }
}

TEST(Templates, TheButtonsOfTheSampleLayoutsHavePictures) {
    const std::string folder = SourcePath("samples/organisation/files/");
    for (const std::string& file : FindFiles(folder + "*.tlb")) {
        using Table = std::span<const CommandButton>;
        const Table table = file == "history.tlb" ? Table(ReplayCommandTable) : Table(TrackCommandTable);
        const std::string slots = ReadWholeFile(folder + file).value();
        for (size_t at = 0; at < slots.size(); at += 2) {
            const u8 row = slots[at];
            if (row >= table.size() || table[row].id == kSpaceButton) continue;
            EXPECT_TRUE(HasPicture(table[row].picture)) << file << ": " << table[row].caption;
        }
    }
}

// With its title bar, also when everything is enlarged to 125 %. Tables that are wider are fitted when they open.
void ExpectFitsOnASmallScreen(HWND dialog) {
    constexpr int kTitleBar = 26, kWidth = 1024, kHeight = 768 * 100 / 125;
    const RECT rect = ScreenRectOf(dialog);
    const DWORD style = GetWindowLong(dialog, GWL_STYLE);
    if (style & WS_CHILD) return;
    EXPECT_TRUE((style & WS_THICKFRAME) || RectWidth(rect) <= kWidth) << RectWidth(rect);
    EXPECT_LE(RectHeight(rect), kHeight - kTitleBar);
}

TEST(Templates, HaveTheirControlsWithoutOverlapsOrCutTexts) {
    auto ids = ExpectedIds();
    const HWND parent = CreateWindow("STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 1900, 1000, nullptr);
    for (const bool hebrew : {false, true}) {
        SetHebrewInterface(hebrew);
        for (const std::string& name : DialogTemplateNames()) {
            const std::string label = name + (hebrew ? "-he" : "-en");
            SCOPED_TRACE(label);
            const HWND dialog = CreateDialogParam(name, parent, nullptr);
            ASSERT_TRUE(dialog);
            ShowWindow(dialog, SW_SHOW);
            Inspect(dialog, ids[ToUpperCase(name)]);
            ExpectFitsOnASmallScreen(dialog);
            Screenshot(dialog, "template-" + label);
            DestroyWindow(dialog);
        }
    }
}

}  // namespace

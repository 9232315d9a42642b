// Editing the names, looks and limits of the street types, in each layout of the legend.
#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "base/files.h"
#include "mapengine/draw/palette.h"
#include "mapengine/legend.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/ui/colours.h"
#include "shell/view/map_sets.h"
#include "tests/support/map_objects.h"

namespace {

constexpr int kNames = 301, kLimits = 113, kNameButton = 115, kLookButton = 116, kLimitButton = 117;
constexpr int kMagenta = 7;

const int kStreet = StreetStyle(RoadClass::Residential, false);

void InstallOneStreet() {
    const GeoPoint west{kDefaultCentreLat, kDefaultCentreLon - 3000}, east{kDefaultCentreLat, kDefaultCentreLon + 3000};
    InstallMap({{{.name = "Main", .points = {west, east}}}, {}}, "town");
}

// The installed legend in a layout of 8 or 13 bytes.
void RewriteLegend(size_t size) {
    ByteWriter table;
    for (int type = 0; type < kLegendRecordCount; ++type) {
        const StreetStyleRecord style = Legend(kInstalledLegend).Style(type);
        if (size == 8)
            table.U24(style.textOffset).U8(3).U16(style.switchOffLimit).U8(240).U8(1 | style.visibility << 3);
        if (size == 13)
            table.U32(style.textOffset).U16(style.switchOffLimit).U32(0x102030).U8(1).U8(style.visibility).U8(0);
    }
    ReplaceFile(kInstalledLegend, AsText(table.bytes));
}

// Changes the type of the street at the mark in one of the three windows.
void EditLegend(int button, const char* window, const std::function<void(HWND)>& user, int ending = IDOK) {
    WhenDialogOpens(window, [&](HWND dialog) {
        user(dialog);
        Screenshot(dialog, window);
        ClickItem(dialog, IDOK);
    });
    WhenDialogOpens("DlgLegend", [&](HWND dialog) {
        ClickItem(dialog, button);
        Screenshot(dialog, "legend");
        ClickItem(dialog, ending);
    });
    GiveCommand(kCmdStreetLegend);
}

StreetStyleRecord StoredStyle() {
    return Legend(kInstalledLegend).Style(kStreet);
}

TEST(LegendEditor, ANewLookShowsOnTheMapAndLeavesAllOtherBytes) {
    InstallOneStreet();
    RunningProgram program;
    const std::string before = ReadWholeFile(kInstalledLegend).value();
    const auto widen = [](HWND look) {
        for (int i = 0; i < 5; ++i) ClickItem(look, 120);
        for (const int list : {308, 1447}) ChooseRow(look, list, kMagenta);
        ClickItem(look, 139);
    };
    EditLegend(kLookButton, "STREETLOOK", widen, IDCANCEL);
    EXPECT_EQ(ReadWholeFile(kInstalledLegend), before);
    EditLegend(kLookButton, "STREETLOOK", widen);
    EXPECT_EQ(StoredStyle().widthCode * 10 + StoredStyle().streetClass, 34);
    EXPECT_TRUE(IsShownNear(gCustomColours[kMagenta], {gMarkedPointX + 150, gMarkedPointY}));
    EXPECT_EQ(ReadWholeFile(kInstalledLegend).value().erase(kStreet * 17, 17),
              std::string(before).erase(kStreet * 17, 17));

    EditLegend(kLimitButton, "STREETTHRESHOLD", [](HWND limit) { ClickItem(limit, 131); });
    EXPECT_FALSE(IsShownNear(gCustomColours[kMagenta], {gMarkedPointX + 150, gMarkedPointY}));
}

TEST(LegendEditor, OfAMapWithTwoLegendsTheOneOfThePresentScaleIsMeant) {
    InstallOneStreet();
    for (const char* extension : {".lgd", ".lgt"})
        CopyFile(WithoutExtension(kInstalledLegend) + extension, std::string("wide") + extension);
    RunningProgram program;
    MapListEntry wide = gVectorMapList[0];
    wide.legend = "wide.lgd";
    wide.showFrom = 1000;
    gVectorMapList.insert(gVectorMapList.begin(), wide);
    EditLegend(kLimitButton, "STREETTHRESHOLD", [](HWND limit) { ClickItem(limit, 131); });
    EXPECT_EQ(StoredStyle().visibility, kNeverVisible);
    EXPECT_NE(Legend("wide.lgd").Style(kStreet).visibility, kNeverVisible);
}

TEST(LegendEditor, LimitsAreMilesAcrossTheScreenAndTheArrowsRepeat) {
    InstallOneStreet();
    RunningProgram program;
    EditLegend(kLimitButton, "STREETTHRESHOLD", [](HWND limit) {
        ClickItem(limit, 124);
        EXPECT_EQ(GetDlgItemInt(limit, 127), 3);
        InjectMouse(GetDlgItem(limit, 129), WM_LBUTTONDOWN, {5, 5});
        RunFor(1000);
        InjectMouse(GetDlgItem(limit, 129), WM_LBUTTONUP, {5, 5});
        const int reached = GetDlgItemInt(limit, 127);
        EXPECT_GT(reached, 7);
        RunFor(1000);
        ClickItem(limit, 130);
        EXPECT_EQ(GetDlgItemInt(limit, 127), reached - 1);
        TypeInto(limit, 127, "100");
    });
    EXPECT_EQ(StoredStyle().switchOffLimit, NearestInt(160000.0 / gViewWidth));
    EditLegend(kLimitButton, "STREETTHRESHOLD", [](HWND limit) { TypeInto(limit, 127, "9999"); });
    EXPECT_EQ(StoredStyle().switchOffLimit, 65535);
}

TEST(LegendEditor, ATypeWithoutANameIsListedOnlyAtTheMarkAndTheListsMoveTogether) {
    InstallOneStreet();
    RunningProgram program;
    const auto name = [](int type) { return ReadAreaLegendText(0, type, kInstalledLegend).value_or("(none)"); };
    EditLegend(kNameButton, "STREETTYPE", [](HWND dialog) { TypeInto(dialog, 118, "Lane with a longer name"); });
    EXPECT_EQ(name(kStreet) + '/' + name(kStreet + 1), "Lane with a longer name/Street");
    const i64 length = GetFileInfo(WithoutExtension(kInstalledLegend) + ".lgt").value().size;
    EditLegend(kNameButton, "STREETTYPE", [](HWND dialog) { SetDlgItemText(dialog, 118, ""); });
    EXPECT_EQ(name(kStreet), "(none)");
    EXPECT_LT(GetFileInfo(WithoutExtension(kInstalledLegend) + ".lgt").value().size, length);

    WhenDialogOpens("DlgLegend", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, kNames).size(), 21u);
        EXPECT_EQ(ItemTexts(dialog, kNames)[0], "0/" + std::to_string(kStreet));
        ChooseRow(dialog, kLimits, 2);
        InjectMouse(GetDlgItem(dialog, kLimits), WM_MOUSEWHEEL, {5, 5}, 0, -WHEEL_DELTA);
        PumpMessages();
        EXPECT_EQ(SendDlgItemMessage(dialog, kNames, LB_GETCURSEL), 2);
        EXPECT_EQ(SendDlgItemMessage(dialog, kNames, LB_GETTOPINDEX), 3);
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdStreetLegend);
}

TEST(LegendEditor, AShortTableStaysShortUntilAColourDoesNotFitAndAnOldOneBecomesLong) {
    InstallOneStreet();
    RewriteLegend(8);
    RunningProgram program;
    const auto size = [] { return GetFileInfo(kInstalledLegend).value().size; };
    EditLegend(kLookButton, "STREETLOOK", [](HWND look) { ChooseRow(look, 308, 16); });
    EXPECT_EQ(size(), 16384);
    EXPECT_TRUE(StoredStyle().hollow && StoredStyle().centreColour == PaletteColor(3));

    EditLegend(kLookButton, "STREETLOOK", [](HWND look) {
        AnswerNextColorDialog(RGB(1, 2, 3));
        ClickItem(look, 1446);
    });
    EXPECT_EQ(size(), 34816);
    EXPECT_TRUE(StoredStyle().hollow && StoredStyle().centreColour == RGB(1, 2, 3));
    EXPECT_EQ(Legend(kInstalledLegend).Style(1).lineColour, PaletteColor(240));

    RewriteLegend(13);
    EditLegend(kNameButton, "STREETTYPE", [](HWND) {});
    EXPECT_EQ(size(), 34816);
    EXPECT_EQ(StoredStyle().lineColour, 0x102030u);

    ReplaceFile(kInstalledLegend, "short");
    GiveCommand(kCmdStreetLegend);
    EXPECT_EQ(LastMessageBox(), "Can't find legend files for this map");
}

}  // namespace

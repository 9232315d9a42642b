// The editors of the vehicle table, the labels, the list, the colours, the exclusive vehicles and the button layouts.

#include <gtest/gtest.h>

#include "gateway/services.h"
#include "mapengine/draw/palette.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/ui/colours.h"
#include "shell/view/main_map.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/list/order.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kSymbols = 140, kSources = 139;

// Opens the command's dialog, lets the operator work in it, and ends it with the button.
void InDialog(int command, const char* name, const std::function<void(HWND)>& work, int button = IDOK) {
    WhenDialogOpens(name, [&](HWND dialog) {
        work(dialog);
        Screenshot(dialog, name);
        ClickItem(dialog, button);
    });
    GiveCommand(command);
}

TEST(TrackSetup, AppliesOnlyWhatWasEditedAndCloseAppliesNothing) {
    InstallPictureLibraries(SourcePath("samples/symbols"));
    LoggedInProgram program;
    const int car = Live("Car2");
    const TrackRecord before = gTracks[car];
    const auto recolour = [&](HWND setup) {
        WhenDialogOpens("TRACKSYMBOL", [](HWND picker) {
            ChooseRow(picker, kSymbols, 5);
            ChooseRow(picker, 308, 4);
            Screenshot(picker, "TRACKSYMBOL");
            ClickItem(picker, IDOK);
        });
        DoubleClickRow(setup, kSymbols, car);
        DoubleClickRow(setup, kSources, car);  // nothing to set for a gateway track
    };
    InDialog(kCmdTrackSetup, "TRACKSETUP", recolour, IDCANCEL);
    EXPECT_EQ(gTracks[car], before);

    InDialog(kCmdTrackSetup, "TRACKSETUP", [&](HWND setup) {
        recolour(setup);
        const HWND symbols = GetDlgItem(setup, kSymbols);
        EXPECT_EQ(SendMessage(symbols, LB_GETCURSEL), -1) << "the focus is in another list";
        SetFocus(GetDlgItem(setup, IDCANCEL));
        EXPECT_EQ(SendMessage(symbols, LB_GETCURSEL), car);
        AddActiveTrack("Newcomer");
        gTracks[Live("Car1")].symbol = 77;
        gTracks[car].territoryId = 99;
        gTracks[car].address = "10.0.0.7";  // the vehicle has got another unit meanwhile
    });
    EXPECT_TRUE(gTracks[car].color == gCustomColours[4] && gTracks[car].symbol != before.symbol);
    RunTicks(2);
    EXPECT_EQ(program.Vehicle("Car2").symbol, gTracks[car].symbol);
    EXPECT_EQ(program.Vehicle("Car2").colour, gTracks[car].color);
    EXPECT_TRUE(Live("Newcomer") >= 0 && gTracks[Live("Car1")].symbol == 77 && gTracks[car].territoryId == 99);
    EXPECT_EQ(gTracks[car].address, "10.0.0.7");

    // What a lost link swallows is sent again.
    const uint8_t symbol = gTracks[car].symbol;
    program.Vehicle("Car2").symbol = gTracks[car].symbol = 1;
    program.server.intercept = [&](std::string_view packet) {
        if (TypeOfPacket(packet) == PacketType::TrackSetup) program.server.bytesUntilCut = 1;
        return TypeOfPacket(packet) == PacketType::TrackSetup;
    };
    InDialog(kCmdTrackSetup, "TRACKSETUP", recolour);
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    program.server.intercept = nullptr;
    RunFor(31000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    RunTicks(2);
    EXPECT_EQ(program.Vehicle("Car2").symbol, symbol);
}

TEST(TrackSetup, AReceiverChangesItsPortOnlyWhileItIsInactive) {
    SerialDevice receiver(0, kDeviceTsip), unit(2, kDeviceUnitLine);
    RunningProgram program;
    const int track = AddActiveTrack("Own", kGpsTrack, 0);
    InDialog(kCmdTrackSetup, "TRACKSETUP", [](HWND setup) { DoubleClickRow(setup, kSources, 0); });
    EXPECT_EQ(MessageBoxTexts(), Texts{LoadResString(540)});

    DeactivateTrack(track);
    InDialog(kCmdTrackSetup, "TRACKSETUP", [](HWND setup) {
        WhenDialogOpens("DIRECTGPSPORT", [](HWND ports) { DoubleClickRow(ports, 155, 1); });
        AnswerNextMessageBox(IDYES);
        DoubleClickRow(setup, kSources, 0);
        EXPECT_TRUE(ItemTexts(setup, kSources)[0].starts_with("Com3-"));
    });
    EXPECT_TRUE(gTracks[track].port == 2 && gTracks[track].subKind == 's');
}

TEST(TrackSetup, TheModemStringOfARemoteReceiverIsKeptUntilAnotherIsApplied) {
    RunningProgram program;
    const int track = AddTrack("Far", kDataLinkTrack, -1);
    gTracks[track].subKind = 'g';
    const auto edit = [](const std::string& shown, const std::string& typed, int button) {
        WhenDialogOpens("RGPSSETUP", [&](HWND page) {
            EXPECT_EQ(GetDlgItemText(page, 128), shown);
            TypeInto(page, 157, "035551234");
            ChooseRow(page, 462, 2);
            TypeInto(page, 128, typed);
            ClickItem(page, IDOK);
        });
        InDialog(
            kCmdTrackSetup, "TRACKSETUP", [](HWND setup) { DoubleClickRow(setup, kSources, 0); }, button);
    };
    edit("", "AT&F first", IDOK);
    EXPECT_TRUE(gTracks[track].unitText == "035551234" && gTracks[track].dataKind == 1021);
    edit("AT&F first", "AT&F other", IDCANCEL);
    edit("AT&F first", "AT&F third", IDOK);
    const i64 size = GetFileInfo("trkdata")->size;
    edit("AT&F third", "AT&F again", IDOK);
    EXPECT_LE(GetFileInfo("trkdata")->size, size) << "the old blocks are used again";
    edit("AT&F again", "A", IDOK);
    EXPECT_EQ(gTracks[track].modemStringOffset, 0u);
}

TEST(TrackDisplay, LabelsAndListOptionsAreTakenFromTheirBoxes) {
    LoggedInProgram program;
    gSwitchTexts[0].text = "Door";
    gSwitchTexts[32].text = "";
    InDialog(kCmdTrackLabels, "TRACKDISPLAYCONFIGURE", [](HWND dialog) {
        EXPECT_EQ(GetDlgItemText(dialog, 1410) + GetDlgItemText(dialog, 1427), "DoorInput17 (Ignition)");
        for (const int box : {1006, 1908, 1330, 1346, 1351, 1732, 2354}) ClickItem(dialog, box);
    });
    const std::array<uint8_t, 9> items{0x08, 0x82, 0x80, 0x80, 0, 0, 1, 0, 0x80};
    EXPECT_EQ(gTrackLabelItems, items);
    gTempSensorCount = 2;
    InDialog(kCmdTrackLabels, "TRACKDISPLAYCONFIGURE", [](HWND) {});
    EXPECT_EQ(gTrackLabelItems, items);

    InDialog(kCmdTrackListSetup, "TRACKLISTCONFIGURE", [](HWND dialog) {
        for (const int id : {150, 1404, 1168}) ClickItem(dialog, id);
    });
    EXPECT_TRUE(gTrackListShowName && gTrackListSortKey == kSortByName && gTrackListLargeRows &&
                gTrackListBackColor == 231);
    AnswerNextColorDialog(RGB(255, 255, 0));
    InDialog(kCmdTrackListSetup, "TRACKLISTCONFIGURE", [](HWND dialog) { ClickItem(dialog, 277); });
    EXPECT_EQ(PaletteColor(gTrackListBackColor), RGB(255, 255, 0));
}

TEST(TrackDisplay, GroupColoursComeBackWithTheNextLogIn) {
    LoggedInProgram program;
    gStateColouringOff = true;
    const auto colourOf = [](const char* name) { return PaletteColor(gTrackActivity[Live(name)].groupColor); };
    const auto colour = [](int mode, int combo, int line, COLORREF chosen, int button) {
        AnswerNextColorDialog(chosen);
        const auto work = [&](HWND dialog) {
            ClickItem(dialog, mode);
            ChooseRow(dialog, combo, line);
        };
        InDialog(kCmdTrackColors, "TRACKCOLORCONFIGURE", work, button);
    };
    colour(1407, 1704, 1, RGB(255, 0, 0), IDOK);
    colour(1409, 1703, 1, RGB(0, 0, 255), IDCANCEL);
    EXPECT_TRUE(gTrackColorMode == 1 && colourOf("Truck1") == RGB(255, 0, 0));
    const PositionFix at = gTrackActivity[Live("Car1")].CurrentFix();
    EXPECT_TRUE(IsShownNear(gTracks[Live("Car1")].color, MapPixelOf(at.latitude, at.longitude)))
        << "a group without a colour";
    colour(1409, 1703, 0, RGB(0, 0, 255), IDOK);

    for (int i = 0; i < 3; ++i) AnswerNextMessageBox(IDYES);
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(colourOf("Car2") == RGB(0, 0, 255) && colourOf("Truck1") == RGB(255, 0, 0));
}

TEST(TrackDisplay, ExclusiveTerritoriesAreStoredAndAnnounced) {
    LoggedInProgram program;
    bool& isAnothers = gTrackActivity[Live("Truck1")].lineBlocked = true;  // until somebody chooses anew
    InDialog(kCmdExclusiveTracks, "EXCLUSIVETRACKS", [](HWND dialog) {
        ChooseRow(dialog, 155, 1);
        ClickItem(dialog, 452);
    });
    EXPECT_EQ(GetFileInfo("tracks.info")->size, 1005);
    gExclusiveTracks = {};
    ReadExclusiveTracks();
    EXPECT_TRUE(gExclusiveTracks.territories == Texts{"South"} && gExclusiveTracks.locationOnlyOnDuty);
    const auto heard = [&] {  // by the other stations
        RunTicks(3);
        Texts names;
        for (const std::string& text : program.Received(PacketType::TextMessage))
            if (text[23] == kExclusiveTracksKind) names.push_back(text.c_str() + 6);
        return names;
    };
    const Texts claim{"Truck1", "999", "Truck1"};  // releases what any station has followed alone
    EXPECT_EQ(heard(), claim);
    EXPECT_FALSE(isAnothers);

    const auto stored = ReadWholeFile("tracks.info");
    InDialog(
        kCmdExclusiveTracks, "EXCLUSIVETRACKS",
        [](HWND dialog) {
            for (const int id : {390, 452, +IDOK}) ClickItem(dialog, id);
            EXPECT_TRUE(IsWindowVisible(dialog)) << "it saves only while the box is ticked";
        },
        IDCANCEL);
    EXPECT_EQ(ReadWholeFile("tracks.info"), stored);
    EXPECT_EQ(heard(), claim);

    isAnothers = true;
    InDialog(kCmdExclusiveTracks, "EXCLUSIVETRACKS", [](HWND dialog) { ClickItem(dialog, 390); });
    EXPECT_EQ(heard(), (Texts{"Truck1", "999", "Truck1", "999"})) << "without a choice all are released";
    EXPECT_FALSE(isAnothers);
    InDialog(kCmdExclusiveTracks, "EXCLUSIVETRACKS", [](HWND dialog) { ChooseRow(dialog, 155, 1); });
    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(heard().size(), 8u) << "and at the log-out";
}

class LayoutEditor : public testing::Test {
protected:
    static constexpr int kLayouts = 1329, kChosen = 1327, kAvailable = 1328;

    static void Choose(HWND dialog, int id, const char* text) {
        const Texts texts = ItemTexts(dialog, id);
        ChooseRow(dialog, id, int(std::ranges::find(texts, text) - texts.begin()));
    }
    static void Add(HWND dialog, const char* caption) {
        Choose(dialog, kAvailable, caption);
        ClickItem(dialog, 1206);
    }
    static void Edit(const std::function<void(HWND)>& work) {
        const auto onceFetched = [&](HWND dialog) {
            ASSERT_TRUE(TickUntil(IsLoginComplete));
            work(dialog);
        };
        InDialog(kCmdButtonLayouts, "TOOLBARCONFIG", onceFetched, IDCANCEL);
    }

    LoggedInProgram program;
};

TEST_F(LayoutEditor, SavesTheLevelThatItShowsAndThePanelFollows) {
    DeleteFile("lev2.tlb");
    Edit([](HWND dialog) {
        Choose(dialog, kLayouts, "Advanced");
        EXPECT_EQ(ItemTexts(dialog, kChosen), Texts{});
        Add(dialog, "Status");
        ClickItem(dialog, IDOK);
        EXPECT_EQ(TakeNote(), "TLB is saved !!!");
        EXPECT_TRUE(FileExists("lev2.tlb"));
        Choose(dialog, kLayouts, "History");
        EXPECT_EQ(ItemTexts(dialog, kAvailable).size(), 20u);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, 2341)));
        const auto history = ReadWholeFile("history.tlb");
        ClickItem(dialog, IDOK);
        EXPECT_EQ(ReadWholeFile("history.tlb"), history);

        Choose(dialog, kLayouts, "Administrator");
        Add(dialog, "Status");
        EXPECT_EQ(TakeNote(), "This control button is already in use !!!");
        ClickItem(dialog, 4);
        Add(dialog, "Lock Car");
        ClickItem(dialog, IDOK);
        EXPECT_EQ(TakeNote(), "TLB is saved !!!");
    });
    EXPECT_TRUE(IsWindowVisible(GetDlgItem(gTrackControlsWindow, 1137)));
    EXPECT_FALSE(IsWindowVisible(GetDlgItem(gTrackControlsWindow, 181)));
}

TEST_F(LayoutEditor, SavingOnTheServerTakesWhatTheListsShow) {
    const auto onServer = [&] { return ReadWholeFile(program.ServerFile("track.tlb")).value_or(""); };
    const std::string before = onServer();
    Edit([&](HWND dialog) {
        Add(dialog, "Lock Car");
        ClickItem(dialog, 2340);
        EXPECT_TRUE(TickUntil([&] { return onServer() != before && onServer() == ReadWholeFile("track.tlb"); }));
    });
}

TEST_F(LayoutEditor, AUsersLayoutGoesToTheServerAndFromIt) {
    const auto onServer = [&](const char* name) { return ReadWholeFile(program.ServerFile(name)).value_or(""); };
    DeleteFile("history.tlb");
    Edit([&](HWND dialog) {
        Choose(dialog, kLayouts, "History");
        EXPECT_EQ(ItemTexts(dialog, kChosen).size(), ReplayCommandTable.size());
        ClickItem(dialog, 2339);
        for (const char* caption : {"(Space)", "Live Query", "(Space)"}) Add(dialog, caption);
        for (const int button : {1386, 1386, 1386, 1387}) ClickItem(dialog, button);
        for (const char* name : {"lev1", "../x", "night.shift"}) {
            TypeInto(dialog, 1411, name);
            ClickItem(dialog, IDOK);
        }
        EXPECT_EQ(MessageBoxTexts().size(), 2u);
        EXPECT_EQ(GetDlgItemText(dialog, kLayouts), "night");
        ReplaceFile(program.ServerFile("lev1.tlb"), "changed elsewhere");
        ClickItem(dialog, 2340);
        ASSERT_TRUE(TickUntil([&] { return onServer("SpecialTlbs") == "night.tlb\r\n"; }));
        EXPECT_EQ(onServer("lev1.tlb"), "changed elsewhere");
        EXPECT_EQ(onServer("night.tlb"), std::string("\x25\0\x25\0\x01\0", 6).append(3282, '\xFF'));

        ClickItem(dialog, 2341);
        ClickItem(dialog, 2340);
        EXPECT_TRUE(TickUntil([&] { return onServer("SpecialTlbs").empty() && onServer("night.tlb").empty(); }));
    });

    ReplaceFile(program.ServerFile("OrganizationTlbs"), "dana,night\r\n");
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(IsWindowVisible(GetDlgItem(gTrackControlsWindow, kFollowButton))) << "her layout is gone";
}

}  // namespace

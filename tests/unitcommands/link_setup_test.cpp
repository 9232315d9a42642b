// The pages that give a unit its link in the vehicle set-up.
#include <gtest/gtest.h>

#include "model/language.h"
#include "model/track_tables.h"
#include "shell/main_window/commands.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "tracks/link.h"
#include "tracks/setup/track_setup.h"
#include "unitcomm/ports/poll.h"

namespace {

using Fields = std::vector<std::pair<int, const char*>>;

// The first row is edited; the others hold numbers that are taken.
void InSetUp(const std::function<void(HWND setUp)>& user) {
    RunningProgram program;
    AddLinkedUnit("A", 0);
    gTracks[AddLinkedUnit("B", 'T', "77")].unitNumber = 77;
    AddLinkedUnit("C", 'P', "555");
    WhenDialogOpens("TRACKSETUP", [&](HWND setUp) {
        ChooseRow(setUp, 139, 0);
        user(setUp);
        ClickItem(setUp, IDCANCEL);
    });
    GiveCommand(kCmdTrackSetup);
}

void ChooseLink(int button) {
    WhenDialogOpens("ZPUDEVICESET", [button](HWND dialog) {
        EXPECT_TRUE(gUnitRetriesPaused);
        TypeInto(dialog, 150, "U1");
        ClickItem(dialog, button);
        ClickItem(dialog, IDOK);
    });
}

void Submit(HWND page, const Fields& fields) {
    for (const auto& [field, text] : fields) TypeInto(page, field, text);
    ClickItem(page, IDOK);
}

TEST(LinkSetUp, EachPageStoresItsAddressAndShowsItAgain) {
    const struct {
        int button;
        const char* page;
        Fields refused, taken;
        const char* source;
    } cases[] = {
        {1002, "TETRANOKIA", {{1075, "77"}}, {{1075, "97531"}}, "U1-TetraNokia  97531"},
        {1049, "MPT1327", {{1075, ""}}, {{1075, "77"}}, "U1-MPT1327  77"},
        {1003, "ZPUMOBSET", {}, {{155, "123456"}, {1294, "4711"}}, "U1-MOB  123456"},
        {1004, "ZPUGSMSET", {{155, "555"}}, {{155, "556"}, {156, "0123456789abcdef"}}, "U1-GSM 556"},
        {1048, "ZPUSMSSET", {{155, ""}}, {{155, "555"}}, "U1-SMS 555"},
        {1256, "ZPUMPT1343SET", {{1176, "256"}, {156, "1"}}, {{1176, "5"}, {156, "300"}}, "U1-MAP27 5;300"},
        {1295, "ZPUCDPDSET", {{1173, "300.1.2.3"}}, {{1173, "10.1.2.3"}, {1294, "42"}}, "U1-10.1.2.3"},
        {1296, "ZPUVARIPSET", {{153, "4294967296"}}, {{153, "4294967295"}}, "ZPU-VarIP 4294967295"},
        {1299, "TCIPSET", {{155, ""}}, {{155, "99"}}, "TCP/IP - 99"},
        {1305, nullptr, {}, {}, "U1-KTZ Modem"},
    };
    InSetUp([&](HWND setUp) {
        const TrackRecord blank = gSetupTracks[0];
        for (const auto& test : cases) {
            SCOPED_TRACE(test.source);
            gSetupTracks[0] = blank;
            ChooseLink(test.button);
            if (test.page) {
                WhenDialogOpens(test.page, [&](HWND page) {
                    if (!test.refused.empty()) Submit(page, test.refused);
                    EXPECT_EQ(DescribeTrackSource(gSetupTracks[0]), "ZPU");
                    Submit(page, test.taken);
                });
            }
            DoubleClickRow(setUp, 139, 0);
            EXPECT_EQ(ItemTexts(setUp, 139)[0], test.source);
            EXPECT_FALSE(gUnitRetriesPaused);
            if (!test.page) continue;

            WhenDialogOpens(test.page, [&](HWND page) {
                for (const auto& [field, text] : test.taken) EXPECT_EQ(GetDlgItemText(page, field), text);
                ClickItem(page, IDOK);  // its own number is no duplicate
            });
            DoubleClickRow(setUp, 139, 0);
        }
    });
}

TEST(LinkSetUp, CancelLeadsBackToTheChoiceOfTheLink) {
    InSetUp([](HWND setUp) {
        ChooseLink(1004);
        WhenDialogOpens("ZPUGSMSET", [](HWND page) { ClickItem(page, IDCANCEL); });
        WhenDialogOpens("ZPUDEVICESET", [](HWND dialog) {
            Submit(dialog, {{150, ""}});
            EXPECT_EQ(MessageBoxTexts().back(), LoadResString(1123));
            ClickItem(dialog, 1050);
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, 150)));
            ClickItem(dialog, IDOK);
        });
        DoubleClickRow(setUp, 139, 0);
        EXPECT_EQ(DescribeTrackSource(gSetupTracks[0]), "ZPU");
        EXPECT_TRUE(IsWindowEnabled(setUp));
    });
}

}  // namespace

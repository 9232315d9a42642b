// Icons and shapes that other programs keep: what is said to them over DDE, and what becomes of their answers.
#include "mapobjects/tables/object_tables.h"

#include <gtest/gtest.h>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapobjects/tables/icon_sources.h"
#include "mapobjects/tables/shape_sources.h"
#include "model/switches.h"
#include "platform/menu.h"
#include "requests/dde/server.h"
#include "shell/view/map_view.h"
#include "tests/support/dde.h"
#include "tests/support/map_objects.h"

namespace {

constexpr COLORREF kPink = RGB(255, 0, 255);  // 16711935
constexpr GeoPoint kSouthWest{3'600'000, 7'200'000}, kNorthEast{3'600'150, 7'200'250};

std::string DmsAt(POINT pixel, char between) {
    const GeoPoint point = MapPointAt(pixel);
    return Format("%.2lf%c%.2lf", LatitudeToDms(point.lat), between, LongitudeToDms(point.lon));
}

class ObjectTables : public testing::Test {
protected:
    ObjectTables() {
        gCompanionEnabled = true;
        RegisterDdeServer();
    }

    const bool pictures = (InstallSamplePictures(), true);
    RunningProgram program;
    DdePartner access{"MSAccess"}, server{"Depots"};

    // The topic that MS Access was last asked about.
    std::string LastQuestion() {
        const auto call =
            std::ranges::find(access.calls.rbegin(), access.calls.rend(), XTYP_REQUEST, &DdeTransaction::type);
        return call == access.calls.rend() ? "" : call->topic;
    }
};

TEST_F(ObjectTables, AnnouncementsComeAndGoInTheMenuAndInOpenWindows) {
    GiveCommand(kCmdPlaceIcons);
    EXPECT_EQ(LastMessageBox(), "No icon servers connected.");
    const HMENU menu = FindMenuItemOwner(GetMenu(gMainWindow), kCmdNewIcon);
    const int items = GetMenuItemCount(menu);
    const HWND editor = OpenByCommand(kCmdNewIcon, "NEWICON");
    for (const char* name : {"MSAccess;fleet", "Depots", "Depots", "MSAccess;fleet.x where 1=1", "MSAccess;a;SQL b.c"})
        access.Poke("IconServer", name, "+");
    EXPECT_EQ(ItemTexts(editor, 280), (Texts{"client", "fleet.Icons", "Depots"}));
    ASSERT_EQ(GetMenuItemCount(menu), items + 3);
    EXPECT_EQ(GetMenuItemID(menu, items + 1), kCmdIconBlock + 1);
    PumpMessages();
    access.TakeTexts();
    GiveCommand(kCmdIconBlock);
    EXPECT_EQ(access.TakeTexts().at(0), "[SelectObject 2, \"Icons\", 0]");

    PickNextRow("SELECTICONSERVER", 2);
    GiveCommand(kCmdHideIcons);
    EXPECT_FALSE(IsCommandChecked(kCmdIconBlock + 1));
    for (const char* name : {"MSAccess;fleet.Icons", "Depots"}) access.Poke("IconServer", name, "-");
    EXPECT_EQ(ItemTexts(editor, 280), Texts{"client"});
    EXPECT_EQ(GetMenuItemCount(menu), items);
    EXPECT_FALSE(IsCommandEnabled(kCmdPlaceIcons));
}

TEST_F(ObjectTables, TheirIconsAndShapesAreDrawnAndPicked) {
    access.answers["Data"] = "Gate\t0\t16711935\t" + DmsAt({200, 200}, '\t') + "\r\n\t0\t16711935\t" +
                             DmsAt({300, 200}, '\t') + "\r\nbroken";
    const std::string points = DmsAt({400, 400}, ':') + ',' + DmsAt({450, 350}, ':');
    server.answer = [&](const DdeTransaction& call) -> DdeAnswer {
        if (call.item.starts_with("AT "))
            return "Yard," + DmsAt({400, 400}, ',') + ',' + DmsAt({450, 350}, ',') + ",r,0,16711935," + points + ';';
        return "Yard,r,0,16711935," + points + ";Lone,P,0,16711935," + DmsAt({500, 500}, ':') + ';';
    };
    AddOrRemoveIconTable("MSAccess;fleet.Icons", '+');
    AddOrRemoveShapeTable("Depots", '+');
    for (const POINT pixel : {POINT{200, 200}, {300, 200}, {410, 390}}) EXPECT_TRUE(IsShownNear(kPink, pixel));
    EXPECT_EQ(LoadIconsInRange(kWholeWorld).at(1).name, "Gate");
    LoadIconsInRange({kNorthEast.lat, kSouthWest.lat, kHalfTurn + 360'000, kHalfTurn - 360'000});
    EXPECT_EQ(LastQuestion(),
              "fleet;SQL select name, shape, color, lat, lon from Icons where (lat >= 100000.00) and (lat <= "
              "100001.50) and ((lon >= 1790000.00) or (lon <= -1790000.00));");

    server.TakeTexts();
    RedrawMap();
    PumpMessages();
    EXPECT_EQ(server.TakeTexts(), Texts{}) << "the view is the same";
    GiveCommandAt({410, 390}, kCmdDeleteShape);
    const Texts said = server.TakeTexts();
    ASSERT_EQ(said.size(), 3u);
    EXPECT_EQ(said[1], "DELETE FULL Yard,R,0,16711935," + DmsAt({400, 400}, ',') + ',' + DmsAt({450, 350}, ','));
    EXPECT_TRUE(said[2].starts_with("RANGE "));

    server.refuses = true;
    GiveCommand(kCmdZoomOut);
    PickNextRow("SELECTICONSERVER", 1);
    GiveCommand(kCmdNearestIcon);
    EXPECT_EQ(LastMessageBox(), "Didn't get nearest icon from this application!");
}

TEST_F(ObjectTables, ShapesAtOnePlaceOrOfOneNameAreChosenFromAList) {
    const std::string points = DmsAt({400, 400}, ':') + ',' + DmsAt({450, 350}, ':');
    server.answer = [&](const DdeTransaction& call) -> DdeAnswer {
        const std::string box = DmsAt({400, 400}, ',') + ',' + DmsAt({450, 350}, ',') + ',';
        return "Yard," + (call.item.starts_with("AT ") ? box : "") + "r,0,16711935," + points + ';';
    };
    AddOrRemoveShapeTable("Depots", '+');
    for (const int left : {390, 100})
        InsertShapeInAccess({"client", "Twin", 'R', 9, 255, {MapPointAt({left, 420}), MapPointAt({left + 90, 340})}});

    PickNextRow("SELECTSHAPE", 1);
    GiveCommandAt({410, 390}, kCmdEditShape);
    const HWND editor = FindDialog("MODIFYSHAPE");
    EXPECT_EQ(GetDlgItemText(editor, 280) + GetDlgItemText(editor, 150), "DepotsYard");
    ClickItem(editor, IDCANCEL);

    PickNextRow("SELECTSHAPESERVER", 0);
    PickNextRow("SELECTITEMNAME", 0);
    WhenDialogOpens("GOTOSHAPE", [](HWND dialog) {
        ASSERT_EQ(ItemTexts(dialog, 155).size(), 2u);
        ChooseRow(dialog, 155, 1);
        ClickItem(dialog, 1432);
        EXPECT_EQ(MarkedPoint(), MiddleOfBox(LoadShapesByName("client", "Twin").at(1).box));
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdGoToShape);
}

TEST_F(ObjectTables, IconCommandsHaveTheirWordsAndNoNameChangesThem) {
    AddOrRemoveIconTable("MSAccess;fleet.Icons", '+');
    AddOrRemoveIconTable("Depots", '+');
    IconRow gate{"fleet.Icons", "Gate", 2, 255, kSouthWest}, evil = gate;
    evil.name = "x') or \"];[Quit";
    const std::string match = "(shape = 2) and (color = 255) and (lat = 100000.00) and (lon = 200000.00)";
    InsertIconInAccess(gate);
    UpdateIconInAccess(gate, evil);
    DeleteIconInAccess(gate);
    DeleteIconInAccess(evil);
    LocateIconInAccess(gate);
    EXPECT_EQ(access.calls.at(0).topic, "fleet;TABLE Icons");
    EXPECT_EQ(access.TakeTexts(),
              (Texts{"[RunSQL \"INSERT INTO Icons (name, shape, color, lat, lon) VALUES ('Gate', 2, 255, 100000.00, "
                     "200000.00)\";]",
                     "[ShowUpdates]",
                     "[RunSQL \"UPDATE Icons SET name = 'x'') or \"\"];[Quit', shape = 2, color = 255, lat = "
                     "100000.00, lon = 200000.00 WHERE (name = 'Gate') and " +
                         match + "\";]",
                     "[ShowUpdates]", "[RunSQL DELETE * FROM Icons where (name = 'Gate') and " + match + ";]",
                     "[ShowUpdates]",
                     "[RunSQL \"DELETE * FROM Icons where (name = 'x'') or \"\"];[Quit') and " + match + "\";]",
                     "[ShowUpdates]", "[RunSQL UPDATE Icons SET mark = 'no';]",
                     "[RunSQL UPDATE Icons SET mark = 'yes' WHERE (name = 'Gate') and " + match + ";]",
                     "[SelectObject 2, \"Icons\", 0]", "[SeekMark]", "[SelectObject 2, \"Icons\", 0]"}));
    LoadIconsByName(gate.source, "O'Hare");
    EXPECT_EQ(
        LastQuestion(),
        "fleet;SQL select lat, lon, shape, color from Icons where (name = 'O''Hare') and (lat <> 0) and (lon <> 0);");

    gate.source = evil.source = "Depots";
    InsertIconInAccess(gate);
    UpdateIconInAccess(gate, evil);
    server.answers["NAMES"] = "b;a;";
    EXPECT_EQ(ListIconNames("Depots"), (Texts{"b", "a"}));
    EXPECT_EQ(server.TakeTexts(),
              (Texts{"ADD=Gate,2,255,100000.00,200000.00,,,,",
                     "REPLACE=Gate,2,255,100000.00,200000.00;x') or \"] [Quit,2,255,100000.00,200000.00", "NAMES"}));
    server.refuses = true;
    EXPECT_FALSE(DeleteIconInAccess(gate));
}

TEST_F(ObjectTables, AShapeGoesToAccessInPiecesAndOnlyIntoItsOwnRow) {
    AddOrRemoveShapeTable("MSAccess;fleet", '+');
    const ShapeRow yard{"fleet.shapes",
                        "Yard",
                        'P',
                        3,
                        255,
                        std::vector(7, kNorthEast),
                        {kNorthEast.lat, kSouthWest.lat, kNorthEast.lon, kSouthWest.lon}};
    ASSERT_TRUE(InsertShapeInAccess(yard));
    const Texts said = access.TakeTexts();
    ASSERT_EQ(said.size(), 5u);
    EXPECT_EQ(said[0], "[RunSQL UPDATE shapes SET mark = 'no';]");
    EXPECT_EQ(said[1],
              "[RunSQL \"INSERT INTO shapes (name, shape, pattern, color, south, west, north, east, mark) VALUES "
              "('Yard','P', 3, 255, 100000.00, 200000.00, 100001.50, 200002.50, 'Yes')\";]");
    EXPECT_TRUE(said[2].starts_with("[RunSQL \"UPDATE shapes SET coords = '100001.50:200002.50,1"));
    EXPECT_EQ(said[3], "[RunSQL \"UPDATE shapes SET coords = coords+',100001.50:200002.50' WHERE (mark = Yes)\";]");
    DeleteShapeInAccess(yard);
    EXPECT_EQ(access.TakeTexts().at(0),
              "[RunSQL DELETE * FROM shapes WHERE (name = 'Yard') and (pattern = 3) and (shape = 'P') and (color = "
              "255) and (south = 100000.00) and (west = 200000.00) and (north = 100001.50) and (east = 200002.50) and "
              "(Len(coords) = 139);]");
}

TEST_F(ObjectTables, NewObjectsArePutOnTheMapOneAfterTheOther) {
    access.answer = [](const DdeTransaction& call) -> DdeAnswer {
        if (call.topic.find("select name from") != call.topic.npos) return "Gate\r\n";
        return call.topic.find("select lat") != call.topic.npos     ? "\t\t19\t255\r\n"
               : call.topic.find("select south") != call.topic.npos ? "\t\t\t\t3\t255\t\r\n"
                                                                    : "";
    };
    const auto said = [&](const std::string& text) {
        return std::ranges::any_of(access.calls,
                                   [&](const auto& call) { return call.data.find(text) != call.data.npos; });
    };
    AddOrRemoveIconTable("MSAccess;fleet", '+');
    HWND list = OpenByCommand(kCmdPlaceIcons, "MAPNEWICONS");
    EXPECT_EQ(ItemTexts(list, 155), Texts{"fleet.Icons\tGate"});
    ClickItem(list, 149);
    EXPECT_FALSE(IsWindowVisible(list));
    EXPECT_EQ(GetDlgItemText(FindDialog("MODIFYICON"), 216), PositionText(MarkedPoint()));
    ClickItem(FindDialog("MODIFYICON"), IDOK);
    EXPECT_TRUE(said("shape = 19, color = 255") && said("WHERE (name = 'Gate') and (IsNull(lat) or IsNull(lon))"));
    EXPECT_EQ(LastMessageBox(), "All of the new icons have been mapped.");
    EXPECT_TRUE(!IsWindow(list) && IsCommandEnabled(kCmdPlaceIcons));

    AddOrRemoveShapeTable("MSAccess;fleet", '+');
    list = OpenByCommand(kCmdPlaceShapes, "MAPNEWSHAPES");
    DoubleClickRow(list, 155, 0);
    ClickItem(FindDialog("MODIFYSHAPE"), 285);
    Drag(gMainWindow, {200, 200}, {300, 300});
    ClickItem(FindDialog("MODIFYSHAPE"), IDOK);
    EXPECT_TRUE(
        said("WHERE (name = 'Gate') and (IsNull(south) or IsNull(west) or IsNull(north) or IsNull(east) or "
             "IsNull(coords));]"));
    EXPECT_TRUE(said("SET name = 'Gate',  shape = 'R', pattern = 3, color = 255"));
    EXPECT_EQ(LastMessageBox(), "All of the new shapes have been mapped.");
}

TEST_F(ObjectTables, APartnerGetsThePlaceThatTheOperatorPointsAt) {
    for (const char* command : {"PokeLoc Depots", "PokeLoc  Depots 0.5"}) {
        server.Execute("Map", command);
        PumpMessages();
        const HWND dialog = FindDialog("PokeLoc");
        EXPECT_EQ(GetDlgItemText(dialog, 282), "Depots");
        SetMapCentre(kSouthWest.lat, kSouthWest.lon);
        ClickItem(dialog, IDOK);
    }
    EXPECT_EQ(server.calls.at(0).topic, "Location");
    EXPECT_EQ(server.TakeTexts(),
              (Texts{"Info=100000.00,200000.00,", "Info=100000.00,200000.00,95933.86,195933.46,100026.14,200026.54,"}));
}

}  // namespace

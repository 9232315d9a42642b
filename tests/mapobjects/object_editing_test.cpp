// Icons, shapes and texts as the operator makes, changes, finds and deletes them with the mouse.
#include <gtest/gtest.h>

#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/objects/text_labels.h"
#include "model/language.h"
#include "model/login_state.h"
#include "platform/process.h"
#include "shell/ui/colours.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/map_view.h"
#include "tests/support/map_objects.h"
#include "tests/support/unit.h"

namespace {

constexpr int kName = 150, kPictures = 140, kColours = 308, kPosition = 216, kSave = 278, kDraw = 285;
constexpr int kText = 294, kFont = 292, kPlace = 293;
constexpr int kBlue = 4, kMagenta = 7;

class ObjectEditing : public testing::Test {
protected:
    const bool pictures = (InstallSamplePictures(), true);
    LoggedInProgram program;

    // The log-in centres the map on the marked point.
    void LogOutAndIn() {
        MarkViewCentre();
        GiveCommand(kCmdDisconnect);
        ASSERT_FALSE(FileExists("client.idb") || FileExists("client.sdb") || FileExists("tempttx"));
        ASSERT_TRUE(program.LogIn());
        PumpMessages();
    }
};

void RightDrag(POINT from, POINT to) {
    InjectMouse(gMainWindow, WM_MOUSEMOVE, from);
    InjectMouse(gMainWindow, WM_RBUTTONDOWN, from);
    InjectMouse(gMainWindow, WM_MOUSEMOVE, to);
    InjectMouse(gMainWindow, WM_RBUTTONUP, to);
    PumpMessages();
}

TEST_F(ObjectEditing, AnIconIsMadeMovedChangedFoundKeptOnTheServerAndDeleted) {
    Click(gMainWindow, {200, 200});
    ClickItem(gToolBarWindow, kToolAddIcon);
    HWND editor = FindDialog("NEWICON");
    EXPECT_FALSE(IsCommandEnabled(kCmdEditIcon));
    ClickItem(editor, IDOK);
    EXPECT_EQ(TakeNote(), "Missing a name for icon!!!");
    TypeInto(editor, kName, "Car1");
    ChooseRow(editor, kColours, kMagenta);
    ClickItem(editor, kSave);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(editor, IDOK)));
    EXPECT_TRUE(IsShownNear(gCustomColours[kMagenta], {200, 200})) << "not in the colour of the vehicle of that name";
    Screenshot(editor, "new-icon");

    TypeInto(editor, kName, "A;B");
    TypeInto(editor, kPosition, "950000, 10");
    ClickItem(editor, IDOK);
    EXPECT_EQ(LastMessageBox(), "A proper location must be selected.");
    Click(gMainWindow, {205, 200});
    ClickItem(editor, 279);
    ClickItem(editor, IDOK);
    ASSERT_EQ(ListClientObjectNames(), (Texts{"A;B", "Car1"}));

    PickNextRow("SELECTICON", 0);
    editor = OpenByCommand(kCmdEditIcon, "MODIFYICON");
    TypeInto(editor, kName, "Gate");
    TypeInto(editor, kPosition, PositionText(MapPointAt({300, 400})));
    ChooseRow(editor, kColours, kBlue);
    ClickItem(editor, IDOK);
    RightDrag({300, 400}, {350, 450});
    LogOutAndIn();
    ASSERT_EQ(ListClientObjectNames(), (Texts{"A;B", "Gate"}));

    const GeoPoint gate = FindClientObjectsByName("GATE").at(0).position;
    EXPECT_TRUE(IsShownNear(gCustomColours[kBlue], MapPixelOf(gate.lat, gate.lon)));
    PickNextRow("SELECTITEMNAME", 1);
    GiveCommand(kCmdGoToIcon);
    EXPECT_EQ(MarkedPoint(), gate);
    GiveCommand(kCmdHideIcons);
    EXPECT_FALSE(IsShownNear(gCustomColours[kBlue], MarkedPixel()));
    GiveCommand(kCmdDeleteIcon);
    GiveCommand(kCmdDeleteIcon);
    EXPECT_EQ(LastMessageBox(), "There is no symbol at the marked point.");
    GiveCommand(kCmdNearestIcon);
    EXPECT_EQ(MarkedPoint(), FindClientObjectsByName("A;B").at(0).position);
    LogOutAndIn();
    EXPECT_EQ(ListClientObjectNames(), Texts{"A;B"});
}

TEST_F(ObjectEditing, AnIconFollowsTheRightButtonAndADoubleClickOffersItsDocument) {
    const auto& started = RecordStartedPrograms();
    InsertClientObject({"client", "Gate 4", 0, 255, MapPointAt({200, 200})});
    RightDrag({205, 195}, {350, 450});
    EXPECT_EQ(FindClientObjectsByName("Gate 4").at(0).position, MapPointAt({350, 450}));

    InsertClientObject({"client", "Gate 5", 0, 255, MapPointAt({355, 455})});
    const auto placeOf = [](const char* name) { return FindClientObjectsByName(name).at(0).position; };
    PickNextRow("SELECTICON", 0);
    RightClick(gMainWindow, {352, 452});
    RightDrag({355, 455}, {500, 455});
    EXPECT_EQ(placeOf("Gate 4"), MapPointAt({350, 450}));
    EXPECT_EQ(placeOf("Gate 5"), MapPointAt({500, 455})) << "the next press moves the one that was chosen";

    Click(gMainWindow, {350, 450});
    PressKey(VK_RETURN, MK_ALT);
    EXPECT_EQ(GetDlgItemText(FindDialog("MODIFYICON"), kName), "Gate 4");
    RightDrag({350, 450}, {400, 450});
    ChooseRow(FindDialog("MODIFYICON"), kColours, kBlue);
    ClickItem(FindDialog("MODIFYICON"), IDOK);
    EXPECT_EQ(FindClientObjectsByName("Gate 4").at(0).colour, gCustomColours[kBlue]);
    RightDrag({400, 450}, {350, 450});

    AnswerNextMessageBox(IDNO);
    DoubleClick(gMainWindow, {350, 450});
    EXPECT_FALSE(FileExists("Gate 4.doc"));
    GiveCommand(kCmdIconInfo);
    EXPECT_TRUE(FileExists("Gate 4.doc"));
    MoveFile("Gate 4.doc", "Gate.doc");  // the name that older documents have
    GiveCommand(kCmdIconInfo);
    EXPECT_FALSE(FileExists("Gate 4.doc"));
    EXPECT_EQ(started.size(), 2u);
}

TEST_F(ObjectEditing, OpenEditorsFollowTheDocument) {
    InsertClientObject({"client", "Gate", 0, 255, MapPointAt({200, 200})});
    GiveCommandAt({200, 200}, kCmdEditIcon);
    const HWND text = OpenByCommand(kCmdNewText, "NEWTEXT"), shape = OpenByCommand(kCmdNewShape, "NEWSHAPE");
    GiveCommand(kCmdNewObjectFile);
    EXPECT_FALSE(FindDialog("MODIFYICON"));
    EXPECT_TRUE(IsWindow(text));
    EXPECT_EQ(GetDlgItemText(shape, 280), "Untitled");

    const HWND icon = OpenByCommand(kCmdNewIcon, "NEWICON");
    AnswerNextFileDialog("plan.idb");
    GiveCommand(kCmdSaveObjectsAs);
    TypeInto(icon, kName, "Pier");
    ClickItem(icon, IDOK);
    EXPECT_EQ(ListClientObjectNames(), Texts{"Pier"});

    GiveCommand(kCmdNewObjectFile);
    InsertClientObject({"Untitled", "Gate", 0, 255, MapPointAt({200, 200})});
    GiveCommandAt({200, 200}, kCmdEditIcon);
    AnswerNextFileDialog("other.idb");
    AnswerNextFileDialog("");
    GiveCommand(kCmdOpenObjectFile);  // gives this one a name, and then opens none
    RightDrag({200, 200}, {300, 200});
    TypeInto(FindDialog("MODIFYICON"), kName, "Door");
    ClickItem(FindDialog("MODIFYICON"), IDOK);
    EXPECT_EQ(ListClientObjectNames(), Texts{"Door"});
}

TEST_F(ObjectEditing, OfOverlappingShapesTheOperatorChoosesTheOneToDelete) {
    for (const auto& [name, edge] : {std::pair("District", 100), {"Depot", 180}})
        InsertShapeRecord(
            {"client", name, 'R', 1, 255, {MapPointAt({edge, edge}), MapPointAt({400 - edge, 400 - edge})}});
    PickNextRow("SELECTSHAPE", 1);
    GiveCommandAt({200, 200}, kCmdDeleteShape);
    EXPECT_TRUE(FindShapesByName("Depot").empty());
    EXPECT_EQ(FindShapesByName("District").size(), 1u);
}

TEST_F(ObjectEditing, EachKindOfShapeIsDrawnChangedFoundKeptAndDeleted) {
    const struct {
        const char* name;
        int radio;
        POINT from, to, inside;
    } cases[] = {{"Box", 514, {100, 100}, {180, 160}, {110, 110}},
                 {"Disc", 515, {300, 130}, {340, 130}, {300, 105}},
                 {"Level line", 516, {100, 300}, {200, 300}, {110, 300}},
                 {"Triangle", 517, {300, 250}, {380, 250}, {370, 256}}};
    for (const auto& [name, radio, from, to, inside] : cases) {
        const HWND editor = OpenByCommand(kCmdNewShape, "NEWSHAPE");
        TypeInto(editor, kName, name);
        ClickItem(editor, IDOK);
        EXPECT_EQ(LastMessageBox(), "Draw the shape first.");
        ClickItem(editor, radio);
        ChooseRow(editor, kPictures, radio == 516 ? 4 : 1);
        ChooseRow(editor, kColours, kBlue);
        ClickItem(editor, kDraw);
        EXPECT_FALSE(IsWindowVisible(editor));
        EXPECT_NE(TakeNote(), "");
        if (radio == 517) {
            for (const POINT corner : {from, to}) Click(gMainWindow, corner);
            DoubleClick(gMainWindow, {to.x, to.y + 80});
        } else {
            Drag(gMainWindow, from, to);
            ClickItem(editor, kDraw);
            Click(gMainWindow, {500, 500});  // a mere click keeps the shape
        }
        TakeNote();
        Screenshot(editor, "new-shape");
        ClickItem(editor, IDOK);
        EXPECT_TRUE(IsShownNear(gCustomColours[kBlue], inside, 1)) << name;
    }
    for (const auto& shape : cases) {
        GiveCommandAt({shape.inside.x, shape.inside.y + 3}, kCmdEditShape);
        const HWND editor = FindDialog("MODIFYSHAPE");
        ASSERT_EQ(GetDlgItemText(editor, kName), shape.name);
        EXPECT_TRUE(IsDlgButtonChecked(editor, shape.radio));
        ChooseRow(editor, kColours, kMagenta);
        ClickItem(editor, IDOK);
    }
    LogOutAndIn();
    for (const auto& shape : cases) EXPECT_TRUE(IsShownNear(gCustomColours[kMagenta], shape.inside, 1)) << shape.name;

    for (const auto& shape : cases) {
        const GeoPoint middle = MiddleOfBox(FindShapesByName(shape.name).at(0).box);
        WhenDialogOpens("SELECTITEMNAME", [&](HWND names) {
            EXPECT_EQ(ItemTexts(names, 155).at(0), shape.name);
            DoubleClickRow(names, 155, 0);
        });
        GiveCommand(kCmdGoToShape);
        EXPECT_EQ(MarkedPoint(), middle) << shape.name;
        EXPECT_LT(gMapScale, kDefaultMapScale / 2);
        GiveCommandAt({gMarkedPointX + 3, gMarkedPointY - 3}, kCmdDeleteShape);
        EXPECT_TRUE(FindShapesByName(shape.name).empty());
    }
    LogOutAndIn();
    GiveCommand(kCmdGoToShape);
    EXPECT_EQ(LastMessageBox(), "Can't find shapes with names.");
}

TEST_F(ObjectEditing, APatternTakesTheColourAndLeavesTheMapBetweenItsPixels) {
    const COLORREF colour = RGB(0, 0, 255);
    const auto coloured = [&](int pattern) {
        InsertShapeRecord({"client", "", 'R', pattern, colour, {MapPointAt({100, 100}), MapPointAt({200, 200})}});
        RedrawMap();
        PumpMessages();
        int count = 0;
        for (int i = 0; i < 64; ++i) count += ShownPixel(gMainWindow, 120 + i % 8, 120 + i / 8) == colour;
        DeleteShapeRecord(FindShapesByName("").at(0));
        return count;
    };
    EXPECT_EQ((std::vector{coloured(0), coloured(1), coloured(3), coloured(200), coloured(255)}),
              (std::vector{64, 32, 8, 0, 0}));
}

TEST_F(ObjectEditing, ATextIsPlacedAlongALineChangedKeptAndDeleted) {
    HWND editor = OpenByCommand(kCmdNewText, "NEWTEXT");
    TypeInto(editor, kText, "MMMM MMMM");
    ClickItem(editor, IDOK);
    ClickItem(editor, kPlace);
    Click(gMainWindow, {200, 400});
    EXPECT_EQ(MessageBoxTexts(), (Texts{"", LoadResString(587)}));
    AnswerNextFontDialog("Arial", -30);
    ClickItem(editor, kFont);
    ChooseRow(editor, kColours, kMagenta);
    ClickItem(editor, kPlace);
    Drag(gMainWindow, {200, 400}, {200, 300});
    ClickItem(editor, kSave);
    ClickItem(editor, kPlace);
    Drag(gMainWindow, {205, 400}, {305, 400});
    ClickItem(editor, IDOK);
    ASSERT_EQ(gTextLabels.Records().size(), 2u);
    EXPECT_EQ(gTextLabels.Records()[0].Font().lfEscapement, 900);
    editor = OpenByCommand(kCmdNewText, "NEWTEXT");
    TypeInto(editor, kText, " ");
    ClickItem(editor, kPlace);
    Drag(gMainWindow, {500, 400}, {600, 300});
    ClickItem(editor, IDOK);
    EXPECT_EQ(LastMessageBox(), "Write a text first.");
    TypeInto(editor, kText, "x");
    ClickItem(editor, IDOK);
    const int last = int(gTextLabels.Records().size()) - 1;
    int diagonal = 0;
    while (diagonal < last && ReadTextLabel(gTextLabels.Records()[diagonal]).text != "x") ++diagonal;
    EXPECT_EQ(gTextLabels.Records()[diagonal].Font().lfEscapement, 440);
    gTextLabels.Delete(diagonal);
    EXPECT_TRUE(IsShownNear(gCustomColours[kMagenta], {218, 330}));

    GiveCommandAt({350, 410}, kCmdEditText);
    editor = FindDialog("MODIFYTEXT");
    EXPECT_EQ(GetDlgItemText(editor, kText), "MMMM MMMM");
    program.server.DropClients();  // the table is another by the time the change is saved
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }) && program.LogIn());
    TypeInto(editor, kText, "Changed");
    ClickItem(editor, IDOK);
    ASSERT_EQ(gTextLabels.Records().size(), 2u);
    EXPECT_EQ(ReadTextLabel(gTextLabels.Records()[1]).text, "Changed");

    const GeoPoint anchor = ReadTextLabel(gTextLabels.Records()[1]).anchor;
    RecentreMapOnPixel({MapPixelOf(anchor.lat, anchor.lon).x + 40 + gViewWidth / 2, gViewHeight / 2});
    const POINT tail{30, MapPixelOf(anchor.lat, anchor.lon).y + 18};
    EXPECT_TRUE(IsShownNear(gCustomColours[kMagenta], tail)) << "it reaches into the view";
    GiveCommand(kCmdHideTexts);
    EXPECT_FALSE(IsShownNear(gCustomColours[kMagenta], tail));

    ShowMapPoint(anchor.lat, anchor.lon);
    GiveCommand(kCmdDeleteText);
    EXPECT_EQ(gTextLabels.Records().size(), 2u) << "both lie at the mark, and perhaps one was meant";
    AnswerNextMessageBox(IDYES);
    GiveCommand(kCmdDeleteText);
    LogOutAndIn();
    EXPECT_TRUE(gTextLabels.Records().empty());
}

}  // namespace

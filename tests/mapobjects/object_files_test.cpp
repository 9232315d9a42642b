// The files of the object document: their bytes, and that nothing saved is lost.
#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "gateway/files/exchange.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/objects/text_labels.h"
#include "model/login_state.h"
#include "tests/support/folders.h"
#include "tests/support/map_objects.h"
#include "tests/support/unit.h"

namespace {

constexpr GeoPoint kPlace{11'541'050, 12'520'800};  // 32 03 30.50 N, 34 46 48 E

IconRow Icon(const std::string& name, int north = 0) {
    return {gObjectFileName, name, 7, RGB(1, 2, 3), {kPlace.lat + north, kPlace.lon}};
}

ShapeRow Shape(const std::string& name, int corners) {
    ShapeRow row{gObjectFileName, name, 'P', 3, 255};
    for (int i = 0; i < corners; ++i) row.points.push_back({kPlace.lat + i * i, kPlace.lon + i * corners});
    return row;
}

void AddOneOfEach(const std::string& name) {
    ASSERT_TRUE(InsertClientObject(Icon(name)));
    ASSERT_TRUE(InsertShapeRecord(Shape(name, 5)));
    ASSERT_TRUE(StoreTextLabel({name, kPlace}));
}

// Of icons, shapes with their number of points, and texts.
std::string Contents() {
    std::string text;
    for (const std::string& name : ListClientObjectNames()) text += name + ' ';
    for (const std::string& name : ListShapeRecordNames())
        text += name + std::to_string(FindShapesByName(name)[0].points.size()) + ' ';
    for (const TextLabelRecord& label : gTextLabels.Records()) text += ReadTextLabel(label).text + ' ';
    return text;
}

// What a program would find that starts after this one was killed.
void ReadFilesAnew() {
    OpenClientObjectDb();
    OpenSegmentDb();
    OpenTextLabels();
}

TEST(ObjectFiles, IconsHaveTheirBytesAndTheirExport) {
    RunningProgram program;
    for (const char* name : {"A name of twenty-five bytes", "b", "B"}) InsertClientObject(Icon(name, name[0]));
    ByteWriter first;
    first.U32(3).U32(kPlace.lat + 'A').U32(kPlace.lon).U24(0x030201).U8(7).Text("A name of twenty-fi", 20).Zeros(4);
    EXPECT_TRUE(ReadWholeFile("client.idb").value().starts_with(AsText(first.bytes)));
    EXPECT_EQ(ListClientObjectNames(), (Texts{"A name of twenty-fi", "B"}));

    for (const IconRow& row : FindClientObjectsByName("b")) EXPECT_TRUE(DeleteClientObject(row));
    CreateDirectory("a.b");
    AnswerNextFileDialog("a.b/list.itx");
    GiveCommand(kCmdSaveObjectsAs);
    EXPECT_EQ(ReadWholeFile("a.b/list.itx"), "\"A name of twenty-fi\",320331.15,344648.00,,7,(1:2:3)\r");
    AnswerNextMessageBox(IDNO);
    AnswerNextFileDialog("a.b/list.itx");
    GiveCommand(kCmdOpenObjectFile);
    EXPECT_EQ(LastMessageBox(), "Import feature under construction!");
    EXPECT_FALSE(InsertClientObject(Icon("more")));
}

TEST(ObjectFiles, DocumentsAreBegunSavedAndOpenedAndAnEmptyOneHasNoFiles) {
    RunningProgram program;
    AddOneOfEach("old");
    GiveCommand(kCmdNewObjectFile);
    EXPECT_EQ(MessageBoxTexts().size(), 3u);
    EXPECT_EQ(Contents(), "");
    AddOneOfEach("new");
    AnswerNextFileDialog("plan.idb");
    GiveCommand(kCmdSaveObjects);  // the first saving asks for a name

    for (const auto& [file, contents] : {std::pair{"client.sdb", "old old5 old "}, {"plan.tdb", "new new5 new "}}) {
        AnswerNextFileDialog(file);
        GiveCommand(kCmdOpenObjectFile);
        EXPECT_EQ(Contents(), contents);
    }
    EXPECT_EQ(MessageBoxTexts().size(), 3u);
    DeleteClientObject(Icon("new"));
    DeleteShapeRecord(FindShapesByName("new").at(0));
    gTextLabels.Delete(0);
    program.Stop();
    EXPECT_EQ(MessageBoxTexts().size(), 6u);
    EXPECT_EQ(FindFiles("plan.*"), Texts{});
    EXPECT_EQ(FindFiles("temp*"), Texts{});
}

// The chooser itself asks only about a file of exactly the name that is typed.
TEST(ObjectFiles, NoOtherDocumentIsReplacedWithoutAQuestion) {
    RunningProgram program;
    for (const char* name : {"St. Paul", "St. John"}) {
        GiveCommand(kCmdNewObjectFile);
        InsertShapeRecord(Shape(name, 4));
        AnswerNextFileDialog(name);
        GiveCommand(kCmdSaveObjects);
    }
    EXPECT_EQ(MessageBoxTexts(), Texts{});
    for (const char* name : {"St. Paul.idb", "St. Paul"}) {
        GiveCommand(kCmdNewObjectFile);
        InsertClientObject(Icon("gate"));
        MessageBoxTexts().clear();
        AnswerNextFileDialog(name);
        AnswerNextFileDialog("other.idb");
        GiveCommand(kCmdSaveObjects);
        EXPECT_EQ(MessageBoxTexts(), Texts{"There are map objects in \"St. Paul\" already. Replace them?"});
        EXPECT_EQ(Contents(), "gate ");
        DeleteFile("other.idb");
    }
    AnswerNextFileDialog("St. Paul.sdb");
    GiveCommand(kCmdOpenObjectFile);
    EXPECT_EQ(Contents(), "St. Paul4 ");
}

TEST(ObjectFiles, WhatWasSavedOutlivesAKillBetweenAnyTwoFilesAndAFullDisk) {
    RunningProgram program;
    AddOneOfEach("a");
    InsertShapeRecord(Shape("b", 9));
    const std::vector<GeoPoint> points = FindShapesByName("a").at(0).points;

    // The room of a deleted shape must not be given to the next while the table on the disk names it.
    const std::string table = ReadWholeFile("client.sdb").value();
    DeleteShapeRecord(FindShapesByName("a").at(0));
    InsertShapeRecord(Shape("c", 4));
    ReplaceFile("client.sdb", table);
    ReadFilesAnew();
    ASSERT_EQ(Contents(), "a a5 b9 a ");
    EXPECT_EQ(FindShapesByName("a")[0].points, points);

    for (int room = 0; room < 70; room += 7) {
        const FullDisk full(room);
        EXPECT_FALSE(InsertClientObject(Icon("x")) || InsertShapeRecord(Shape("x", 3)) ||
                     StoreTextLabel({"x", kPlace}));
    }
    EXPECT_EQ(Contents(), "a a5 b9 a ");
    DeleteShapeRecord(FindShapesByName("b").at(0));
    {
        const FullDisk full(20);
        GiveCommand(kCmdSaveObjects);
    }
    EXPECT_EQ(LastMessageBox(), "client.sdb could not be written");
    GiveCommand(kCmdSaveObjects);
    ReadFilesAnew();
    EXPECT_EQ(Contents(), "a a5 a ");
}

TEST(ObjectFiles, AChangedTextTakesThePlaceOfTheOldOneAlone) {
    RunningProgram program;
    for (const char* text : {"Gate 1", "Gate 2", "Gate 2"}) StoreTextLabel({text, kPlace});
    StoreTextLabel({"Exit", kPlace}, ReadTextLabel(gTextLabels.Records().at(0)));
    EXPECT_EQ(Contents(), "Exit Gate 2 Gate 1 ");
}

TEST(ObjectFiles, ChangesOutliveALostLink) {
    LoggedInProgram program;
    AddOneOfEach("a");
    AddOneOfEach("b");
    DeleteClientObject(Icon("b"));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_EQ(Contents(), "");
    AnswerNextFileDialog("plan.idb");
    GiveCommand(kCmdSaveObjectsAs);
    EXPECT_EQ(LastMessageBox(), "The change could not be saved.");
    ASSERT_TRUE(TickUntil([&] { return IsLoginComplete() && FileExists(program.ServerFile("client.tdb", "dana")); }));
    EXPECT_EQ(Contents(), "a a5 b5 b a ");
}

TEST(ObjectFiles, AnUploadThatIsCutLeavesTheOldShapesOnTheServer) {
    LoggedInProgram program;
    const auto square = [](int north) {
        ShapeRow row = Shape("a", 4);
        for (GeoPoint& point : row.points) point.lat += north;
        return row;
    };
    const auto save = [] {
        GiveCommand(kCmdSaveOnServer);
        return TickUntil([] { return !AreUploadsWaiting(); });
    };
    ASSERT_TRUE(InsertShapeRecord(square(0)) && save());
    program.server.intercept = [](std::string_view packet) {
        return TypeOfPacket(packet) == PacketType::FileData && ParseFileBlock(packet).name == "client.sdb";
    };
    for (const int north : {1000, 2000, 3000}) {
        ASSERT_TRUE(UpdateShapeRecord(FindShapesByName("a").at(0), square(north)) && save());
        const auto table =
            LoadRecordTable<ShapeRecord>(program.ServerFile("client.sdb", "dana"), TableLength::MustMatch);
        ASSERT_TRUE(table && table->size() == 1);
        EXPECT_EQ(ReadRecordPoints(File(program.ServerFile("client.crd", "dana"), FileMode::Read), table->at(0)),
                  square(0).points);
    }
}

TEST(ObjectFiles, WhatHasJustBeenDeletedDoesNotComeBackWithWhatAnotherStationHasAdded) {
    LoggedInProgram program;
    const std::string onServer = program.ServerFile("client.idb", "dana");
    const auto save = [] {
        GiveCommand(kCmdSaveOnServer);
        return TickUntil([] { return !FileExists("unsent.txt"); });
    };
    ASSERT_TRUE(InsertClientObject(Icon("a")) && InsertClientObject(Icon("b")) && save());
    const std::string both = ReadWholeFile(onServer).value();
    ASSERT_TRUE(DeleteClientObject(Icon("b")) && save());
    ReplaceFile(onServer, both);
    ASSERT_TRUE(DeleteClientObject(Icon("a")));
    RefreshServerFile("client.idb");
    ASSERT_TRUE(TickUntil([] { return !FindClientObjectsByName("b").empty(); }));
    EXPECT_EQ(Contents(), "b ");
}

TEST(ObjectFiles, ANameThatIsTypedWhileTheLinkIsLostIsNotTaken) {
    LoggedInProgram program;
    GiveCommand(kCmdNewObjectFile);
    AddOneOfEach("a");
    WhenDialogOpens("MessageBox", [&](HWND question) {
        program.server.DropClients();
        EXPECT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        ClickItem(question, IDYES);
    });
    AnswerNextFileDialog("plan.idb");
    GiveCommand(kCmdNewObjectFile);
    EXPECT_EQ(LastMessageBox(), "The change could not be saved.");
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(Contents(), "a a5 a ");
}

TEST(ObjectFiles, WhoeverLogsInFindsHisOwnWhateverDocumentWasOpen) {
    LoggedInProgram program;
    AddOneOfEach("a");
    GiveCommand(kCmdNewObjectFile);
    AddOneOfEach("b");
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(Contents(), "b b5 b ") << "the link was lost meanwhile";
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(Contents(), "a a5 a ");
    GiveCommand(kCmdNewObjectFile);
    EXPECT_EQ(Contents(), "");
    AnswerNextFileDialog("Untitled.idb");
    GiveCommand(kCmdOpenObjectFile);
    EXPECT_EQ(Contents(), "b b5 b ") << "nobody was asked whether it may go";
}

TEST(ObjectFiles, DamagedOnesFromTheServerAreReportedAndNeverReplaced) {
    LoggedInProgram program;
    AddOneOfEach("a");
    GiveCommand(kCmdDisconnect);
    const auto cutOff = [&](const char* name, size_t length) {
        const std::string path = program.ServerFile(name, "dana"), rest = ReadWholeFile(path).value().substr(0, length);
        ReplaceFile(path, rest);
        return std::pair(path, rest);
    };
    const auto damaged = {cutOff("client.idb", 30), cutOff("client.crd", 20), cutOff("client.tdb", 2)};
    MessageBoxTexts().clear();
    program.BeginLogIn();
    EXPECT_FALSE(InsertClientObject(Icon("too early")));
    ASSERT_TRUE(TickUntil([] { return IsLoginComplete() && MessageBoxTexts().size() >= 3; }));
    EXPECT_TRUE(MessageBoxTexts()[1].starts_with("client.sdb is damaged"));

    EXPECT_FALSE(InsertClientObject(Icon("x")) || InsertShapeRecord(Shape("x", 3)) || StoreTextLabel({"x", kPlace}));
    GiveCommand(kCmdSaveObjects);
    GiveCommand(kCmdDisconnect);
    for (const auto& [path, bytes] : damaged) EXPECT_EQ(ReadWholeFile(path), bytes);
}

TEST(ObjectFiles, AShapeAcrossLongitudeZeroIsFoundThere) {
    RunningProgram program;
    InsertShapeRecord({"client", "seam", 'R', 0, 0, {{1000, kFullTurn - 100'000}, {9000, 300'000}}});
    EXPECT_EQ(FindShapesAt({5000, 50}).size(), 1u);
    EXPECT_TRUE(FindShapesAt({5000, kHalfTurn}).empty());
    EXPECT_EQ(FindNearestShape(), (GeoPoint{5000, 100'000}));
}

TEST(ObjectFiles, TheServersCopyThatComesTwiceBringsNothingBack) {
    LoggedInProgram program;
    for (const char* name : {"a", "b"}) InsertClientObject(Icon(name));
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn());
    ASSERT_TRUE(DeleteClientObject(Icon("a")));
    program.server.Broadcast(
        FileBlockPacket("client.idb", kOwnFile, ReadWholeFile(program.ServerFile("client.idb", "dana")).value(), 0));
    RunTicks(3);
    EXPECT_EQ(Contents(), "b ");
}

TEST(ObjectFiles, AFullDiskDamagesNone) {
    const FullDisk full(0);
    RunningProgram program;
    ASSERT_EQ(MessageBoxTexts().size(), 1u);
    EXPECT_TRUE(MessageBoxTexts()[0].starts_with("The program cannot write in its data folder /"));
    EXPECT_TRUE(TakeNote().find("tempcrd could not be written") != std::string::npos);
}

}  // namespace

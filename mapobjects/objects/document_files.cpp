// When the three databases of the object document are opened, saved and closed: with the program, with the log-in, and
// by the operator's commands.
#include "mapobjects/objects/document_files.h"

#include "base/files.h"
#include "base/scan.h"
#include "gateway/kept_work.h"
#include "gateway/server_files.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/objects/text_labels.h"
#include "mapobjects/register.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

struct Database {
    const ObjectFiles& files;
    void (*open)();
    bool (*save)();
    void (*close)();
};

const Database kIcons{gClientObjects, OpenClientObjectDb, SaveClientObjectDb, [] { gClientObjects.Close(); }};
const Database kShapes{gShapeRecords, OpenSegmentDb, SaveSegmentDb, [] { gShapeRecords.Close(); }};
const Database kTexts{gTextLabels, OpenTextLabels, SaveTextLabels, [] { gTextLabels.Close(); }};
const Database* const kDatabases[] = {&kIcons, &kShapes, &kTexts};

// The log-out must not wait for an answer, and at the exit there is no window to post to.
bool Save(const Database& database) {
    if (database.save()) return true;
    const std::string text = Format(Translate("%s could not be written"), database.files.TablePath());
    if (IsWindow(gMainWindow))
        PostMainWindowText(text, MB_ICONERROR);
    else
        MessageBox(nullptr, text, gWindowTitleBase, MB_ICONERROR);
    return false;
}

bool OfferSave(const Database& database) {
    return !database.files.IsSaveWanted() || Save(database);
}

void SaveAll() {
    for (const Database* database : kDatabases) Save(*database);
}

bool IsAnyOpen() {
    return std::ranges::any_of(kDatabases, [](const Database* one) { return one->files.IsOpen(); });
}

struct DocumentName {
    std::string path = gObjectFilePath, title = gObjectFileName;

    // The link may be lost while the operator types another name; then the objects are safe under this one.
    void Restore() const {
        gObjectFilePath = path;
        gObjectFileName = title;
        TellNotSaved(gMainWindow);
    }
};

// False when what the operator wanted saved could not be. A nameless document may get its name here.
bool OfferSaveAll() {
    const DocumentName before;
    const bool wasOpen = IsAnyOpen();
    const bool saved = std::ranges::all_of(kDatabases, [](const Database* database) { return OfferSave(*database); });
    if (gObjectFilePath == before.path) return saved;
    if (wasOpen && !IsAnyOpen()) return before.Restore(), false;
    FollowRenamedDocument(before.title);
    return saved;
}

// A file that has failed to come from the server is not an empty one.
void Open(const Database& database) {
    const bool missing = IsServerDocument() && !HasServerFileArrived(FileNamePart(database.files.TablePath()));
    missing ? database.close() : database.open();
}

void OpenAll() {
    for (const Database* database : kDatabases) Open(*database);
    RedrawMap();
}

bool HasFiles() {
    return std::ranges::any_of(kDatabases, [](const Database* one) { return FileExists(one->files.TablePath()); });
}

// What was drawn into an earlier one may have been saved at a log-out, before the operator could name it.
void StartNewDocument() {
    if (!OfferSaveAll()) return;
    const std::string before = std::exchange(gObjectFileName, kUntitled);
    gObjectFilePath = gObjectFileName + ".idb";
    for (int number = 2; HasFiles(); ++number) gObjectFilePath = Format("%s %d.idb", kUntitled, number);
    OpenAll();
    FollowOtherDocument(before);
}

void OpenOtherDocument() {
    if (!OfferSaveAll()) return;
    const std::string before = gObjectFileName;
    if (!OpenObjectFile()) return;
    OpenAll();
    FollowOtherDocument(before);
}

void SaveUnderNewName() {
    const DocumentName before;
    if (!SaveObjectFileAs()) return;
    if (!IsAnyOpen()) return before.Restore();
    SaveAll();
    FollowRenamedDocument(before.title);
}

// Another document that the operator is working on is not disturbed.
void TakeFromServer(const Database& database) {
    if (IsServerDocument() || !database.files.IsOpen()) Open(database);
    RedrawMap();
}

// Whoever logs in finds his own objects on the map, whatever document was open before.
void ReturnToServerDocument() {
    if (IsServerDocument() || !std::ranges::all_of(kDatabases, [](const Database* one) { return Save(*one); })) return;
    for (const Database* database : kDatabases) database->close();
    gObjectFilePath = kServerDocument;
    FollowOtherDocument(std::exchange(gObjectFileName, WithoutExtension(kServerDocument)));
}

// A change made before the server's files are here would take their place.
void AwaitServerFiles() {
    if (!IsReturnAfterLoss()) ReturnToServerDocument();
    for (const Database* database : kDatabases)
        if (IsServerDocument() && Save(*database)) database->close();
    EnableObjectButtons();
}

}  // namespace

void EnableObjectButtons() {
    for (int button : {kToolAddIcon, kToolRemoveIcon, kToolAddShape, kToolRemoveShape, kToolAddText, kToolRemoveText})
        EnableToolButton(button, gGatewayLoggedIn);
}

void OpenObjectDatabases() {
    for (const Database* database : kDatabases) database->open();
}

void CloseObjectDatabases() {
    for (const Database* database : kDatabases) {
        OfferSave(*database);
        database->close();
    }
}

void RegisterObjectDocument() {
    SetStep(SaveWorkStep::Objects, SaveAll);
    SetStep(LinkDownStep::CloseObjects, [] {
        for (const Database* database : kDatabases) database->close();
        EnableObjectButtons();
    });
    SetStep(LoginStep::AwaitObjects, AwaitServerFiles);
    SetServerFileReader("client.idb", [] { TakeFromServer(kIcons); });
    SetServerFileReader("client.sdb", [] { TakeFromServer(kShapes); });
    SetServerFileReader("client.tdb", [] { TakeFromServer(kTexts); });

    SetCommand(kCmdNewObjectFile, StartNewDocument);
    SetCommand(kCmdOpenObjectFile, OpenOtherDocument);
    SetCommand(kCmdSaveObjects, [] { gObjectFileName == kUntitled ? SaveUnderNewName() : SaveAll(); });
    SetCommand(kCmdSaveObjectsAs, SaveUnderNewName);
}

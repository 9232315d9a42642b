// The choosers of the document's file.
#include "mapobjects/objects/document_name.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"

namespace {

constexpr int kSaveChangesText = 604, kSaveUntitledText = 702;
constexpr size_t kShortNameLength = 8;

// The chooser asks only about a file of exactly the name typed. That may lack the ending, as "St. Paul" does, and a
// document without icons has no ".idb".
std::string ChooseDocumentToSave() {
    constexpr const char* kEndings[] = {".idb", ".sdb", ".tdb", ".itx"};
    const std::string typed = ChooseFileToSave(gMainWindow, kObjectFiles, ProposedFromObjectFile());
    const bool hasEnding = std::ranges::any_of(kEndings, [&](auto ending) { return HasExtension(typed, ending); });
    if (typed.empty() || (hasEnding && FileExists(typed))) return typed;
    const std::string name = hasEnding ? WithoutExtension(typed) : typed;
    const bool exists = std::ranges::any_of(kEndings, [&](auto ending) { return FileExists(name + ending); });
    const bool isOther = !EqualsNoCase(name, GetFullPathName(WithoutExtension(gObjectFilePath)));
    const std::string question =
        Format(Translate("There are map objects in \"%s\" already. Replace them?"), FileNamePart(name));
    if (exists && isOther &&
        MessageBox(gMainWindow, question, gObjectFileName, MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2) != IDYES)
        return ChooseDocumentToSave();
    return hasEnding ? typed : name + ".idb";
}

bool TakeObjectFile(const std::string& path) {
    if (path.empty()) return false;
    const std::string name = FileNamePart(path);
    gObjectFilePath = path;
    gObjectFileName = name.substr(0, std::min(name.find('.'), kShortNameLength));
    return true;
}

}  // namespace

std::string ProposedFromObjectFile() {
    return gObjectFileName == kUntitled ? "" : WithoutExtension(gObjectFilePath);
}

bool OpenObjectFile() {
    return TakeObjectFile(ChooseFileToOpen(gMainWindow, kObjectFiles));
}

bool SaveObjectFileAs() {
    return TakeObjectFile(ChooseDocumentToSave());
}

bool OfferSaveObjectDb(const std::string& kind) {
    const bool untitled = gObjectFileName == kUntitled;
    const std::string question = untitled ? Format(LoadResString(kSaveUntitledText), kind)
                                          : Format(LoadResString(kSaveChangesText), gObjectFileName, kind);
    return MessageBox(gMainWindow, question, gObjectFileName, MB_YESNO) == IDYES && (!untitled || SaveObjectFileAs());
}

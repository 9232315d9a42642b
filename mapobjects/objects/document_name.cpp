// The choosers of the document's file.
#include "mapobjects/objects/document_name.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"

namespace {

constexpr int kSaveChangesText = 604, kSaveUntitledText = 702;
constexpr size_t kShortNameLength = 8;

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
    return TakeObjectFile(ChooseFileToSave(gMainWindow, kObjectFiles, ProposedFromObjectFile()));
}

bool OfferSaveObjectDb(const std::string& kind) {
    const bool untitled = gObjectFileName == kUntitled;
    const std::string question = untitled ? Format(LoadResString(kSaveUntitledText), kind)
                                          : Format(LoadResString(kSaveChangesText), gObjectFileName, kind);
    return MessageBox(gMainWindow, question, gObjectFileName, MB_YESNO) == IDYES && (!untitled || SaveObjectFileAs());
}

// The document that the operators keep about a vehicle or an object on the map.
#include "mapobjects/objects/document.h"

#include "base/files.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/process.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"

namespace {

constexpr int kCreateText = 723, kUnnamedText = 737, kCreateCaption = 738;

bool IsCreationWanted() {
    return MessageBox(gMainWindow, LoadResString(kCreateText), LoadResString(kCreateCaption), MB_YESNO) == IDYES;
}

bool Open(const std::string& name, bool ask) {
    const std::string whole = Trimmed(name), word = whole.substr(0, whole.find_first_of("* \\/?\t,><"));
    if (!PlainFileName(word)) {
        MessageBox(gMainWindow, LoadResString(kUnnamedText), gWindowTitleBase, MB_ICONINFORMATION);
        return false;
    }
    // Older documents are called by the first word alone.
    std::string path = (PlainFileName(whole) ? whole : word) + ".doc";
    for (const std::string& file : {whole, word}) {
        if (!PlainFileName(file)) continue;
        if (FileExists(file + ".hlp")) return OpenDocument(file + ".hlp");
        if (!FileExists(file + ".doc")) continue;
        path = file + ".doc";
        break;
    }
    if (!FileExists(path) && ((ask && !IsCreationWanted()) || !File(path, FileMode::UpdateOrCreate))) return false;
    OpenInEditor(path);
    return true;
}

}  // namespace

void OpenObjectDocument(const std::string& name) {
    Open(name, false);
}

bool AskOpenObjectDocument(const std::string& name) {
    return Open(name, true);
}

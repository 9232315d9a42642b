// The document that the operators keep about a vehicle or an object on the map.
#include "mapobjects/objects/document.h"

#include "base/files.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/process.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/app.h"
#include "shell/view/file_choosers.h"

void OpenObjectDocument(const std::string& name) {
    constexpr int kUnnamedText = 737;
    std::string word = Trimmed(name);
    word = word.substr(0, word.find_first_of("* \\/?\t,><"));
    if (!PlainFileName(word)) {
        MessageBox(gMainWindow, LoadResString(kUnnamedText), gWindowTitleBase, MB_ICONINFORMATION);
    } else if (FileExists(word + ".hlp")) {
        OpenDocument(word + ".hlp");
    } else if (File(word + ".doc", FileMode::UpdateOrCreate) || FileExists(word + ".doc")) {
        OpenInEditor(word + ".doc");
    }
}

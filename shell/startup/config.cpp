// The small configuration files of the data folder that are read at start.
#include "shell/startup/config.h"

#include "base/files.h"
#include "base/text.h"
#include "model/language.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"

namespace {

constexpr size_t kMaxLogoName = 49;
constexpr size_t kMaxSmsLine = 29;
constexpr size_t kMaxEditorPath = 100;
constexpr size_t kHebrewByte = 2;
constexpr char kDefaultEditor[] = "\\program files\\accessories\\wordpad.exe";

uint8_t FlagByte(const char* file, size_t index) {
    const std::string bytes = ReadWholeFile(file).value_or("");
    return index < bytes.size() ? bytes[index] : 0;
}

// Exactly `count` lines: those that the file lacks are empty.
std::vector<std::string> FirstLines(const char* file, size_t count) {
    std::vector<std::string> lines = LinesOf(file);
    lines.resize(count);
    return lines;
}

}  // namespace

void LoadStartupConfig() {
    gHebrew = FlagByte("ktz.cfg", kHebrewByte);
    SetHebrewInterface(gHebrew > 0);
    gLogoName = Trimmed(FirstLines("clientlogo.ini", 1)[0].substr(0, kMaxLogoName));
    gClientMode = gClientModeUnits = FlagByte("ktzClient.cfg", 0) != 0;

    const std::vector<std::string> smsLines = FirstLines("cellcom.sms", gSmsLines.size());
    for (size_t i = 0; i < gSmsLines.size(); ++i) gSmsLines[i] = smsLines[i].substr(0, kMaxSmsLine);

    ReadSwitchTexts();
    ReadSwitchTexts1000();

    const std::string editor = ReadWholeFile("useredit").value_or(kDefaultEditor);
    gEditorPath = Trimmed(FieldText(editor.data(), std::min(editor.size(), kMaxEditorPath)));
}

// REPLACECITY: gives the city at the marked point another name in the city file of its map.
#include <cctype>

#include "base/files.h"
#include "base/text.h"
#include "mapengine/city_codes.h"
#include "mapobjects/register.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/file.h"
#include "shell/settings/option_dialog.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/view/street_finder.h"

namespace {

constexpr int kOldNameText = 471, kNewNameField = 150;
constexpr int kNoCityText = 1025, kBadNameText = 1026;
constexpr size_t kNameOffset = 4, kNameWidth = kCityRecordSize - kNameOffset;

std::string gCityFile;

void Fill(HWND dialog) {
    const auto street = FindStreetPointedAt(gMapCentreLat, gMapCentreLon);
    if (!street || street->CityOrSecond().empty()) {
        PostIncomingMessage(LoadResString(kNoCityText), kTransientMessage);
        EndDialog(dialog, IDCANCEL);
        return;
    }
    const std::string& map = gVectorMapList[street->map].path;
    gCityFile = CityFilePath(map, FileNamePart(map));
    SetDlgItemText(dialog, kOldNameText, street->CityOrSecond());
    SendDlgItemMessage(dialog, kNewNameField, EM_LIMITTEXT, kNameWidth - 1);
}

bool RenameInFile(const std::string& oldName, const std::string& newName) {
    std::string bytes = ReadWholeFile(gCityFile).value_or("");
    for (size_t at = kNameOffset; at + kNameWidth <= bytes.size(); at += kCityRecordSize) {
        if (!EqualsNoCase(FieldText(&bytes[at], kNameWidth), oldName)) continue;
        const std::string field = newName.substr(0, kNameWidth - 1) + '\0';
        return ReplaceFile(gCityFile, bytes.replace(at, field.size(), field));
    }
    return false;
}

bool Rename(HWND dialog) {
    const std::string name = Trimmed(GetDlgItemText(dialog, kNewNameField));
    if (name.empty() || !(std::isalnum(uint8_t(name[0])) || IsHebrewLetter(name[0])))
        MessageBox(dialog, LoadResString(kBadNameText), GetWindowText(dialog), MB_ICONEXCLAMATION);
    else if (!RenameInFile(GetDlgItemText(dialog, kOldNameText), name))
        ComplainNotWritten(dialog, gCityFile);
    ForgetFoundStreets();
    ShowMarkedPlace();
    return true;
}

}  // namespace

void RegisterCityRenaming() {
    RegisterDialog("REPLACECITY", OptionDialogProc<Fill, Rename, Fields::Text>);
}

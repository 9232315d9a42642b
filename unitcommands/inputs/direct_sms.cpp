// DIRECTSMSSETTINGS: the telephones to which the texts of alarming events are passed on.
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/view/messages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_windows.h"

namespace {

// The file is a row of records; the last of this type counts.
constexpr char kFile[] = "smsktz.ini";
constexpr uint8_t kRecordType = 25;
constexpr size_t kRecordLength = 271;

constexpr Field kFields[] = {TextField(224, 1, 30), TextField(223, 31, 30), TextField(225, 61, 30),
                             TextField(160, 91, 30), TextField(294, 121, 150)};
constexpr FieldTable kNumbers = FieldTable(kFields).first(4);

void Open(HWND window, int) {
    LimitForm(window, kFields);
    const std::string file = ReadWholeFile(kFile).value_or("");
    for (size_t at = 0; at + kRecordLength <= file.size(); at += kRecordLength)
        if (file[at] == kRecordType) FillForm(window, kFields, std::string_view(file).substr(at, kRecordLength));
}

void Save(HWND window, int) {
    const UnitMessage record = FormCommand(window, kFields, kRecordType, kRecordLength);
    if (std::ranges::none_of(kNumbers, [&](const Field& number) { return record[number.offset]; }))
        PostIncomingMessage("Missing SMS Number...", MB_OK);
    if (!ReplaceFile(kFile, UnitMessageView(record).bytes())) TellNotWritten(kFile);
    CloseUnitWindow(window);
}

}  // namespace

void RegisterDirectSmsWindow() {
    RegisterUnitDialog(
        {.name = "DIRECTSMSSETTINGS", .scope = UnitDialogScope::Fleet, .open = Open, .buttons = {{IDOK, Save}}});
}

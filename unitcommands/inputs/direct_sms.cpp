// DIRECTSMSSETTINGS: the telephones to which the texts of alarming events are passed on.
#include "unitcommands/inputs/direct_sms.h"

#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/sms/gsm_modem.h"
#include "unitcomm/sms/pdu.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"

namespace {

// The file is a row of records; the last of this type counts.
constexpr char kFile[] = "smsktz.ini";
constexpr uint8_t kRecordType = 25;
constexpr size_t kRecordLength = 271;

constexpr Field kFields[] = {TextField(224, 1, 30), TextField(223, 31, 30), TextField(225, 61, 30),
                             TextField(160, 91, 30), TextField(294, 121, 150)};
constexpr FieldTable kNumbers = FieldTable(kFields).first(4);

// Empty when there is none.
std::string ReadRecord() {
    const std::string file = ReadWholeFile(kFile).value_or("");
    std::string record;
    for (size_t at = 0; at + kRecordLength <= file.size(); at += kRecordLength)
        if (file[at] == kRecordType) record = file.substr(at, kRecordLength);
    return record;
}

void Open(HWND window, int) {
    LimitForm(window, kFields);
    if (const std::string record = ReadRecord(); !record.empty()) FillForm(window, kFields, record);
}

void Save(HWND window, int) {
    const UnitMessage record = FormCommand(window, kFields, kRecordType, kRecordLength);
    if (std::ranges::none_of(kNumbers, [&](const Field& number) { return record[number.offset]; }))
        PostIncomingMessage("Missing SMS Number...", MB_OK);
    if (!ReplaceFile(kFile, UnitMessageView(record).bytes())) NoteNotWritten(kFile);
    CloseUnitWindow(window);
}

}  // namespace

void ForwardWarningBySms(const std::string& warning) {
    if (FindSmsModemPort() < 0) return;
    const std::string record = ReadRecord();
    const auto textOf = [&](const Field& field) { return UnitMessageView(record).text(field.offset, field.width); };
    // What has happened, and to whom, must not be what is cut off.
    const std::string heading = textOf(kFields[4]);
    const size_t room = LongestSmsText(heading + warning) - 1;
    const std::string cutWarning = warning.substr(0, room);
    const std::string text = heading.substr(0, room - cutWarning.size()) + " " + cutWarning;
    for (const Field& number : kNumbers) SendSmsText(textOf(number), text);
}

void RegisterDirectSmsWindow() {
    RegisterUnitDialog(
        {.name = "DIRECTSMSSETTINGS", .scope = UnitDialogScope::Fleet, .open = Open, .buttons = {{IDOK, Save}}});
}

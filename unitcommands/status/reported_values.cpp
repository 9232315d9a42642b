// The windows that only show what a unit reports: the values of its probes, and through which addresses and numbers it
// is reached. They send nothing.
#include "base/scan.h"
#include "base/text.h"
#include "platform/dialog.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"

namespace {

constexpr char kQ57Window[] = "Q57CONFIG";
constexpr int kQ57Bytes = 1411;

struct Page {
    const char* window;
    uint8_t type;
    size_t length;  // of the report
    std::vector<Field> fields;
    bool opensItself = false;  // when the report answers a question from here
};

constexpr Field NumberField(int control, size_t offset) {
    return U32Field(control, offset).ShownAs("%08ld");
}

// One behind the other.
std::vector<Field> Row(Field (*field)(int control, size_t offset), std::initializer_list<int> controls) {
    std::vector<Field> fields;
    size_t offset = kUnitMessageHead;
    for (const int control : controls) {
        fields.push_back(field(control, offset));
        offset += fields.back().width / 8;
    }
    return fields;
}

const std::vector<Page>& Pages() {
    static const std::vector<Page> pages = {
        {"PT1000CONFIG", kProbesType, 12, Row(U16Field, {1411}), true},
        {"HM1500CONFIG", kProbesType, 14, Row(U16Field, {1411, 1412}), true},
        {"PT1000ADJUST", kProbesType, 18, Row(U16Field, {1411, 1412, 1413, 1414})},
        {"ACCESSNUMBERS", kManNumbersType, 26, Row(NumberField, {1572, 1573, 1574, 1575})},
        {"EXPANDEDIPS", kKtzAddressesType, 14, Row(AddressField, {1669})},
        {"EXPANDEDIPS", kWmAddressesType, 18, Row(AddressField, {1670, 1673})},
        {"EXPANDEDIPS", kAccessAddressesType, 42, Row(AddressField, {1569, 1415, 1570, 1416, 1571, 1417, 1572, 1418})},
        {"EXPANDEDMANS", kKtzManNumbersType, 14, Row(NumberField, {1576})},
        {"EXPANDEDMANS", kWmManNumbersType, 18, Row(NumberField, {1577, 1578})},
        {"EXPANDEDMANS", kAccessManNumbersType, 42, Row(NumberField, {1579, 22, 1580, 1581, 1582, 1583, 1584, 1585})},
    };
    return pages;
}

void ShowReportedValues(int, const UnitMessageView& report, int track) {
    const Page& page = *std::ranges::find_if(
        Pages(), [&](const Page& one) { return one.type == report.type() && one.length == report.size(); });
    FillForm(page.opensItself ? OpenUnitWindow(track, page.window) : FindUnitWindow(track, page.window), page.fields,
             report);
}

// Nothing says what its settings mean, so a technician gets the bytes.
void FillQ57ConfigDialog(int, const UnitMessageView& report, int track) {
    std::string bytes;
    for (const uint8_t byte : report.bytes(kUnitMessageHead)) bytes += Format("%02X ", byte);
    SetDlgItemText(OpenUnitWindow(track, kQ57Window), kQ57Bytes, Trimmed(bytes));
}

}  // namespace

void RegisterReportedValueWindows() {
    RegisterUnitDialog({.name = kQ57Window});
    SetAnswerHandler(kCaptureType, 34, FillQ57ConfigDialog);
    for (const Page& page : Pages()) {
        RegisterUnitDialog({.name = page.window});
        if (page.opensItself)
            SetAnswerHandler(page.type, page.length, ShowReportedValues);
        else
            SetUnitMessageHandler(page.type, page.length, ShowReportedValues);
    }
}

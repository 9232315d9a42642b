// One page for each kind of link. A page changes a copy of the row, which is stored only when nothing is refused.
#include "unitcommands/link_setup/pages.h"

#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/socket.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "tracks/setup/track_setup.h"
#include "unitcomm/satellite/station.h"
#include "unitcommands/register.h"

namespace {

constexpr int kSerialField = 153, kNumberField = 155, kKeyField = 156, kIdentityField = 156, kRadioField = 1075,
              kIpField = 1173, kPrefixField = 1176, kTerminalField = 1294, kOceanCombo = 1550;
constexpr int kLongestKey = 16, kLongestTerminal = 10;
constexpr int kTextNumberMissing = 539, kTextRadioInUse = 1030, kTextTelephoneInUse = 1033, kTextBadAddress = 1222;

struct Page {
    const char* name;
    char subKind, link;
    int field, longest;
    void (*show)(HWND dialog, const Page& page, const TrackRecord& record);
    bool (*read)(HWND dialog, const Page& page, TrackRecord& record);
    bool cancelGoesBack = true;
};

bool Refuse(int text) {
    PostMainWindowText(LoadResString(text), kTransientMessage);
    return false;
}

bool Refuse(HWND dialog, const std::string& text, int field) {
    RefuseField(dialog, field, text);
    return false;
}

std::string Typed(HWND dialog, int field) {
    return Trimmed(GetDlgItemText(dialog, field));
}

// The number that the field begins with. One that is too large would be another unit's if it were cut.
std::optional<uint32_t> TypedAddress(HWND dialog, int field, uint32_t most = UINT32_MAX) {
    std::string digits;
    double number = -1;
    Scan(Typed(dialog, field), "%[0-9]", digits);
    return Scan(digits, "%lf", number) == 1 && number <= most ? std::optional(uint32_t(number)) : std::nullopt;
}

template <class Value>
bool IsAnotherUnits(Value TrackRecord::*address, const TrackRecord& record) {
    for (int row = 0; row < int(gSetupTracks.size()); ++row) {
        const TrackRecord& other = gSetupTracks[row];
        if (row != SetupTrackRow() && IsLinkedUnit(other) && other.linkType == record.linkType &&
            other.*address == record.*address)
            return true;
    }
    return false;
}

void ShowNumber(HWND dialog, const Page& page, const TrackRecord& record) {
    SetDlgItemInt(dialog, page.field, record.unitNumber);
}

bool ReadRadio(HWND dialog, const Page& page, TrackRecord& record) {
    const auto number = TypedAddress(dialog, page.field);
    if (!number) return Refuse(kTextNumberMissing);
    record.unitNumber = *number;
    if (page.link != kKenwoodLink) record.address = Typed(dialog, page.field);
    return !IsAnotherUnits(&TrackRecord::unitNumber, record) || Refuse(kTextRadioInUse);
}

void ShowTelephone(HWND dialog, const Page& page, const TrackRecord& record) {
    SetDlgItemText(dialog, page.field, page.subKind == kZpuUnit ? record.address : record.unitText);
}

bool ReadTelephone(HWND dialog, const Page& page, TrackRecord& record) {
    (page.subKind == kZpuUnit ? record.address : record.unitText) = Typed(dialog, page.field);
    return !Typed(dialog, page.field).empty() || Refuse(kTextNumberMissing);
}

void ShowGsm(HWND dialog, const Page& page, const TrackRecord& record) {
    ShowTelephone(dialog, page, record);
    SetDlgItemText(dialog, kKeyField, Format("%08lx%08lx", record.unitKey[0], record.unitKey[1]));
}

bool ReadGsm(HWND dialog, const Page& page, TrackRecord& record) {
    const std::string key = Typed(dialog, kKeyField);
    record.unitKey = {};
    if (key.size() == kLongestKey && key.find_first_not_of("0123456789abcdefABCDEF") == key.npos)
        Scan(key, "%8lx%8lx", record.unitKey[0], record.unitKey[1]);
    return ReadTelephone(dialog, page, record) &&
           (!IsAnotherUnits(&TrackRecord::address, record) || Refuse(kTextTelephoneInUse));
}

void ShowMap27(HWND dialog, const Page& page, const TrackRecord& record) {
    int prefix = 0, identity = 0;
    if (record.linkType != page.link || Scan(record.address, "%d;%d", prefix, identity) != 2) return;
    SetDlgItemInt(dialog, kPrefixField, prefix);
    SetDlgItemInt(dialog, kIdentityField, identity);
}

bool ReadMap27(HWND dialog, const Page&, TrackRecord& record) {
    const auto prefix = TypedAddress(dialog, kPrefixField, UINT8_MAX);
    if (!prefix) return Refuse(dialog, "The Prefix is incorrect", kPrefixField);
    const auto identity = TypedAddress(dialog, kIdentityField, UINT16_MAX);
    if (!identity) return Refuse(dialog, "The Identifier is incorrect", kIdentityField);
    record.address = Format("%u;%u", *prefix, *identity);
    return true;
}

// Two pages also take the unit's satellite terminal.
void ShowTerminal(HWND dialog, const TrackRecord& record) {
    const HWND combo = GetDlgItem(dialog, kOceanCombo);
    for (const OceanRegion& region : kOceanRegions) AddComboItem(combo, region.name, region.code);
    SelectComboItem(combo, record.oceanRegion[0]);
    SendDlgItemMessage(dialog, kTerminalField, EM_LIMITTEXT, kLongestTerminal);
    if (record.satelliteId.find_first_not_of("0123456789") == std::string::npos)
        SetDlgItemText(dialog, kTerminalField, record.satelliteId);
}

void ReadTerminal(HWND dialog, TrackRecord& record) {
    record.satelliteId = Typed(dialog, kTerminalField);
    if (const LPARAM code = SelectedComboNumber(GetDlgItem(dialog, kOceanCombo)); code >= 0)
        record.oceanRegion[0] = uint8_t(code);
}

// Without a number the row keeps its link, and takes only the terminal.
bool ReadMobitex(HWND dialog, const Page& page, TrackRecord& record) {
    if (const auto number = TypedAddress(dialog, page.field)) {
        record.unitNumber = *number;
        record.address = Typed(dialog, page.field);
    } else {
        Refuse(kTextNumberMissing);
        record = gSetupTracks[SetupTrackRow()];
    }
    ReadTerminal(dialog, record);
    return true;
}

void ShowIp(HWND dialog, const Page& page, const TrackRecord& record) {
    SetDlgItemText(dialog, page.field, FormatIpAddress(record.unitNumber));
}

bool ReadIp(HWND dialog, const Page& page, TrackRecord& record) {
    const auto address = ParseIpAddress(Typed(dialog, page.field));
    if (!address) return Refuse(dialog, LoadResString(kTextBadAddress), page.field);
    record.unitNumber = *address;
    record.address = FormatIpAddress(*address);
    ReadTerminal(dialog, record);
    return true;
}

void ShowSerial(HWND dialog, const Page& page, const TrackRecord& record) {
    if (record.linkType == page.link) ShowNumber(dialog, page, record);
}

bool ReadSerial(HWND dialog, const Page& page, TrackRecord& record) {
    const auto number = TypedAddress(dialog, page.field);
    record.unitNumber = number.value_or(0);
    return number || Refuse(dialog, "The Serial No. is invalid", page.field);
}

constexpr Page kPages[] = {
    {"ZPUMOBSET", kZpuUnit, kMobitexLink, kNumberField, 11, ShowNumber, ReadMobitex},
    {"ZPUKWMSET", kZpuUnit, kKenwoodLink, kNumberField, 4, ShowNumber, ReadRadio},
    {"TETRANOKIA", kZpuUnit, kTetraLink, kRadioField, 8, ShowNumber, ReadRadio},
    {"MPT1327", kZpuUnit, kMpt1327Link, kRadioField, 4, ShowNumber, ReadRadio},
    {"ZPUGSMSET", kZpuUnit, kTelephoneLink, kNumberField, 39, ShowGsm, ReadGsm},
    {"ZPUSMSSET", kZpuUnit, kSmsLink, kNumberField, 39, ShowTelephone, ReadTelephone},
    {"ZPUMPT1343SET", kZpuUnit, kMap27Link, kPrefixField, 5, ShowMap27, ReadMap27, false},
    {"ZPUCDPDSET", kZpuUnit, kFixedIpLink, kIpField, 15, ShowIp, ReadIp},
    {"ZPUVARIPSET", kZpuUnit, kVariableIpLink, kSerialField, 10, ShowSerial, ReadSerial},
    {"TCIPSET", kTcpIpUnit, 0, kNumberField, 39, ShowTelephone, ReadTelephone, false},
    {"BENEFONSET", kBenefonUnit, 0, kNumberField, 39, ShowTelephone, ReadTelephone, false},
};

void Fill(HWND dialog, const Page& page) {
    if (SetupTrackRow() < 0) return CloseUnitWindow(dialog);
    const TrackRecord& record = gSetupTracks[SetupTrackRow()];
    SendDlgItemMessage(dialog, page.field, EM_LIMITTEXT, page.longest);
    SendDlgItemMessage(dialog, kKeyField, EM_LIMITTEXT, kLongestKey);
    if (record.kind == kDataLinkTrack && record.subKind == page.subKind) page.show(dialog, page, record);
    ShowTerminal(dialog, record);
}

void Store(HWND dialog, const Page& page) {
    if (SetupTrackRow() < 0) return CloseUnitWindow(dialog);
    TrackRecord record = gSetupTracks[SetupTrackRow()];
    record.kind = kDataLinkTrack;
    record.subKind = page.subKind;
    record.linkType = page.link;
    if (!page.read(dialog, page, record)) return;
    gSetupTracks[SetupTrackRow()] = record;
    RefreshSetupTrackRow();
    CloseUnitWindow(dialog);
}

void Cancel(HWND dialog, const Page& page) {
    page.cancelGoesBack ? GoToSetUpPage(dialog, "ZPUDEVICESET") : CloseUnitWindow(dialog);
}

}  // namespace

void GoToSetUpPage(HWND from, const char* next) {
    CloseUnitWindow(from);
    RegisteredDialogBox(next, gTrackSetupDialog);
}

void RegisterLinkSetUpPages() {
    for (const Page& page : kPages) {
        RegisterUnitDialog({.name = page.name,
                            .scope = UnitDialogScope::Fleet,
                            .open = [&page](HWND dialog, int) { Fill(dialog, page); },
                            .buttons = {{IDOK, [&page](HWND dialog, int) { Store(dialog, page); }},
                                        {IDCANCEL, [&page](HWND dialog, int) { Cancel(dialog, page); }}}});
    }
}

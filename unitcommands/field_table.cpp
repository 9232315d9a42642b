// Between controls and bytes.
#include "unitcommands/field_table.h"

#include <cmath>

#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/socket.h"
#include "platform/window.h"
#include "shell/ui/field_helpers.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr int kWrongAddressText = 1222;

// Without it 11.5 in steps of 0.1 would be 114 steps.
constexpr double kHair = 1e-6;

std::string ShownNumber(const Field& field, int64_t stored) {
    const double shown = stored * field.scale + field.bias;
    if (std::string_view(field.format).ends_with('f')) return Format(field.format, shown);
    return Format(field.format, int64_t(shown + std::copysign(kHair, shown)));
}

// Several stored numbers may be shown alike, so each control keeps the one that it was filled with.
int64_t TypedValue(HWND window, const Field& field) {
    const std::string text = GetDlgItemText(window, field.control);
    const int64_t reported = GetWindowLong(GetDlgItem(window, field.control), GWL_USERDATA);
    double shown = 0;
    if (Scan(text, "%lf", shown) != 1) return field.whenEmpty;
    if (text == ShownNumber(field, reported)) return std::clamp(reported, field.least, field.most);
    const double steps = (shown - field.bias) / field.scale;
    const double whole =
        field.roundsDown ? std::trunc(steps + std::copysign(kHair, steps)) : std::floor(steps + 0.5 + kHair);
    return int64_t(std::clamp<double>(whole, field.least, field.most));
}

void Fill(HWND window, const Field& field, UnitMessageView report) {
    const int64_t stored = field.kind == Field::Text ? 0 : StoredValue(field, report);
    switch (field.kind) {
        case Field::Check: CheckDlgButton(window, field.control, stored); break;
        case Field::Choice: SendDlgItemMessage(window, field.control, CB_SETCURSEL, stored + field.bias); break;
        case Field::Text: SetDlgItemText(window, field.control, report.text(field.offset, field.width)); break;
        case Field::Address: SetDlgItemText(window, field.control, IpAddressText(report, field.offset)); break;
        case Field::Number:
            if (stored == 0 && field.optional) break;
            SetDlgItemText(window, field.control, ShownNumber(field, stored));
            SetWindowLong(GetDlgItem(window, field.control), GWL_USERDATA, stored);
    }
}

bool IsEntered(HWND window, const Field& field) {
    if (field.kind == Field::Check) return IsDlgButtonChecked(window, field.control);
    if (field.kind == Field::Choice) return SendDlgItemMessage(window, field.control, CB_GETCURSEL) >= 0;
    return IsFilled(window, field.control) && SendDlgItemMessage(window, field.control, EM_GETMODIFY);
}

bool ReadAddress(HWND window, const Field& field, UnitMessage& command) {
    const std::string text = Trimmed(GetDlgItemText(window, field.control));
    const std::optional<uint32_t> address = ParseIpAddress(text.empty() && field.optional ? "0.0.0.0" : text);
    if (!address) RefuseField(window, field.control, LoadResString(kWrongAddressText));
    for (int part = 0; address && part < 4; ++part) command[field.offset + part] = *address >> (24 - 8 * part);
    return address.has_value();
}

bool Read(HWND window, const Field& field, UnitMessage& command) {
    switch (field.kind) {
        case Field::Number:
            if (!CheckNumber(window, field.control)) return false;
            StoreValue(field, command, TypedValue(window, field));
            break;
        case Field::Check: StoreValue(field, command, IsDlgButtonChecked(window, field.control)); break;
        case Field::Choice: {
            const LRESULT index = SendDlgItemMessage(window, field.control, CB_GETCURSEL);
            StoreValue(field, command, std::max<LRESULT>(index, 0) - field.bias);
            break;
        }
        case Field::Text:
            PutBytes(command, field.offset, std::string(field.width, '\0'));
            PutText(command, field.offset, GetDlgItemText(window, field.control), field.most);
            break;
        case Field::Address: return ReadAddress(window, field, command);
    }
    return true;
}

}  // namespace

int64_t StoredValue(const Field& field, UnitMessageView message) {
    int64_t value = 0;
    for (int bit = 0, at = field.firstBit; bit < field.width; ++bit, ++at)
        value |= int64_t{message.u8(field.offset + at / 8) >> at % 8 & 1} << bit;
    const bool negative = field.least < 0 && value >> (field.width - 1);
    return negative ? value - (int64_t{1} << field.width) : value;
}

void StoreValue(const Field& field, UnitMessage& message, int64_t value) {
    value = std::clamp(value, field.least, field.most);
    for (int bit = 0, at = field.firstBit; bit < field.width && field.offset + at / 8 < message.size(); ++bit, ++at) {
        uint8_t& byte = message[field.offset + at / 8];
        byte = (byte & ~(1 << at % 8)) | (value >> bit & 1) << at % 8;
    }
}

void FillForm(HWND window, FieldTable fields, UnitMessageView report) {
    for (const Field& field : fields) Fill(window, field, report);
}

void FillRest(HWND window, FieldTable fields, UnitMessageView report) {
    for (const Field& field : fields)
        if (!IsEntered(window, field)) Fill(window, field, report);
}

bool ReadForm(HWND window, FieldTable fields, UnitMessage& command) {
    return std::ranges::all_of(fields, [&](const Field& field) { return Read(window, field, command); });
}

UnitMessage FormCommand(HWND window, FieldTable fields, uint8_t type, size_t length) {
    UnitMessage command = BlankUnitMessage(type, length);
    ReadForm(window, fields, command);
    return command;
}

void LimitForm(HWND window, FieldTable fields) {
    for (const Field& field : fields)
        if (field.kind == Field::Text) SendDlgItemMessage(window, field.control, EM_LIMITTEXT, field.most);
}

bool HoldsNumber(HWND window, int control) {
    double number = 0;
    char rest = 0;
    const std::string text = Trimmed(GetDlgItemText(window, control));
    return text.empty() || Scan(text, "%lf%c", number, rest) == 1 || !IsWindowEnabled(GetDlgItem(window, control));
}

bool CheckNumber(HWND window, int control) {
    if (HoldsNumber(window, control)) return true;
    RefuseField(window, control, Translate("This value cannot be used."));
    return false;
}

int64_t TypedNumber(HWND window, int control, int64_t least, int64_t most) {
    return TypedValue(window, U32Field(control, 0).Between(least, most));
}

bool IsFilled(HWND window, int control) {
    return !GetDlgItemText(window, control).empty();
}

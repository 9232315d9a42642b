// Moves the settings of a region between its record and the editor's fields.
#include "alerts/regions/fields.h"

#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"

namespace {

constexpr int kFirstDayBox = 410, kStartField = 1097, kEndField = 1096;
constexpr int kSpeedField = 1006, kSpeedUnit = 1007, kDelayField = 1009, kMarginField = 1057, kStillField = 1255;
constexpr int kFirstActionBox = 1169, kSafeBox = 1177, kFirstOptionBox = 1178, kSilentBox = 1184;
constexpr int kGroupLists[] = {1704, 1702};
constexpr int kDayCount = 7, kActionCount = 8, kOptionCount = 6;
constexpr int kMinutesPerDay = 24 * 60;

// The operator's unit of speed in metres per second.
double SpeedUnit() {
    return (gDistanceUnit == 'K' ? 1000.0 : kMetresPerMile) / kSecondsPerHour;
}

void ShowBits(HWND dialog, int firstBox, int count, int bits) {
    for (int bit = 0; bit < count; ++bit) CheckDlgButton(dialog, firstBox + bit, bits >> bit & 1);
}

uint8_t ReadBits(HWND dialog, int firstBox, int count) {
    int bits = 0;
    for (int bit = 0; bit < count; ++bit) bits |= IsDlgButtonChecked(dialog, firstBox + bit) << bit;
    return uint8_t(bits);
}

void ShowNumber(HWND dialog, int field, int value) {
    SetDlgItemText(dialog, field, value != 0 ? std::to_string(value) : "");
}

void ShowMinute(HWND dialog, int field, int minute) {
    SetDlgItemText(dialog, field, Format("%02d:%02d", minute / 60, minute % 60));
}

// Remembers the first field that is wrong.
struct FieldReader {
    HWND dialog;
    int wrong = 0;

    int Checked(int field, bool valid, int value) {
        if (!valid && wrong == 0) wrong = field;
        return value;
    }

    int Number(int field, int most) {
        bool valid = Trimmed(GetDlgItemText(dialog, field)).empty();
        const int value = valid ? 0 : GetDlgItemInt(dialog, field, &valid);
        return Checked(field, valid && value >= 0 && value <= most, value);
    }

    int Minute(int field) {
        uint8_t hours = 0, minutes = 0;
        char more = 0;
        const bool valid = Scan(GetDlgItemText(dialog, field), "%2u:%2u %c", hours, minutes, more) == 2;
        return Checked(field, valid && minutes < 60 && hours * 60 + minutes <= kMinutesPerDay, hours * 60 + minutes);
    }
};

}  // namespace

void PrepareRegionFields(HWND dialog) {
    SetDlgItemText(dialog, kSpeedUnit, Translate(gDistanceUnit == 'K' ? "KM/H" : "MPH"));
    for (size_t set = 0; set < gAlertGroupNames.size(); ++set) {
        SendDlgItemMessage(dialog, kGroupLists[set], CB_ADDSTRING, 0, Translate("None"));
        int number = 0;
        for (const std::string& name : gAlertGroupNames[set])
            SendDlgItemMessage(dialog, kGroupLists[set], CB_ADDSTRING, 0, Format("%d  %s", ++number, name));
    }
}

void ShowRegionFields(HWND dialog, const AlertRegionRecord& record) {
    CheckDlgButton(dialog, kSilentBox, record.flags & kSilentRegion);
    ShowNumber(dialog, kStillField, record.stillMinutes);
    for (size_t set = 0; set < std::size(kGroupLists); ++set)
        SendDlgItemMessage(dialog, kGroupLists[set], CB_SETCURSEL, record.groups[set]);
    ShowBits(dialog, kFirstActionBox, kActionCount, record.actions);
    ShowBits(dialog, kFirstOptionBox, kOptionCount, record.options);
    ShowNumber(dialog, kMarginField, record.margin);
    ShowNumber(dialog, kDelayField, record.delaySeconds);
    ShowNumber(dialog, kSpeedField, NearestInt(record.speedLimit / SpeedUnit()));
    CheckDlgButton(dialog, kSafeBox, record.days & kSafeRegion);
    const bool always = (record.days & kWeekDays) == 0 && record.startMinute == 0 && record.endMinute == 0;
    CheckRadioButton(dialog, kAlwaysRadio, kByDaysRadio, always ? kAlwaysRadio : kByDaysRadio);
    ShowBits(dialog, kFirstDayBox, kDayCount, always ? kWeekDays : record.days);
    ShowMinute(dialog, kStartField, record.startMinute);
    ShowMinute(dialog, kEndField, always ? kMinutesPerDay - 1 : record.endMinute);
    EnableScheduleFields(dialog);
}

void EnableRegionFields(HWND dialog, bool enable) {
    for (int box = kFirstActionBox; box <= kSilentBox; ++box) EnableDlgItem(dialog, box, enable);
    for (const int id : {kStillField, kGroupLists[0], kGroupLists[1], kMarginField, kDelayField, kSpeedField,
                         kAlwaysRadio, kByDaysRadio})
        EnableDlgItem(dialog, id, enable);
    EnableScheduleFields(dialog);
}

void EnableScheduleFields(HWND dialog) {
    const bool byDays = IsDlgButtonChecked(dialog, kByDaysRadio) && IsWindowEnabled(GetDlgItem(dialog, kByDaysRadio));
    for (int day = 0; day < kDayCount; ++day) EnableDlgItem(dialog, kFirstDayBox + day, byDays);
    for (const int field : {kStartField, kEndField}) EnableDlgItem(dialog, field, byDays);
}

int ReadRegionFields(HWND dialog, AlertRegionRecord& record) {
    FieldReader read{dialog};
    record.flags =
        uint8_t((record.flags & ~kSilentRegion) | (IsDlgButtonChecked(dialog, kSilentBox) ? kSilentRegion : 0));
    record.stillMinutes = uint16_t(read.Number(kStillField, UINT16_MAX));
    for (size_t set = 0; set < std::size(kGroupLists); ++set)
        record.groups[set] = uint8_t(std::max<LRESULT>(SendDlgItemMessage(dialog, kGroupLists[set], CB_GETCURSEL), 0));
    record.actions = ReadBits(dialog, kFirstActionBox, kActionCount);
    record.options = ReadBits(dialog, kFirstOptionBox, kOptionCount);
    record.margin = uint16_t(read.Number(kMarginField, UINT16_MAX));
    record.delaySeconds = uint8_t(read.Number(kDelayField, UINT8_MAX));
    record.speedLimit =
        uint8_t(NearestInt(read.Number(kSpeedField, NearestInt(UINT8_MAX / SpeedUnit())) * SpeedUnit()));
    const bool byDays = IsDlgButtonChecked(dialog, kByDaysRadio);
    record.days = uint8_t((byDays ? ReadBits(dialog, kFirstDayBox, kDayCount) : 0) |
                          (IsDlgButtonChecked(dialog, kSafeBox) ? kSafeRegion : 0));
    record.startMinute = uint16_t(byDays ? read.Minute(kStartField) : 0);
    record.endMinute = uint16_t(byDays ? read.Minute(kEndField) : 0);
    return read.wrong;
}

// POINTDATA: the stop at one point of the route, its times, and what the unit does when it is early or late there.
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "routes/editor/editor.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

enum : int { kDeleteButton = 4, kNameField = 150, kIndexText = 1000, kRadiusField = 1003, kNumberField = 1009 };
constexpr int kPickPixels = 5;

struct TimeFields {
    int time, early, late;
    uint16_t RouteStopData::*planned, RouteStopData::*earliest, RouteStopData::*latest;
};
constexpr TimeFields kTimes[] = {
    {1239, 1048, 1049, &RouteStopData::arrivalTime, &RouteStopData::arrivalEarliest, &RouteStopData::arrivalLatest},
    {1240, 1055, 1058, &RouteStopData::departureTime, &RouteStopData::departureEarliest,
     &RouteStopData::departureLatest},
};

// The check boxes of a byte, from its lowest bit.
struct BitBoxes {
    uint8_t RouteStopData::*byte;
    std::vector<int> ids;
};
const BitBoxes kBits[] = {
    {&RouteStopData::arrivalActionsA, {1080, 1081, 1082, 1083, 1084, 1085, 1086, 1087}},
    {&RouteStopData::arrivalActionsB, {1088, 1094, 1090, 1091, 1092, 1089, 1096, 1097}},
    {&RouteStopData::departureActionsA, {1144, 1145, 1146, 1147, 1148, 1149, 1150, 1151}},
    {&RouteStopData::departureActionsB, {1152, 1153, 1154, 1155, 1156, 1157, 1158, 1159}},
    {&RouteStopData::pointFlags, {303, 1329, 1330}},
};

// In each row, "message" and the "alert" behind it exclude each other.
constexpr int kMessageBoxes[] = {1082, 1086, 1090, 1096, 1146, 1150, 1154, 1158};

RoutePoint gPosition;  // of the point whose stop is shown

void ShowUnlessZero(HWND dialog, int id, int64_t value) {
    if (value != 0) SetDlgItemInt(dialog, id, value);
}

void Fill(HWND dialog, const RouteStopData& stop) {
    SetDlgItemText(dialog, kNameField, stop.name);
    ShowUnlessZero(dialog, kNumberField, uint32_t(stop.stopNumber));
    ShowUnlessZero(dialog, kRadiusField, stop.radiusZone);
    for (const TimeFields& fields : kTimes) {
        ShowUnlessZero(dialog, fields.time, stop.*fields.planned);
        if (stop.*fields.latest == 0) continue;
        SetDlgItemInt(dialog, fields.early, std::abs(stop.*fields.planned - stop.*fields.earliest));
        SetDlgItemInt(dialog, fields.late, stop.*fields.latest - stop.*fields.planned);
    }
    for (const auto& [byte, ids] : kBits)
        for (size_t bit = 0; bit < ids.size(); ++bit) CheckDlgButton(dialog, ids[bit], stop.*byte >> bit & 1);
}

void Read(HWND dialog, RouteStopData& stop) {
    const auto isFilled = [&](int id) { return !GetDlgItemText(dialog, id).empty(); };
    stop.name = GetDlgItemText(dialog, kNameField);
    stop.stopNumber = GetDlgItemInt(dialog, kNumberField);
    if (isFilled(kRadiusField)) stop.radiusZone = GetDlgItemInt(dialog, kRadiusField);
    for (const TimeFields& fields : kTimes) {
        const uint16_t time = stop.*fields.planned = StopSeconds(GetDlgItemInt(dialog, fields.time));
        const bool hasWindow = isFilled(fields.early) || isFilled(fields.late);
        stop.*fields.earliest = hasWindow ? StopSeconds(int64_t{time} - GetDlgItemInt(dialog, fields.early)) : 0;
        stop.*fields.latest = hasWindow ? StopSeconds(int64_t{time} + GetDlgItemInt(dialog, fields.late)) : 0;
    }
    for (const auto& [byte, ids] : kBits) {
        stop.*byte = 0;
        for (size_t bit = 0; bit < ids.size(); ++bit) stop.*byte |= IsDlgButtonChecked(dialog, ids[bit]) << bit;
    }
}

// A ring has the same stop at its start and its end. Visits that differ keep what is theirs.
bool IsShownStop(const CheckPointRecord& check, const RouteStopData& shown) {
    return PositionOf(check) == gPosition && check == shown;
}

bool Store(HWND dialog) {
    const CheckPointRecord* shown = FindCheckPointAt(gPosition);
    bool isNumber = false;
    const int radius = GetDlgItemInt(dialog, kRadiusField, &isNumber);
    const bool isFilled = !GetDlgItemText(dialog, kRadiusField).empty();
    if (!shown && !isFilled) {
        PostMainWindowText("The check point is missing a radius", kTransientMessage);
        SetFocus(GetDlgItem(dialog, kRadiusField));
        return false;
    }
    if (isFilled && (!isNumber || radius > kRadiusMask)) {
        RefuseField(dialog, kRadiusField, Translate("This value cannot be used."));
        return false;
    }
    const RouteStopData before = shown ? RouteStopData(*shown) : RouteStopData();
    if (!shown) AddCheckPoint(gPosition, before);
    for (CheckPointRecord& check : gCheckPoints)
        if (IsShownStop(check, before)) Read(dialog, check);
    return true;
}

INT_PTR PointDataDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM pointIndex) {
    const CheckPointRecord* check = FindCheckPointAt(gPosition);
    if (message == WM_INITDIALOG) {
        SetDlgItemInt(dialog, kIndexText, pointIndex);
        SendDlgItemMessage(dialog, kNameField, EM_LIMITTEXT, kMaxStopName);
        EnableDlgItem(dialog, kDeleteButton, check);
        if (check) Fill(dialog, *check);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    for (const int box : kMessageBoxes)
        if ((id == box || id == box + 1) && IsDlgButtonChecked(dialog, id))
            CheckDlgButton(dialog, id == box ? box + 1 : box, false);
    if (id == kDeleteButton && check)
        std::erase_if(gCheckPoints, [shown = *check](const auto& other) { return IsShownStop(other, shown); });
    if (id == kDeleteButton || id == IDCANCEL || (id == IDOK && Store(dialog))) {
        gRouteEdit.changed |= id != IDCANCEL;
        EndDialog(dialog, id);
    }
    return TRUE;
}

}  // namespace

bool ShowPointDataDialog() {
    const std::optional<size_t> index = FindRoutePointNear(MapPointAt(gClickedPixel), kPickPixels);
    if (!index) return false;
    gPosition = gRoutePoints[*index];
    const RouteHeld held;
    DialogBoxParam("POINTDATA", gMainWindow, PointDataDlgProc, *index);
    RedrawMap();
    return true;
}

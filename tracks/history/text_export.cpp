// Writes a span as text while TEXTLOGSTATUS counts the records and lets the operator break off.
#include "tracks/history/reports.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/process.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/long_work.h"
#include "shell/view/file_choosers.h"
#include "tracks/history/search.h"

namespace {

constexpr int kCountText = 1059;
constexpr uint8_t kExportAddresses = 4;  // bit of gReplayDisplayFlags

INT_PTR TextLogStatusDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || LOWORD(wParam) != IDCANCEL) return FALSE;
    DestroyWindow(dialog);
    return TRUE;
}

// Anything but a text log: the operator may have saved a report under the vehicle's name, or added one to an older log.
bool HoldsOtherText(const std::string& path) {
    return !std::ranges::all_of(LinesOf(path), [](const std::string& line) {
        int day = 0, month = 0, year = 0, hour = 0;
        return Scan(line, "%d/%d/%d ;%d:", day, month, year, hour) == 4;
    });
}

std::string Line(const PositionFix& previous, const PositionFix& fix) {
    const bool timed = previous.time != 0 && fix.time > previous.time;
    const double speed = timed ? SpeedBetween(previous, fix) : 0;
    return Format("%s ;%s ;%s ;%s ;%s ;\r\n", FormatDate(fix.time), FormatTimeOfDay(fix.time, true),
                  FormatCoordinates(fix.latitude, fix.longitude),
                  gReplayDisplayFlags & kExportAddresses
                      ? DescribeLocationFull(fix.latitude, fix.longitude, LocationForm::PassedOn)
                      : "",
                  Format(ShowsKilometres() ? "%.0lf KPH" : "%.0lf MPH", InChosenUnit(speed)));
}

// Positions and alarms have their turns meanwhile. Ends early, with what is written so far, when the status window is
// closed; false only when the text could not be written.
bool WriteSpan(File& text, const HistoryFile& history, int32_t first, int32_t last, HWND status) {
    LongWork turns(status);
    std::string lines;
    PositionFix previous;
    int count = 0;
    bool written = true;
    history.ForEach(first, last, [&](int32_t, const PositionFix& fix) {
        if (fix.IsNull()) return true;
        lines += Line(previous, fix);
        previous = fix;
        ++count;
        if (!turns.IsPauseDue()) return true;
        written = text.Write(lines);
        lines.clear();
        SetDlgItemInt(status, kCountText, count);
        return written && turns.Pause();
    });
    return written && text.Write(lines);
}

}  // namespace

void ExportHistoryText(HWND owner, int track) {
    const int32_t first = gTrackActivity[track].historyStart, last = gTrackActivity[track].historyEnd;
    const HistoryFile history(gTracks[track].name);
    if (first < 0 || last < 0 || !history || FindDialog("TEXTLOGSTATUS")) return;
    std::string name = TrackFileName(gTracks[track].name, ".txt");
    if (HoldsOtherText(name)) name = TrackFileName(gTracks[track].name, " log.txt");
    File text(name, FileMode::Create);

    ShowWaitCursor();
    const HWND status = CreateDialogParam("TEXTLOGSTATUS", owner, TextLogStatusDlgProc);
    const bool written = text && WriteSpan(text, history, first, last, status);
    DestroyWindow(status);
    HideWaitCursor();

    if (!gMainWindow) return;
    if (!written)
        MessageBox(IsWindow(owner) ? owner : gMainWindow, Format("Error creating %s", name), "", MB_ICONSTOP);
    else if (!StartProgram("HistLog", {name.starts_with('-') ? "./" + name : name}))
        ShowWrittenText(name);
}

// Writes a span as text while TEXTLOGSTATUS counts the records and lets the operator break off.
#include "tracks/history/text_export.h"

#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/process.h"
#include "shell/startup/app.h"
#include "tracks/history/files.h"
#include "tracks/history/search.h"
#include "tracks/status/readings.h"

namespace {

constexpr int kCountText = 1059;
constexpr uint8_t kExportAddresses = 4;  // bit of gReplayDisplayFlags
constexpr int kLinesPerWrite = 100;

INT_PTR TextLogStatusDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || LOWORD(wParam) != IDCANCEL) return FALSE;
    DestroyWindow(dialog);
    return TRUE;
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

// Serves the status window alone; false once it has been closed.
bool ShowCount(HWND status, int count) {
    SetDlgItemInt(status, kCountText, count);
    for (MSG message; IsWindow(status) && PeekMessage(&message, status, 0, 0, PM_REMOVE);)
        if (!IsDialogMessage(status, &message)) DispatchMessage(&message);
    return IsWindow(status);
}

bool WriteSpan(File& text, const HistoryFile& history, int32_t first, int32_t last, HWND status) {
    std::string lines;
    PositionFix previous;
    int count = 0;
    bool written = true;
    history.ForEach(first, last, [&](int32_t, const PositionFix& fix) {
        if (fix.IsNull()) return true;
        lines += Line(previous, fix);
        previous = fix;
        if (++count % kLinesPerWrite != 0) return true;
        written = text.Write(lines);
        lines.clear();
        return written && ShowCount(status, count);
    });
    return written && text.Write(lines);
}

}  // namespace

void ExportHistoryText(HWND owner, int track) {
    const int32_t first = gTrackActivity[track].historyStart, last = gTrackActivity[track].historyEnd;
    const HistoryFile history(gTracks[track].name);
    if (first < 0 || last < 0 || !history) return;
    const std::string name = TrackFileName(gTracks[track].name, ".txt");
    File text(name, FileMode::Create);

    ShowWaitCursor();
    const HWND status = CreateDialogParam("TEXTLOGSTATUS", owner, TextLogStatusDlgProc);
    const bool written = text && WriteSpan(text, history, first, last, status);
    DestroyWindow(status);
    HideWaitCursor();

    if (!written)
        MessageBox(owner, Format("Error creating %s", name), "", MB_ICONSTOP);
    else if (!StartProgram("HistLog", {name.starts_with('-') ? "./" + name : name}))
        OpenTextFile(name, gEditorPath);
}

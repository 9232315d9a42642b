// Text reports made from the files of the vehicles. While one is written, positions and alarms are served as usual.
#pragma once

#include <functional>
#include <string>

#include "base/files.h"
#include "platform/file.h"

// A history or speed file, which a report would destroy.
inline bool IsVehicleRecord(std::string_view path) {
    return HasExtension(path, ".bin") || HasExtension(path, ".spd");
}

struct HistoryReportOptions {
    int hours = 0;  // before the last fix; 0 for the whole file
    bool coordinates = false;
    bool distance = false;
    bool speed = false;
    bool place = false;
};

// Adds a line for each fix of "<name>.bin" to the output, until `owner` is closed. False when the output could not be
// written. Messages are handled meanwhile: whatever the caller knew of tracks and clients may have changed.
bool WriteHistoryReport(HWND owner, const std::string& vehicle, File& output, const HistoryReportOptions& options);

// Requests of outside programs for a trip log from the speed files, or for the stops in the history files; the
// requester is told when the file is ready. The last one adds a whole history to a file and tells the caller.
void QueueLogReportRequest(const std::string& request);
bool QueueStopReportRequest(const std::string& request);  // false when the fields do not fit
void QueueHistoryReport(const std::string& vehicle, const std::string& path, const HistoryReportOptions& options,
                        std::function<void()> tellReady);

// Goes on with these, one after the other and a little at each tick: no open dialog and no client holds them up.
void ReportRequestsTick();
void DropReportRequests();

// Writes a replay's span, one line to a record, into "<name>.txt" and opens that in the history viewer, else in the
// editor. Nothing happens before a span is chosen.
void ExportHistoryText(HWND owner, int track);

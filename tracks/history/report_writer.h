// What the three reports share: reading a file of any size record by record, and writing the lines.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/file.h"
#include "shell/ui/long_work.h"

class ReportWriter {
public:
    // The report is broken off when the window is closed.
    ReportWriter(File& output, HWND window) : output_(output), work_(window) {}

    // Visits the records until `visit` returns false or the report ends, and makes way for the messages in between.
    template <class Record, class Visit>
    void ForEach(const File& file, Visit visit) {
        std::vector<Record> block(1000);
        const i64 size = file.Size();
        for (i64 offset = 0; GoesOn(offset, size);) {
            const size_t count = file.ReadAt(offset, block.data(), block.size() * sizeof(Record)) / sizeof(Record);
            for (size_t i = 0; i < count; ++i, offset += sizeof(Record))
                if (!visit(block[i]) || !GoesOn(offset, size)) return;
            if (count < block.size()) return;
        }
    }

    // A line is built here, and ended with EndLine.
    std::string& BeginLine(const std::string& vehicle, uint32_t time, bool zoneSuffix = false);
    void EndLine();

    // Writes what is still held back. False when any line was lost.
    bool Finish();
    // Pauses when that is due, with so much of a file read. False once the report has ended.
    bool GoesOn(i64 done = 0, i64 size = 1);

    std::function<void(double share)> showProgress;  // of the file being read

private:
    File& output_;
    LongWork work_;
    std::string lines_;
    bool written_ = true;
    bool ended_ = false;
};

// A vehicle's part of the reports on request.
struct ReportRequest {
    int hoursBack = 0;
    int64_t from = INT64_MIN;  // without hoursBack
    int64_t to = INT64_MAX;    // not included
    std::string folder;

    // Trip log
    int startLine = 0, coordinates = 1, distance = 1, speed = 1, place = 1;
    int leastMetres = 0, leastMinutes = 0;

    // Stops
    int radius = 40, leastStopMinutes = 300, testsAverageSpeed = 0;
};
void WriteTripLogForVehicle(const std::string& vehicle, const ReportRequest& request, ReportWriter& report);
void WriteStopReportForVehicle(const std::string& vehicle, const ReportRequest& request, ReportWriter& report);

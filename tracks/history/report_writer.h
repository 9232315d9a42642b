// What the three reports share: writing the lines, and reading a file of any size record by record.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/file.h"
#include "tracks/history/reports.h"

class ReportWriter {
public:
    explicit ReportWriter(File& output) : output_(output) {}

    // A line is built here, and ended with EndLine.
    std::string& BeginLine(const std::string& vehicle, uint32_t time, bool zoneSuffix = false);
    void EndLine();

    // Writes what is still held back. False when any line was lost.
    bool Finish();
    bool IsBroken() const { return !written_; }

private:
    File& output_;
    std::string lines_;
    bool written_ = true;
};

// A vehicle's part of a report. Each step reads one record and writes what follows from it, so whoever takes them can
// make way for other work in between.
class VehicleReport {
public:
    virtual ~VehicleReport() = default;

    virtual bool Step() = 0;               // false when that was the last
    virtual double ShareRead() const = 0;  // of the file
};

// These return null when there is nothing to report.
std::unique_ptr<VehicleReport> BeginHistoryReport(const std::string& vehicle, const HistoryReportOptions& options,
                                                  ReportWriter& report);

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
std::unique_ptr<VehicleReport> BeginTripLog(const std::string& vehicle, const ReportRequest& request,
                                            ReportWriter& report);
std::unique_ptr<VehicleReport> BeginStopReport(const std::string& vehicle, const ReportRequest& request,
                                               ReportWriter& report);

// The lines of the history report, the trip log and the stop report.
#include "tracks/history/report_writer.h"

#include <cmath>

#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/history/reports.h"
#include "tracks/history/search.h"
#include "tracks/status/readings.h"

namespace {

constexpr size_t kBytesPerWrite = 1 << 16;
constexpr int32_t kNotMeasured = -1;

// A record of the speed files.
struct SpeedFix : PositionFix {
    int32_t speed = 0;     // metres a second
    int32_t odometer = 0;  // metres
};
static_assert(sizeof(SpeedFix) == kSpeedRecordSize);

int64_t TimeOf(const PositionFix& fix) {
    return int32_t(fix.time);
}

// What a receiver reports before it knows the date lies outside.
struct PlausibleTimes {
    int64_t first = 917827200 - LocalZoneOffset();  // 1 February 1999
    int64_t last = int64_t{CurrentUnixTime()} + gTimeZoneOffset + kSecondsPerDay;

    bool Hold(const PositionFix& fix) const { return TimeOf(fix) >= first && TimeOf(fix) <= last; }
};

struct VehicleFile {
    File file;
    int64_t from, to;
};

// Nothing for a file that is missing or has no plausible record.
template <class Record>
std::optional<VehicleFile> OpenInOrder(const std::string& name, const ReportRequest& request) {
    const std::string path = request.folder.empty() ? name : request.folder + '\\' + name;
    if (name.empty()) return {};
    SortTrackHistory(path, sizeof(Record));
    File file(path, FileMode::Read);
    const PlausibleTimes plausible;
    for (i64 count = file.Size() / sizeof(Record); count > 0; --count) {
        PositionFix last;
        file.ReadAt((count - 1) * sizeof(Record), &last, sizeof last);
        if (!plausible.Hold(last)) continue;
        if (request.hoursBack <= 0) return VehicleFile{std::move(file), request.from, request.to};
        return VehicleFile{std::move(file), TimeOf(last) - int64_t{request.hoursBack} * kSecondsPerHour, INT64_MAX};
    }
    return {};
}

std::string SpeedColumn(double kilometresPerHour) {
    return Format(ShowsKilometres() ? "%.0lf ;KPH" : "%.0lf ;MPH", InChosenUnit(kilometresPerHour));
}

std::string PlaceColumn(const PositionFix& fix) {
    return DescribeLocationFull(fix.latitude, fix.longitude, LocationForm::PassedOn);
}

double Length(double metres) {
    return InChosenUnit(metres * 0.001);
}

void WriteStop(const std::string& vehicle, const PositionFix& anchor, uint32_t end, ReportWriter& report) {
    report.BeginLine(vehicle, anchor.time) +=
        Format("%s;%s;%.2lf;%.2lf;%.2lf;%s", FormatDate(end), FormatTimeOfDay(end), (end - anchor.time) / 60.0,
               LatitudeToDms(anchor.latitude), LongitudeToDms(anchor.longitude), PlaceColumn(anchor));
    report.EndLine();
}

}  // namespace

std::string& ReportWriter::BeginLine(const std::string& vehicle, uint32_t time, bool zoneSuffix) {
    lines_.append(vehicle).append("; ").append(FormatDate(time)) += ';';
    return lines_.append(FormatTimeOfDay(time, zoneSuffix)) += ';';
}

void ReportWriter::EndLine() {
    lines_ += "\r\n";
    if (lines_.size() >= kBytesPerWrite && !Finish()) ended_ = true;
}

bool ReportWriter::Finish() {
    written_ = written_ && output_.Write(lines_);
    lines_.clear();
    return written_;
}

bool ReportWriter::GoesOn(i64 done, i64 size) {
    if (!ended_ && work_.IsPauseDue()) {
        if (showProgress && size > 0) showProgress(std::min(double(done) / size, 1.0));
        ended_ = !work_.Pause();
    }
    return !ended_;
}

bool WriteHistoryReport(HWND owner, const std::string& trackName, File& output, const HistoryReportOptions& options) {
    const std::string vehicle = trackName;  // the caller's may lie in the track table
    const std::string path = TrackFileName(vehicle, ".bin");
    SortTrackHistory(path);
    const File file(path, FileMode::Read);
    PositionFix last;
    if (file.Size() < kFixSize) return true;
    file.ReadAt((file.Size() / kFixSize - 1) * kFixSize, &last, sizeof last);
    const int64_t from = options.hours > 0 ? TimeOf(last) - int64_t{options.hours} * kSecondsPerHour : 0;
    PostIncomingMessage(Format("Collecting data from %s", path), kTransientMessage);

    ReportWriter report(output, owner);
    PositionFix previous;
    double total = 0;
    report.ForEach<PositionFix>(file, [&](const PositionFix& fix) {
        if (TimeOf(fix) < from || fix.IsNull()) return true;
        const int64_t seconds = previous.IsNull() ? 0 : TimeOf(fix) - TimeOf(previous);
        const double metres = seconds > 0 ? MetresBetween(previous, fix) : 0;
        total += metres;
        previous = fix;

        std::string& line = report.BeginLine(vehicle, fix.time, true);
        if (options.coordinates) line.append(FormatCoordinates(fix.latitude, fix.longitude)) += ';';
        if (options.place) line += PlaceColumn(fix);
        if (options.speed) line.append(SpeedColumn(seconds > 0 ? metres * kKmhPerMetrePerSecond / seconds : 0)) += ';';
        if (options.distance) line += Format(ShowsKilometres() ? "%.2lf ;Kilometers" : "%.2lf ;Miles", Length(total));
        report.EndLine();
        return true;
    });
    return report.Finish();
}

void WriteTripLogForVehicle(const std::string& vehicle, const ReportRequest& request, ReportWriter& report) {
    const std::optional<VehicleFile> source = OpenInOrder<SpeedFix>(TrackFileName(vehicle, ".spd"), request);
    if (!source) return;
    if (request.hoursBack > 0 && request.startLine) {
        report.BeginLine(vehicle, uint32_t(std::max<int64_t>(source->from, 0))) += "STARTTIME;";
        report.EndLine();
    }

    std::optional<PositionFix> previous;
    double sum = 0;
    report.ForEach<SpeedFix>(source->file, [&](const SpeedFix& fix) {
        if (TimeOf(fix) < source->from || TimeOf(fix) >= source->to) return TimeOf(fix) < source->to;
        const bool hasLeg = previous && !previous->IsNull();
        const double metres = hasLeg ? MetresBetween(*previous, fix) : 0;
        const int64_t seconds = previous ? TimeOf(fix) - TimeOf(*previous) : 0;
        if ((hasLeg && metres < request.leastMetres) || (previous && seconds / 60 < request.leastMinutes)) return true;
        previous = fix;
        sum = seconds <= 0 ? 0 : fix.odometer == kNotMeasured ? sum + metres : sum;

        std::string& line = report.BeginLine(vehicle, fix.time);
        if (request.coordinates) line.append(FormatCoordinates(fix.latitude, fix.longitude)) += ';';
        if (request.speed || request.distance)
            line += fix.speed != kNotMeasured && fix.odometer != kNotMeasured ? "~;" : "*;";
        const double computed = seconds > 0 ? std::trunc(metres * kKmhPerMetrePerSecond / seconds) : 0;
        if (request.speed)
            line += SpeedColumn(fix.speed != kNotMeasured ? fix.speed * kKmhPerMetrePerSecond : computed);
        if (request.distance)
            line += Format(ShowsKilometres() ? "%.2lf; KM; %.2lf; KM;" : "%.2lf; Miles; %.2lf; Miles;", Length(metres),
                           Length(fix.odometer != kNotMeasured ? fix.odometer : sum));
        if (request.place) line.append(PlaceColumn(fix)) += ';';
        report.EndLine();
        return true;
    });
}

void WriteStopReportForVehicle(const std::string& vehicle, const ReportRequest& request, ReportWriter& report) {
    const std::optional<VehicleFile> source = OpenInOrder<PositionFix>(TrackFileName(vehicle, ".bin"), request);
    if (!source) return;
    const int64_t leastSeconds = int64_t{request.leastStopMinutes} * 60;
    // A slow crawl through the circle, which its average speed gives away, is no stop.
    const auto isCrawl = [&](double metres, int64_t seconds) {
        return request.testsAverageSpeed && request.leastStopMinutes > 0 &&
               metres / seconds * 60 >= request.radius / request.leastStopMinutes;
    };

    const PlausibleTimes plausible;
    std::optional<PositionFix> anchor;  // where the vehicle may have begun to stand
    uint32_t lastTime = 0;
    report.ForEach<PositionFix>(source->file, [&](const PositionFix& fix) {
        if (!plausible.Hold(fix) || TimeOf(fix) < source->from) return true;
        lastTime = fix.time;
        if (TimeOf(fix) >= source->to) return false;
        if (fix.IsNull()) return true;  // a receiver that has lost its position has not driven off
        if (!anchor) anchor = fix;
        const double metres = MetresBetween(*anchor, fix);
        if (metres <= request.radius) return true;
        const int64_t seconds = TimeOf(fix) - TimeOf(*anchor);
        if (seconds >= leastSeconds && !isCrawl(metres, seconds)) WriteStop(vehicle, *anchor, fix.time, report);
        anchor = fix;
        return true;
    });
    if (anchor && report.GoesOn(1, 1) && lastTime - TimeOf(*anchor) > leastSeconds)
        WriteStop(vehicle, *anchor, lastTime, report);
}

// The lines of the history report, the trip log and the stop report.
#include "tracks/history/report_writer.h"

#include <cmath>

#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/ui/long_work.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"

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
    return fix.time;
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

template <class Record>
class RecordReport : public VehicleReport {
public:
    RecordReport(File file, std::string vehicle, ReportWriter& report)
        : vehicle_(std::move(vehicle)), report_(report), file_(std::move(file)) {}

    bool Step() final {
        if (next_ == block_.size()) ReadBlock();
        if (next_ < block_.size() && Visit(block_[next_++])) return !report_.IsBroken();
        End();
        return false;
    }
    double ShareRead() const final { return double(offset_) / std::max<i64>(file_.Size(), 1); }

protected:
    // False when nothing further is wanted.
    virtual bool Visit(const Record& record) = 0;
    virtual void End() {}

    const std::string vehicle_;
    ReportWriter& report_;

private:
    void ReadBlock() {
        block_.resize(1000);
        block_.resize(file_.ReadAt(offset_, block_.data(), block_.size() * sizeof(Record)) / sizeof(Record));
        offset_ += block_.size() * sizeof(Record);
        next_ = 0;
    }

    const File file_;
    i64 offset_ = 0;
    std::vector<Record> block_;
    size_t next_ = 0;
};

class HistoryReport final : public RecordReport<PositionFix> {
public:
    HistoryReport(File file, const std::string& vehicle, ReportWriter& report, const HistoryReportOptions& options,
                  int64_t from)
        : RecordReport(std::move(file), vehicle, report), options_(options), from_(from) {}

private:
    bool Visit(const PositionFix& fix) override {
        if (TimeOf(fix) < from_ || fix.IsNull()) return true;
        const int64_t seconds = previous_.IsNull() ? 0 : TimeOf(fix) - TimeOf(previous_);
        const double metres = seconds > 0 ? MetresBetween(previous_, fix) : 0;
        total_ += metres;
        previous_ = fix;

        std::string& line = report_.BeginLine(vehicle_, fix.time, true);
        if (options_.coordinates) line.append(FormatCoordinates(fix.latitude, fix.longitude)) += ';';
        if (options_.place) line += PlaceColumn(fix);
        if (options_.speed) line.append(SpeedColumn(seconds > 0 ? metres * kKmhPerMetrePerSecond / seconds : 0)) += ';';
        if (options_.distance) line += Format(ShowsKilometres() ? "%.2lf ;Kilometers" : "%.2lf ;Miles", Length(total_));
        report_.EndLine();
        return true;
    }

    const HistoryReportOptions options_;
    const int64_t from_;
    PositionFix previous_;
    double total_ = 0;
};

class TripLog final : public RecordReport<SpeedFix> {
public:
    TripLog(VehicleFile source, const std::string& vehicle, ReportWriter& report, const ReportRequest& request)
        : RecordReport(std::move(source.file), vehicle, report), request_(request), from_(source.from), to_(source.to) {
        if (request.hoursBack <= 0 || !request.startLine) return;
        report.BeginLine(vehicle, uint32_t(std::max<int64_t>(from_, 0))) += "STARTTIME;";
        report.EndLine();
    }

private:
    bool Visit(const SpeedFix& fix) override {
        if (TimeOf(fix) < from_ || TimeOf(fix) >= to_) return TimeOf(fix) < to_;
        const bool hasLeg = previous_ && !previous_->IsNull();
        const double metres = hasLeg ? MetresBetween(*previous_, fix) : 0;
        const int64_t seconds = previous_ ? TimeOf(fix) - TimeOf(*previous_) : 0;
        if ((hasLeg && metres < request_.leastMetres) || (previous_ && seconds / 60 < request_.leastMinutes))
            return true;
        previous_ = fix;
        if (seconds > 0 && fix.odometer == kNotMeasured) sum_ += metres;

        std::string& line = report_.BeginLine(vehicle_, fix.time);
        if (request_.coordinates) line.append(FormatCoordinates(fix.latitude, fix.longitude)) += ';';
        if (request_.speed || request_.distance)
            line += fix.speed != kNotMeasured && fix.odometer != kNotMeasured ? "~;" : "*;";
        const double computed = seconds > 0 ? std::trunc(metres * kKmhPerMetrePerSecond / seconds) : 0;
        if (request_.speed)
            line += SpeedColumn(fix.speed != kNotMeasured ? fix.speed * kKmhPerMetrePerSecond : computed);
        if (request_.distance)
            line += Format(ShowsKilometres() ? "%.2lf; KM; %.2lf; KM;" : "%.2lf; Miles; %.2lf; Miles;", Length(metres),
                           Length(fix.odometer != kNotMeasured ? fix.odometer : sum_));
        if (request_.place) line.append(PlaceColumn(fix)) += ';';
        report_.EndLine();
        return true;
    }

    const ReportRequest request_;
    const int64_t from_, to_;
    std::optional<PositionFix> previous_;
    double sum_ = 0;
};

class StopReport final : public RecordReport<PositionFix> {
public:
    StopReport(VehicleFile source, const std::string& vehicle, ReportWriter& report, const ReportRequest& request)
        : RecordReport(std::move(source.file), vehicle, report),
          request_(request),
          from_(source.from),
          to_(source.to),
          leastSeconds_(int64_t{request.leastStopMinutes} * 60) {}

private:
    bool Visit(const PositionFix& fix) override {
        if (!plausible_.Hold(fix) || TimeOf(fix) < from_) return true;
        lastTime_ = fix.time;
        if (TimeOf(fix) >= to_) return false;
        if (fix.IsNull()) return true;  // a receiver that has lost its position has not driven off
        if (!anchor_) anchor_ = fix;
        const double metres = MetresBetween(*anchor_, fix);
        if (metres <= request_.radius) return true;
        const int64_t seconds = TimeOf(fix) - TimeOf(*anchor_);
        if (seconds >= leastSeconds_ && !IsCrawl(metres, seconds)) WriteStop(fix.time);
        anchor_ = fix;
        return true;
    }

    void End() override {
        if (anchor_ && lastTime_ - TimeOf(*anchor_) > leastSeconds_) WriteStop(lastTime_);
    }

    // A slow crawl through the circle, which its average speed gives away, is no stop.
    bool IsCrawl(double metres, int64_t seconds) const {
        return request_.testsAverageSpeed && request_.leastStopMinutes > 0 &&
               metres / seconds * 60 >= request_.radius / request_.leastStopMinutes;
    }

    void WriteStop(uint32_t end) {
        report_.BeginLine(vehicle_, anchor_->time) +=
            Format("%s;%s;%.2lf;%.2lf;%.2lf;%s", FormatDate(end), FormatTimeOfDay(end), (end - anchor_->time) / 60.0,
                   LatitudeToDms(anchor_->latitude), LongitudeToDms(anchor_->longitude), PlaceColumn(*anchor_));
        report_.EndLine();
    }

    const ReportRequest request_;
    const int64_t from_, to_, leastSeconds_;
    const PlausibleTimes plausible_;
    std::optional<PositionFix> anchor_;  // where the vehicle may have begun to stand
    uint32_t lastTime_ = 0;
};

}  // namespace

std::string& ReportWriter::BeginLine(const std::string& vehicle, uint32_t time, bool zoneSuffix) {
    lines_.append(vehicle).append("; ").append(FormatDate(time)) += ';';
    return lines_.append(FormatTimeOfDay(time, zoneSuffix)) += ';';
}

void ReportWriter::EndLine() {
    lines_ += "\r\n";
    if (lines_.size() >= kBytesPerWrite) Finish();
}

bool ReportWriter::Finish() {
    written_ = written_ && output_.Write(lines_);
    lines_.clear();
    return written_;
}

std::unique_ptr<VehicleReport> BeginHistoryReport(const std::string& vehicle, const HistoryReportOptions& options,
                                                  ReportWriter& report) {
    const std::string path = TrackFileName(vehicle, ".bin");
    SortTrackHistory(path);
    File file(path, FileMode::Read);
    PositionFix last;
    if (file.Size() < kFixSize) return {};
    file.ReadAt((file.Size() / kFixSize - 1) * kFixSize, &last, sizeof last);
    const int64_t from = options.hours > 0 ? TimeOf(last) - int64_t{options.hours} * kSecondsPerHour : 0;
    PostIncomingMessage(Format("Collecting data from %s", path), kTransientMessage);
    return std::make_unique<HistoryReport>(std::move(file), vehicle, report, options, from);
}

std::unique_ptr<VehicleReport> BeginTripLog(const std::string& vehicle, const ReportRequest& request,
                                            ReportWriter& report) {
    auto source = OpenInOrder<SpeedFix>(TrackFileName(vehicle, ".spd"), request);
    if (!source) return {};
    return std::make_unique<TripLog>(std::move(*source), vehicle, report, request);
}

std::unique_ptr<VehicleReport> BeginStopReport(const std::string& vehicle, const ReportRequest& request,
                                               ReportWriter& report) {
    auto source = OpenInOrder<PositionFix>(TrackFileName(vehicle, ".bin"), request);
    if (!source) return {};
    return std::make_unique<StopReport>(std::move(*source), vehicle, report, request);
}

bool WriteHistoryReport(HWND owner, const std::string& vehicle, File& output, const HistoryReportOptions& options) {
    ReportWriter report(output);
    const auto lines = BeginHistoryReport(vehicle, options, report);
    LongWork turns(owner);
    while (lines && lines->Step() && (!turns.IsPauseDue() || turns.Pause())) continue;
    return report.Finish();
}

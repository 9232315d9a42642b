// The requests about where vehicles have been, and the positions that a client reports for one.
#include "tracks/replay/server_history.h"

#include <algorithm>
#include <vector>

#include "integration/clients/broadcast.h"
#include "integration/clients/reports.h"
#include "integration/clients/server.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/zone.h"
#include "platform/clock.h"
#include "requests/clients/handlers.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/history/reports.h"
#include "tracks/history/search.h"
#include "tracks/list/list.h"
#include "tracks/position.h"

namespace {

struct Span {
    uint32_t from = 0, until = UINT32_MAX;
};

// Nothing when a date is missing.
std::optional<uint32_t> SecondsOf(CalendarTime time, bool isEnd) {
    if (std::min({time.year, time.month, time.day}) < 0) return std::nullopt;
    for (int* part : {&time.hour, &time.minute, &time.second}) *part = std::max(*part, 0);
    time.year += 100;  // all count from 2000
    return uint32_t(std::clamp<int64_t>(FromLocalClock(time.Seconds(), isEnd), 0, UINT32_MAX));
}

// The first date is in the operator's order; the second always begins with the day.
std::optional<Span> ReadPeriod(std::string_view dates) {
    CalendarTime first{-1, -1, -1}, last{-1, -1, -1};
    Scan(dates, "%02d/%02d/%02d %02d:%02d:%02d,%02d/%02d/%02d %02d:%02d:%02d", first.day, first.month, first.year,
         first.hour, first.minute, first.second, last.day, last.month, last.year, last.hour, last.minute, last.second);
    if (gDateOrderAmerican) std::swap(first.day, first.month);
    const auto from = SecondsOf(first, false), until = SecondsOf(last, true);
    return from && until ? std::optional(Span{*from, *until}) : std::nullopt;
}

}  // namespace

std::string HandleHistoryQuery(const DbRequest& request) {
    constexpr size_t kMostFixes = 10;
    std::string name;
    CalendarTime at;
    if (Scan(request.line, "$H,%16[^,],%2d%2d%2d%2d%2d%2d", name, at.month, at.day, at.year, at.hour, at.minute,
             at.second) < 7)
        return DbAnswer("H", "S");
    const uint32_t after = at.Seconds(), late = EarliestLateFix(TrackFileName(name, ".bin"));
    const HistoryFile file(name);
    std::vector<PositionFix> next;
    if (file) {
        // The file is in order up to the time of the earliest late fix.
        const int32_t first = FindHistoryRecordByTime(file, std::min(after, late - 1));
        file.ForEach(first, file.LastOffset(), [&](int32_t, const PositionFix& fix) {
            if (fix.time <= after) return true;
            next.insert(std::ranges::upper_bound(next, fix.time, {}, &PositionFix::time), fix);
            if (next.size() > kMostFixes) next.pop_back();
            return next.size() < kMostFixes || fix.time >= late;
        });
    }
    std::string fixes;
    for (const PositionFix& fix : next)
        fixes += Format(",%s,%s", DbPosition(fix.latitude, fix.longitude), DbTime(fix.time));
    if (!next.empty()) BroadcastDbMessage(DbLine("$H,%s%s", name, fixes));
    return DbAnswer("H");
}

std::string HandleReplayHistory(const DbRequest& request) {
    constexpr char kPeriod = 'P', kLocalFile = 'L', kServer = 'S';
    constexpr int kMostDays = 10;
    std::string name, dates;
    char range = 0, source = 0;
    const int count = ScanWithRest(request.line, "$ReplayHistory,%[^,],%c,%c,%n", dates, name, range, source);
    std::optional<Span> span = range == kPeriod ? ReadPeriod(dates) : Span{};
    if (count < 3 || !span) return DbAnswer("ReplayHistory", "S");
    if (int days = 0; Scan(request.line, "$ReplayHistory,%*[^,],%*c,%d", days) == 1 && days >= 1 && days <= kMostDays)
        span->from = CurrentUnixTime() - days * kSecondsPerDay;

    // That of a vehicle is missing before the view was first opened, and closed after the vehicle was activated anew.
    if (WhyNotServed(FindTrackByName(name, kHistoryTrack)) && FindTrackByName(name, kGatewayTrack) >= 0) {
        EnterHistoryView();
        AddTrack(name, kHistoryTrack, kGatewaySource);
    }
    const int track = FindTrackByName(name, kHistoryTrack);
    if (const char* code = WhyNotServed(track)) return DbLine("$ReplayHistory,%s", code);
    EnterHistoryView();
    if (!SelectTrackInList(track)) return {};
    gTrackActivity[track].fetchFrom = span->from;
    gTrackActivity[track].fetchTo = span->until;
    if (source == kLocalFile && !PrepareReplay(name, span->from, span->until))
        ShowFetchedHistory(TrackFileName(name, ".bin"));
    if (source == kServer) RequestTrackHistory(name, span->from, span->until);
    return DbAnswer("ReplayHistory");
}

// Only a report that was written is acknowledged, when it is ready; the clients are told where it lies.
std::string HandleHistoryReport(const DbRequest& request) {
    std::string name;
    if (Scan(request.line, "$CAS,BIN, %[^,]", name) < 1) return DbAnswer("CAS", "BIN,S");
    const std::string fileName = TrackFileName(name, "bin.txt");
    if (FindTrackByName(name, kGatewayTrack) < 0 || fileName.empty()) return DbAnswer("CAS", "BIN,Invalid Track Name");
    const auto tellReady = [fileName, connection = request.client.connection] {
        ReportBinFileToDb(fileName, 1);
        const auto asker = std::ranges::find(gDbClients, connection, &DbClientSlot::connection);
        if (asker != gDbClients.end()) SendToDbClient(*asker, DbAnswer("CAS", "BIN"));
    };
    QueueHistoryReport(name, fileName, {.coordinates = true, .place = true}, tellReady);
    return {};
}

std::string HandleStopReport(const DbRequest& request) {
    const std::string_view text = request.line.substr(std::string_view("$RPTSTOP").size());
    if (!text.starts_with('*')) return DbAnswer("RPTSTOP", "S");
    return DbAnswer("RPTSTOP", QueueStopReportRequest(std::string(text)) ? "" : "S");
}

std::string HandleRemotePosition(const DbRequest& request) {
    std::string unit;
    double latitude = 0, longitude = 0;
    CalendarTime at;
    int unused = 0;
    if (Scan(request.line, "$Remote-LRES,%[^,],%lf,%lf,%02d/%02d/%02d %02d:%02d:%02d,%d,%d", unit, latitude, longitude,
             at.year, at.month, at.day, at.hour, at.minute, at.second, unused, unused) < 11)
        return DbAnswer("Remote-LRES", "S");
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTrackActivity[track].sourcePort != kGatewaySource || gTracks[track].unitText != unit) continue;
        const GeoPoint point = PointOfDms(latitude, longitude);
        gTrackActivity[track].lineState = kOnLine;
        InvalidateTrackList();
        UpdateTrackPosition(track, point.lat, point.lon, at.Seconds(gTimeZoneOffset));
        return DbAnswer("Remote-LRES");
    }
    PostIncomingMessage(Format("TCP-IP Unit: %s is not in the Track SetUp", unit), kTransientMessage);
    return DbAnswer("Remote-LRES", "T");
}

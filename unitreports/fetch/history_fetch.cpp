// The blocks of stored positions and pseudo ranges, the unit's summary of them, and the note that a fetch has ended.
#include "unitreports/fetch/history_fetch.h"

#include <bit>

#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/report_time.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "shell/windows/unit_windows.h"
#include "tracks/history/history_files.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/line_readers.h"
#include "unitcomm/ports/port_table.h"
#include "unitcommands/unit_command.h"
#include "unitreports/register.h"

namespace {

constexpr char kPositionWindow[] = "POSITIONHISTORY", kPseudoRangeWindow[] = "PSEUDORANGEHISTORY",
               kFinishWindow[] = "FETCHFINISH";
constexpr int kPointCount = 207, kFirstTime = 376, kLastTime = 310, kNewPointCount = 476, kNewSince = 477,
              kFetchButton = 361, kFetchNewButton = 1045, kFinishText = 221;
constexpr int kTextFetched = 1117, kTextFetchEnded = 1118;

constexpr int kKenwoodAskSummary = 6, kKenwoodWaitMilliseconds = 5000;
constexpr uint8_t kBlocksPerSummary = 10;
constexpr uint32_t kSummarySeconds = 5;  // that the unit gets more before a request is repeated

// A block: 10 count; 11 whether the positions are steps from the first; 12 the records.
constexpr size_t kCount = 10, kInSteps = 11, kRecords = 12;

HWND FetchWindowOf(int track) {
    const HWND positions = FindUnitWindow(track, kPositionWindow);
    return positions ? positions : FindUnitWindow(track, kPseudoRangeWindow);
}

void AskSummary(int track) {
    if (!SendKenwoodStatusCall(track, kKenwoodAskSummary, kMemorySummaryType))
        SendShortUnitCommand(track, kAskMemorySummaryType);
}

bool IsNew(int track, uint32_t time) {
    const uint32_t since = gTrackActivity[track].eventTimeB;
    return IsReportTime(time) && (since == kAllNewPoints || time > since);
}

uint32_t EndTimeOf(int track) {
    const HistoryFetch& fetch = gTrackActivity[track].historyFetch;
    return fetch.openEnded ? LatestReportTime() : fetch.until;
}

// False when this block is the last.
bool AskNextBlock(int port, int track, size_t points, uint32_t lastTime) {
    HistoryFetch& fetch = gTrackActivity[track].historyFetch;
    fetch.points += points;
    if (points > 0 && !fetch.openEnded) gTrackActivity[track].eventTimeB = lastTime;  // the last block may be repeated
    if (points == 0 || fetch.stopped || lastTime > EndTimeOf(track)) return false;

    const bool withSummary = ++fetch.blocks >= kBlocksPerSummary && PortDeviceCode(port) != kDeviceInfraRed;
    if (withSummary) fetch.blocks = 0;
    const uint32_t since = fetch.openEnded ? kAllNewPoints : lastTime;
    const auto askBlock = [=] {
        SendHistoryRequest(track, since);
        if (withSummary) gTrackActivity[track].eventTimeA += kSummarySeconds;
    };
    const bool asksSummary = withSummary && FetchWindowOf(track);
    if (asksSummary) AskSummary(track);
    if (asksSummary && PortDeviceCode(port) == kDeviceMptKenwood)
        AskPort(port, {"", "\x03", kKenwoodWaitMilliseconds, [=](const std::string& reply) {
                           TakeMptText(port, reply);  // it may come from another unit
                           if (IsTrack(track) && !gTrackActivity[track].historyFetch.stopped) askBlock();
                       }});
    else
        askBlock();
    return true;
}

void CloseFetch(int track, bool stopped) {
    TrackActivity& activity = gTrackActivity[track];
    activity.historyFetch = {.stopped = stopped};
    activity.eventTimeA = 0;
    CloseTrackHistory(track);
}

// The infra-red station has no window, so a note tells of the end.
void FinishFetch(int port, int track, const char* note) {
    CloseFetch(track, false);
    if (FetchWindowOf(track)) {
        AskSummary(track);
        const HWND focus = GetFocus();  // the operator may be typing
        DestroyWindow(FindDialog(kFinishWindow));
        CreateRegisteredDialog(kFinishWindow, gMainWindow, track);
        SetFocus(focus);
    }
    if (PortDeviceCode(port) != kDeviceInfraRed) return;
    gInfraRedStationFree = true;
    PostIncomingMessage(Format(note, gTracks[track].name), kTransientMessage);
}

// A record is a masked PositionFix; a step is three i16 for its three fields.
std::vector<PositionFix> ReadPositions(const UnitMessageView& block, int track) {
    constexpr size_t kStepSize = 6;
    const auto [latitudeMask, longitudeMask] = gTrackActivity[track].unitMask;
    std::vector<PositionFix> fixes;
    for (size_t at = kRecords; fixes.size() < block.u8(kCount);) {
        const bool isStep = block.u8(kInSteps) != 0 && !fixes.empty();
        const size_t size = isStep ? kStepSize : sizeof(PositionFix);
        if (at + size > block.size()) break;
        const PositionFix last = isStep ? fixes.back() : PositionFix{};
        fixes.push_back(isStep ? PositionFix{last.time + block.i16(at),
                                             int32_t(uint32_t(last.latitude) + block.i16(at + 2)),
                                             int32_t(uint32_t(last.longitude) + block.i16(at + 4))}
                               : PositionFix{block.u32(at), int32_t(block.u32(at + 4) ^ latitudeMask),
                                             int32_t(block.u32(at + 8) ^ longitudeMask)});
        at += size;
    }
    return fixes;
}

void StorePositions(int port, int track, const std::vector<PositionFix>& fixes, uint32_t until) {
    for (PositionFix fix : fixes) {
        if (fix.time > until || !IsTrack(track)) return;
        if (fix.time <= 1) continue;
        fix.latitude = std::clamp(fix.latitude, -kPoleLatitude, kPoleLatitude);
        fix.longitude = std::clamp(fix.longitude, 0, kFullTurn);
        if (PortDeviceCode(port) == kDeviceInfraRed) {
            AppendTrackHistoryFix(track, fix);
            continue;
        }
        RecordStoredPosition(track, fix.latitude, fix.longitude, fix.time);
        ReportTrackPositionToDb(track, fix.latitude, fix.longitude, fix.time, 0, 0, 0);
    }
}

// A block without records says that the unit has no more.
void HandleHistoryPositions(int port, const UnitMessageView& block, int track) {
    std::vector<PositionFix> fixes = ReadPositions(block, track);
    if (gHistoryFetchHeld || (!fixes.empty() && !IsNew(track, fixes[0].time))) return;
    while (!fixes.empty() && !IsNew(track, fixes.back().time)) fixes.pop_back();
    const std::string vehicle = gTracks[track].name;
    // What another station has fetched is kept too, but is not ours to go on with.
    const bool asked = gTrackActivity[track].eventTimeA != 0;
    const uint32_t until = asked ? EndTimeOf(track) : LatestReportTime();
    const bool goesOn = !asked || AskNextBlock(port, track, fixes.size(), fixes.empty() ? 0 : fixes.back().time);

    if (!fixes.empty()) {
        AppendLogLine(TrackLogWindow(track), Format("\r\n->history:%s  %ld points", EventTimeText(fixes[0].time),
                                                    gTrackActivity[track].historyFetch.points));
        BroadcastDbMessage(DbLine("$PositionLog,%s,%d", vehicle, fixes.size()));
        StorePositions(port, track, fixes, until);
    } else if (PortDeviceCode(port) == kDeviceInfraRed) {
        PostIncomingMessage(Format("%s %s.bin!!", LoadResString(kTextFetched), vehicle), kTransientMessage);
    }
    if (!goesOn && IsTrack(track)) FinishFetch(port, track, "Retrieved history positions into %s.bin!!");
}

// A record, here as in the file: time, the mask of the satellites, and four bytes for each of them.
void HandleHistoryPseudoRanges(int port, const UnitMessageView& block, int track) {
    if (gTrackActivity[track].eventTimeA == 0) return;
    if (block.u8(kCount) != 0 && !IsNew(track, block.u32(kRecords))) return;
    size_t count = 0, end = kRecords;
    uint32_t lastTime = 0;
    for (; count < block.u8(kCount); ++count) {
        const size_t size = 8 + 4 * std::popcount(block.u32(end + 4));
        if (end + size > block.size()) break;
        lastTime = block.u32(end);
        if (lastTime >= EndTimeOf(track)) {
            gTrackActivity[track].historyFetch.stopped = true;
            break;
        }
        end += size;
    }
    if (count > 0)
        File(TrackFileName(gTracks[track].name, ".psr"), FileMode::Append).Write(block.bytes(kRecords, end - kRecords));
    if (!AskNextBlock(port, track, count, lastTime)) FinishFetch(port, track, "Retrieved history PSR into %s.psr!!");
}

// For the positions, and 20 bytes further for the pseudo ranges: 14 first time; 18 last time; 22 time of the first new
// one; 26 count; 30 count of the new ones.
void ShowHistorySummary(int, const UnitMessageView& report, int track) {
    const HWND window = FetchWindowOf(track);
    if (!window) return;
    const UnitMessageView summary = report.bytes(FindUnitWindow(track, kPositionWindow) ? 0 : 20);
    const auto showTime = [&](int id, size_t offset) {
        const uint32_t time = summary.u32(offset);
        SetDlgItemText(window, id, time == 0 ? "" : FormatDate(time) + " " + FormatTimeOfDay(time));
    };
    // During a fetch and after it, the two buttons keep the span that the operator has chosen.
    if (gTrackActivity[track].historyFetch.stopped) {
        showTime(kFirstTime, 14);
        showTime(kLastTime, 18);
    }
    showTime(kNewSince, 22);
    SetDlgItemInt(window, kPointCount, summary.i32(26));
    SetDlgItemInt(window, kNewPointCount, summary.i32(30));
    EnableDlgItem(window, kFetchButton, summary.i32(26) != 0);
    EnableDlgItem(window, kFetchNewButton, summary.i32(30) != 0);
}

INT_PTR FetchFinishProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        SetWindowText(dialog, LoadResString(kTextFetchEnded));
        SetDlgItemText(dialog, kFinishText, LoadResString(kTextFetched));
    }
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void StartHistoryFetch(int track, uint32_t since, uint32_t until) {
    if (!IsTrack(track)) return;
    gTrackActivity[track].historyFetch = {.stopped = false, .openEnded = since == kAllNewPoints, .until = until};
    gHistoryFetchHeld = false;
    SendHistoryRequest(track, since);
}

void StopHistoryFetch(int track) {
    if (!IsTrack(track)) return;
    CloseFetch(track, true);
    gTrackActivity[track].eventTimeB = 0;
}

void RequestHistorySummary(int track) {
    if (!IsTrack(track)) return;
    gTrackActivity[track].historyFetch.stopped = true;
    AskSummary(track);
}

void RegisterHistoryFetch() {
    SetUnitMessageHandler(kStoredPositionsType, 120, HandleHistoryPositions);
    SetUnitMessageHandler(kStoredPseudoRangesType, 124, HandleHistoryPseudoRanges);
    SetAnswerHandler(kMemorySummaryType, 54, ShowHistorySummary);
    RegisterDialog(kFinishWindow, FetchFinishProc);
}

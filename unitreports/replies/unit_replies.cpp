// Positions in their rarer forms, relayed data, and a unit's replies about its own settings.
#include "base/scan.h"
#include "integration/clients/reports.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "receivers/differential/solution.h"
#include "routes/schedules/run_selection.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "shell/windows/unit_windows.h"
#include "tracks/position.h"
#include "unitcomm/messages/command_table.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/send.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/register.h"

namespace {

// Byte 1: 'n', or anything else when a region event caused it; 2 time; 10 latitude; 14 longitude.
void HandleMap27PositionReport(int, const UnitMessageView& message, int track) {
    if (!gTrackActivity[track].IsOnLine()) return;
    const uint32_t time = message.u32(2);
    const char* kind = message.u8(1) == 'n' ? "->New position" : "->New region event position";
    if (time == 0)
        kind = "No position";
    else if (!NoteFixHeard(track, time))
        kind = "->Old position";
    AppendLogLine(TrackLogWindow(track), gTracks[track].name + ":" + kind);
    UpdateTrackPosition(track, message.i32(10), message.i32(14), time);
}

// 10 time, with its top bit set when the ranges are integers; 18 mask of the satellites; 22 a range for each.
void LogPseudoRanges(const UnitMessageView& message, int track) {
    const HWND log = TrackLogWindow(track);
    if (!log) return;
    const bool integers = message.i32(10) < 0;
    const std::tm time = ClockParts(message.u32(10) & INT32_MAX);
    std::string text =
        Format("\n%s -> %d:%02d:%02d, %d/%d/%02d:\n", message.text(1, kUnitMessageHead - 1), time.tm_hour, time.tm_min,
               time.tm_sec, time.tm_mon + 1, time.tm_mday, time.tm_year % 100);
    size_t at = 22;
    for (int satellite = 1; satellite <= 32 && at < message.size(); ++satellite) {
        if (!(message.u32(18) >> (satellite - 1) & 1)) continue;
        text += integers ? Format("\t%d: %lu\n", satellite, message.u32(at))
                         : Format("\t%d: %f\n", satellite, message.f32(at));
        at += 4;
    }
    AppendLogLine(log, text);
}

// At 14 the unit rates its measurement; the lower the better.
void HandlePseudoRangeReport(int, const UnitMessageView& message, int track) {
    constexpr int32_t kUselessFigure = 20;
    const auto point = message.i32(10) < 0 ? ComputeDgpsCorrections(message) : ComputeTsipDgpsCorrections(message);
    if (point && message.i32(14) < kUselessFigure) {
        NoteUnitHeard(track);
        UpdateTrackPosition(track, point->lat, point->lon, message.u32(10) & INT32_MAX);
    }
    LogPseudoRanges(message, track);
}

// 10 length of the data; 11 data[81]; 92 time; 96 latitude; 100 longitude; 104 f64 value; 112 f64 speed; 120 heading.
void HandlePinRelayReport(int, const UnitMessageView& message, int track) {
    constexpr size_t kDataRoom = 81;
    const uint32_t time = message.u32(92);
    UpdateTrackPosition(track, message.i32(96), message.i32(100), time,
                        ReportedReal(message, 112) * kKmhPerMetrePerSecond);
    if (!IsTrack(track)) return;
    ReportZRecordToDb(track, message.bytes(11, std::min<size_t>(message.u8(10), kDataRoom)), time, message.i32(96),
                      message.i32(100), ReportedReal(message, 112), ReportedReal(message, 104));
}

// Byte 10 repeats the length of the whole message.
void HandleRelayedData(int, const UnitMessageView& message, int track) {
    if (message.u8(10) == message.size()) ReportRRecordToDb(track, message.bytes(11));
}

void HandlePlainAck(int, const UnitMessageView& message, int track) {
    DequeueAnsweredCommand(message.type(), message, track);
}

void HandleCaptureAck(int port, const UnitMessageView& message, int track) {
    HandlePlainAck(port, message, track);
    PostIncomingMessage(Format("Capture Ack from ID: %s !!", gTracks[track].name), kTransientMessage);
}

// Ten bytes answer the short form of a packet relay message, twelve the long one, and those the unit wants back.
void HandlePacketRelayAck(int port, const UnitMessageView& message, int track) {
    const std::optional<UnitMessage> command = DequeueAnsweredCommand(message.type(), message, track);
    if (command) NoteRunIdTaken(track, *command);
    if (message.size() == kUnitMessageHead) {
        PostIncomingMessage("Packet Relay Ack!!", kTransientMessage);
        // While another text waits for the same answer, nobody can tell which of them the windows mean.
        if (!FindQueuedUnitMessage(AckPattern(kPacketRelayType), track))
            NotifyUnitPicker(message.type(), track);
        else if (command && !FindCommandRow(*command).engineText.empty())
            NotifyUnitWindows(message.type(), track);
    } else if (message.size() == kUnitMessageHead + 2) {
        SendUnitMessage(port, track, message);
        PostIncomingMessage("Ext Packet Relay Ack!!", kTransientMessage);
    }
    ReportPacketRelayAckToDb(track);
}

}  // namespace

void RegisterUnitReplies() {
    SetUnitMessageHandler(kCaptureType, 10, HandleCaptureAck);
    SetUnitMessageHandler(kCaptureType, 14, HandlePlainAck);
    SetUnitMessageHandler(kPositionType, 18, HandleMap27PositionReport, RowCondition::OnMap27Port);
    SetUnitMessageHandler(kPseudoRangeType, 86, HandlePseudoRangeReport);
    for (const uint8_t type : {kPhoneNumbersType, kSmsGprsSetupType, kDiallingType, kPlaySoundType, kCycleGpsType,
                               kResetGpsType, kModemDelaysType})
        SetUnitMessageHandler(type, 10, HandlePlainAck);
    SetUnitMessageHandler(kPacketRelayType, 10, HandlePacketRelayAck);
    SetUnitMessageHandler(kRelayedDataType, 11, HandleRelayedData);
    SetUnitMessageHandler(kRelayAckType, 10, [](int, const UnitMessageView&, int track) { ReportKStatus2ToDb(track); });
    SetUnitMessageHandler(kPinRelayType, 120, HandlePinRelayReport);
}

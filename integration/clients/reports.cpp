// The report lines, and who gets each: everybody, the clients only, or those that follow the track.
#include "integration/clients/reports.h"

#include <algorithm>

#include "base/text.h"
#include "gateway/services.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/server.h"
#include "integration/plugins/host.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/report_time.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "shell/windows/traffic_log.h"

namespace {

constexpr int kDegreesPerHeadingStep = 2;

void QueueForFollowers(int track, const std::string& line) {
    for (DbClientSlot& client : gDbClients)
        if (IsNameInList(client.tracks, gTracks[track].name)) QueueForDbClient(client, line);
}

// The plug-ins get these lines twice.
void BroadcastAndRepeat(const std::string& line) {
    BroadcastDbMessage(line);
    SendToPlugins(line);
}

// What most lines about a vehicle carry after their keyword: track, latitude, longitude, speed, time.
std::string FixFields(int track, int32_t latitude, int32_t longitude, double speed, uint32_t time) {
    return Format("%s,%s,%.0lf,%s", gTracks[track].name, DbPosition(latitude, longitude), speed, DbTime(time));
}

std::string Digits(std::span<const uint8_t> values) {
    std::string digits;
    for (const uint8_t value : values) digits += std::to_string(value);
    return digits;
}

std::string AcknowledgementLine(int track, int code) {
    return DbLine("$K,%s,%d", gTracks[track].name, code);
}

}  // namespace

double ZoneHours() {
    return double(gTimeZoneOffset) / kSecondsPerHour;
}

// Runs for every fix: the place is looked up, and each form of the line built, only when somebody wants it, and once.
void ReportTrackPositionToDb(int track, int32_t latitude, int32_t longitude, uint32_t time, uint8_t speedKmh,
                             uint8_t heading, uint32_t value) {
    const auto fullLineAt = [&](std::string_view place) {
        return DbLine("$S,%s,P,%lu,%s,%d",
                      FixFields(track, latitude, longitude, speedKmh * kMetresPerSecondPerKmh, time), value, place,
                      heading * kDegreesPerHeadingStep);
    };
    const auto shortLineAt = [&](std::string_view place) {
        return DbLine("$P,%s,%s,%s,%s", gTracks[track].name, DbPosition(latitude, longitude), DbTime(time), place);
    };

    std::string place, shortLine, fullLine;
    for (DbClientSlot& client : gDbClients) {
        if (client.tracks.empty() || !IsNameInList(client.tracks, gTracks[track].name)) continue;
        if (place.empty()) place = DescribeLocation(latitude, longitude);
        const bool isShort = client.formatLetter == kShortPositionLines;
        std::string& line = isShort ? shortLine : fullLine;
        if (line.empty()) line = isShort ? shortLineAt(place) : fullLineAt(place);
        SendToDbClient(client, line);
    }
    if (!gPluginTable.empty()) SendToPlugins(fullLineAt(",,,,"));
}

void FollowRenamedTrack(int track, const std::string& oldName) {
    if (gTracks[track].kind == kHistoryTrack) return;
    for (DbClientSlot& client : gDbClients) {
        if (!IsNameInList(client.tracks, oldName)) continue;
        RemoveNameFromList(client.tracks, oldName);
        AddNameToList(client.tracks, gTracks[track].name);
    }
}

void SendTrackNakToDbClients(int track) {
    QueueForFollowers(track, "$A,N,N\r\n");
}

void ReportVehicleChangeToDb(int track) {
    QueueForFollowers(track, DbLine("$A,V,C,%s", gTracks[track].name));
}

void ReportTrackStatusListToDb(int track, std::span<const uint8_t> firstDigits, std::span<const uint8_t> secondDigits,
                               const std::string& text, uint32_t time, int32_t latitude, int32_t longitude,
                               double speed, double value) {
    BroadcastAndRepeat(DbLine("$S,%s,S,%.0lf,%s,%s%s%s,%d", FixFields(track, latitude, longitude, speed, time), value,
                              DescribeLocation(latitude, longitude), Digits(firstDigits), Digits(secondDigits), text,
                              gTrackActivity[track].heading));
}

void ReportTrackInputsToDb(int track, const std::array<uint8_t, 11>& inputs, uint32_t time, int32_t latitude,
                           int32_t longitude, double speed, double value, int32_t number) {
    BroadcastAndRepeat(DbLine("$S,%s,S,%.0lf,%s,%s,%d", FixFields(track, latitude, longitude, speed, time), value,
                              DescribeLocation(latitude, longitude), Digits(inputs), number));
}

// The blanks in this line and the next are part of their formats.
std::string TrackEventLine(int track, const std::string& text, uint32_t time, int32_t latitude, int32_t longitude,
                           int32_t number, double speed, double value) {
    return DbLine("$S,%s,E,%.0lf,%s ,%s,%d", FixFields(track, latitude, longitude, speed, time), value,
                  DescribeLocation(latitude, longitude), text, number);
}

void ReportTrackEventToDb(int track, const std::string& text, uint32_t time, int32_t latitude, int32_t longitude,
                          int32_t number, double speed, double value) {
    if (IsReportTime(time))
        BroadcastDbMessage(TrackEventLine(track, text, time, latitude, longitude, number, speed, value));
}

void ReportMdtEmergencyToDb(int track, int32_t latitude, int32_t longitude, uint32_t time, int32_t number,
                            uint32_t value) {
    BroadcastDbMessage(DbLine("$S,%s,9,%lu,%s ,MDT Emergency, %d", FixFields(track, latitude, longitude, -1, time),
                              value, DescribeLocation(latitude, longitude), number));
}

void ReportStatusBMToDb(const DriverMessage& message, char kind) {
    constexpr uint8_t kFormB = 100;
    const std::string head = FixFields(message.track, message.latitude, message.longitude, message.speed,
                                       IsReportTime(message.time) ? message.time : 0);
    const std::string body = Format("%.0lf,%s,%s", message.value, DescribeLocation(message.latitude, message.longitude),
                                    ConvertToDisplayOrder(message.text));
    if (message.code == kFormB && !gDbNumberedMessages) return BroadcastDbMessage(DbLine("$S,%s,B,%s", head, body));
    const bool numbered = gDbNumberedMessages || (message.code != 0 && message.code != UINT8_MAX);
    BroadcastDbMessage(DbLine("$S,%s,M,%s%s,%d,", head, numbered ? Format("%d,", message.code) : "", body,
                              kind == 'V' ? message.heading * kDegreesPerHeadingStep : 0));
}

void SendBaseMessageToDb(int track, const std::string& text) {
    const std::string line = DbLine("$Base-Message,%s,%s,%s,", gTracks[track].name, DbLocalClock(), text);
    BroadcastDbMessage(line);
    SendGatewayCommand(line);
}

void ReportCrystalTextToDb(int track, int32_t latitude, int32_t longitude) {
    QueueForAllDbClients(DbLine("$CRYSTAL,4,%s,%s,%s", gTracks[track].name, DbPosition(latitude, longitude),
                                DescribeLocation(latitude, longitude)));
}

void ReportCrystalPlaceToDb(int32_t latitude, int32_t longitude) {
    QueueForAllDbClients(
        DbLine("$CRYSTAL,1,%s,%s", DescribeLocation(latitude, longitude), DbPosition(latitude, longitude)));
}

void ReportCrystalPointToDb(int32_t latitude, int32_t longitude, int32_t radius, int kind) {
    QueueForAllDbClients(DbLine("$CRYSTAL,2,%d,%s,%ld", kind, DbPosition(latitude, longitude), radius));
}

void ReportBinFileToDb(const std::string& fileName, int kind) {
    if (!AnyDbClientLoggedIn()) return;
    BroadcastDbMessage(
        DbLine("$CAS,BIN,%.200s\\,%s,%d%s", GetCurrentDirectory(), fileName, kind, kind == 2 ? ",2" : ""));
}

void ReportKStatus0ToDb(int track) {
    BroadcastDbMessage(AcknowledgementLine(track, 0));
}

void ReportKStatus2ToDb(int track) {
    BroadcastDbMessage(AcknowledgementLine(track, 2));
}

void ReportPacketRelayAckToDb(int track) {
    const std::string acknowledgement = AcknowledgementLine(track, 11);
    BroadcastDbMessage(DbLine("$Packet-Relay-Ack,%s", gTracks[track].name));
    BroadcastAndRepeat(acknowledgement);
}

void ReportRRecordToDb(int track, std::string_view data) {
    BroadcastDbMessage(DbLine("$R,%s,%s", gTracks[track].name, EscapeField(data)));
}

void ReportZRecordToDb(int track, std::string_view data, uint32_t time, int32_t latitude, int32_t longitude,
                       double speed, double value) {
    if (!IsTrack(track)) return;
    const std::string line =
        DbLine("$Z,%s,%.0lf,%s,%s,%d,", FixFields(track, latitude, longitude, speed, time), value,
               DescribeLocation(latitude, longitude), EscapeField(data), gTrackActivity[track].heading);
    AppendLogLine(TrackLogWindow(track), line);
    BroadcastDbMessage(line);
}

void BroadcastRegionSettings() {
    BroadcastDbMessage(RegionSettingsLine());
}

std::string RegionSettingsLine() {
    const int clock = gTimeDisplayFlags & kTwelveHourClock ? 12 : 24;
    return Format("$SETREGION,%.2f,%c,%d,%c\r\n", ZoneHours(), gDateLetter, clock, gDistanceUnit);
}

// TSIP receivers. A packet is DLE, id, the data with every DLE doubled, DLE, ETX.
#include "receivers/tsip.h"

#include <cmath>
#include <utility>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/sound.h"
#include "receivers/almanac.h"
#include "receivers/differential/base_station.h"
#include "receivers/fixes.h"
#include "receivers/readers.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr char kDle = 0x10, kEtx = 0x03;
constexpr uint8_t kAskSignalLevels = 0x27, kSetPosition = 0x2B, kSetTime = 0x2E, kSetOptions = 0x35,
                  kAskDifferentialMode = 0x62;
constexpr double kUnitsPerRadian = 20'626'480.62470959;
constexpr float kInitialAltitude = 40;
constexpr int kPanelClockField = 218;

constexpr int kTextOtherHealth = 809, kTextPosition = 819, kTextFirstFault = 820, kTextFirstModel = 824,
              kTextUnknownModel = 865, kTextTime = 866, kTextAlmanacPage = 867, kTextOptions = 868,
              kTextEphemerisStatus = 869, kTextAlmanacHealth = 874;

struct Receiver {
    bool dlePending = false;
    uint32_t requestStamp = 0;
    uint32_t lastRequestPass = 0;
};
std::array<Receiver, kPortCount> gReceivers;

// Reports. Each gives its line for the traffic log.

bool IsTimeOfWeek(float seconds) {
    return seconds >= 0 && seconds <= kSecondsPerWeek;
}

std::string HandleGpsTimeReport(int port, UnitMessageView data) {
    ByteReader in(data.bytes());
    const float timeOfWeek = ReadTsipFloat(in);
    const auto week = int16_t(in.BigEndian(2));
    const double start = double(week) * kSecondsPerWeek + kGpsEpoch - ReadTsipFloat(in);
    if (IsTimeOfWeek(timeOfWeek) && start > 0 && start < UINT32_MAX - kSecondsPerWeek) {
        const int64_t weekStart = LatestEra(int64_t(start));
        gReceiverStatus[port].weekStart = weekStart;
        gReceiverStatus[port].timeOfWeek = timeOfWeek;
        if (const HWND log = ReceiverLog(port))
            SetDlgItemText(GetParent(log), kPanelClockField,
                           FormatTimeOfDay(uint32_t(weekStart) + uint32_t(timeOfWeek)));
    }
    return LoadResString(kTextTime);
}

// The week may have ended since the last time report, or just before it.
uint32_t DateFix(ReceiverStatus& status, float timeOfFix) {
    const float step = timeOfFix - std::exchange(status.timeOfWeek, timeOfFix);
    if (std::fabs(step) > kSecondsPerWeek / 2) *status.weekStart += step < 0 ? kSecondsPerWeek : -kSecondsPerWeek;
    return uint32_t(*status.weekStart + int64_t(timeOfFix));
}

// Latitude, longitude, altitude and clock bias in single or double precision, then the time of the fix.
template <auto ReadReal>
std::string HandleLlaFix(int port, UnitMessageView data) {
    ByteReader in(data.bytes());
    const double latitude = ReadReal(in), longitude = ReadReal(in);
    const float timeOfFix = ReadTsipFloat(in.Seek(data.size() - sizeof(float)));
    ReceiverStatus& status = gReceiverStatus[port];
    if (status.weekStart && IsTimeOfWeek(timeOfFix) && std::isfinite(latitude + longitude)) {
        const PositionFix fix{DateFix(status, timeOfFix), TruncateInt(latitude * kUnitsPerRadian),
                              WrapLongitude(TruncateInt(longitude * kUnitsPerRadian))};
        HandOverFix(port, fix, FixReach::BoundTrack);
    }
    return LoadResString(kTextPosition);
}

std::string HandleSatelliteSelection(int, UnitMessageView data) {
    const int mode = data.u8(0) & 15;
    std::string line = mode < 1 || mode > 4 ? "" : Format("%dD: ", mode < 3 ? 0 : mode - 1);
    for (const char satellite : data.bytes(1, 4))
        if (satellite) line += Format("%d ", uint8_t(satellite));
    return line + '\n';
}

std::string HandleHealth(int port, UnitMessageView data) {
    constexpr std::pair<uint8_t, int> kTexts[] = {{0, 811}, {1, 812},  {3, 813},  {8, 814},
                                                  {9, 815}, {10, 816}, {11, 817}, {12, 818}};
    if (data.u8(0) == 0)
        gReceiverStatus[port].lostView = false;
    else
        ReportNoGpsFix(port);
    for (const auto& [status, text] : kTexts)
        if (status == data.u8(0)) return LoadResString(text);
    return Format(LoadResString(kTextOtherHealth), 0x46, 3);
}

std::string DescribeMachine(int, UnitMessageView data) {
    constexpr int kSocketMobile = 80, kFaultCount = 4;
    std::string text = data.u8(0) == kSocketMobile
                           ? "Socket Mobile GPS\n"
                           : LoadResString(std::min(kTextFirstModel + data.u8(0), kTextUnknownModel));
    if (text.empty()) text = Format("Model %d\n", data.u8(0));
    for (int bit = 0; bit < kFaultCount; ++bit)
        if (data.u8(1) >> bit & 1) text += LoadResString(kTextFirstFault + bit);
    return text;
}

std::string HandleAlmanacPage(int port, UnitMessageView data) {
    NoteAlmanacPage(port, data.u8(0));
    return Format(LoadResString(kTextAlmanacPage), data.u8(0));
}

std::string HandleOptions(int, UnitMessageView data) {
    MessageBeep();
    return Format(LoadResString(kTextOptions), data.u8(0));
}

std::string DescribeEphemerisStatus(int, UnitMessageView data) {
    return Format(LoadResString(kTextEphemerisStatus), data.u8(0), data.u8(5));
}

template <auto... handlers>
std::string Quietly(int port, UnitMessageView data) {
    (handlers(port, data.bytes()), ...);
    return {};
}

constexpr size_t kAnyLength = 0;

struct Report {
    uint8_t id;
    size_t length;
    std::string (*handle)(int port, UnitMessageView data);
};

// Signal levels (47) and tracking status (5C) come too, but no window shows them.
constexpr Report kReports[] = {
    {0x40, 41, HandleAlmanacPage},
    {0x41, 10, HandleGpsTimeReport},
    {0x44, 21, HandleSatelliteSelection},
    {0x46, 2, HandleHealth},
    {0x48, 22, [](int, UnitMessageView data) { return std::string(data.bytes()); }},
    {0x49, 32, [](int, UnitMessageView) { return LoadResString(kTextAlmanacHealth); }},
    {0x4A, 20, HandleLlaFix<ReadTsipFloat>},
    {0x4B, kAnyLength, DescribeMachine},
    {0x55, kAnyLength, HandleOptions},
    {0x58, kAnyLength, Quietly<HandleSatelliteData, StoreEphemeris>},
    {0x5A, 25, Quietly<StoreRawMeasurement>},
    {0x5B, kAnyLength, DescribeEphemerisStatus},
    {0x83, 36, Quietly<ComputeTsipCorrections>},
    {0x84, 36, HandleLlaFix<ReadTsipDouble>},
};

void HandleTsipPacket(int port, UnitMessageView packet) {
    const UnitMessageView data = packet.bytes(1);
    const Report* report = std::ranges::find(kReports, packet.type(), &Report::id);
    if (report == std::end(kReports) || (report->length != kAnyLength && report->length != data.size())) return;
    const std::string line = report->handle(port, data);
    if (line.find('\n') != line.npos) AppendLogLine(ReceiverLog(port), line);
}

// `packet` holds the opening DLE and what has followed it.
void TakeByte(int port, std::string& packet, char byte) {
    const bool afterDle = std::exchange(gReceivers[port].dlePending, false);
    if (packet.empty() && byte != kDle) return;
    if (byte == kDle && !afterDle && !packet.empty()) {
        gReceivers[port].dlePending = true;
    } else if (afterDle && byte == kEtx) {
        HandleTsipPacket(port, std::exchange(packet, {}).substr(1));
    } else if (afterDle && byte != kDle) {
        packet = {kDle, byte};
    } else if (packet.size() > kLongestPortLine) {
        packet.clear();
    } else {
        packet += byte;
    }
}

void SendPeriodicRequests(int port) {
    Receiver& receiver = gReceivers[port];
    const uint32_t now = CurrentUnixTime();
    if (std::exchange(receiver.lastRequestPass, now) == now) return;
    const uint32_t seconds = now - receiver.requestStamp;
    if (seconds > 5 && !IsAlmanacWindowOpen(port)) {
        SendTsipPacket(port, kAskSignalLevels);
        receiver.requestStamp = now;
    }
    if (seconds >= 4) SendTsipPacket(port, kAskDifferentialMode, "\xFF");
    if (gBaseStation.name.empty()) return;
    if (seconds >= 4) {
        receiver.requestStamp = now;
        RequestSatelliteData(port, kEphemerisData, 1);
    } else if (seconds == 2) {
        --receiver.requestStamp;
        SendTsipPacket(port, kAskSignalLevels);
    }
}

std::string BigEndian(uint32_t value, int width) {
    std::string bytes;
    while (width-- > 0) bytes += char(value >> 8 * width);
    return bytes;
}

std::string TsipFloat(double value) {
    return BigEndian(std::bit_cast<uint32_t>(float(value)), 4);
}

}  // namespace

void SendTsipPacket(int port, uint8_t id, std::string_view data) {
    std::string packet{kDle, char(id)};
    for (const char byte : data) packet.append(byte == kDle ? 2 : 1, byte);
    WritePortString(port, packet + kDle + kEtx);
}

void StartTsipPort(int port) {
    gReceivers[port] = {};
    ResetAlmanacExchange(port);
    WritePortString(port, std::string{kDle, kEtx});  // ends what the receiver may have taken for a packet
    SendTsipPacket(port, kSetOptions, std::string{0x0E, 0, 0, 0});
}

void ReadTsipPackets(int port) {
    ReadPortBytes(port, TakeByte);
    SendPeriodicRequests(port);
}

void SendTsipInitialPosition(int port, int32_t latitude, int32_t longitude) {
    const int32_t east = longitude > kHalfTurn ? longitude - kFullTurn : longitude;
    SendTsipPacket(
        port, kSetPosition,
        TsipFloat(latitude * kRadiansPerUnit) + TsipFloat(east * kRadiansPerUnit) + TsipFloat(kInitialAltitude));
}

void SendTsipGpsTime(int port, uint32_t time) {
    const uint32_t seconds = time - kGpsEpoch;
    SendTsipPacket(port, kSetTime, TsipFloat(seconds % kSecondsPerWeek) + BigEndian(seconds / kSecondsPerWeek, 2));
}

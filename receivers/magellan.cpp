// Magellan receivers. A packet is "$$", u16 type, 16 bytes of data, the exclusive-or of all that, and a line feed.
#include <utility>

#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "receivers/fixes.h"
#include "receivers/readers.h"
#include "receivers/sentences.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTextMagellanExpected = 508;
constexpr std::string_view kStart = "$$";
constexpr size_t kPacketSize = 21;
constexpr uint16_t kPositionPacket = 66;
constexpr uint32_t kStuckSeconds = 3;
constexpr double kUnitsPerStep = 0.036;  // a step is 1/10,000,000 degree

// u32 time, i32 latitude, i32 longitude
void HandleMagellanPosition(int port, UnitMessageView data) {
    RenewBadDataStamp(port);
    ReceiverStatus& status = gReceiverStatus[port];
    const uint32_t time = data.u32(0);
    if (time != status.lastFixTime)
        status.lastSentenceTime = CurrentUnixTime();
    else if (CurrentUnixTime() - status.lastSentenceTime > kStuckSeconds)
        return ReportNoGpsFix(port);
    ReportGpsFix(port);
    status.lastFixTime = time;
    const PositionFix fix{time, NearestInt(data.i32(4) * kUnitsPerStep),
                          WrapLongitude(NearestInt(data.i32(8) * kUnitsPerStep))};
    HandOverFix(port, fix, FixReach::ServedTracks);
}

void LogPacket(int port, UnitMessageView packet) {
    const HWND log = ReceiverLog(port);
    if (!log) return;
    std::string line(kStart);
    for (const char byte : packet.bytes(kStart.size())) line += Format(" %02x", uint8_t(byte));
    AppendLogLine(log, line + "\r\n");
}

// The data may hold line feeds too, so only the count of bytes tells the end.
void TakeByte(int port, std::string& packet, char byte) {
    if (packet.size() < kStart.size() && byte != '$') {
        packet.clear();
        return RejectStrayByte(port, kTextMagellanExpected, byte);
    }
    if (packet.size() < kPacketSize) return packet.push_back(byte);
    LogPacket(port, packet);
    if (byte == '\n' && XorChecksum(packet) == 0) {
        const std::string whole = std::exchange(packet, {});
        if (UnitMessageView(whole).u16(2) == kPositionPacket) HandleMagellanPosition(port, whole.substr(4));
        return;
    }
    // The next packet may have begun among these bytes.
    ShowPortStatusThrottled(port, kTextMagellanExpected);
    packet += byte;
    packet.erase(0, std::min(packet.find(kStart, 1), packet.size() - (byte == '$')));
}

}  // namespace

void ParseMagellanPackets(int port) {
    ReadPortBytes(port, TakeByte);
}

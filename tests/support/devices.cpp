// The bytes of stand-in devices.
#include "tests/support/devices.h"

#include <ctime>
#include <numbers>
#include <ranges>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "shell/main_window/commands.h"
#include "tests/support/program.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/radios/map27_frames.h"

namespace {

uint8_t ExclusiveOr(std::string_view bytes) {
    uint8_t sum = 0;
    for (const char byte : bytes) sum ^= byte;
    return sum;
}

}  // namespace

int AddLinkedUnit(const std::string& name, char link, const std::string& address) {
    gGatewayTracksReady = gTruckTypesLoaded = true;
    const int track = AddTrack(name, kDataLinkTrack, -1);
    gTracks[track].subKind = 's';
    gTracks[track].linkType = link;
    gTracks[track].address = address;
    return track;
}

int StartOwnReceiver() {
    gGatewayTracksReady = gTruckTypesLoaded = true;
    GiveCommand(kCmdSelfTrack);
    ClickItem(gSelfTrackWindow, kActionStart);
    return gSelfTrack;
}

SOCKET ConnectSatelliteStation() {
    const SOCKET listener = OpenTcpListener({kLoopbackAddress, 0});
    WhenDialogOpens("INMARSAT", [listener](HWND dialog) {
        TypeInto(dialog, 1173, "127.0.0.1");
        SetDlgItemText(dialog, 1174, std::to_string(LocalSocketAddress(listener).port));
        TypeInto(dialog, 319, "acme");
        TypeInto(dialog, 192, "pw");
        ClickItem(dialog, 466);
    });
    GiveCommand(kCmdInmarsat);
    SOCKET station = INVALID_SOCKET;
    RunUntil([&] { return (station = AcceptConnection(listener)) != INVALID_SOCKET; });
    closesocket(listener);
    return station;
}

void EndDialogues() {
    while (std::ranges::any_of(std::views::iota(0, kPortCount), IsPortInDialogue)) RunTicks();
}

void Hear(SerialDevice& device, std::string_view bytes) {
    device.SendRaw(bytes);
    RunTicks();
}

std::string NmeaSentence(const std::string& text) {
    return Format("$%s*%02X\r\n", text, ExclusiveOr(text));
}

std::string NmeaRmc(const PositionFix& fix) {
    const std::time_t seconds = fix.time;
    const std::tm time = *std::gmtime(&seconds);
    return NmeaSentence(Format("GPRMC,%02d%02d%02d,A,%02d%08.5f,N,%03d%08.5f,E,12.0,90.0,%02d%02d%02d,,", time.tm_hour,
                               time.tm_min, time.tm_sec, fix.latitude / 360000, fix.latitude % 360000 / 6000.0,
                               fix.longitude / 360000, fix.longitude % 360000 / 6000.0, time.tm_mday, time.tm_mon + 1,
                               time.tm_year % 100));
}

std::string MagellanPacket(uint32_t time, int32_t latitude, int32_t longitude) {
    ByteWriter packet;
    packet.Bytes("$$").U16(66).U32(time).U32(latitude).U32(longitude).U32(0);
    return std::string(AsText(packet.U8(ExclusiveOr(AsText(packet.bytes))).U8('\n').bytes));
}

std::string TsipPacket(uint8_t id, std::string_view data) {
    std::string packet{0x10, char(id)};
    for (const char byte : data) packet += byte == 0x10 ? "\x10\x10" : std::string{byte};
    return packet + "\x10\x03";
}

std::string TsipTime(int week, float timeOfWeek, float leapSeconds) {
    return TsipPacket(0x41, BigEndianBytes(timeOfWeek, int16_t(week), leapSeconds));
}

std::string TsipPosition(double latitude, double longitude, float timeOfWeek) {
    constexpr double kRadians = std::numbers::pi / 180;
    return TsipPacket(0x84, BigEndianBytes(latitude * kRadians, longitude * kRadians, 40.0, 0.0, timeOfWeek));
}

std::string BaseReceiverMessage(uint16_t id, UnitMessage whole) {
    const auto endWithChecksum = [&](size_t from, size_t to) {
        uint16_t sum = 0;
        for (size_t at = from; at < to - 2; at += 2) sum -= UnitMessageView(whole).u16(at);
        PutField<uint16_t>(whole, to - 2, sum);
    };
    PutField<uint16_t>(whole, 0, 0x81FF);
    PutField<uint16_t>(whole, 2, id);
    PutField<uint16_t>(whole, 4, uint16_t(whole.size() > 10 ? (whole.size() - 12) / 2 : 0));
    endWithChecksum(0, 10);
    if (whole.size() > 10) endWithChecksum(10, whole.size());
    return {whole.begin(), whole.end()};
}

std::string SmsDeliver(const std::string& sender, UnitMessageView data, int coding, size_t length) {
    std::string digits = Format("07917952140230F204%02X91", sender.size());
    for (size_t at = 0; at < sender.size(); at += 2) digits += {(sender + 'F')[at + 1], sender[at]};
    digits += Format("00%02X62102151430080%02X", coding, length);
    for (const uint8_t byte : data) digits += Format("%02X", byte);
    return digits;
}

std::string Map27Transfer(uint8_t number, std::string_view networkMessage) {
    return EncodeMap27Frame(std::string{4, char(number), 0, 0}.append(networkMessage));
}

std::string Map27UnitData(UnitMessageView data) {
    return (HexBytes("81 05 01 2C 00 87") + char(data.size())).append(data.bytes());
}

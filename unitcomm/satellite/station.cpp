// The frames of the station: STX, "sequence/length/direction/A000/type/", fields that end in '/', checksum, ETX.
#include "unitcomm/satellite/station.h"

#include <numeric>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "model/network_config.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/socket_queue.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/frame_codec.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/satellite/reports.h"

namespace {

constexpr char kStx = 0x02, kEtx = 0x03;
constexpr char kRequest = 'O', kReply = 'R';
constexpr int kUnitData = 71, kStationPoll = 75, kUnitReport = 76;
constexpr uint8_t kOutputsPayload = 3;
constexpr size_t kDirectionAt = 9, kTypeAt = 16, kFieldsAt = 19;  // behind the STX
constexpr size_t kLongestUnpacked = 10, kLongestUnfinishedInput = 65536;
constexpr uint32_t kPollSeconds = 10;
constexpr int kMonitorLog = 221;

int gSequence = 0;
uint32_t gLastPollTime = 0;
std::string gInput;

void SendToInMarSatStation(char direction, int type, const std::string& fields) {
    constexpr size_t kChecksumSize = 2;
    if (!InMarSatStationConnected()) return;
    gSequence = gSequence % 99 + 1;
    const std::string text = Format("%02d/%05d/%c/A000/%02d/%s", gSequence, kFieldsAt + fields.size() + kChecksumSize,
                                    direction, type, fields);
    const auto checksum = uint8_t(std::accumulate(text.begin(), text.end(), 0));
    QueueSocketData(gInMarSatStationSocket, kStx + text + Format("%02X", checksum) + kEtx);
}

// A text from outside must not end its field or the frame.
std::string Field(std::string text) {
    std::erase_if(text, [](char character) { return character == '/' || uint8_t(character) < ' '; });
    return text + '/';
}

std::string AccountFields() {
    return Field(gNetworkConfig.stationAccount) + Field(gNetworkConfig.stationPassword);
}

// Runs are packed as in the frames of a unit line.
std::string PayloadDigits(UnitMessageView payload) {
    constexpr uint8_t kPacked = 0x10;
    const std::string_view body = payload.bytes(2);
    const std::string frame = EncodeUnitFrame(body), packed = frame.substr(1, frame.size() - 2);
    const bool pack = payload.size() > kLongestUnpacked && packed.size() < body.size();
    return ToUpperCase(
        HexDigits(pack ? char(payload.type() | kPacked) + packed : char(payload.type()) + std::string(body)));
}

// The acknowledgement of the outputs comes as that of any other link.
void NoteOutputs(int track, uint8_t outputs) {
    UnitMessage command = BlankUnitMessage(kOutputsType, kOutputModels[0].length);
    command[kUnitMessageHead] = outputs;
    NoteOrderedOutputs(gTrackActivity[track], command);
}

void HandleMessage(const std::string& text) {
    AppendLogLine(GetDlgItem(FindDialog("INMARSATMON"), kMonitorLog), text + "\r\n");
    int type = 0;
    if (text.size() < kFieldsAt || Scan(text.substr(kTypeAt), "%2d", type) != 1) return;
    if (text[kDirectionAt] == kReply) {
        if (type != kStationPoll)
            PostIncomingMessage("The InMarSat station acknowledged the operation", kTransientMessage);
        return;
    }
    SendToInMarSatStation(kReply, type, "A/00///");
    if (type == kUnitReport) HandleInMarSatReport(text.substr(kFieldsAt));
}

void FeedInMarSatStationBytes(std::string_view bytes) {
    // A handler that shows a modal window runs the tick again, so the stream is put in order first.
    std::vector<std::string> messages;
    for (const char byte : bytes) {
        if (byte == kStx || gInput.size() > kLongestUnfinishedInput) gInput.clear();
        if (byte == kEtx && !gInput.empty())
            messages.push_back(std::exchange(gInput, {}).substr(1));
        else if (byte == kStx || !gInput.empty())
            gInput += byte;
    }
    for (const std::string& message : messages) HandleMessage(message);
}

void SendInMarSatStationPoll() {
    if (CurrentUnixTime() - gLastPollTime < kPollSeconds) return;
    gLastPollTime = CurrentUnixTime();
    SendToInMarSatStation(kRequest, kStationPoll, AccountFields());
}

}  // namespace

const char* LookupOceanRegionName(int code) {
    const OceanRegion* region = std::ranges::find(kOceanRegions, code, &OceanRegion::code);
    return region == std::end(kOceanRegions) ? "" : region->shortName;
}

bool InMarSatStationConnected() {
    return gInMarSatStationSocket != INVALID_SOCKET;
}

void BuildInMarSatFrame(int track, UnitMessageView payload) {
    if (!InMarSatStationConnected() || !IsTrack(track) || gTracks[track].satelliteId.empty()) return;
    if (payload.type() == kOutputsPayload) NoteOutputs(track, payload.u8(2));
    const TrackRecord& record = gTracks[track];
    SendToInMarSatStation(kRequest, kUnitData,
                          Format("%s%s4/%s//////////////////1/%s//", Field(record.satelliteId), AccountFields(),
                                 PayloadDigits(payload), LookupOceanRegionName(record.oceanRegion[0])));
}

void SendInMarSatCommand(int track, int code) {
    BuildInMarSatFrame(track, UnitMessage{1, 0, uint8_t(code), 0});
}

UnitMessage InMarSatOutputs(uint8_t outputs) {
    return {kOutputsPayload, 0, outputs, 0};
}

void PollInMarSatStation() {
    if (!InMarSatStationConnected()) return;
    char buffer[16384];
    const int count = ReceiveFromSocket(gInMarSatStationSocket, buffer, sizeof buffer);
    if (count == 0 || (count < 0 && LastSocketError() == SocketError::Broken)) return DisconnectInMarSatStation();
    if (count > 0) FeedInMarSatStationBytes({buffer, size_t(count)});
    SendInMarSatStationPoll();
}

void DisconnectInMarSatStation() {
    CloseSocketGracefully(gInMarSatStationSocket);
    gInput.clear();
    PostIncomingMessage("Disconnected from the InMarSat D+ station", kTransientMessage);
}

// Reads a telephone modem: its result lines between calls, and the data of a call.
#include <utility>

#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/line_readers.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

using namespace std::string_view_literals;

constexpr uint32_t kResultWaitMilliseconds = 3000;
constexpr size_t kLongestResultLine = 79, kLongestSignature = 15;
constexpr int kTextCallFailed = 513, kTextUnknownCallFailed = 514, kTextDisconnected = 515, kTextUnitCalls = 1034;

// How the calls of each kind begin. Only frames are understood; the data of the others is dropped.
constexpr std::pair<std::string_view, uint8_t> kSignatures[] = {{"$TXYZQ,001,", 1},
                                                                {"\xFF\x01\x00"sv, 6},
                                                                {"Position Report", 7},
                                                                {"$GP", 11},
                                                                {"ID=", 11},
                                                                {"\xFF"
                                                                 "d",
                                                                 kCallFramed}};

constexpr std::string_view kFailures[] = {"NO CARRIER", "ERROR", "NO DIAL TONE", "NO DIALTONE", "BUSY", "NO ANSWER"};

// By TrackRecord::dataKind.
constexpr std::pair<int, DeviceCode> kReceivers[] = {
    {1019, kDeviceNmea}, {1020, kDeviceTsip}, {1021, kDeviceTaip}, {1022, kDeviceMagellan}};

struct Modem {
    std::string resultLine;
    uint32_t lastCarrierTick = 0;
};
std::array<Modem, kPortCount> gModems;

void BeginCall(int port) {
    PortLineRecord& line = gPortLines[port];
    if (line.lineState == kPortFree) {
        line.boundTrack = -1;
        line.subCode = kCallUnrecognised;
    }
    line.lineState = kPortConnected;
    line.dataCall = true;
    gModems[port].lastCarrierTick = GetTickCount();
    ResetPortTimers(port);
    PortAssembly(port).clear();
}

// The dispatcher leaves a port unbound after a caller has named itself.
int TrackOnCall(int port) {
    if (IsTrack(gPortLines[port].boundTrack)) return gPortLines[port].boundTrack;
    for (int track = 0; track < gTrackCount; ++track)
        if (gTrackActivity[track].sourcePort == port && gTrackActivity[track].IsOnLine()) return track;
    return -1;
}

void EndCall(int port) {
    PortLineRecord& line = gPortLines[port];
    const int track = TrackOnCall(port);
    const bool gotThrough = line.lineState >= kPortCarriesData;
    if (track >= 0) {
        const std::string text = LoadResString(gotThrough ? kTextDisconnected : kTextCallFailed);
        PostIncomingMessage(Format(text, gTracks[track].name), gotThrough ? kTransientMessage : MB_ICONEXCLAMATION);
    } else if (!gotThrough && line.subCode == kCallUnrecognised) {
        PostIncomingMessage(LoadResString(kTextUnknownCallFailed), MB_ICONEXCLAMATION);
    }
    FreePortLine(port);
    line.dataCall = false;
    if (track < 0) return gTrackListener.changed(-1);
    if (gotThrough) gTrackListener.callEnded(track);
    TakeTrackOffCall(track);
}

// Echoes, "RING" and "OK" need no answer: the modem picks up by itself.
void TakeResultByte(int port, char byte) {
    std::string& text = gModems[port].resultLine;
    byte &= 0x7F;
    if (byte != '\n') {
        if (byte != '\r' && text.size() < kLongestResultLine) text += byte;
        return;
    }
    const std::string result = std::exchange(text, {});
    if (result.starts_with("CONNECT")) BeginCall(port);
    if (std::ranges::count(kFailures, result) && gPortLines[port].lineState != kPortFree) EndCall(port);
}

void RecogniseCall(int port, char byte) {
    std::string& latest = PortAssembly(port);
    latest += byte;
    if (latest.size() > kLongestSignature) latest.erase(0, 1);
    for (const auto& [signature, kind] : kSignatures) {
        if (!latest.ends_with(signature)) continue;
        latest.clear();
        gPortLines[port].subCode = kind;
        if (kind != kCallFramed) return;
        for (const char first : signature) FeedUnitFrameByte(port, first);
        return PostIncomingMessage(LoadResString(kTextUnitCalls), kTransientMessage);
    }
}

void ReadCallAsReceiver(int port) {
    const int track = gPortLines[port].boundTrack;
    if (!IsTrack(track)) {
        PendingPortBytes(port) = {};
        return;
    }
    ReleaseModemLine(port);
    BringTrackOnLine(port, track);
    for (const auto& [kind, device] : kReceivers)
        if (kind == gTracks[track].dataKind) return PortDriverFor(device).read(port);
    PendingPortBytes(port) = {};
}

// Takes the bytes of one read. The carrier is asked after they have come, for it drops before "NO CARRIER" is sent.
// False when none came, or when they are a receiver's.
bool TakeSomeBytes(int port) {
    const PortLineRecord& line = gPortLines[port];
    const std::string_view& bytes = PendingPortBytes(port);
    if (bytes.empty()) return false;
    for (const bool carrier = IsCarrierDetected(line.handle); !bytes.empty();) {
        if (!carrier || line.lineState < kPortConnected)
            TakeResultByte(port, char(ReadPortByte(port)));
        else if (line.subCode == kCallDialled)
            return false;
        else if (const auto byte = char(ReadPortByte(port)); line.subCode == kCallFramed)
            FeedUnitFrameByte(port, byte);
        else if (line.subCode == kCallUnrecognised)
            RecogniseCall(port, byte);
    }
    return true;
}

}  // namespace

void PollModemLink(int port) {
    for (const uint32_t start = GetTickCount(); GetTickCount() - start <= kPortReadMilliseconds;)
        if (!TakeSomeBytes(port)) break;

    const PortLineRecord& line = gPortLines[port];
    if (line.lineState < kPortConnected) return;
    if (IsCarrierDetected(line.handle)) {
        gModems[port].lastCarrierTick = GetTickCount();
        if (line.subCode == kCallDialled) ReadCallAsReceiver(port);
        if (line.subCode == kCallUnrecognised) ExcusePortSilence(port);
    } else if (GetTickCount() - gModems[port].lastCarrierTick > kResultWaitMilliseconds) {
        EndCall(port);  // after our own "ATH" the modem says only "OK"
    }
}

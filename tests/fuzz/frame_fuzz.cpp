// Feeds bytes to the whole program through its serial ports: readers, dispatcher and every report handler, with a
// street map, an alert region and a database client behind them.
#include "tests/fuzz/frame_fuzz.h"

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "alerts/regions/regions.h"
#include "platform/process.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/main_window.h"
#include "tests/support/db_client.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/poll.h"

namespace {

constexpr size_t kLongestInput = 3000;  // a pseudo-terminal holds little more
constexpr uint8_t kProbeType = 147;     // a type that the program only logs
constexpr int kFeedsPerTick = 200;

bool gProbeHeard = false;

struct Platform {
    Platform() {
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
        InitPlatform();
        RecordStartedPrograms();
        WatchForDialogs();
        InstallSampleTown();
    }
};

struct Target {
    Target() {
        AddAlertRegion(MakeAlertRegion("Centre", 'C', CirclePoints({kDefaultCentreLat, kDefaultCentreLon}, 500)));
        client.LogInAndFollow("Wired");
        for (const char link : {'I', 'C', 'k'}) {
            TrackRecord& record = gTracks[AddActiveTrack({'U', link}, kDataLinkTrack, -1)];
            record.subKind = 's';
            record.linkType = link;
            record.unitNumber = 12;
            record.address = "12";
        }
        SetUnitMessageHandler(kProbeType, kUnitMessageHead,
                              [](int, const UnitMessageView&, int) { gProbeHeard = true; });
    }

    void Feed(int port, std::string_view bytes) {
        ServeTrackOnPort(wired, port == kFuzzedInfraRed ? port : kFuzzedUnitLine);
        devices[port].SendRaw(bytes);
        PollSerialPorts();
        if (++feeds % kFeedsPerTick == 0) RunTicks();
        // A hello opens the traffic log, which is slow: it stays for one tick in ten.
        if (feeds / kFeedsPerTick % 10 != 0) DestroyWindow(gSensorStatusPanel);
        for (SerialDevice& device : devices) device.ReadRaw();
        client.Receive();
        client.received.clear();
    }

    DataFolder folder;
    Platform platform;
    SerialDevice devices[kFuzzedPortCount] = {{kFuzzedUnitLine, kDeviceUnitLine},
                                              {kFuzzedInfraRed, kDeviceInfraRed},
                                              {kFuzzedRadioModem, kDeviceKtzModem},
                                              {kFuzzedPacComm, kDevicePacComm},
                                              {kFuzzedMpt1327, kDeviceMptKenwood}};
    LoggedInProgram program;
    const int wired = AddActiveTrack("Wired", kGpsTrack, kFuzzedUnitLine);
    DbClient client;
    int feeds = 0;
};

// No static object: the toolkit would be gone before its destructor ran.
Target* gTarget = nullptr;

std::string Probe(int port) {
    const std::string digits = "93000000000000000000";
    if (port == kFuzzedPacComm) return "\r" + digits + "\r";
    if (port == kFuzzedMpt1327) return "\002B0012" + digits + "\003";
    return EncodeUnitFrame(BlankUnitMessage(kProbeType), UnitMessage(port == kFuzzedRadioModem ? 2 : 0));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (!gTarget) gTarget = new Target;
    Target& target = *gTarget;
    const UnitMessageView input(data, size);
    const int port = input.u8(0) % kFuzzedPortCount;
    target.Feed(port, input.bytes(1, kLongestInput));
    gProbeHeard = false;
    target.Feed(port, Probe(port));
    if (gProbeHeard) return 0;
    std::fprintf(stderr, "The good frame after the input was not understood on port %d.\n", port);
    std::abort();
}

void StopFuzzTarget() {
    delete std::exchange(gTarget, nullptr);
}

// Fontconfig keeps its caches to the end.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n";
}

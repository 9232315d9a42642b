// Feeds bytes to the whole program through its serial ports: readers, dispatcher and every report handler, with a
// street map, an alert region and a database client behind them.
#include "tests/fuzz/frame_fuzz.h"

#include <sys/socket.h>

#include <cstdio>
#include <cstdlib>
#include <deque>
#include <utility>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/process.h"
#include "platform/socket_queue.h"
#include "receivers/differential/base_station.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "tests/fuzz/devices.h"
#include "tests/support/db_client.h"
#include "tests/support/devices.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/satellite/station.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitreports/fetch/event_log.h"
#include "unitreports/fetch/history_fetch.h"

namespace {

constexpr size_t kLongestInput = 3000;  // a pseudo-terminal holds little more
constexpr uint8_t kProbeType = 147;     // a type that the program only logs
constexpr uint8_t kSatelliteProbeType = 187;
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

struct Lines : std::deque<SerialDevice> {
    Lines() {
        for (const FuzzedDevice& device : FuzzedDevices()) emplace_back(int(size()), device.code).SetCarrier(true);
    }
};

struct Target {
    Target() {
        AddAlertRegion(MakeAlertRegion("Centre", 'C', CirclePoints({kDefaultCentreLat, kDefaultCentreLon}, 500)));
        client.LogInAndFollow("Wired");
        WriteTextLines("messages", {"0,Loaded"});
        gTrailers.emplace_back().id = 42;
        BusLineRecord& line = gBusLines.emplace_back();
        line.name = "10521000";
        line.Direction(kForward).stops.resize(2);
        for (const FuzzedDevice& device : FuzzedDevices()) tracks.push_back(device.link ? AddUnit(device.link) : wired);
        for (const uint8_t type : {kProbeType, kSatelliteProbeType})
            SetUnitMessageHandler(type, kUnitMessageHead, [](int, const UnitMessageView&, int) { gProbeHeard = true; });
        gBaseStation.name = "Base";
        int ends[2];
        socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends);
        gInMarSatStationSocket = ends[0];
        station = ends[1];
    }

    static int AddUnit(char link) {
        const int track = AddLinkedUnit({'U', link, char('a' + gTrackCount)}, link, link == 'm' ? "5;300" : "12");
        gTracks[track].unitNumber = 12;
        gTracks[track].satelliteId = link == 'M' ? "12" : "";
        gTracks[track].dataKind = 1019;
        return track;
    }

    // Many reports do something only for a window or a fetch that waits for them, or for an operator of the routes.
    void ChangeWhatIsAwaited() {
        const bool awaited = gUserLevel != kSupervisorLevel;
        gUserLevel = awaited ? kSupervisorLevel : kAdministratorLevel;
        for (const int track : tracks)
            gTrackActivity[track].awaited = {.questions = awaited ? ~std::bitset<256>() : std::bitset<256>(),
                                             .engineReadings = awaited,
                                             .regionStatus = awaited,
                                             .messagePage = awaited ? 0 : -1};
        gShowEngineEvents = gShowEngineFaults = gAutoShowEngineReadings = awaited;
        gEventManagement.fill(awaited ? 0 : 0xFF);
        for (const char* name : {"POSITIONHISTORY", "EVENTLIST", "REGIONMENAGEMENT", "COMDATA", "REFHEBAREA"}) {
            DestroyWindow(FindDialog(name));
            if (awaited) CreateRegisteredDialog(name, gMainWindow, wired);
        }
        StartHistoryFetch(wired, 0, INT32_MAX);
        StartEventFetch(wired, false);
    }

    // Returns what the program has answered.
    std::string Feed(int port, std::string_view bytes, uint8_t kindOfCall) {
        EndDialogues();  // to hang up takes its time
        ServeTrackOnPort(tracks[port], port);
        gPortLines[port].subCode = kindOfCall;
        gPortLines[port].lineState = kindOfCall == kNoCall ? kPortFree : kPortConnected;
        if (port + 1 < int(devices.size()))
            devices[port].SendRaw(bytes);
        else
            SendOnSocket(station, bytes);
        PollSerialPorts();
        PollInMarSatStation();
        FreeSocketQueue(gInMarSatStationSocket);
        const std::string answer = devices[port].ReadRaw();
        if (++feeds % kFeedsPerTick == 0) RunTicks();
        if (feeds % (kFeedsPerTick * 5) == 1) ChangeWhatIsAwaited();
        // A hello opens the traffic log, which is slow: it stays for one tick in ten.
        if (feeds / kFeedsPerTick % 10 != 0) DestroyWindow(gSensorStatusPanel);
        for (SerialDevice& device : devices) device.ReadRaw();
        client.Receive();
        client.received.clear();
        return answer;
    }

    bool UnderstandsGoodMessage(int port) {
        const FuzzedDevice& device = FuzzedDevices()[port];
        gProbeHeard = false;
        gReceiverStatus[port].lastFix = {};
        const std::string good = device.carry ? device.carry(BlankUnitMessage(kProbeType)) : device.samples[0];
        const std::string answer = Feed(port, device.separator + good, kCallFramed);
        if (device.code == kDeviceBaseReceiver) return answer.find(HexBytes("FF 81 EA 03")) != answer.npos;
        return gProbeHeard || !gReceiverStatus[port].lastFix.IsNull();
    }

    DataFolder folder;
    Platform platform;
    Lines devices;
    LoggedInProgram program;
    const int wired = AddActiveTrack("Wired", kGpsTrack, 0);
    std::vector<int> tracks;
    SOCKET station;
    DbClient client;
    int feeds = 0;
};

// No static object: the toolkit would be gone before its destructor ran.
Target* gTarget = nullptr;

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (!gTarget) gTarget = new Target;
    Target& target = *gTarget;
    const UnitMessageView input(data, size);
    constexpr uint8_t kKindsOfCall[] = {kNoCall, kCallUnrecognised, kCallDialled, kCallFramed};
    const int port = int(input.u8(0) % FuzzedDevices().size());
    target.Feed(port, input.bytes(1, kLongestInput), kKindsOfCall[size % std::size(kKindsOfCall)]);
    if (target.UnderstandsGoodMessage(port)) return 0;
    std::fprintf(stderr, "The good message after the input was not understood on port %d.\n", port);
    std::abort();
}

void StopFuzzTarget() {
    delete std::exchange(gTarget, nullptr);
}

// Fontconfig keeps its caches to the end.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n";
}

// Gives the whole program requests of database clients and texts of plug-ins, made by damaging good ones.
// Usage: client_fuzz [seconds] [seed]. The same seed gives the same inputs again.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <random>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "platform/file.h"
#include "platform/process.h"
#include "requests/clients/keywords.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/view/main_map.h"
#include "tests/support/db_client.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"

namespace {

constexpr unsigned kLongestTickGap = 20;  // seconds: one request may take long here, but not all of a packet
constexpr int kInputsPerTick = 20, kMostInPacket = 60;

// What follows a keyword. Any of them is also tried behind any other keyword.
// clang-format off
const std::pair<std::string, std::string> kGoodInputs[] = {
    {"$K", ",Car1,0,000100,5,Y,N,N,000100,12,N,Y,N,Y,17,18,19,20,21,22"}, {"$W", ",Car2,2,1,3,011,a,b"},
    {"$A", ",Car1,9,1,0,1"}, {"$Sound", ",Car1,1,2,3,4,5,6"}, {"$M", ",Car1,L,1,2,3,4,5,one\\ntwo"}, {"$App", ",Car1,a\\cb"},
    {"$J", ",405150,-735800,405240,-735640,90,60,a.bmp"}, {"$JFOV", ",405209,-735728,90,60,900,a.bmp"},
    {"$Z", ",405100,-735800,405300,-735700"}, {"$X", ",2,405209,-735728"}, {"$T", ",A,405209,-735728,Sign"},
    {"$TXY", ",A,10,10,Sign"}, {"$D", ",255,3,405209,-735728,Crane"}, {"$D", ",1,list.txt"}, {"$DrawAlerts", ",list.txt"},
    {"$E", ",405209,-735728,*,3"}, {"$I", ",A,405209,-735728,a.ico"}, {"$UR", ",7,405209,-735728"},
    {"$RANM", ",,7,405209,-735728,0"}, {"$Alert", ",a,b,007,405209,-735728"}, {"$Get-Distance", ",1,2,0,0,10000,0"},
    {"$Request-ADDRESStoLATLON", ",1,town,Alderford,Riverside Dr,0,30,8"}, {"$H", ",Car1,010100000000"},
    {"$ReplayHistory", ",Car1,P,L,03/05/24 15:07:11,05/03/37 15:07:15"}, {"$CAS", ",BIN,Car1"},
    {"$Remote-LRES", ",0521,405209,-735728,24/03/05 15:07:09,0,0"}, {"$RPTSTOP", "*,24,100,5,0,,stops.txt,1,Car1"},
    {"$ReqRouteSched", ",0,01201000,F"}, {"$ReqRouteEstStop", ",0,01201,2"}, {"$ReqLineStops", ",012"},
    {"$F", ",Car1,C,1,2,4580,25,no,1,2,ST"}, {"$Ticket", ",Car1,7,0,1,2,3,4,5,Go,030524140709"},
    {"$ZPUPrint", ",Car1,7,510,page"}, {"$List", ",Car1,1,2,3,Yes"}, {"$Fuel-Tax-Request", ",Car1,2,240305"},
    {"$ZPU-Alert-Activate", ",Car1,007,1,0,2,0,1,1"}, {"$DriverExInfo", ",Car1,12,Ruth"}, {"$V", ",Car2,1"},
    {"$ZPU-Alert-Send", ",Car1,Gate,1,0,0,0,0,0,0,1,030524140709,50,9,1000001,1,60,120,20,1,0,0,0,0,0,1,1,2,250,0"},
    {"$Q,ClientTreeUpdate", ",Car1,South,Harbour,Truck"}, {"$SubmitNotification", ",ExpLineSched,01201000,Car1-07:00-07:30-1"},
    {"SendPsnMsg2Sign:", "Car1,Next"}, {"TriggerStartOfRoute:", "Car1,01201000"}, {"TriggerEndOfRoute:", "Car1"},
    {"Manual_Status:", "Car1,3"}, {"StatusColors:", "1,2,3,4,5,6,7,8,9,10"}, {"FilterListOn:", "Car1;Car2;"},
    {"FilterListOff:", ""}, {"MT-Status:", "Car1,1,L5,Milk,42,7,12"}, {"FetchUserFileFromUser:", "omer,dana"},
    {"FetchFileFromServer:", "*.txt"}, {"SendFileToServer:", "list.txt"}, {"0,", "town,Alderford,Riverside Dr,Main St,30,6"},
};
const std::string kTellingFields[] = {
    "", "0", "-1", "1", "2", "255", "256", "32767", "-32768", "2147483647", "-2147483648", "99999999999", "1e308", "-1e308",
    "1e-9", "900000", "-1800000", "nan", "Car1", "car2", "007", "*", "../escaped", "..\\escaped", "/escaped", "%s%n", "\\",
    "\\0", "\\n", " ", "\xE0\xE1\xFF", std::string(40, 'x'), std::string(3000, 'y'),
};
// clang-format on

std::mt19937 gRandom;

template <class Range>
const auto& AnyOf(const Range& range) {
    return range[gRandom() % std::size(range)];
}

std::string AnyInput() {
    static const std::vector<std::string_view> keywords = DbKeywords();
    const auto& [keyword, good] = AnyOf(kGoodInputs);
    std::vector<std::string> fields = SplitFields(good);
    for (int count = gRandom() % 4; count > 0; --count) fields[gRandom() % fields.size()] = AnyOf(kTellingFields);
    std::string text = gRandom() % 3 ? keyword : std::string(AnyOf(keywords));
    for (const std::string& field : fields) text += field + ',';
    text.resize(gRandom() % 8 ? text.size() - 1 : 1 + gRandom() % text.size());
    if (gRandom() % 8 == 0) text[gRandom() % text.size()] = char(1 + gRandom() % 255);
    return text;
}

// The data folder lies in an empty one, which must stay so.
struct Surroundings {
    Surroundings() {
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
        InitPlatform();
        RecordStartedPrograms();
        WatchForDialogs();
        CreateDirectory("data");
        SetCurrentDirectory("data");
        std::filesystem::current_path("data");
        InstallSampleTown();
        InstallPlugin("P");
        ReplaceFile("list.txt", "Gate,40.87,-73.96,The gate\r\n40.87,-73.96,Pier\r\n");
    }
    bool AreClean() const { return FindFiles("../*").empty() && FindFiles("/escaped*").empty(); }

    DataFolder folder;
};

void AddRegionsAndLine() {
    for (const char* name : {"007", "012"})
        AddAlertRegion(
            MakeAlertRegion(name, 'C', CirclePoints({kDefaultCentreLat + 999 * name[2], kDefaultCentreLon}, 200)));
    gBusLines = {{.name = "01201000"}};
    gBusLines[0].Direction(kForward).stops = {{.number = "1", .nextArrival = 3}, {.number = "2", .nextArrival = 5}};
}

}  // namespace

int main(int argc, char** argv) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(argc > 1 ? std::atoi(argv[1]) : 60);
    const unsigned long seed = argc > 2 ? std::strtoul(argv[2], nullptr, 10) : std::random_device()();
    std::fprintf(stderr, "client_fuzz: seed %lu\n", seed);
    gRandom.seed(seed);

    const Surroundings surroundings;
    LoggedInProgram program;
    DbClient client, other;
    client.LogIn();
    other.LogIn();
    long inputs = 0;
    gBeforeTick = [serveGateway = gBeforeTick] {
        alarm(kLongestTickGap);
        serveGateway();
    };
    for (; std::chrono::steady_clock::now() < end; ++inputs) {
        if (gBusLines.empty()) AddRegionsAndLine();
        const std::string input = AnyInput();
        if (input.starts_with('$') && input.find("$O") == input.npos) {
            std::string packet;
            for (int count = gRandom() % 20 ? 1 : kMostInPacket; count > 0; --count) packet += input + "\r\n";
            client.Send(packet);
        } else {
            HostOf("P").HostMessage(input.c_str());
            HostOf("P").AddressToLatLon(input.c_str());
        }
        if (inputs % kInputsPerTick == 0) RunTicks();
        TakePluginCalls();
        ResumeClock();  // a client that rests is answered only later
        for (DbClient* each : {&client, &other}) {
            const std::vector<std::string> lines = each->TakeLines();
            if ((lines.empty() || !lines.back().starts_with('(')) && surroundings.AreClean()) continue;
            std::fprintf(stderr, "A client was lost, or a file written outside, after: %.300s\n", input.c_str());
            std::abort();
        }
    }
    std::printf("client_fuzz: %ld inputs, no fault\n", inputs);
}

// Fontconfig keeps its caches to the end.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n";
}

// The stand-in gateway server as a program.
#include <poll.h>
#include <unistd.h>

#include <cstdio>
#include <map>
#include <optional>
#include <stdexcept>

#include "base/files.h"
#include "base/scan.h"
#include "model/network_config.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "samples/standin/fleet.h"
#include "samples/standin/script.h"

namespace {

constexpr char kUsage[] = R"(Usage: standin FOLDER [options]
Serves the organisation of FOLDER on 127.0.0.1 and prints the port. What operators save is stored in FOLDER.
  --port NUMBER     0 takes any free port; the default is 18771
  --town BASE       the vehicles drive through the streets of BASE.streets
  --script FILE     what happens when, see samples/standin/script.h; "-" reads standard input
  --client FOLDER   gives the program that starts in this data folder the first user's log-in and the bus line)";

constexpr uint32_t kPastSeconds = 20 * 60;  // so that there is something to replay at once
constexpr int kWaitMs = 50;

using Options = std::map<std::string, std::string>;

// The lines of a script that are not due yet, by their second.
class Script {
public:
    explicit Script(const std::string& name) : fromInput_(name == "-") {
        if (name.empty() || fromInput_) return;
        const std::optional<std::string> text = ReadWholeFile(name);
        if (!text) throw std::runtime_error("cannot read " + ToUtf8(name));
        Add(*text + "\n");
    }

    void Run(StandInServer& server) {
        ReadInput();
        while (!lines_.empty() && lines_.begin()->first * 1000 <= GetTickCount() - start_) {
            const std::string command = lines_.extract(lines_.begin()).mapped();
            if (!RunScriptCommand(server, command, CurrentUnixTime()))
                std::fprintf(stderr, "Not understood: %s\n", command.c_str());
        }
    }

private:
    void ReadInput() {
        char buffer[4096];
        for (pollfd input{STDIN_FILENO, POLLIN, 0}; fromInput_ && poll(&input, 1, 0) > 0;) {
            const ssize_t count = read(STDIN_FILENO, buffer, sizeof buffer);
            fromInput_ = count > 0;
            Add(fromInput_ ? std::string(buffer, count) : "\n");
        }
    }

    void Add(const std::string& text) {
        unfinished_ += text;
        for (size_t end; (end = unfinished_.find('\n')) != std::string::npos; unfinished_.erase(0, end + 1)) {
            double second = 0;
            std::string command;
            if (Scan(unfinished_.substr(0, end), "%f %[^\r]", second, command) == 2) lines_.emplace(second, command);
        }
    }

    bool fromInput_;
    DWORD start_ = GetTickCount();
    std::string unfinished_;
    std::multimap<double, std::string> lines_;
};

Options ReadOptions(int count, char** arguments) {
    Options options{
        {"--port", std::to_string(kDefaultGatewayPort)}, {"--town", ""}, {"--script", ""}, {"--client", ""}};
    if (count < 2 || count % 2 != 0 || arguments[1][0] == '-') throw std::runtime_error(kUsage);
    for (int i = 2; i < count; i += 2) {
        if (!options.contains(arguments[i])) throw std::runtime_error(kUsage);
        const std::string value = arguments[i + 1];
        const bool isPath = arguments[i] != std::string_view("--port") && !value.empty() && value != "-";
        options[arguments[i]] = isPath ? PathFromArgument(value) : value;
    }
    options["folder"] = PathFromArgument(arguments[1]);
    return options;
}

void FillInLogin(StandInServer& server, const std::string& dataFolder) {
    const std::string folder = GetCurrentDirectory();
    if (server.Organisation().users.empty() || !SetCurrentDirectory(dataFolder))
        throw std::runtime_error("cannot fill in the log-in");
    LoadNetworkConfig();
    gNetworkConfig.gatewayHost = FormatIpAddress(kLoopbackAddress);
    gNetworkConfig.gatewayPort = server.Port();
    gNetworkConfig.organisation = server.Organisation().name;
    gNetworkConfig.user = server.Organisation().users.front().name;
    gNetworkConfig.password = server.Organisation().users.front().password;
    gNetworkConfig.savePassword = true;
    if (!SaveNetworkConfig()) throw std::runtime_error("cannot write Network.cfg");
    SetCurrentDirectory(folder);
}

// The routes are on the server too, but only an operator who has them sees the line.
void InstallBusLine(const BusService& buses, const std::string& folder, const std::string& dataFolder) {
    if (buses.Timetable().empty()) return;
    if (!WriteTextLines(folder + "/schedules.txt", buses.Timetable()) || !buses.InstallLine(folder + "/files") ||
        !(dataFolder.empty() || buses.InstallLine(dataFolder)))
        throw std::runtime_error("cannot write the bus line");
}

// Only the type and the length: some commands hold a unit's passwords.
bool LogUnitMessage(std::string_view packet) {
    if (TypeOfPacket(packet) != PacketType::UnitMessage) return false;
    ByteReader body = PacketBody(packet);
    const std::string name = ToUtf8(ReadField(body, kNameField));
    const size_t length = body.Remaining();
    std::fprintf(stderr, "To %s: message %d, %zu bytes\n", name.c_str(), body.U8(), length);
    return false;
}

[[noreturn]] void Run(Options options) {
    std::string error;
    std::optional<StandInOrganisation> organisation = LoadOrganisation(options["folder"], error);
    if (!organisation) throw std::runtime_error(error);
    StandInServer server(std::move(*organisation));
    server.intercept = LogUnitMessage;
    uint16_t port = 0;
    if (Scan(options["--port"], "%u", port) != 1 || !server.Listen(port))
        throw std::runtime_error("cannot listen on port " + options["--port"]);

    const Town town = options["--town"].empty() ? Town{} : ReadTown(options["--town"]);
    server.roads = RoadNet(town);
    Fleet fleet(server, town, CurrentUnixTime() - kPastSeconds);
    InstallBusLine(fleet.Buses(), options["folder"], options["--client"]);
    Script script(options["--script"]);
    if (!options["--client"].empty()) FillInLogin(server, options["--client"]);
    std::printf("%d\n", server.Port());
    std::fflush(stdout);

    for (;; server.Wait(kWaitMs)) {
        fleet.DriveUntil(CurrentUnixTime());
        script.Run(server);
        server.Serve(GetTickCount());
    }
}

}  // namespace

int main(int count, char** arguments) {
    try {
        Run(ReadOptions(count, arguments));
    } catch (const std::runtime_error& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}

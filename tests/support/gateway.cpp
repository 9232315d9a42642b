// The whole program together with a stand-in gateway server.
#include "tests/support/gateway.h"

#include <stdexcept>

#include "gateway/files/transfers.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/view/main_map.h"
#include "tests/support/folders.h"

namespace {

constexpr UINT kServerSocketMessage = WM_USER + 900;

}  // namespace

StandInOrganisation SmallOrganisation() {
    StandInOrganisation organisation;
    organisation.name = "Acme";
    organisation.users = {{"dana", "secret", 3, true}, {"omer", "secret", 1, false}};
    organisation.tracks = {{.name = "Car1", .colour = 0x0000FF, .symbol = 1, .truckType = 1, .subTerritory = 11},
                           {.name = "Car2", .colour = 0xFF0000, .symbol = 1, .truckType = 1, .subTerritory = 11},
                           {.name = "Truck1", .colour = 0x008000, .symbol = 3, .truckType = 2, .subTerritory = 21}};
    int32_t offset = 0;
    for (StandInTrack& track : organisation.tracks) {
        offset += 700;
        track.unit.fix = {CurrentUnixTime() - 60, kDefaultCentreLat + offset, kDefaultCentreLon + offset};
    }
    return organisation;
}

ProgramWithServer::ProgramWithServer(StandInOrganisation organisation, const ProgramOptions& options)
    : RunningProgram(options), server(std::move(organisation)) {
    server.Organisation().folder = GetFullPathName("server");
    CreateDirectory("server");
    ReplaceFile(ServerFile("Territor"), "1,North\r\n 11,Hills\r\n2,South\r\n 21,Harbour\r\n");
    ReplaceFile(ServerFile("Trucktyp"), "1,Car\r\n2,Truck\r\n");
    const std::string sample = SourcePath("samples/organisation/files/");
    for (const std::string& layout : FindFiles(sample + "*.tlb")) CopyFile(sample + layout, ServerFile(layout));
    SaveSettings();
    MoveFile("settings", ServerFile("settings"));

    server.intercept = [this](std::string_view packet) {
        received_.emplace_back(packet);
        return false;
    };
    server.onNewSocket = [](int socket) {
        WSAAsyncSelect(socket, gMainWindow, kServerSocketMessage, FD_ACCEPT | FD_READ | FD_WRITE | FD_CLOSE);
    };
    SetMessageHandler(kServerSocketMessage, [this](WPARAM, LPARAM) { server.Serve(GetTickCount()); });
    gBeforeTick = [this] { server.Serve(GetTickCount()); };
    if (!server.Listen(0)) throw std::runtime_error("the stand-in server cannot listen");
}

ProgramWithServer::~ProgramWithServer() {
    Stop();
}

void ProgramWithServer::BeginLogIn(const std::string& user) {
    BeginLogin({"127.0.0.1", server.Port(), server.Organisation().name, user, "secret"},
               [](LoginOutcome, const std::string&) {});
}

bool ProgramWithServer::LogIn(const std::string& user) {
    BeginLogIn(user);
    const bool complete = TickUntil(IsLoginComplete);
    RunTicks();
    return complete;
}

StandInTrack& ProgramWithServer::Vehicle(const std::string& name) {
    StandInTrack* track = server.FindTrack(name);
    if (!track) throw std::runtime_error("the server has no track " + name);
    return *track;
}

std::string ProgramWithServer::ServerFile(const std::string& name, const std::string& user) {
    const std::string folder = server.Organisation().folder + (user.empty() ? "/files" : "/files-" + user);
    CreateDirectory(folder);
    return folder + "/" + name;
}

std::vector<std::string> ProgramWithServer::Received(PacketType type) const {
    std::vector<std::string> packets;
    for (const std::string& packet : received_)
        if (TypeOfPacket(packet) == type) packets.push_back(packet);
    return packets;
}

LoggedInProgram::LoggedInProgram(StandInOrganisation organisation, const ProgramOptions& options)
    : ProgramWithServer(std::move(organisation), options) {
    if (!LogIn()) throw std::runtime_error("the log-in did not complete");
}

bool IsLoginComplete() {
    return gGatewayTracksReady && !AreFetchesWaiting();
}

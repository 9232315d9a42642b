// Steps go to the other program's standard input, and answers come from its standard error.
#include "tests/support/other_station.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <utility>

#include "base/scan.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/organisation.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "tests/support/folders.h"
#include "tests/support/windows.h"
#include "tracks/setup/server_tracks.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kLogin[] = "KTZ_STATION_LOGIN";
constexpr int kReleasedList = 2167, kLockedList = 2168;  // of ENGINELOCK

bool IsListed(HWND window, int list, int track) {
    return FindRowByData(GetDlgItem(window, list), track) != LB_ERR;
}

// -1 when there is none.
int VehicleByUnit(int which) {
    std::map<std::string, int> vehicles;
    for (int track = 0; track < gTrackCount; ++track)
        if (gTracks[track].kind == kGatewayTrack) vehicles[gTracks[track].unitId] = track;
    return vehicles.empty() ? -1 : std::next(vehicles.begin(), which % vehicles.size())->second;
}

}  // namespace

bool WaitFor(const std::function<bool()>& condition) {
    constexpr int kLongest = 60'000;  // for a busy machine
    return RunUntil(
        [&] {
            AdvanceClock(4);
            return condition();
        },
        kLongest);
}

std::optional<GatewayIdentity> LoginOfThisStation() {
    const char* text = std::getenv(kLogin);
    if (!text) return {};
    GatewayIdentity login{"127.0.0.1"};
    Scan(text, "%d %s %s %s", login.port, login.organisation, login.user, login.password);
    return login;
}

std::string KnownVehicles() {
    std::map<std::string, std::string> vehicles;
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack || gTracks[track].unitId.empty()) continue;
        const TrackActivity& activity = gTrackActivity[track];
        std::string& vehicle = vehicles[gTracks[track].unitId] = gTracks[track].name;
        if (!activity.IsActive()) continue;
        const PositionFix fix = activity.CurrentFix();
        vehicle += Format("\tat %d, %d", fix.latitude, fix.longitude);
        if (activity.outputsKnown) vehicle += Format("\toutputs %d", activity.outputs);
        // A vehicle that has not answered yet stands in neither list.
        const HWND window = FindDialog("ENGINELOCK");
        const bool released = IsListed(window, kReleasedList, track), locked = IsListed(window, kLockedList, track);
        if ((released || locked) && IsActiveUnit(track)) vehicle += Format("\tengine %d %d", released, locked);
    }
    std::string known;
    for (const auto& [unit, vehicle] : vehicles) known += unit + " " + vehicle + ";";
    return known;
}

std::string WrongVehicles(const std::string& known, StandInServer& server) {
    const std::vector<std::string> vehicles = SplitFields(known, ';');
    std::string wrong;
    size_t index = 0;
    for (const StandInTrack& track : server.Organisation().tracks) {
        const UnitState& unit = track.unit;
        const std::string vehicle =
            Format("%d %s\tat %d, %d\toutputs %d\tengine %d %d\t", 1001 + index, track.name, unit.fix.latitude,
                   unit.fix.longitude, unit.outputs, !unit.engineLocked, unit.engineLocked);
        const std::string text = index < vehicles.size() ? vehicles[index] : "";
        const bool isTrue = std::ranges::all_of(SplitFields(text, '\t'), [&](const std::string& fact) {
            return vehicle.find(fact + '\t') != vehicle.npos;
        });
        if (text.empty() || !isTrue) wrong += vehicle + " is " + text + "\n";
        ++index;
    }
    return wrong;
}

void RenameVehicle(int which, const std::string& name) {
    if (const int track = VehicleByUnit(which); track >= 0) SendTrackRename(gTracks[track].name, name);
}

void OrderVehicle(int which, int outputs) {
    CreateRegisteredDialog("ENGINELOCK", gMainWindow, -1);
    const int track = VehicleByUnit(which);
    if (track < 0) return;
    UnitMessage order = BlankUnitMessage(kOutputsType, kOutputModels[0].length);
    order[kUnitMessageHead] = outputs;
    SendNow(track, order);
    QueuePacketRelayText(track, outputs & kEngineOutput ? "Lock,301231235959" : "Unlock");
}

std::string FateOfAlarm(const std::string& vehicle, uint32_t time) {
    constexpr int kRows = 155;
    // The options of an operator who logs in at this moment may change how times are written, and what is wanted.
    const auto row = [&] { return Format("%s\t%s %s", vehicle, FormatDate(time), FormatTimeOfDay(time)); };
    const std::string firstRow = row();
    const auto isShown = [&] {
        for (const char* name : {"EVENTMANAGEMENTUSERPOPUP", "EMERGENCYEVENT", "WMBEMERGENCY"})
            if (const HWND window = FindDialog(name); window && IsWindowVisible(window))
                for (const std::string& text : ItemTexts(window, kRows))
                    if (text.starts_with(firstRow) || text.starts_with(row())) return true;
        return false;
    };
    const auto isUnwanted = [] {
        return gUserLevel == kServerLevel || gEventMessageLogOff ||
               gEmergencyOptions != (kEventRecorded | kEventAlerts);
    };
    const bool unwanted = isUnwanted();
    const bool came = RunUntil([&] { return AdvanceClock(4), !gGatewayLoggedIn || isShown(); }, unwanted ? 0 : 30000);
    if (!gGatewayLoggedIn) return "logged out";
    return unwanted || (!came && isUnwanted()) ? "unwanted" : came ? "is shown" : "is missing";
}

OtherStation::OtherStation(const GatewayIdentity& login) {
    int steps[2], answers[2];
    if (pipe(steps) != 0 || pipe(answers) != 0) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, steps[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, answers[1], STDERR_FILENO);
    for (const int end : {steps[0], steps[1], answers[0], answers[1]}) posix_spawn_file_actions_addclose(&files, end);
    std::string program = BuildPath("ktz_tests"), filter = "--gtest_filter=SecondStation.*";
    char* arguments[] = {program.data(), filter.data(), nullptr};
    setenv(kLogin, Format("%d %s %s %s", login.port, login.organisation, login.user, login.password).c_str(), 1);
    posix_spawn(&process_, program.c_str(), &files, nullptr, arguments, environ);
    unsetenv(kLogin);
    posix_spawn_file_actions_destroy(&files);
    close(steps[0]);
    close(answers[1]);
    steps_ = steps[1];
    answers_ = answers[0];
}

OtherStation::~OtherStation() {
    close(steps_);
    WaitFor([&] { return waitpid(process_, nullptr, WNOHANG) != 0; });
    close(answers_);
}

void OtherStation::Tell(const std::string& step) {
    EXPECT_GT(write(steps_, (step + "\n").data(), step.size() + 1), 0);
    unanswered_.push_back(told_++);
}

void OtherStation::Listen() {
    for (pollfd input{answers_, POLLIN, 0}; poll(&input, 1, 0) > 0;) {
        char buffer[4096];
        const ssize_t count = read(answers_, buffer, sizeof buffer);
        if (count <= 0) throw std::runtime_error("the other station has ended");
        for (const char letter : std::string_view(buffer, count))
            letter == '\n' ? void(lines_.emplace_back()) : lines_.back().push_back(letter);
    }
}

std::string OtherStation::Answer() {
    const size_t step = unanswered_.back();
    unanswered_.pop_back();
    const auto isAnswered = [&] { return Listen(), lines_.size() > step + 1; };
    if (!WaitFor(isAnswered)) throw std::runtime_error("the other station is silent");
    return std::exchange(lines_[step], "");
}

std::string OtherStation::Ask(const std::string& step) {
    Tell(step);
    return Answer();
}

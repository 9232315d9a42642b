// Steps go to the other program's standard input, and answers come from its standard error.
#include "tests/support/other_station.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/scan.h"
#include "platform/clock.h"
#include "tests/support/folders.h"
#include "tests/support/windows.h"

namespace {

constexpr char kLogin[] = "KTZ_STATION_LOGIN";

}  // namespace

bool WaitFor(const std::function<bool()>& condition) {
    return RunUntil([&] {
        AdvanceClock(4);
        return condition();
    });
}

std::optional<GatewayIdentity> LoginOfThisStation() {
    const char* text = std::getenv(kLogin);
    if (!text) return {};
    GatewayIdentity login{"127.0.0.1"};
    Scan(text, "%d %s %s %s", login.port, login.organisation, login.user, login.password);
    return login;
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
}

std::string OtherStation::Answer() {
    std::string answer;
    for (char letter = 0; letter != '\n'; answer += letter) {
        pollfd input{answers_, POLLIN, 0};
        if (!WaitFor([&] { return poll(&input, 1, 0) > 0; }) || read(answers_, &letter, 1) != 1)
            throw std::runtime_error("the other station is silent");
    }
    return answer.substr(0, answer.size() - 1);
}

std::string OtherStation::Ask(const std::string& step) {
    Tell(step);
    return Answer();
}

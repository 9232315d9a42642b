// Runs each test in a process of its own, in a fresh data folder and without a screen: the program's state is global.
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string_view>
#include <utility>

#include "platform/process.h"
#include "platform/window.h"
#include "tests/support/folders.h"
#include "tests/support/windows.h"

namespace {

// For these suites the stand-in server is less kind than by itself, for each in another way.
constexpr std::pair<std::string_view, const char*> kServers[] = {
    {"LostLink", "order-changed"},
    {"All/OrderTable", "positions-between"},
    {"CommandedFleet", "clock-behind"},
    {"By/Reports", "announced-anew"},
    {"ServerFiles", "files-mixed"},
    {"Operators", "file-names"},
    {"Dispatch", "texts-unended"},
    {"Terminal", "strangers"},
    {"ServerRegions", "vehicle-late"},
    {"TrackList", "announced-twice"},
    {"OperatorChoice", "logout-said"},
    {"GatewayVehicles", "refused-once"},
    {"UnitSettingsWindows", "echo"},
    {"TrackControls", "slow-setup"},
    {"DbServer", "chopped"},
    {"Replies", "messages-between"},
    {"LinkPause", "positions-first"},
    {"RouteTexts", "texts-padded"},
    {"OtherStations", "events-twice"},
    {"GatewayLogin", "files-again"},
    {"Answers/Orders", "answers-twice"},
    {"ObjectFiles", "files-twice"},
    {"UnitKeywords", "slow"},
    {"Screen", "files-lost"},
    {"RouteLoad", "unknown-texts"},
    {"Names", "clock-ahead"},
    {"OrganisationKeywords", "files-reversed"},
    {"BusLines", "line-ends"},
    {"Departures", "empty-for-missing"},
    {"Tables", "missing-for-empty"},
};

// Only the suite of the one test that runs is asked about.
class ServerOfSuite : public testing::EmptyTestEventListener {
    void OnTestSuiteStart(const testing::TestSuite& suite) override {
        for (const auto& [name, traits] : kServers)
            if (name == suite.name()) setenv("KTZ_SERVER", traits, 0);
        if (const char* traits = std::getenv("KTZ_SERVER")) std::printf("Note: KTZ_SERVER=%s\n", traits);
    }
};

bool PassesAlone(const testing::TestInfo& test) {
    std::string program = BuildPath("ktz_tests");
    std::string filter = std::string("--gtest_filter=") + test.test_suite_name() + "." + test.name();
    char* arguments[] = {program.data(), filter.data(), nullptr};
    pid_t child = 0;
    int status = 1;
    if (posix_spawn(&child, program.c_str(), nullptr, nullptr, arguments, environ) == 0) waitpid(child, &status, 0);
    return status == 0;
}

class OneProcessPerTest : public testing::Environment {
    void SetUp() override {
        const testing::UnitTest& all = *testing::UnitTest::GetInstance();
        if (all.test_to_run_count() > 1) std::exit(RunEachAlone(all));
        folder_.emplace();
        InitPlatform();
        RecordStartedPrograms();
        WatchForDialogs();
    }

    void TearDown() override { folder_.reset(); }

    static int RunEachAlone(const testing::UnitTest& all) {
        int failed = 0;
        for (int s = 0; s < all.total_test_suite_count(); ++s)
            for (int t = 0; t < all.GetTestSuite(s)->total_test_count(); ++t) {
                const testing::TestInfo& test = *all.GetTestSuite(s)->GetTestInfo(t);
                if (test.should_run() && !PassesAlone(test)) ++failed;
            }
        std::printf("%d passed, %d failed\n", all.test_to_run_count() - failed, failed);
        return failed != 0;
    }

    std::optional<DataFolder> folder_;
};

}  // namespace

// The libraries of fonts and of the message bus never free their tables.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libdbus\n";
}

int main(int argc, char** argv) {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    setenv("TZ", "UTC", 0);
    testing::InitGoogleTest(&argc, argv);
    testing::AddGlobalTestEnvironment(new OneProcessPerTest);
    testing::UnitTest::GetInstance()->listeners().Append(new ServerOfSuite);
    return RUN_ALL_TESTS();
}

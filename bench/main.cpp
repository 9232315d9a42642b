// Runs every benchmark, or those whose names match the argument, and prints the table of their figures.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <sstream>
#include <vector>

#include "bench/figure.h"
#include "platform/process.h"
#include "platform/window.h"
#include "tests/support/folders.h"
#include "tests/support/windows.h"

namespace {

constexpr int kWhatWidth = 88;

enum class Limit { None, AtMost, AtLeast };

struct Figure {
    std::string what;
    double value;
    std::string unit;
    Limit limit = Limit::None;
    double mark = 0;

    bool Met() const { return limit == Limit::None || (limit == Limit::AtMost ? value <= mark : value >= mark); }
};

void Print(const Figure& figure) {
    const int decimals = figure.value < 1 ? 3 : figure.value < 100 ? 1 : 0;
    std::printf("%-*s %9.*f %-11s", kWhatWidth, figure.what.c_str(), decimals, figure.value, figure.unit.c_str());
    if (figure.limit != Limit::None)
        std::printf(" %s %-7g %s", figure.limit == Limit::AtMost ? "<=" : ">=", figure.mark,
                    figure.Met() ? "ok" : "MISSED");
    std::printf("\n");
}

std::vector<Figure> gFigures;

void State(Figure figure) {
    std::erase_if(gFigures, [&](const Figure& old) { return old.what == figure.what; });
    gFigures.push_back(std::move(figure));
}

struct QuietReporter : benchmark::BenchmarkReporter {
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            failed |= run.error_occurred;
            if (run.error_occurred) std::printf("%s: %s\n", run.benchmark_name().c_str(), run.error_message.c_str());
        }
    }
    bool failed = false;
};

std::vector<std::string> BenchmarkNames(const std::string& pattern) {
    std::ostringstream list;
    QuietReporter reporter;
    reporter.SetOutputStream(&list);
    char program[] = "ktz_bench", flag[] = "--benchmark_list_tests=true";
    char* arguments[] = {program, flag, nullptr};
    int count = 2;
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks(&reporter, pattern);

    std::vector<std::string> names;
    std::istringstream lines(list.str());
    for (std::string name; std::getline(lines, name);) names.push_back(name);
    return names;
}

int RunOne(const std::string& name) {
    const DataFolder folder;
    InitPlatform();
    RecordStartedPrograms();
    WatchForDialogs();
    QuietReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter, "^" + name + "$");
    std::ranges::for_each(gFigures, Print);
    return reporter.failed || !std::ranges::all_of(gFigures, &Figure::Met);
}

}  // namespace

void AtMost(const std::string& what, double value, double mark, const std::string& unit) {
    State({what, value, unit, Limit::AtMost, mark});
}

void AtLeast(const std::string& what, double value, double mark, const std::string& unit) {
    State({what, value, unit, Limit::AtLeast, mark});
}

void ForInterest(const std::string& what, double value, const std::string& unit) {
    State({what, value, unit});
}

double ProcessorSeconds() {
    return static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

double ResidentMegabytes() {
    double pages = 0;
    std::ifstream("/proc/self/statm") >> pages >> pages;
    return pages * getpagesize() / 1e6;
}

int main(int argc, char** argv) {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    if (argc == 3 && argv[1] == std::string("--one")) return RunOne(argv[2]);

    std::printf("%-*s %9s %-11s %s\n", kWhatWidth, "What", "Measured", "", "Mark");
    bool missed = false;
    for (const std::string& name : BenchmarkNames(argc > 1 ? argv[1] : ".")) {
        std::fflush(stdout);
        if (fork() == 0) _exit(execl("/proc/self/exe", argv[0], "--one", name.c_str(), nullptr));
        int status = 0;
        wait(&status);
        if (WIFSIGNALED(status)) std::printf("%s crashed\n", name.c_str());
        missed |= status != 0;
    }
    return missed;
}

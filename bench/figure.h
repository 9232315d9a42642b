// Benchmarks are Google Benchmark functions. Each runs in a process of its own, in a fresh data folder and without a
// screen, and states its figures, which ktz_bench prints as one table beside their marks.
//
//     void Decoder(benchmark::State& state) {
//         const Stopwatch watch;
//         for (auto _ : state) ...;
//         AtLeast("Frame decoder", megabytes / watch.Seconds(), 100, "MB/s");
//     }
//     BENCHMARK(Decoder)->Iterations(20);
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <string>

// Stated again under the same name, the later value holds.
void AtMost(const std::string& what, double value, double mark, const std::string& unit);
void AtLeast(const std::string& what, double value, double mark, const std::string& unit);
// A figure that is worth watching but has no mark to meet.
void ForInterest(const std::string& what, double value, const std::string& unit);

class Stopwatch {
public:
    double Seconds() const { return std::chrono::duration<double>(std::chrono::steady_clock::now() - start_).count(); }
    double Milliseconds() const { return Seconds() * 1e3; }
    double Microseconds() const { return Seconds() * 1e6; }

private:
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

double ProcessorSeconds();  // used by this process so far
double ResidentMegabytes();

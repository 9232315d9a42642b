// A plug-in that keeps what each vehicle last reported, and opens a window whose button marks the fastest on the map.
//
//     c++ -std=c++20 -I REPOSITORY -shared -fPIC -fvisibility=hidden -o ~/dispatch/Fastest.dll fastest.cpp
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <string>

#include "integration/plugins/api.h"
#include "platform/controls.h"
#include "platform/window.h"

namespace {

struct Report {
    int32_t lat = 0, lon = 0;
    int metresPerSecond = 0;
};

constexpr char kWindowClass[] = "FastestVehicle";
constexpr int kMarkButton = 1;

const PluginHost* gHost = nullptr;
std::map<std::string, Report> gReports;

// "DDDMMSS.ss" as a number, into 1/100 arc-seconds.
int32_t HundredthsOf(double angle) {
    const double size = std::abs(angle);
    const int degrees = int(size / 10000), minutes = int(size / 100) % 100;
    const double seconds = degrees * 3600 + minutes * 60 + std::fmod(size, 100);
    return int32_t(std::lround(std::copysign(seconds * 100, angle)));
}

void MarkFastest(HWND window) {
    const auto fastest = std::max_element(gReports.begin(), gReports.end(), [](const auto& a, const auto& b) {
        return a.second.metresPerSecond < b.second.metresPerSecond;
    });
    if (fastest == gReports.end()) return;
    const auto& [name, report] = *fastest;
    gHost->ShowPoint(report.lat, report.lon);
    SetWindowText(window, name + ": " + std::to_string(report.metresPerSecond) + " m/s");
}

LRESULT WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND && LOWORD(wParam) == kMarkButton && HIWORD(wParam) == BN_CLICKED) MarkFastest(window);
    return DefWindowProc(window, message, wParam, lParam);
}

}  // namespace

void plugin_exports::Initialize(const PluginHost* host) {
    gHost = host;
    const WNDCLASS windowClass{.lpfnWndProc = WindowProcedure, .lpszClassName = kWindowClass};
    RegisterClass(&windowClass);
}

void plugin_exports::DeliverMessageFromPlugin(const char* text) {
    char name[17], kind = 0;
    double latitude = 0, longitude = 0;
    Report report;
    std::sscanf(text, "$S,%16[^,],%lf,%lf,%d,%*[^,],%c", name, &latitude, &longitude, &report.metresPerSecond, &kind);
    if (kind != 'P') return;
    constexpr int32_t kWholeCircle = 129'600'000;
    report.lat = HundredthsOf(latitude);
    report.lon = (HundredthsOf(longitude) + kWholeCircle) % kWholeCircle;
    gReports[name] = report;
}

void plugin_exports::Reset() {
    gReports.clear();
}

// After each log-in; the program destroys the window with its own.
void plugin_exports::SetParentWindow(PluginWindow parent) {
    static HWND window = nullptr;
    if (IsWindow(window)) return;
    window = CreateWindow(kWindowClass, "Fastest vehicle", WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_VISIBLE, 40, 80, 240,
                          46, static_cast<HWND>(parent));
    CreateWindow("BUTTON", "Mark it", WS_CHILD | WS_VISIBLE, 8, 8, 120, 30, window, kMarkButton);
}

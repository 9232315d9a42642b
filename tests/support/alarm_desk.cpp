// The messages on their roads, and the operator's eyes and ears.
#include "tests/support/alarm_desk.h"

#include <stdexcept>
#include <tuple>

#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "gateway/packets.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_filters.h"
#include "platform/clock.h"
#include "platform/sound.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/view/operator_notes.h"
#include "tests/support/tracks.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/dispatcher.h"

namespace {

int gKeepAlives = 0;

// Where messages of each type have their time and their latitude, which the longitude follows.
constexpr struct {
    uint8_t type;
    size_t time, latitude;
} kFixes[] = {{kPositionType, 10, 14},  {kFreeTextType, 52, 56},     {kEmergencyType, 10, 18},
              {kUnitEventType, 22, 26}, {kWarningEventType, 22, 26}, {kLongPinRelayType, 10, 14},
              {kEngineType, 18, 10}};

template <class Value>
void Put(std::string& message, size_t offset, Value value) {
    message.replace(offset, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

void Stamp(std::string& message) {
    const auto fix = std::ranges::find(kFixes, uint8_t(message[0]), [](const auto& row) { return row.type; });
    if (fix == std::end(kFixes)) return;
    Put(message, fix->time, CurrentUnixTime());
    if (UnitMessageView(message).u32(fix->latitude) != 0) return;
    Put(message, fix->latitude, North(500).lat);
    Put(message, fix->latitude + 4, North(500).lon);
}

StandInOrganisation Company() {
    StopClock();
    SetUnixTime(At(6, 50));
    StandInOrganisation company = BusCompany(kSupervisorLevel);
    for (StandInUser& user : company.users) user.level = kSupervisorLevel;
    return company;
}

// Gives the variables back the values that they have now.
template <class... T>
std::function<void()> Restorer(T&... variables) {
    return [&variables..., values = std::tuple<T...>(variables...)] { std::tie(variables...) = values; };
}

// An owned window goes with its minimised owner, unless it is a topmost one.
bool IsInSight(HWND window) {
    const bool goesWithOwner = !(GetWindowLong(window, GWL_EXSTYLE) & WS_EX_TOPMOST);
    return IsWindowVisible(window) && !IsIconic(window) && !(goesWithOwner && IsIconic(GetWindow(window, GW_OWNER)));
}

// All that it says beside its lists, and their rows, each with the caption that says what they are.
std::vector<std::string> TextsIn(HWND window) {
    std::vector<std::string> texts{GetWindowText(window)};
    for (const HWND control : ChildWindows(window)) {
        if (!IsWindowVisible(control)) continue;
        texts[0] += '\n' + GetWindowText(control);
        if (GetClassName(control) != "LISTBOX") continue;
        for (int row = 0, rows = int(SendMessage(control, LB_GETCOUNT)); row < rows; ++row)
            texts.push_back(GetWindowText(window) + ' ' + GetItemText(control, row));
    }
    return texts;
}

// And nothing else: the windows of thousands of alarms would take minutes to paint.
void HandlePostedMessages() {
    constexpr UINT kLast = WM_USER + 901;
    PostMessage(gMainWindow, kLast);
    for (MSG message; PeekMessage(&message, nullptr, 0, 0, PM_REMOVE) && message.message != kLast;)
        DispatchMessage(&message);
}

}  // namespace

AlarmDesk::AlarmDesk() : program(Company(), {.width = 640, .height = 480}) {
    SetGatewayPacketHandler(PacketType::KeepAlive, [](std::string_view) { ++gKeepAlives; });
    WriteBusLine();
    ReplaceFile(program.ServerFile(kEventManagementFile), std::string(gEventManagement.size(), '\xFF'));
    for (const char* file : {"switches", "switches1000"})
        WriteTextLines(program.ServerFile(file), {"$Panic", "All quiet", "Door open"});
    WriteTextLines("support.txt", {"Maintenance,555"});
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints(InYard(), 100));
    yard.record.stillMinutes = 1;
    gTempSensorCount = 2;
    gWatchStillInRegion = kOptionOn;
    gShowRouteSchedAlerts = gLateDepartureAlerts = gShowLateEarlyWindow = 1;
    SaveSettings();
    for (const StandInUser& user : program.server.Organisation().users) {
        CopyFile(kSettingsFile, program.ServerFile(kSettingsFile, user.name));
        WriteRegionSet(program.ServerFile("alerts", user.name), {}, {yard});
    }
    furniture_ = TopLevelWindows();
    LogIn("dana");
    TakeStock();
}

void AlarmDesk::LogIn(const std::string& user) {
    const std::vector<HWND> alarms = NewWindows();
    if (!program.LogIn(user)) throw std::runtime_error("the log-in did not complete");
    ownVehicle = gTracks[StartOwnVehicle(unit)].name;
    for (TrackActivity& bus : gTrackActivity) std::tie(bus.routeActive, bus.routeName) = std::tuple(1, kOutward);
    for (const Road road : {Road::Line, Road::Gateway}) Raise(road, vehicle, UnitPositionReport({}));
    furniture_ = TopLevelWindows();
    std::erase_if(furniture_, [&](HWND window) { return std::ranges::count(alarms, window) > 0; });
}

void AlarmDesk::TakeStock() {
    for (const HWND window : NewWindows()) DestroyWindow(window);
    clock_ = CurrentUnixTime() + 1;
    restore_ = Restorer(gTracks, gTrackActivity, gPortLines, gPortSetup, vehicle, ownVehicle, cover, gUserLevel,
                        gSoundOn, gPlaySoundOnce, gShowIncomingMessages, gShowSpecialEvents, gShowPopupsMinimised,
                        gHidePopups, gTempSensorCount, gEventManagement, gShowRouteSchedAlerts, gLateDepartureAlerts,
                        gShowLateEarlyWindow, gLineClusterFilter, gWatchStillInRegion, gOrgMessagingMode, gOrgRelayMode,
                        gStatusFilter, gHistoryMode, gTerritoryFilter, gSubTerritoryFilter, gTruckTypeFilter);
}

void AlarmDesk::PutBack() {
    restore_();
    SetUnixTime(clock_);
}

void AlarmDesk::ClearUp() {
    for (const HWND window : NewWindows()) DestroyWindow(window);
    CloseAlarmUserWindow();
    if (IsIconic(gMainWindow)) ShowWindow(gMainWindow, SW_RESTORE);
    SetFocus(gMainWindow);
    PutBack();
    sndPlaySound(nullptr, 0);
    GetSoundLog() = {};
    MessageBoxTexts().clear();
    for (const std::string& file : FindFiles("eventMessage-*")) DeleteFile(file);
}

void AlarmDesk::Deliver(const std::string& packet) {
    program.server.Broadcast(packet);
    program.server.Broadcast(Packet(PacketType::KeepAlive));
    gKeepAlives = 0;
    const bool arrived = RunUntil([&] {
        program.server.Serve(GetTickCount());
        GatewayTick();
        return gKeepAlives > 0;
    });
    if (!arrived) throw std::runtime_error("the link is down");
}

void AlarmDesk::Raise(Road road, const std::string& sender, std::string message) {
    switch (road) {
        case Road::Line:
            Stamp(message);
            DispatchUnitMessage(0, message, gPortLines[0].boundTrack);
            break;
        case Road::Gateway:
        case Road::Event:
            Stamp(message);
            Deliver(Packet(road == Road::Event ? PacketType::UnitEvent : PacketType::UnitMessage,
                           ByteWriter().Text(sender, kNameField).Bytes(message)));
            break;
        case Road::Colleague:
            Deliver(Packet(
                PacketType::TextMessage,
                ByteWriter().Text(sender, kNameField).U8(message[0]).CString(Format(message.substr(1), sender))));
            break;
        case Road::Notice:
            Deliver(Packet(PacketType::UserText, ByteWriter()
                                                     .Text("dana", kUserField)
                                                     .Text("9999", kNameField)
                                                     .U8(message[0])
                                                     .CString(Format(message.substr(1), sender))));
            break;
    }
    HandlePostedMessages();
}

std::vector<HWND> AlarmDesk::NewWindows() const {
    std::vector<HWND> windows = TopLevelWindows();
    std::erase_if(windows, [&](HWND window) { return std::ranges::count(furniture_, window) > 0; });
    return windows;
}

int AlarmDesk::TracesOf(const std::string& sender, const std::string& words) const {
    int traces = 0;
    const auto read = [&](const std::vector<std::string>& texts) {
        for (const std::string& text : texts)
            if (text.find(sender) != text.npos && text.find(words) != text.npos) traces |= kSeen;
    };
    read(MessageBoxTexts());
    for (const HWND window : NewWindows()) {
        if (window == cover) break;
        if (window != gAlarmUserWindow && IsInSight(window)) read(TextsIn(window));
    }
    const SoundLog& sounds = GetSoundLog();
    if (!sounds.played.empty() || !sounds.looping.empty() || sounds.beeps > 0) traces |= kHeard;
    for (const std::string& file : FindFiles("eventMessage-*"))
        if (('\n' + ReadWholeFile(file).value()).find('\n' + sender + '\t') != std::string::npos) traces |= kFiled;
    return traces;
}

// POSITIONHISTORY and PSEUDORANGEHISTORY: the positions, or the pseudo ranges, in a unit's memory. Its answers fill the
// counts and the times, and enable the fetching.
#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/toggles.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/air_time.h"
#include "shell/windows/time_picker.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/unit_command.h"
#include "unitreports/fetch/history_fetch.h"

namespace {

void ToggleAutoHistoryFetch() {
    if (gAutoHistoryFetch != kOptionOn && !ConfirmAirTimeCost(AirTimeWarning::AutoHistoryFetch)) return;
    ToggleOption(gAutoHistoryFetch, kCmdAutoHistoryFetch);
}

constexpr int kStartButton = 376, kEndButton = 310, kFetchButton = 361, kFetchNewButton = 1045, kCountButton = 478;
constexpr int kStopButton = 287, kEraseButton = 1266, kInitialiseButton = 1267;
constexpr int kNoStartText = 622, kNoEndText = 623;

std::optional<uint32_t> ChosenTime(HWND window, int button) {
    const std::optional<uint32_t> time = ParseHistoryTime(GetDlgItemText(window, button), button == kEndButton);
    if (!time) RefuseField(window, button, LoadResString(button == kStartButton ? kNoStartText : kNoEndText));
    return time;
}

void Fetch(HWND window, int track) {
    const std::optional<uint32_t> start = ChosenTime(window, kStartButton);
    const std::optional<uint32_t> end = start ? ChosenTime(window, kEndButton) : std::nullopt;
    if (!end || !ConfirmAirTimeCost(AirTimeWarning::FetchHistory, track)) return;
    StartHistoryFetch(track, std::max(std::min(*start, *end), 1u) - 1, std::max(*start, *end));
}

void FetchNew(HWND window, int track) {
    const std::optional<uint32_t> end = ChosenTime(window, kEndButton);
    if (end && ConfirmAirTimeCost(AirTimeWarning::FetchNewHistory, track))
        StartHistoryFetch(track, kAllNewPoints, *end);
}

void Count(HWND, int track) {
    RequestHistorySummary(track);
}

void ClearMemory(int track, bool erase) {
    UnitMessage command = BlankUnitMessage(kClearMemoryType, 12);
    command[kUnitMessageHead] = erase;
    if (SendNow(track, command)) LogQueuedUnitMessage(command, AckPattern(kClearMemoryType));
}

void Erase(HWND window, int track) {
    const std::string question = Format("You are about to erase ALL point from your ZPU %s?", gTracks[track].name);
    if (MessageBox(window, question, "Confirmation !!!!!", MB_OKCANCEL | MB_ICONWARNING | MB_DEFBUTTON2) == IDOK)
        ClearMemory(track, true);
}

}  // namespace

void RegisterPositionHistoryWindow() {
    SetCommand(kCmdAutoHistoryFetch, ToggleAutoHistoryFetch);
    for (const char* name : {"POSITIONHISTORY", "PSEUDORANGEHISTORY"}) {
        RegisterUnitDialog(
            {.name = name,
             .open = Count,
             .buttons = {{kStartButton, [](HWND window, int) { PickHistoryTime(window, kStartButton, true); }},
                         {kEndButton, [](HWND window, int) { PickHistoryTime(window, kEndButton, false); }},
                         {kFetchButton, Fetch},
                         {kFetchNewButton, FetchNew},
                         {kCountButton, Count},
                         {kStopButton, JustClose},
                         {kEraseButton, Erase},
                         {kInitialiseButton, [](HWND, int track) { ClearMemory(track, false); }}},
             .close = [](HWND, int track) { StopHistoryFetch(track); }});
    }
}

// Repeats selections, and handles the answers "selected", "deleted" and "not deleted".
#include "routes/exchange/selections.h"

#include <algorithm>
#include <array>
#include <optional>

#include "base/files.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/exchange/route_messages.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "routes/schedules/run_selection.h"
#include "routes/schedules/schedule_file.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/route_log.h"
#include "unitcommands/order_ends.h"

namespace {

constexpr int64_t kRetrySeconds = 10, kGiveUpSeconds = 600;

void ForgetWithdrawal(int track) {
    RouteSelectionState& selection = gTrackActivity[track].selection;
    selection.withdrawn = selection.replacement = {};
}

void RepeatWithdrawal(int track) {
    const RouteSelectionState& selection = gTrackActivity[track].selection;
    const RouteSelection withdrawn{.route = selection.withdrawn.route, .time = uint32_t(selection.withdrawn.time)};
    if (FindQueuedUnitMessage(RouteSelectionMessage(kSelectionDeletedType, withdrawn), track)) return;  // on its way
    const auto log = [&](const char* what, const TimedRoute& run) {
        LogSelection(track, Format("%s ==> Send Retry %s Route Selection, %s,%s", LogTimeStamp(), what, run.route,
                                   TimeOfDayText(run.time)));
    };
    log("Delete", selection.withdrawn);
    QueueSelectionDelete(track, withdrawn);
    if (selection.replacement.route.empty()) return;
    log("New", selection.replacement);
    QueueRouteSelection(track, {.route = selection.replacement.route, .time = uint32_t(selection.replacement.time)});
}

bool IsFilteredOut(const std::string& route) {
    return std::ranges::any_of(LinesOf("filterRouteSelection.txt"), [&](const std::string& line) {
        return line.compare(0, kLineNumberLength, route, 0, kLineNumberLength) == 0;
    });
}

void AlertFareCollection(int track, const RouteSelection& selection, const std::string& runText) {
    constexpr uint8_t kAlertText = 200, kSecondAlertText = 100;
    std::array<int32_t, 2>& values = gTrackActivity[track].selection.fareValues;
    if (const size_t mark = runText.find("-1:-"); mark != runText.npos)
        Scan(runText.substr(mark), "%*[^;];%ld;%ld", values[0], values[1]);
    std::string text = Format(gSecondFareCollection ? "AFCT,RouteSelecAlert,%s,%s" : "AFCT,RouteSelectAlert,%s,%s",
                              selection.route, MinuteStamp(selection.time));
    if (values[0] >= 0 && values[1] > 0) text += Format(",%ld,%ld", values[0], values[1]);
    QueuePacketRelayMessage(track, gSecondFareCollection ? kSecondAlertText : kAlertText, text, false);
}

void LogRouteSelectionReply(int, const UnitMessageView& answer, int track) {
    DequeueAnsweredCommand(answer.type(), answer, track);
    const RouteSelection selection = ReadRouteSelection(answer);
    NoteSelectionTaken(track, selection);
    if (WatchesBusLines()) LogSelection(track, Format("%s ==> %s", DateAndTimeText(selection.time), selection.route));
}

void HandleRouteSelectionDeleted(int, const UnitMessageView& answer, int track) {
    DequeueAnsweredCommand(answer.type(), answer, track);
    const RouteSelection selection = ReadRouteSelection(answer);
    RemoveListedSelection(track, selection);
    const std::string& vehicle = gTracks[track].name;
    if (selection.route.empty())
        return PostIncomingMessage(Format("All route selections were deleted from %s", vehicle), kTransientMessage);
    PostIncomingMessage(Format("A route selection of %s was deleted from %s", selection.route, vehicle),
                        kTransientMessage);
    if (!WatchesBusLines()) return;
    ForgetWithdrawal(track);
    gTrackActivity[track].selection.requestValue = 0;
    LogSelection(track, Format("Delete Route Selection %s ==> %s", DateAndTimeText(selection.time), selection.route));
}

}  // namespace

void NoteSelectionTaken(int track, const RouteSelection& selection) {
    TrackActivity& activity = gTrackActivity[track];
    activity.routeDepartureTime = selection.time;
    if (activity.selection.replacement.time == selection.time) activity.selection.replacement = {};
}

void RetryRouteSelection() {
    static Interval interval(kRetrySeconds);
    if (!interval.Elapsed()) return;
    const int64_t now = CurrentUnixTime();
    for (int track = 0; track < gTrackCount; ++track) {
        if (!CanTakeRoutes(track)) continue;
        const RouteSelectionState& selection = gTrackActivity[track].selection;
        if (selection.withdrawn.time > 0 && now - selection.withdrawnAt <= kGiveUpSeconds) RepeatWithdrawal(track);
        const int64_t sinceRunId = now - selection.runIdSentAt;
        if (sinceRunId >= kRetrySeconds && sinceRunId <= kGiveUpSeconds) RepeatRunId(track);
    }
}

void SendFilteredRouteSelection(int track, const RouteSelection& selection, const std::string& runText) {
    if (!IsTrack(track) || !CanTakeRoutes(track)) return;
    if (gRouteSelectionFilter && gTrackActivity[track].selection.excluded) return;
    if (gRouteSelectionFilter && IsFilteredOut(selection.route))
        NoteSelectionTaken(track, selection);  // the unit will not answer
    else
        QueueRouteSelection(track, selection);
    gTrackActivity[track].routeName = selection.route;
    LogSelection(track, Format("Send Route Selection %s ==> %s", DateAndTimeText(selection.time), selection.route));
    if (gFareCollection || gSecondFareCollection) AlertFareCollection(track, selection, runText);
    const std::optional<ScheduledRun> run = ParseScheduledRun(runText);
    SendRunIdCommand(track, runText, selection.route, run ? run->Start() : selection.time);
    if (run) CheckSelectionRules(track, selection.route, *run);
}

void RegisterSelections() {
    SetUnitMessageHandler(kRouteSelectedType, 32, LogRouteSelectionReply);
    SetUnitMessageHandler(kSelectionDeletedType, 32, HandleRouteSelectionDeleted);
    SetUnitMessageHandler(kRouteNotSelectedType, 32, [](int, const UnitMessageView& answer, int track) {
        EndRefused(track, kRouteSelectedType, answer);
    });
    SetUnitMessageHandler(kSelectionNotDeletedType, 32, [](int, const UnitMessageView& answer, int track) {
        DequeueAnsweredCommand(kSelectionDeletedType, answer, track);  // there is none
        ForgetWithdrawal(track);
    });
}

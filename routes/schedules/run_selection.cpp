// Answers a driver's choice, and sends the run with its trip and its stop times.
#include "routes/schedules/run_selection.h"

#include <algorithm>
#include <optional>

#include "base/scan.h"
#include "gateway/services.h"
#include "integration/clients/fields.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/local_clock.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/route_log.h"

namespace {

// The sub-types of further texts for the unit.
constexpr uint8_t kRefusedText = 204, kAcceptedText = 205, kRunText = 206;

struct PlannedRun {
    std::string route;
    ScheduledRun run;
};

std::string_view Suffix(std::string_view name) {
    return name.substr(std::min(name.size(), kSubVariantPlace));
}

// He may have ended a run before its end in the schedule.
std::vector<ScheduledRun> RunsToCome(int track, const std::string& route) {
    std::vector<ScheduledRun> runs = RunsOfVehicle(track, route);
    std::erase_if(runs, [ended = gTrackActivity[track].runs.ended](const ScheduledRun& run) {
        return run.IsOver() || run.Start() == ended;
    });
    return runs;
}

bool HasFallenOut(int track, const ScheduledRun& run) {
    constexpr int64_t kLatestStartSeconds = 600;
    return LocalClockNow() - run.Start() > kLatestStartSeconds && run.Start() != gTrackActivity[track].runs.begun;
}

// Of the lines with the code's number and suffix, in either direction. One that has fallen out gives way to the nearest
// of the chosen line, which may be the same for a late driver.
std::optional<PlannedRun> EarliestRun(int track, const std::string& code) {
    std::optional<PlannedRun> best;
    for (const std::string& route : AllRouteNames()) {
        if (route.compare(0, kLineNumberLength, code, 0, kLineNumberLength) != 0 ||
            Suffix(route).substr(0, 2) != Suffix(code).substr(0, 2))
            continue;
        const std::vector<ScheduledRun> runs = RunsToCome(track, route);
        if (!runs.empty() && (!best || runs[0].Start() < best->run.Start())) best = {route, runs[0]};
    }
    if (!best || !HasFallenOut(track, best->run)) return best;
    const std::vector<ScheduledRun> chosen = RunsToCome(track, code);
    if (chosen.empty()) return best;
    return PlannedRun{code, *std::ranges::min_element(chosen, {}, [now = LocalClockNow()](const ScheduledRun& run) {
                          return std::abs(run.Start() - now);
                      })};
}

void SendRouteSelectionToUnit(int track, const PlannedRun& planned, const std::string& code, int64_t requestValue) {
    const auto& [route, run] = planned;
    TrackActivity& activity = gTrackActivity[track];
    if (requestValue > 0) {
        LogSelection(track, Format("%s ==> Send Delete Route Selection", LogTimeStamp()));
        QueueSelectionDelete(track, {.route = code, .time = uint32_t(requestValue)});
        activity.selection.withdrawn = {code, requestValue};
        activity.selection.withdrawnAt = CurrentUnixTime();
        activity.selection.replacement = {route, run.Start()};
    }
    LogSelection(track, Format("%s ==> Send New Route Selection, %s,%s", LogTimeStamp(), route, code));

    SendRunIdCommand(track, run.text, route, run.Start());
    QueuePacketRelayMessage(track, kRunText,
                            Format("ScRtSelect,%s,%s,%ld,%s,%s", SelectionAnswerFields(track, code), route,
                                   ParseTripNumbers(run.text).value_or(TripNumbers()).run, HourAndMinute(run.Start()),
                                   HourAndMinute(run.End())),
                            false);
    QueueRouteSelection(track, SelectionFromFirstStop(route, run.Start()));

    activity.routeName = route;
    activity.selection.runEnd = run.End();
    SendGatewayTextMessage(gTracks[track].name, kAssignedRouteKind, Format("%s,%ld", route, run.Start()));
    CheckSelectionRules(track, route, run);
}

}  // namespace

std::string SelectionAnswerFields(int track, const std::string& code) {
    const char digit = NameCharacter(code, kDirectionPlace), variant = NameCharacter(code, kVariantPlace);
    return Format("%s,%d,%d,%c,%s,%ld", code, LineNumberOf(code), DirectionOfLine(code) != 0 ? digit - '0' : 0,
                  variant != 0 ? variant : '0', Suffix(code), gTrackActivity[track].selection.answerValue);
}

void HandleRouteSelection(int track, const std::string& code, int64_t requestValue) {
    if (!IsTrack(track)) return;
    const std::string vehicle = gTracks[track].name, fields = SelectionAnswerFields(track, code);
    // By the time of the choice those who hear of it twice know the alert again.
    const std::string stamp = DbLocalClock(), time = ' ' + ClockText(requestValue > 0 ? requestValue : LocalClockNow());
    const std::optional<PlannedRun> planned = EarliestRun(track, code);
    if (!planned) {
        QueuePacketRelayMessage(track, kRefusedText, "ErrRtNum," + fields + ",2", false);
        gTrackActivity[track].selection.requestValue = requestValue;
        SendGatewayCommand(RouteAlertText(kUnscheduledLineAlert, Format("%s, %s, %s, %s", code, stamp, "", vehicle)));
        return RaiseRouteAlert(track, code, kUnscheduledLineAlert, Format("%s, %s, %s", code, vehicle, time));
    }

    QueuePacketRelayMessage(track, kAcceptedText, "AFCRtSelect," + fields, false);
    SendRouteSelectionToUnit(track, *planned, code, requestValue);
    if (planned->route == code) return WithdrawRouteAlert(track, kOtherLineAlert);
    SendGatewayCommand(RouteAlertText(kOtherLineAlert, Format("%s,%s,%s,%s", code, stamp, planned->route, vehicle)));
    RaiseRouteAlert(track, code, kOtherLineAlert, Format("%s, %s, %s, %s", code, planned->route, vehicle, time));
}

void LoadDaySchedule(int track, const std::string& route, int64_t localTime) {
    if (!IsRouteOperator()) return;
    for (const ScheduledRun& run : RunsOfRoute(route).value_or(std::vector<ScheduledRun>())) {
        if (run.startMinute != SecondOfDay(localTime) / 60) continue;
        if (!FindTripInTrpFile(run.text, route)) SendRunIdCommand(track, run.text, route, run.Start());
        return CheckSelectionRules(track, route, run);
    }
}

void SendRunIdCommand(int track, const std::string& text, const std::string& route, int64_t localStart) {
    const std::optional<TripNumbers> numbers = ParseTripNumbers(text);
    if (!numbers || !CanTakeRoutes(track)) return;
    RouteSelectionState& selection = gTrackActivity[track].selection;
    selection.runIdText = Format("RunId,%lu,%lu,%s,%s", numbers->trip, numbers->run, route, MinuteStamp(localStart));
    selection.runIdSentAt = numbers->trip > 0 ? CurrentUnixTime() : 0;
    RepeatRunId(track);
}

void RepeatRunId(int track) {
    QueuePacketRelayMessage(track, kRunIdText, gTrackActivity[track].selection.runIdText, false);
}

void NoteRunIdTaken(int track, UnitMessageView command) {
    RouteSelectionState& selection = gTrackActivity[track].selection;
    if (!selection.runIdText.empty() && command.bytes().ends_with(selection.runIdText)) selection.runIdSentAt = 0;
}

void CheckSelectionRules(int track, const std::string& route, const ScheduledRun& run) {
    const LineDirection* way = FindLineDirection(route);
    const std::vector<StopRule> rules = ParseStopRules(run.rest);
    std::vector<StopTimes>& times = gTrackActivity[track].stopTimes;
    times.clear();
    if (!way || rules.size() < 2) return;
    if (rules.size() != way->stops.size()) {
        if (WatchesBusLines()) LogSelection(track, "Problem with number of stations");
        return;
    }
    for (int i = 0; i < std::ssize(rules); ++i) {
        const bool inPlace = rules[i].stop == i + 1;
        if (!inPlace && IsRouteOperator()) LogSelection(track, Format("Problem in %s rule number %d", route, i + 1));
        const StopTimes usual = way->stops[i].defaultTimes;
        times.push_back(inPlace && !rules[i].SaysNothing() ? rules[i].AppliedTo(usual) : usual);
    }
    LogRouteTimes(track, route);
}

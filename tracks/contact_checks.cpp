// Repetitions, the contact time-out and the blinking of silent units.
#include "tracks/contact_checks.h"

#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/view/operator_notes.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"

namespace {

constexpr uint32_t kBlinkMilliseconds = 350;
constexpr int kTextRepeatingHistoryRequest = 1032;
constexpr int kTextRepeatingMessage = 1042;

struct RepeatSeconds {
    uint32_t historyRequest;
    uint32_t message;
};

RepeatSeconds RepeatSecondsOf(int track) {
    const char link = gTracks[track].linkType;
    if (link == kKtzModemLink) return {5, 2};
    if (link == kMobitexLink || link == kSmsLink) return {25, 25};
    return {15, 15};
}

void RepeatHistoryRequest(int track, uint32_t now) {
    const TrackActivity& activity = gTrackActivity[track];
    if (gHistoryFetchHeld || activity.eventTimeA == 0) return;
    // A unit that is also asked for its summary gets some seconds more: the time may lie ahead.
    const int64_t waited = int64_t{now} - activity.eventTimeA;
    if (waited > -60 && waited < RepeatSecondsOf(track).historyRequest) return;
    SendHistoryRequest(track, activity.eventTimeB);
    PostIncomingMessage(LoadResString(kTextRepeatingHistoryRequest), kTransientMessage);
}

void RepeatMessage(int track, uint32_t now) {
    TrackActivity& activity = gTrackActivity[track];
    if (activity.resendMessage.empty() || activity.resendsLeft <= 0) return;
    if (now - activity.resendTime < RepeatSecondsOf(track).message) return;
    SendToUnit(track, activity.resendMessage);
    activity.resendTime = now;
    --activity.resendsLeft;
    PostIncomingMessage(LoadResString(kTextRepeatingMessage), kTransientMessage);
}

void CheckContactTimeout(int track) {
    TrackActivity& activity = gTrackActivity[track];
    if (activity.silent && !activity.reporting) return;
    if (activity.lastHeard != 0 && GetTickCount() - activity.lastHeard <= gNoContactMinutes * 60'000u) return;
    if (activity.linkState == kLinkOnLine) activity.linkState = kLinkLost;
    activity.reporting = false;
    activity.silent = true;
    NoteLinkStateChange();
}

void BlinkTick() {
    static uint32_t lastToggle = 0;
    if (GetTickCount() - lastToggle < kBlinkMilliseconds) return;
    lastToggle = GetTickCount();
    gListBlinkPhase = !gListBlinkPhase;
    if (gListBlinkEnabled) InvalidateTrackList();
}

}  // namespace

void RunPeriodicUnitChecks() {
    if (gNoContactMinutes > 0) BlinkTick();

    // All the rest counts whole seconds, so one walk over the tracks in each is enough.
    static uint32_t lastWalk = 0;
    const uint32_t now = CurrentUnixTime();
    if (now == lastWalk) return;
    lastWalk = now;
    for (int track = 0; track < gTrackCount; ++track) {
        if (!gTrackActivity[track].IsActive() || gTracks[track].kind == kHistoryTrack || IsLinkDown(track)) continue;
        RepeatHistoryRequest(track, now);
        if (IsLinkedUnit(gTracks[track])) RepeatMessage(track, now);
        if (gNoContactMinutes > 0) CheckContactTimeout(track);
    }
}

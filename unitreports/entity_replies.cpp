// A region was stored in a unit, refused by it, or deleted from it. One reserved region locks the vehicle.
#include "unitreports/entity_replies.h"

#include "alerts/regions.h"
#include "integration/db_reports.h"
#include "platform/dialog.h"
#include "shell/scan.h"
#include "shell/view/messages.h"
#include "tracks/track_tables.h"
#include "unitcomm/dispatcher.h"
#include "unitcomm/unit_queue.h"

namespace {

constexpr uint8_t kEntityDeleted = 119, kEntityAdded = 127, kEntityRefused = 128;

// All three replies: 10 kind; 11 name[9].
constexpr size_t kKind = 10, kName = 11, kNameRoom = 9;
constexpr uint8_t kCircle = 1;

constexpr int kAlarmTrackName = 150;

std::string EntityName(const UnitMessageView& reply) {
    return reply.text(kName, kNameRoom);
}

bool IsAboutLock(const UnitMessageView& reply) {
    return reply.u8(kKind) == kCircle && EntityName(reply) == kLockRegionName;
}

void HandleEntityAdded(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kEntityAdded, reply, track);
    if (IsAboutLock(reply)) gTrackActivity[track].regionLock = true;
    const std::string name = EntityName(reply);
    PostIncomingMessage(Format("The entity region %s was added successfully !!!", name), kTransientMessage);
    BroadcastDbMessage(Format("$K,%s,7,%s\r\n", gTracks[track].name, name));
}

// Sending it again would not help, so the refusal ends the command too.
void HandleEntityRefused(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kEntityAdded, reply, track);
    const std::string text = Format("There is no more Space for adding %s\r\n", EntityName(reply));
    PostIncomingMessage(text, kTransientMessage);
    BroadcastDbMessage(Format("$K,%s,8,%s\r\n", gTracks[track].name, EntityName(reply)));
    BroadcastDbMessage(text);
}

void HandleEntityDeleted(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kEntityDeleted, reply, track);
    const std::string name = EntityName(reply), vehicle = gTracks[track].name;
    PostIncomingMessage(name.empty() ? Format("All Entities were deleted from %s", vehicle)
                                     : Format("%s was deleted from %s", name, vehicle),
                        kTransientMessage);
    if (!IsAboutLock(reply)) return;
    gTrackActivity[track].regionLock = false;
    // The alarm of another locked vehicle stays.
    if (const HWND alarm = FindDialog("ALARMWATCH"); GetDlgItemText(alarm, kAlarmTrackName) == vehicle)
        DestroyWindow(alarm);
}

}  // namespace

void RegisterEntityReplies() {
    SetUnitMessageHandler(kEntityDeleted, 20, HandleEntityDeleted);
    SetUnitMessageHandler(kEntityAdded, 24, HandleEntityAdded);
    SetUnitMessageHandler(kEntityRefused, 24, HandleEntityRefused);
}

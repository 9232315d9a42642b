// A region or a list entry was stored in a unit, refused by it, or deleted. One reserved region locks the vehicle.
#include "unitreports/replies/entities.h"

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/view/messages.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitreports/register.h"

namespace {

// The replies about regions: 10 kind; 11 name[9].
constexpr size_t kKind = 10, kName = 11, kNameRoom = 9;
constexpr uint8_t kCircle = 1;

constexpr size_t kEntryNumber = 10;

constexpr int kAlarmTrackName = 150;
constexpr int kTextListLoaded = 1122, kTextResponseListLoaded = 1365;

std::string EntityName(const UnitMessageView& reply) {
    return reply.text(kName, kNameRoom);
}

bool IsAboutLock(const UnitMessageView& reply) {
    return reply.u8(kKind) == kCircle && EntityName(reply) == kLockRegionName;
}

void HandleEntityAdded(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kRegionDefinedType, reply, track);
    if (IsAboutLock(reply)) gTrackActivity[track].regionLock = true;
    const std::string name = EntityName(reply);
    PostIncomingMessage(Format("The entity region %s was added successfully !!!", name), kTransientMessage);
    BroadcastDbMessage(DbLine("$K,%s,7,%s", gTracks[track].name, name));
}

// Sending it again would not help, so the refusal ends the command too.
void HandleEntityRefused(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kRegionDefinedType, reply, track);
    const std::string text = DbLine("There is no more Space for adding %s", EntityName(reply));
    PostIncomingMessage(text, kTransientMessage);
    BroadcastDbMessage(DbLine("$K,%s,8,%s", gTracks[track].name, EntityName(reply)));
    BroadcastDbMessage(text);
}

void HandleEntityDeleted(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kRegionDeletedType, reply, track);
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

void AnnounceListIfComplete(int entry, const std::string& vehicle, int text, const char* pluginWords) {
    if (gListDownloadCount == 0 || entry != gListDownloadCount) return;
    PostIncomingMessage(Format(LoadResString(text), vehicle), kTransientMessage);
    if (const PluginRecord* plugin = FindPlugin("MessagesDll"))
        CallIfPresent(plugin->deliverMessage, (vehicle + ", " + pluginWords).c_str());
}

void HandleListEntryAck(int, const UnitMessageView& reply, int track) {
    const std::string vehicle = gTracks[track].name;
    if (gListDownloadCount != 0) DequeueAnsweredCommand(kListEntryAckType, reply, track);
    BroadcastDbMessage(DbLine("$K,%s,3,%d", vehicle, reply.u8(kEntryNumber)));
    AnnounceListIfComplete(reply.u8(kEntryNumber), vehicle, kTextListLoaded, "Ack message list");
}

void HandleResponseListAck(int, const UnitMessageView& reply, int track) {
    const std::string vehicle = gTracks[track].name;
    DequeueAnsweredCommand(kResponseEntryType, reply, track);
    BroadcastDbMessage(DbLine("$Response-List-ACK,%s,%d", vehicle, reply.u8(kEntryNumber)));
    AnnounceListIfComplete(reply.u8(kEntryNumber), vehicle, kTextResponseListLoaded, "Ack response message list");
}

}  // namespace

void RegisterEntityReplies() {
    SetUnitMessageHandler(kRegionDeletedType, 20, HandleEntityDeleted);
    SetUnitMessageHandler(kRegionDefinedType, 24, HandleEntityAdded);
    SetUnitMessageHandler(kRegionRefusedType, 24, HandleEntityRefused);
    SetUnitMessageHandler(kListEntryAckType, 12, HandleListEntryAck);
    SetUnitMessageHandler(kResponseEntryType, 12, HandleResponseListAck);
}

// A region or a list entry was stored in a unit, refused by it, or deleted. One reserved region locks the vehicle.

#include "alerts/events/popups.h"
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/plugins/host.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "routes/exchange/blocks.h"
#include "routes/exchange/route_load.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/dispatch/lock_list.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/order_ends.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/register.h"

namespace {

// The replies about regions: 10 kind; 11 name[9]; 20 id.
constexpr size_t kKind = 10, kName = 11, kNameRoom = 9, kId = 20;
constexpr size_t kDeletionLength = 20;  // has no id
constexpr uint8_t kCircle = 1;

constexpr size_t kEntryNumber = 10;

constexpr int kTextListLoaded = 1122, kTextResponseListLoaded = 1365;

std::string EntityName(const UnitMessageView& reply) {
    return reply.text(kName, kNameRoom);
}

bool IsAboutLock(const UnitMessageView& reply) {
    return reply.u8(kKind) == kCircle && EntityName(reply) == kLockRegionName;
}

// A download of regions is followed by its acknowledgements.

void FinishIfComplete(int track) {
    UpdateUnitCountersRow(track);
    TrackActivity& activity = gTrackActivity[track];
    if (activity.regionsAcked != activity.regionsSent || activity.shapesAcked != activity.shapesSent ||
        activity.pointsAcked != activity.pointsTotal)
        return;
    activity.entityDownloadPending = 0;
    activity.entityDownloadList = {};
    DeselectSentUnit(track);
}

// An answer to what another station has sent, or to an earlier download, does not count.
bool IsOfDownload(const TrackActivity& activity, uint32_t id) {
    return activity.entityDownloadPending != 0 &&
           std::ranges::count(activity.entityDownloadList, id, &EntityDownloadEntry::id) > 0;
}

// The reply only names the block. How many points that had is in the block itself, which is still queued.
void HandlePointsAck(int, const UnitMessageView& reply, int track) {
    constexpr size_t kPointCount = 11;
    const std::optional<UnitMessage> block = DequeueAnsweredCommand(reply.type(), reply, track);
    if (!block || !IsOfDownload(gTrackActivity[track], reply.u32(10))) return;
    gTrackActivity[track].pointsAcked += UnitMessageView(*block).u8(kPointCount);
    FinishIfComplete(track);
}

void CountStoredEntity(int track, uint8_t kind, uint32_t id) {
    TrackActivity& activity = gTrackActivity[track];
    if (!IsOfDownload(activity, id)) return;
    if (kind == kCircleEntity || kind == kRectangleEntity) ++activity.regionsAcked;
    if (kind == kPolygonEntity || kind == kLineEntity || kind == kStateEntity) ++activity.shapesAcked;
    FinishIfComplete(track);
}

// A repeated reply is told again, but not counted.
void HandleEntityStored(int port, const UnitMessageView& reply, int track) {
    const bool added = reply.type() == kRegionDefinedType;
    const std::string name = EntityName(reply);
    PostIncomingMessage(Format("The entity region %s was %s successfully !!!", name, added ? "added" : "edited"),
                        kTransientMessage);
    if (HandleRouteEntityReply(port, reply, track)) return;
    if (DequeueAnsweredCommand(reply.type(), reply, track) && added)
        CountStoredEntity(track, reply.u8(kKind), reply.u32(kId));
    if (added && IsAboutLock(reply)) SetRegionLock(track, true);
    BroadcastDbMessage(DbLine("$K,%s,%d,%s", gTracks[track].name, added ? 7 : 5, name));
}

void HandleEntityRefused(int, const UnitMessageView& reply, int track) {
    const bool ofAdding = reply.type() == kRegionRefusedType;
    UnitMessage answer = reply.copy();
    if (answer[kKind] == kRouteWithStopsEntity) answer[kKind] = kRouteEntity;
    EndRefused(track, ofAdding ? kRegionDefinedType : kRegionEditedType, answer);
    const std::string name = EntityName(reply);
    const std::string reason =
        Format(ofAdding ? "There is no more Space for adding %s" : "There is no Entity with the name %s", name);
    if (!IsAboutLock(reply)) PostIncomingMessage(reason, kTransientMessage);
    BroadcastDbMessage(DbLine("$K,%s,%d,%s", gTracks[track].name, ofAdding ? 8 : 6, name));
    BroadcastDbMessage(AsDbLine(reason));
}

void HandleEntityDeleted(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kRegionDeletedType, reply, track);
    const std::string name = EntityName(reply), vehicle = gTracks[track].name;
    PostIncomingMessage(name.empty() ? Format("All Entities were deleted from %s", vehicle)
                                     : Format("%s was deleted from %s", name, vehicle),
                        kTransientMessage);
    RemoveFromEntityListing(track, reply.u8(kKind), name);
    if (!IsAboutLock(reply) && (!name.empty() || reply.u8(kKind) > kCircle)) return;
    SetRegionLock(track, false);
    CloseAlertPopup(track, "ALARMWATCH");
}

// There is nothing to delete, so the command ends too.
void HandleEntityNotDeleted(int, const UnitMessageView& reply, int track) {
    DequeueAnsweredCommand(kRegionDeletedType, reply.bytes(0, kDeletionLength), track);
    if (IsAboutLock(reply)) SetRegionLock(track, false);
}

// The entry that closes a list has no text. Alone it only clears what the unit has.
bool EndsList(const std::optional<UnitMessage>& entry) {
    constexpr size_t kText = 11;
    return entry && (*entry)[kEntryNumber] != 0 && (*entry)[kText] == 0;
}

void TakeEntryAck(const UnitMessageView& reply, int track, const char* clientLine, int textId,
                  const char* pluginWords) {
    const std::string vehicle = gTracks[track].name;
    const bool isLast = EndsList(DequeueAnsweredCommand(reply.type(), reply, track));
    BroadcastDbMessage(DbLine(clientLine, vehicle, reply.u8(kEntryNumber)));
    if (!isLast) return;
    NotifyUnitPicker(reply.type(), track);
    PostIncomingMessage(Format(LoadResString(textId), vehicle), kTransientMessage);
    if (const PluginRecord* plugin = FindPlugin("MessagesDll"))
        CallIfPresent(plugin->deliverMessage, (vehicle + pluginWords).c_str());
}

void HandleListEntryAck(int, const UnitMessageView& reply, int track) {
    TakeEntryAck(reply, track, "$K,%s,3,%d", kTextListLoaded, ", Ack message list");
}

void HandleResponseListAck(int, const UnitMessageView& reply, int track) {
    TakeEntryAck(reply, track, "$Response-List-ACK,%s,%d", kTextResponseListLoaded, ", Ack response message list");
}

}  // namespace

void RegisterEntityReplies() {
    SetUnitMessageHandler(kRegionDeletedType, kDeletionLength, HandleEntityDeleted);
    SetUnitMessageHandler(kRegionNotDeletedType, kDeletionLength, HandleEntityNotDeleted);
    for (const uint8_t type : {kRegionDefinedType, kRegionEditedType})
        SetUnitMessageHandler(type, 24, HandleEntityStored);
    for (const uint8_t type : {kRegionRefusedType, kRegionNotEditedType})
        SetUnitMessageHandler(type, 24, HandleEntityRefused);
    SetUnitMessageHandler(kListEntryAckType, 12, HandleListEntryAck);
    SetUnitMessageHandler(kResponseEntryType, 12, HandleResponseListAck);
    SetUnitMessageHandler(kPolygonPointsAckType, 16, HandlePointsAck);
    SetUnitMessageHandler(kPolygonPointsRefusedType, 16, [](int, const UnitMessageView& reply, int track) {
        EndRefused(track, kPolygonPointsAckType, reply.bytes(0, 16));
    });
    SetUnitMessageHandler(kDefineLineType, 18, HandlePointsAck);
}

// The counters of a download of regions, the acknowledgements of the shapes' points, and the download's end.
#include "unitreports/replies/downloads.h"

#include "model/track_tables.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/order_ends.h"
#include "unitreports/register.h"

namespace {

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

}  // namespace

void CountStoredEntity(int track, uint8_t kind, uint32_t id) {
    TrackActivity& activity = gTrackActivity[track];
    if (!IsOfDownload(activity, id)) return;
    if (kind == 1 || kind == 2) ++activity.regionsAcked;
    if (kind == 3 || kind == 6 || kind == 8) ++activity.shapesAcked;
    FinishIfComplete(track);
}

void RegisterDownloadReplies() {
    SetUnitMessageHandler(kPolygonPointsAckType, 16, HandlePointsAck);
    SetUnitMessageHandler(kPolygonPointsRefusedType, 16, [](int, const UnitMessageView& reply, int track) {
        EndRefused(track, kPolygonPointsAckType, reply.bytes(0, 16));
    });
    SetUnitMessageHandler(kDefineLineType, 18, HandlePointsAck);
}

// What the operator waits for or has begun to write. It is told when he logs out, or when another user logs in after
// his lost link.
#include <algorithm>

#include "gateway/kept_work.h"
#include "model/track_tables.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/order_ends.h"
#include "unitcommands/register.h"
#include "unitcommands/texts/message_out.h"

namespace {

std::vector<std::string> UnfinishedWork() {
    std::vector<std::string> lines = WrittenTickets();
    const auto add = [&](const std::string& line) {
        if (!line.empty() && std::ranges::count(lines, line) == 0) lines.push_back(line);
    };
    add(WrittenText());
    for (int track = 0; track < gTrackCount; ++track)
        for (const UnitMessageNode& order : gTrackActivity[track].messageQueue) add(OrderEndText(track, order.message));
    for (const auto& [track, unit] : gDownload.units)
        if (unit.stage == UnitDownload::Running) add(OrderEndText(track, BlankUnitMessage(kNewApplicationType)));
    return lines;
}

}  // namespace

void RegisterUnfinishedWork() {
    gUnfinishedWork = UnfinishedWork;
}

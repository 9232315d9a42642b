// The way of a line to everybody, or to the back-up file.
#include "integration/clients/broadcast.h"

#include <algorithm>

#include "integration/clients/server.h"
#include "integration/plugins/host.h"
#include "model/operator.h"
#include "model/options.h"
#include "platform/file.h"
#include "platform/socket_queue.h"

namespace {

constexpr size_t kMostBacklogForBulk = 1'000'000;

bool TakesBroadcast(const DbClientSlot& client) {
    if (!client.loggedIn || client.level == kSpecialClientLevel) return false;
    return !gBulkBroadcast || (client.busStopInfo && GetSocketPendingBytes(client.socket) < kMostBacklogForBulk);
}

void BackUp(const std::string& lines) {
    const bool specialOperator = gUserLevel == kSupervisorLevel || gUserLevel == kServerLevel;
    if (gDbBackUp && !specialOperator && !lines.starts_with("$O\r\n"))
        File("DbBackUp.txt", FileMode::Append).Write(lines);
}

}  // namespace

void BroadcastDbMessage(const std::string& line) {
    const std::string text = line;  // a plug-in that calls back may change the caller's
    SendToPlugins(text);
    if (!AnyDbClientLoggedIn()) return BackUp(text);
    for (DbClientSlot& client : gDbClients)
        if (TakesBroadcast(client)) SendToDbClient(client, text);
}

bool AnyDbClientLoggedIn() {
    return std::ranges::any_of(gDbClients, &DbClientSlot::loggedIn);
}

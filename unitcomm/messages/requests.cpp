// The small requests to units that several windows send.
#include "unitcomm/messages/requests.h"

#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "unitcomm/messages/command_table.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

bool SendToUnit(int track, UnitMessageView message) {
    return SendUnitMessage(gTrackActivity[track].sourcePort, track, message);
}

bool SendForOperator(int track, UnitMessageView message) {
    if (!SendToUnit(track, message)) return false;
    AwaitedAnswers& awaited = AwaitedFrom(track);
    awaited.askedAt = GetTickCount();
    if (message.bytes(kUnitMessageHead).find_first_not_of('\0') == std::string_view::npos)
        awaited.questions.set(message.type());
    if (const uint8_t answer = FindCommandRow(message).ackType) awaited.questions.set(answer);
    return true;
}

AwaitedAnswers& AwaitedFrom(int track) {
    constexpr uint32_t kLongestWait = 5 * 60'000;  // satellites and SMS are slow
    AwaitedAnswers& awaited = gTrackActivity[track].awaited;
    if (awaited.askedAt != 0 && GetTickCount() - awaited.askedAt > kLongestWait) awaited = {};
    return awaited;
}

bool TakeAnswer(int track, uint8_t type) {
    std::bitset<256>& questions = AwaitedFrom(track).questions;
    const bool isAwaited = questions[type];
    questions.reset(type);
    return isAwaited;
}

void RequestUnitPosition(int track) {
    SendToUnit(track, BlankUnitMessage(kAskPositionType));
}

void SendRemoteSetLine(int track) {
    BroadcastDbMessage(DbLine("$Remote-Set,%s,30", gTracks[track].unitText));
}

void RequestUnitInputs(int track) {
    QueueUnitMessage(BlankUnitMessage(kInputStatusType), AckPattern(kInputStatusType, 42), track);
}

void WithdrawInputsRequest(int track) {
    WithdrawOrders(AckPattern(kInputStatusType, 42), track);
}

bool PollUnitByRadioAddress(int track) {
    const int port = gTrackActivity[track].sourcePort;
    if (PortDeviceCode(port) != kDeviceMpt220) return false;
    std::string call = Format("%cA%s%c", '\x02', gTracks[track].address.substr(0, 4), '\x03');
    call.resize(7);
    WritePortString(port, call);
    return true;
}

void RequestUnitAnalogs(int track) {
    UnitMessage request = BlankUnitMessage(kInputStatusType, kUnitMessageHead + 2);
    request[kUnitMessageHead] = 1;
    SendToUnit(track, request);
}

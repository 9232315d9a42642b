// "$ZPU-LIST", and the unit's answers to it.
#include "unitcommands/lists/requests.h"

#include <ctime>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/register.h"

namespace {

constexpr char kRefused[] = "$A,ZPU-LIST,S\r\n";
constexpr int kMostRemovedCodes = 60;

// By UnitListAction.
constexpr const char* kAckNames[] = {"",
                                     "ZPU-List-Add To List-Ack",
                                     "ZPU-List-RemoveFromList-Ack",
                                     "ZPU-List-ClearList-Ack",
                                     "ZPU-List-Set-Time-Ack",
                                     "ZPU-List-ReqTime-Ack",
                                     "ZPU-List-ReqCount-Ack",
                                     "ZPU-List-Codes-Ack"};

bool SendUnitListRemoveCommand(const UnitListRequest& request) {
    int count = 0, used = 0;
    if (Scan(request.rest, ",%hd%n", count, used) != 1 || count < 0 || count > kMostRemovedCodes) return false;
    UnitMessage command = UnitListCommand(request, kListRemove, count, 4 * count);
    std::string_view rest = request.rest.substr(used);
    for (int i = 0; i < count; ++i, rest.remove_prefix(used)) {
        int32_t code = 0;
        if (Scan(rest, ",%ld%n", code, used) != 1) return false;
        PutField<int32_t>(command, kUnitListHeader + 4 * i, code);
    }
    SendToUnit(request.track, command);
    return true;
}

bool SendWithValue(const UnitListRequest& request, UnitListAction action, uint32_t value) {
    UnitMessage command = UnitListCommand(request, action, 0, sizeof value);
    PutField<uint32_t>(command, kUnitListHeader, value);
    SendToUnit(request.track, command);
    return true;
}

// The client writes the operator's clock; the unit keeps universal time.
bool SendTime(const UnitListRequest& request) {
    std::tm time{};
    if (Scan(request.rest, ",%02d%02d%02d%02d%02d%02d", time.tm_mon, time.tm_mday, time.tm_year, time.tm_hour,
             time.tm_min, time.tm_sec) < 6)
        return false;
    time.tm_mon -= 1;
    if (time.tm_year < 70) time.tm_year += 100;
    return SendWithValue(request, kListSetTime, timegm(&time) - gTimeZoneOffset);
}

bool Serve(const UnitListRequest& request, int action) {
    int16_t first = 0;
    switch (action) {
        case kListAdd: return SendUnitListAddCommand(request);
        case kListRemove: return SendUnitListRemoveCommand(request);
        case kListSetTime: return SendTime(request);
        case kListAskCodes:
            return Scan(request.rest, ",%hd", first) == 1 && SendWithValue(request, kListAskCodes, uint16_t(first));
        case kListClear:
        case kListAskTime:
        case kListAskCount: SendToUnit(request.track, UnitListCommand(request, UnitListAction(action))); return true;
    }
    return false;
}

// The last fields of the response line; nothing when the length does not fit the action.
std::optional<std::string> AckResult(const UnitMessageView& ack) {
    const int action = ack.u8(10), count = ack.u8(13);
    const size_t body = action == kListAskCodes ? 4 * count : action >= kListAskTime ? 4 : 0;
    if (ack.size() != kUnitListHeader + body) return {};
    if (action == kListAskTime) return DbTime(std::max(ack.i32(14), 0));
    if (action == kListAskCount) return Format("%hu,%hu", ack.u16(14), ack.u16(16));
    std::string result = std::to_string(count);
    for (size_t at = kUnitListHeader; at < ack.size(); at += 4) result += Format(",%lu", ack.u32(at));
    return result;
}

void SendUnitListAck(int, const UnitMessageView& ack, int track) {
    if (ack.size() < kUnitListHeader) return;
    const std::string name = gTracks[track].name, logged = "\r\n" + name + ":";
    const int action = ack.u8(10);
    if (action < kListAdd || action > kListAskCodes) return AppendLogLine(TrackLogWindow(track), logged);
    const std::optional<std::string> result = AckResult(ack);
    if (!result) return;
    AppendLogLine(TrackLogWindow(track), logged + kAckNames[action]);
    BroadcastDbMessage(DbLine("$ZPU-LIST-Response,%s,%d,%d,%d,%s", name, ack.u8(12), ack.u8(11), action, *result));
}

}  // namespace

UnitMessage UnitListCommand(const UnitListRequest& request, UnitListAction action, int count, size_t body) {
    ByteWriter command{BlankUnitMessage(kUnitListType)};
    return command.U8(action).U8(request.kind).U8(request.number).U8(count).Zeros(body).bytes;
}

std::string HandleUnitListMessage(std::string_view fields) {
    std::string name;
    int number = 0, kind = 0, action = 0, used = 0;
    if (Scan(fields, "%16[^,],%hd,%hd,%hd%n", name, number, kind, action, used) < 4) return kRefused;
    if (std::min({number, kind, action}) < 0 || std::max({number, kind, action}) > UINT8_MAX) return kRefused;
    const int track = FindTrackByExactName(name, TrackKinds::Live);
    if (track < 0) return DbLine("$A,ZPU-LIST,%s,%d,T,", name, number);
    if (gTrackActivity[track].linkState < kLinkOnLine) return DbLine("$A,ZPU-LIST,%s,%d,A", name, number);

    if (action == kListAdd && gDbBackUp) AppendTextLine("DbTicket.txt", Format("$ZPU-LIST,%s", fields));
    if (Serve({track, number, kind, fields.substr(used)}, action)) return "$A,ZPU-LIST,\r\n";
    return action == kListRemove ? DbLine("$A,ZPU-LIST,S,%d", number) : kRefused;
}

void RegisterUnitLists() {
    SetUnitMessageHandler(kUnitListType, kUnitListHeader, SendUnitListAck);
}

// The replies of a unit that are mainly meant for the database clients: printer, power, air time, lists.
#include <algorithm>

#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "mapobjects/places/location_text.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "routes/local_clock.h"
#include "shell/view/main_map.h"
#include "shell/windows/unit_windows.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcommands/unit_command.h"
#include "unitreports/register.h"

namespace {

void ReportPrintAck(int, const UnitMessageView& reply, int track) {
    BroadcastDbMessage(
        DbLine("$ZPUPrintAck,%s,%lu,%d,%d", gTracks[track].name, reply.u32(10), reply.u8(14) * 255, reply.u8(15) & 3));
}

void ReportLogAck(int, const UnitMessageView&, int track) {
    BroadcastDbMessage(DbLine("$ZPU-Log-Ack,%s", gTracks[track].name));
}

void ReportChannelListAck(int, const UnitMessageView& reply, int track) {
    BroadcastDbMessage(
        DbLine("$ZPU-CHLIST-MSG-Ack,%s,%d,%d,%d", gTracks[track].name, reply.u8(10), reply.u8(11), reply.u8(12)));
}

void HandlePowerReport(int port, const UnitMessageView& report, int track) {
    SendUnitMessage(port, track, BlankUnitMessage(report.type()));
    const uint8_t state = report.u8(10);
    TrackActivity& activity = gTrackActivity[track];
    activity.poweredOff = state == 0;
    activity.linkState = activity.poweredOff ? kLinkPoweredOff : kLinkOnLine;
    if (gHidePoweredOffUnits) {
        activity.listed = !activity.poweredOff;
        if (activity.poweredOff) activity.recentIndex = activity.trailIndex = -1;
        RedrawTracks();
        InvalidateTrackList();
    } else {
        NoteLinkStateChange();  // a refill would list the unit again
    }
    BroadcastDbMessage(DbLine("$ZPU-POWER,%s,%d,", gTracks[track].name, state));
}

// 10 three u16 counters; 16 and 20 two addresses.
void HandleAirTimeReport(int, const UnitMessageView& report, int track) {
    constexpr int kFirstCounter = 1411, kFirstAddress = 1699;
    const HWND window = TakeAnswer(track, kAirTimeUsageType) ? FindUnitWindow(track, "AIRTIMEUSAGEREAD") : nullptr;
    for (int counter = 0; counter < 3; ++counter)
        if (const uint16_t value = report.u16(10 + 2 * counter)) SetDlgItemInt(window, kFirstCounter + counter, value);
    for (int address = 0; address < 2; ++address)
        SetDlgItemText(window, kFirstAddress + address, IpAddressText(report, 16 + 4 * address));
    BroadcastDbMessage(DbLine("$AirTimeResponse,%s,%hu", gTracks[track].name, report.u16(14)));
}

// 10 list; 11 entry, with a status in its top bit; 12 id; 16 time; 20 latitude; 24 longitude; 28 metres; 32 heading;
// 33 speed. The American order of dates brings miles with it.
void HandleUnitListMessage(int, const UnitMessageView& report, int track) {
    const GeoPoint place = UnmaskedPosition(report, 20, -1);
    const int64_t time = std::max<int64_t>(int64_t{report.u32(16)} + gTimeZoneOffset, 0);  // clients know no other
    const std::string line = DbLine(
        "$ZPU-List-Msg,%s,%d,%d,%d,%lu,%s %s,%s,%.0lf,%ld,%s,%d", gTracks[track].name, report.u8(10),
        report.u8(11) & 0x7F, report.u8(11) >> 7, report.u32(12), time > 0 ? DateText(time) : "01/01/00",
        ClockText(time), DbPosition(place.lat, place.lon), report.u8(33) * 2.25,
        report.u32(28) / (gDateOrderAmerican ? 1600 : 1), DescribeLocation(place.lat, place.lon), report.u8(32) * 2);
    if (gLogListMessages) File("DbTicket.txt", FileMode::Append).Write(line);
    BroadcastDbMessage(line);
}

}  // namespace

void RegisterClientLineReplies() {
    SetUnitMessageHandler(kPrinterType, 16, ReportPrintAck);
    SetUnitMessageHandler(kAirTimeUsageType, 24, HandleAirTimeReport);
    SetUnitMessageHandler(kTransactionType, 128,
                          [](int, const UnitMessageView& report, int track) { ReportCRecordToDb(track, report); });
    SetUnitMessageHandler(kPowerType, 12, HandlePowerReport);
    SetUnitMessageHandler(kPinRelayType, 10, ReportLogAck);
    SetUnitMessageHandler(kUnitListMessageType, 14, ReportChannelListAck);
    SetUnitMessageHandler(kUnitListMessageType, 34, HandleUnitListMessage);
}

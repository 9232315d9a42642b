// Sends tickets, and follows what the units say about them. Every message has the ticket's u32 number at 10.
#include "unitcommands/dispatch/tickets.h"

#include <algorithm>
#include <chrono>
#include <optional>

#include "base/byte_writer.h"
#include "base/calendar.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/field_escape.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/texts/text_lists.h"

namespace {

constexpr size_t kMostLines = 32, kMostTickets = 1000;
constexpr size_t kNumber = 10;

// A response: 14 code; 16 time; 20 latitude; 24 longitude; 28 text.
constexpr size_t kCode = 14, kFix = 16, kText = 28;

UnitMessage AboutTicket(uint32_t ticket) {
    return ByteWriter{BlankUnitMessage(kTicketType)}.U32(ticket).bytes;
}

// The unit puts a status into the last two bytes.
UnitMessage AckOf(uint32_t ticket) {
    return ByteWriter{AboutTicket(ticket)}.U16(0).bytes;
}

std::optional<uint32_t> TimeOfKey(const std::string& key) {
    if (key.empty()) return 0;
    int month = 0, day = 0, year = 0, hour = 0, minute = 0, second = 0;
    if (key.size() != 12 || key.find_first_not_of("0123456789") != key.npos) return {};
    Scan(key, "%2d%2d%2d%2d%2d%2d", month, day, year, hour, minute, second);
    const std::chrono::year_month_day date = std::chrono::year(year + (year < 80 ? 2000 : 1900)) / month / day;
    const std::optional<int32_t> time = SecondOfDay(hour, minute, second);
    if (!date.ok() || !time) return {};
    return uint32_t(std::chrono::seconds(std::chrono::sys_days(date).time_since_epoch()).count() + *time);
}

Ticket* FindTicket(int track, uint32_t number) {
    const auto found = std::ranges::find_if(
        gTickets, [&](const Ticket& ticket) { return ticket.number == number && ticket.track == track; });
    return found == gTickets.end() ? nullptr : &*found;
}

void SetState(Ticket* ticket, Ticket::State state) {
    if (ticket) ticket->state = state;
}

// A command that was sent twice is answered twice, and counts once.
void HandleTicketAckReport(int, const UnitMessageView& report, int track) {
    const uint32_t number = report.u32(kNumber);
    DequeueAckedUnitMessage(AckOf(number), track);
    Ticket* ticket = FindTicket(track, number);
    if (!ticket || ticket->state == Ticket::Sent || ticket->state == Ticket::NotAcknowledged) {
        SetState(ticket, Ticket::Acknowledged);
        NoteOpenTask(track, number, true);
        PostIncomingMessage(Format(Translate("%s has acknowledged ticket %lu"), gTracks[track].name, number),
                            kTransientMessage);
    }
    BroadcastDbMessage(DbLine("$TicketAck,%s,%lu", gTracks[track].name, number));
}

void HandleTicketClosureReport(int, const UnitMessageView& report, int track) {
    const uint32_t number = report.u32(kNumber);
    DequeueAckedUnitMessage(AboutTicket(number), track);
    NoteOpenTask(track, number, false);
    Ticket* ticket = FindTicket(track, number);
    const bool isOfFormer = ticket && ticket->state == Ticket::Sent && ticket->followsCancelled;
    if (!isOfFormer) SetState(ticket, Ticket::Closed);
    BroadcastDbMessage(DbLine("$TicketClosure,%s,%lu", gTracks[track].name, number));
}

void TakeResponse(const UnitMessageView& report, int track, const std::string& driverText,
                  const std::string& clientLine) {
    constexpr size_t kEchoed = 16;
    SendToUnit(track, report.bytes(0, kEchoed));
    const uint32_t time = report.u32(kFix);
    const std::string answer = ConvertToDisplayOrder(driverText);
    if (Ticket* ticket = FindTicket(track, report.u32(kNumber))) {
        const bool isNew = (time == 0 || time >= ticket->answeredAt) && answer != ticket->answer;
        if (isNew) ticket->answer = answer;
        if (isNew && ticket->isOperators)
            TakeDriverText(track, time, Format(Translate("Ticket %lu: %s"), ticket->number, answer));
        ticket->answeredAt = std::max(ticket->answeredAt, time);
        SetState(ticket, ticket->state == Ticket::Acknowledged ? Ticket::Answered : ticket->state);
    }
    UpdateTrackPosition(track, report.i32(kFix + 4), report.i32(kFix + 8), time);
    BroadcastDbMessage(clientLine);
}

void HandleTicketResponseReport(int, const UnitMessageView& report, int track) {
    const std::string text = report.text(kText, report.size());
    TakeResponse(report, track, text.empty() ? std::to_string(report.u8(kCode)) : text,
                 DbLine("$TicketResponse,%s,%lu,%d", gTracks[track].name, report.u32(kNumber), report.u8(kCode)));
}

void HandleTicketTextResponseReport(int, const UnitMessageView& report, int track) {
    TakeResponse(report, track, report.text(kText, report.size()),
                 DbLine("$TicketTextResponse,%s,%lu,%s", gTracks[track].name, report.u32(kNumber),
                        EscapeText(report.bytes(kText))));
}

}  // namespace

// Behind the number: u8 count of lines, u8 display mode, four u16 display values, u32 time, the lines.
TicketResult SendTicketToUnit(const std::string& trackName, uint32_t ticket, const DisplayBlock& display,
                              const std::string& text, const std::string& timeKey) {
    const std::vector<std::string> lines = BreakIntoLines(text, kDisplayLineLength);
    const std::optional<uint32_t> time = TimeOfKey(timeKey);
    const int track = FindTrackByExactName(trackName, TrackKinds::Live);
    if (lines.size() > kMostLines) return kTicketTooLong;
    if (!time) return kTicketBadTime;
    if (track < 0) return kTicketNoTrack;

    ByteWriter command{AboutTicket(ticket)};
    command.U8(lines.size()).U8(display.mode);
    for (const uint16_t value : display.values) command.U16(value);
    command.U32(*time);
    for (const std::string& line : lines) command.Text(ConvertToDisplayOrder(line), kDisplayLineLength + 1);
    const bool followsCancelled = FindQueuedUnitMessage(AboutTicket(ticket), track);
    QueueUnitMessage(command.bytes, AckOf(ticket), track);

    std::erase_if(gTickets, [&](const Ticket& old) { return old.number == ticket && old.track == track; });
    if (gTickets.size() >= kMostTickets) gTickets.pop_front();
    gTickets.push_back({track, ticket, CurrentUnixTime(), text, Ticket::Sent, followsCancelled});
    return kTicketQueued;
}

void SendTicketCancelToUnit(const std::string& trackName, uint32_t ticket) {
    const int track = FindTrackByExactName(trackName, TrackKinds::Live);
    if (track < 0) return;
    // A ticket that is still being repeated would reach the driver after its cancellation, and so would its new text.
    WithdrawOrders(AckOf(ticket), track);
    QueueUnitMessage(AboutTicket(ticket), AboutTicket(ticket), track);
    if (Ticket* known = FindTicket(track, ticket); known && known->state != Ticket::Closed)
        SetState(known, Ticket::Cancelling);
}

void NoteOpenTask(int track, uint32_t ticket, bool open) {
    if (open)
        gOpenTasks.emplace(track, ticket);
    else
        gOpenTasks.erase({track, ticket});
    const auto first = gOpenTasks.lower_bound({track, 0}), last = gOpenTasks.lower_bound({track + 1, 0});
    gTrackActivity[track].openTasks = int32_t(std::distance(first, last));
    RedrawMap();
}

// A unit knows a ticket by its number alone. The last two digits are for two stations that take one in the same second.
uint32_t NextTicketNumber() {
    constexpr uint32_t kSixDigits = 1'000'000;
    uint32_t number = CurrentUnixTime() % kSixDigits * 100 + GetTickCount() % 100;
    while (number == 0 || std::ranges::count(gTickets, number, &Ticket::number) > 0) ++number;
    return number;
}

void NoteTicketGivenUp(int track, UnitMessageView command) {
    SetState(FindTicket(track, command.u32(kNumber)), Ticket::NotAcknowledged);
}

void RegisterTicketReports() {
    SetUnitMessageHandler(kTicketType, 14, HandleTicketClosureReport);
    SetUnitMessageHandler(kTicketType, 16, HandleTicketAckReport);
    SetUnitMessageHandler(kTicketType, 46, HandleTicketResponseReport);
    SetUnitMessageHandler(kTicketType, 90, HandleTicketTextResponseReport);
}

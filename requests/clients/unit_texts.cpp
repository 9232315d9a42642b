// The requests that send a vehicle texts: for its driver, its terminal or its printer.
#include "base/byte_writer.h"
#include "base/files.h"
#include "integration/clients/server.h"
#include "model/field_escape.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "requests/clients/handlers.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"

namespace {

// A backslash with 'n' ends a text; with 'c' it is a comma, with 'd' a dollar sign, with any other character that.
std::vector<std::string> ListTexts(std::string_view escaped) {
    constexpr size_t kMostTexts = 29;
    std::vector<std::string> texts(1);
    for (size_t at = 0; at < escaped.size(); ++at) {
        char letter = escaped[at];
        if (letter == '\\') {
            if (++at == escaped.size() || (escaped[at] == 'n' && texts.size() == kMostTexts)) break;
            if (escaped[at] == 'n') {
                texts.emplace_back();
                continue;
            }
            letter = escaped[at] == 'c' ? ',' : escaped[at] == 'd' ? '$' : escaped[at];
        }
        texts.back() += letter;
    }
    return texts;
}

UnitMessage CardRejection(const std::string& card, const std::string& amount, const std::string& reason) {
    const char* why = reason == "NF"   ? "(Insufficient funds)"
                      : reason == "OD" ? "(Expired date)"
                      : reason == "ST" ? "(Stolen)"
                                       : "";
    return Numbered(BuildShortTextMessage({Format(" Rejected !!!!!! %s", why), "Card: " + card, "Amount: $" + amount}));
}

void LogTicket(std::string_view line) {
    if (gDbBackUp) AppendTextLine("DbTicket.txt", line);
}

std::string SendNewTicket(const DbRequest& request, const std::string& name, uint32_t ticket) {
    std::string rest;
    DisplayBlock display{};
    auto& values = display.values;
    if (ScanWithRest(request.line, "$Ticket,%*[^,],%*lu,%*c,%d,%d,%d,%d,%d,%n", rest, values[0], values[1], values[2],
                     values[3], display.mode) < 5)
        return DbAnswer("Ticket", "S");
    const size_t comma = std::min(rest.find(','), rest.size());
    const std::string text = UnescapeField(rest.substr(0, comma));
    LogTicket(std::string(request.line.substr(0, request.line.size() - rest.size())) + text);
    switch (SendTicketToUnit(name, ticket, display, text, rest.substr(std::min(comma + 1, rest.size())))) {
        case kTicketTooLong: return DbAnswer("Ticket", name + ",More then 32 lines");
        case kTicketBadTime: return DbAnswer("Ticket", name + ",Invalid Time Key");
        case kTicketNoTrack: return DbAnswer("Ticket", "T");
        case kTicketQueued: break;
    }
    return DbAnswer("Ticket");
}

}  // namespace

std::string HandleDbUnitList(const DbRequest& request) {
    std::string name, texts;
    char kind = 0;
    DisplayBlock display{};
    auto& values = display.values;
    if (ScanWithRest(request.line, "$M,%16[^,],%c,%hd,%hd,%hd,%hd,%hd,%n", texts, name, kind, values[0], values[1],
                     values[2], values[3], display.mode) < 7)
        return DbAnswer("M", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("M", code);
    std::vector<std::string> lines = ListTexts(texts);
    if (kind == 'S') lines.resize(1);
    // The unit would show the driver only the beginning of a longer one.
    const size_t room = kind == 'S' ? kOneLineTextLength : kDisplayLineLength;
    if (std::ranges::any_of(lines, [&](const std::string& line) { return line.size() > room; }))
        return DbAnswer("M", "S");
    if (kind == 'L') SendUnitListCommand(track, lines, display);
    if (kind == 'S') SendUnitListEntry(track, lines.front(), display);
    gTrackActivity[track].pendingAck = request.client.socket;
    return DbAnswer("M");
}

std::string HandleDbAppText(const DbRequest& request) {
    std::string name;
    int at = 0;
    if (Scan(request.line, "$App,%17[^,],%n", name, at) < 1 || at == 0) return DbAnswer("App", "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    if (const char* code = WhyNotServed(track)) return DbAnswer("App", code);
    return DbAnswer("App", QueuePacketRelayText(track, UnescapeField(request.line.substr(at))) ? "" : "S");
}

std::string HandleTriggerEndOfRoute(const DbRequest& request) {
    constexpr char kWord[] = "TriggerEndOfRoute";
    if (!HasFields(request)) return DbAnswer(kWord, "S");
    const int track = FindTrackByName(request.fields, kGatewayTrack);
    if (const char* code = WhyNotServed(track)) return DbAnswer(kWord, code);
    QueuePacketRelayText(track, kWord);
    return DbAnswer(kWord);
}

// The length byte counts the whole message, and wraps.
std::string HandleRelayData(const DbRequest& request) {
    constexpr size_t kHead = kUnitMessageHead + 1, kLongestMessage = 1450;
    const size_t comma = request.fields.find(',');
    if (comma == std::string_view::npos) return "$R,1\r\n";
    const int track = FindTrackByExactName(request.fields.substr(0, comma), TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbLine("$R,%s", code);
    const std::string data = UnescapeField(request.fields.substr(comma + 1));
    if (kHead + data.size() > kLongestMessage) return "$R,1\r\n";
    SendToUnit(track, ByteWriter{BlankUnitMessage(kRelayedDataType)}.U8(kHead + data.size()).Bytes(data).bytes);
    return "$R,\r\n";
}

std::string HandleCardAnswer(const DbRequest& request) {
    constexpr int kRejected = 2;
    std::string name, card, amount, text, reason;
    char kind = 0;
    int one = 0, status = 0, first = 0, second = 0;
    const int count = Scan(request.line, "$F,%[^,],%c,%d,%d,%[^,],%[^,],%[^,], %d, %d,%s", name, kind, one, status,
                           card, amount, text, first, second, reason);
    if (count < 9 || kind != 'C' || one != 1) return DbAnswer("F", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("F", code);

    int32_t sum = 0;
    Scan(amount, "%ld", sum);
    UnitMessage accepted = ByteWriter{BlankUnitMessage(kTransactionType)}.U32(sum).Zeros(50).U8(first).U8(second).bytes;
    PutText(accepted, 14, card, 20);
    PutText(accepted, 34, text, 30);
    SendToUnit(track, status == kRejected ? CardRejection(card, amount, reason) : accepted);
    return DbAnswer("F");
}

std::string HandleTicket(const DbRequest& request) {
    constexpr char kSend = '0', kCancel = '1';
    std::string name;
    uint32_t ticket = 0;
    char action = 0;
    if (Scan(request.line, "$Ticket,%[^,],%lu,%c", name, ticket, action) < 3) return DbAnswer("Ticket", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("Ticket", track < 0 ? code : name + ",A");
    if (action == kSend) return SendNewTicket(request, name, ticket);
    if (action == kCancel) {
        LogTicket(request.line);
        SendTicketCancelToUnit(name, ticket);
    }
    return DbAnswer("Ticket");
}

std::string HandleResponseList(const DbRequest& request) {
    constexpr uint8_t kLinkRemoved = 5;
    const std::string word = "Response-List";
    std::string name, escaped;
    uint8_t index = 0, first = 0, second = 0;
    const int count =
        ScanWithRest(request.line, "$Response-List,%[^,],%d,%d,%d,%n", escaped, name, index, first, second);
    const std::string text = UnescapeField(escaped);
    if (count < 4 || text.size() > kOneLineTextLength) return DbAnswer(word, "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    if (const char* code = WhyNotServed(track)) return DbAnswer(word + "," + name, code);
    const uint8_t link = gTrackActivity[track].linkState;
    if (link < kLinkOnLine || link == kLinkRemoved) return DbAnswer(word, name + ",A");
    SendTicketListCommand(track, index, first, second, text);
    return DbAnswer(word);
}

std::string HandleListEntry(const DbRequest& request) {
    std::string name, text;
    uint8_t index = 0, first = 0, second = 0;
    if (ScanWithRest(request.line, "$List,%16[^,],%d,%d,%d,%n", text, name, index, first, second) < 4)
        return DbAnswer("LIST", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("List", code);
    return SendDbListEntryToUnit(track, index, first, second, UnescapeField(text)) ? DbAnswer("List")
                                                                                   : DbAnswer("LIST", "S");
}

// A job goes to the printer in pieces; each request says how many bytes came before it.
std::string HandleUnitPrint(const DbRequest& request) {
    constexpr int32_t kPieceSize = 255;
    std::string name, escaped;
    uint32_t job = 0;
    int32_t before = 0;
    const int count = ScanWithRest(request.line, "$ZPUPrint,%16[^,],%lu,%ld,%n", escaped, name, job, before);
    const std::string data = UnescapeField(escaped);
    if (count < 3 || before % kPieceSize != 0 || data.size() > kPieceSize) return DbAnswer("ZPUPrint", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("ZPUPrint", code);
    SendPrinterDataCommand(track, job, before / kPieceSize, data);
    return DbAnswer("ZPUPrint");
}

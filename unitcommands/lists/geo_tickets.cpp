// "$GeoTicket": a ticket made of places.
#include "base/byte_writer.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "integration/clients/fields.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/lists/requests.h"

namespace {

constexpr int kMostPoints = 20;
constexpr size_t kLabelLength = 8;

// Latitude*longitude*radius*label*kind, then up to four options that share the last byte.
bool AddPoint(ByteWriter& command, const std::string& text) {
    double latitude = -1, longitude = -1;
    std::string label;
    int radius = 0, kind = 0, options[4] = {};
    const int read = Scan(text, "%lf*%lf*%d*%8[^*]*%hd*%d*%hd*%hd*%hd", latitude, longitude, radius, label, kind,
                          options[0], options[1], options[2], options[3]);
    if (read < 5 || latitude < 0 || radius < 0 || kind < 0) return false;
    for (int& option : options) option = std::max(option, 0);
    label.resize(kLabelLength);
    command.U32(DmsToLatitude(latitude)).U32(DmsToLongitude(longitude)).U16(radius).Bytes(label).U8(kind);
    command.U8((options[0] & 7) | (options[1] & 3) << 3 | (options[2] & 3) << 5 | (options[3] & 1) << 7);
    return true;
}

ByteWriter TicketCommand(int32_t ticket) {
    return ByteWriter{BlankUnitMessage(kStopListType)}.U32(ticket);
}

// The text is ",count," and the points, each ended by ';'.
bool SendGeoTicketAddCommand(int track, int32_t ticket, std::string_view text) {
    int count = 0, used = 0;
    if (Scan(text, ",%hd,%n", count, used) != 1 || used == 0 || count < 1 || count > kMostPoints) return false;
    const std::vector<std::string> points = SplitFields(text.substr(used), ';');
    if (std::ssize(points) != count + 1) return false;
    ByteWriter command = TicketCommand(ticket).U8(count).U8(0);
    for (int i = 0; i < count; ++i)
        if (!AddPoint(command, points[i])) return false;
    SendToUnit(track, command.bytes);
    return true;
}

}  // namespace

std::string HandleGeoTicketMessage(std::string_view fields) {
    constexpr char kRefused[] = "$A,GeoTicket,S\r\n";
    std::string name;
    int32_t ticket = 0;
    char action = 0;
    int used = 0;
    if (Scan(fields, "%16[^,],%ld,%c%n", name, ticket, action, used) < 3) return kRefused;
    const int track = FindTrackByExactName(name, TrackKinds::Live);
    if (track < 0) return DbLine("$A,GeoTicket,%s,%ld,T,", name, ticket);
    if (gTrackActivity[track].linkState < kLinkOnLine) return DbLine("$A,GeoTicket,%s,%ld,A", name, ticket);

    if (action == 'A' && !SendGeoTicketAddCommand(track, ticket, fields.substr(used))) return kRefused;
    if (action == 'R') SendToUnit(track, TicketCommand(ticket).bytes);
    return "$A,GeoTicket,\r\n";
}

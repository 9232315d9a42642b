// The commands of a stand-in server's script.
#include "samples/standin/script.h"

#include <charconv>
#include <iomanip>
#include <sstream>

namespace {

std::optional<std::string> FromHex(const std::string& digits) {
    std::string bytes;
    for (size_t i = 0; i + 1 < digits.size(); i += 2) {
        uint8_t byte = 0;
        if (std::from_chars(&digits[i], &digits[i + 2], byte, 16).ptr != &digits[i + 2]) return {};
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

bool RunTrackCommand(StandInServer& server, const std::string& word, StandInTrack& track, std::istream& line,
                     uint32_t unixTime) {
    double latitude = 0, longitude = 0;
    int first = 0, second = 0;
    std::string text;
    if (word == "position" && line >> latitude >> longitude >> first >> second) {
        server.MoveTrack(track, FixAtDegrees(unixTime, latitude, longitude, first, second));
    } else if (word == "message" && line >> text && FromHex(text)) {
        server.SendUnitMessage(track, *FromHex(text));
    } else if (word == "event" && line >> first >> second) {
        line >> std::quoted(text);
        UnitFix fix = track.unit.fix;
        fix.time = unixTime;
        server.SendEvent(track, UnitEventReport(static_cast<uint8_t>(first), static_cast<uint8_t>(second), text, fix));
    } else if (word == "state" && line >> first) {
        server.SetLinkState(track, static_cast<uint8_t>(first));
    } else {
        return false;
    }
    return true;
}

}  // namespace

bool RunScriptCommand(StandInServer& server, const std::string& command, uint32_t unixTime) {
    std::istringstream line(command);
    std::string word, text;
    line >> word;
    if (word == "drop") {
        server.DropClients();
        return true;
    }
    if (word == "text" && std::getline(line >> std::ws, text)) {
        server.Broadcast(Packet(PacketType::TextCommand, ByteWriter().CString(text)));
        return true;
    }
    line >> std::quoted(text);
    StandInTrack* track = server.FindTrack(text);
    return track && RunTrackCommand(server, word, *track, line, unixTime);
}

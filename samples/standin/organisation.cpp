// Reads the description of an organisation.
#include "samples/standin/organisation.h"

#include <iomanip>
#include <sstream>

#include "base/files.h"

namespace {

bool ReadUser(std::istream& line, StandInOrganisation& organisation) {
    StandInUser& user = organisation.users.emplace_back();
    std::string role;
    line >> std::quoted(user.name) >> std::quoted(user.password) >> user.level >> role;
    user.administrator = role == "administrator";
    return user.administrator || role == "operator";
}

bool ReadTrack(std::istream& line, StandInOrganisation& organisation) {
    StandInTrack& track = organisation.tracks.emplace_back();
    track.unit.settings.model = (organisation.tracks.size() - 1) % 3;
    uint32_t rgb = 0;
    int symbol = 0;
    int linkState = 0;
    line >> std::quoted(track.name) >> std::hex >> rgb >> std::dec >> symbol >> track.truckType >> track.subTerritory >>
        linkState;
    track.colour = (rgb >> 16 & 0xFF) | (rgb & 0xFF00) | (rgb & 0xFF) << 16;
    track.symbol = static_cast<uint8_t>(symbol);
    track.linkState = static_cast<uint8_t>(linkState);
    return !line.fail();
}

bool ReadArea(std::istream& line, StandInOrganisation& organisation) {
    StandInArea& area = organisation.areas.emplace_back();
    return !(line >> area.subTerritory >> area.latitude >> area.longitude >> area.radius).fail();
}

bool ReadDestination(std::istream& line, StandInOrganisation& organisation) {
    StandInDestination& destination = organisation.destinations.emplace_back();
    return !(line >> std::quoted(destination.word) >> destination.latitude >> destination.longitude).fail();
}

bool ReadTrailer(std::istream& line, StandInOrganisation& organisation) {
    StandInTrailer& trailer = organisation.trailers.emplace_back();
    line >> trailer.id >> std::quoted(trailer.name) >> trailer.latitude >> trailer.longitude >> trailer.hooked;
    return !(line >> std::quoted(trailer.place)).fail();
}

bool ReadStop(std::istream& line, StandInBusLine& busLine) {
    StandInStop& stop = busLine.stops.emplace_back();
    return !(line >> stop.number >> std::quoted(stop.name) >> stop.latitude >> stop.longitude >> stop.hasSign).fail();
}

bool ReadBus(std::istream& line, StandInBusLine& busLine) {
    StandInBus& bus = busLine.buses.emplace_back();
    return !(line >> std::quoted(bus.name) >> bus.minutesLate).fail();
}

bool ReadLine(std::istream& line, StandInOrganisation& organisation) {
    std::string word;
    if (!(line >> word) || word.starts_with('#')) return true;
    if (word == "organisation") return !(line >> std::quoted(organisation.name)).fail();
    if (word == "switches") return !(line >> organisation.switches).fail();
    if (word == "user") return ReadUser(line, organisation);
    if (word == "trailer") return ReadTrailer(line, organisation);
    if (word == "lorry" && !organisation.tracks.empty()) return organisation.tracks.back().unit.isLorry = true;
    if (word == "line") return !(line >> organisation.busLine.name >> std::quoted(organisation.busLine.title)).fail();
    if (word == "stop") return ReadStop(line, organisation.busLine);
    if (word == "bus") return ReadBus(line, organisation.busLine);
    if (word == "area") return ReadArea(line, organisation);
    if (word == "destination") return ReadDestination(line, organisation);
    return word == "track" && ReadTrack(line, organisation);
}

}  // namespace

std::optional<StandInOrganisation> LoadOrganisation(const std::string& folder, std::string& error) {
    const std::string path = folder + "/organisation.txt";
    const auto lines = ReadTextLines(path);
    if (!lines) {
        error = "cannot read " + path;
        return {};
    }
    StandInOrganisation organisation;
    organisation.folder = folder;
    for (const std::string& text : *lines) {
        std::istringstream line(text);
        if (!ReadLine(line, organisation)) {
            error = path + ": cannot understand the line: " + text;
            return {};
        }
    }
    return organisation;
}

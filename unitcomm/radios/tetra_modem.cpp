// Tetra radio modems: unit messages as short data messages, in hexadecimal digits.
#include <utility>

#include "base/scan.h"
#include "model/track_tables.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"
#include "unitcomm/register.h"

namespace {

constexpr std::string_view kDataMark = "^2,1";

// The radio that the last header line named; 0 for none.
std::array<uint32_t, kPortCount> gSenders;

int FindTetraTrackByRadioId(uint32_t radio) {
    const auto found = std::ranges::find_if(gTracks, [radio](const TrackRecord& record) {
        return IsLinkedUnit(record) && record.linkType == kTetraLink && record.unitNumber == radio;
    });
    return found == gTracks.end() ? -1 : int(found - gTracks.begin());
}

void HandleLine(int port, const std::string& line) {
    uint32_t& sender = gSenders[port];
    if (line == "CONNECT" || line == "NO CARRIER") {
        sender = 0;
    } else if (line.size() > kDataMark.size() && line.ends_with(kDataMark)) {
        sender = 0;
        Scan(line, "%ld", sender);
    } else if (const auto message = FromHexDigits(line); message && sender != 0 && line.size() % 2 == 0) {
        DispatchUnitMessage(port, *message, FindTetraTrackByRadioId(sender));
    }
}

// One character too many is kept, to mark a line that is dropped.
void TakeByte(int port, std::string& line, char byte) {
    if (byte != '\r' && byte != '\n') {
        if (line.size() <= kLongestPortLine) line += byte;
    } else if (const std::string whole = std::exchange(line, {}); whole.size() <= kLongestPortLine) {
        HandleLine(port, whole);
    }
}

void HandleModemLine(int port) {
    ReadPortBytes(port, TakeByte);
}

bool SendModemDataCommand(int port, int track, UnitMessageView message) {
    uint32_t radio = 0;
    return Scan(gTracks[track].address, "%ld", radio) == 1 &&
           WritePortString(port, Format("AT@D%08lu%s,%s\r", radio, kDataMark, HexDigits(message))) > 0;
}

void StartTetraModem(int port) {
    gSenders[port] = 0;
    gPortLines[port].boundTrack = -1;
    SendModemCommand(port, "AT");
}

}  // namespace

void RegisterTetraModem() {
    PortDriverFor(kDeviceTetra) = {StartTetraModem, HandleModemLine};
    SetUnitCarrier(kDeviceTetra, SendModemDataCommand);
}

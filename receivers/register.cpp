// Which reader serves which kind of receiver.
#include "receivers/register.h"

#include "receivers/differential/base_station.h"
#include "receivers/readers.h"
#include "receivers/tsip.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"

namespace {

bool IsBaseStation(int port) {
    return !gBaseStation.name.empty() && port == FindMarkedSlot();
}

void StartTsipReceiver(int port) {
    StartTsipPort(port);
    if (IsBaseStation(port)) StartTsipBaseStation(port);  // the receiver has just been told to report as any other
}

// The base station needs no track. Otherwise the packets are dropped, not kept: they would be old by the time that a
// track is started.
void ReadTsipPort(int port) {
    if (IsBaseStation(port) || gPortLines[port].boundTrack >= 0)
        ReadTsipPackets(port);
    else
        PendingPortBytes(port) = {};
}

}  // namespace

void RegisterReceivers() {
    PortDriverFor(kDeviceNmea).read = ParseNmeaSentences;
    PortDriverFor(kDeviceTaip).read = ParseTaipSentences;
    PortDriverFor(kDeviceSony).read = ReadSonyRecords;
    PortDriverFor(kDeviceMagellan).read = ParseMagellanPackets;
    PortDriverFor(kDeviceTsip) = {StartTsipReceiver, ReadTsipPort};
    RegisterGpsControl();
    RegisterBaseStation();
}

// The unit links' rows in the program's tables.
#include "unitcomm/register.h"

#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/ports/port_monitor.h"
#include "unitcomm/radios/ktz_modem.h"
#include "unitcomm/radios/modem_line.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

constexpr uint16_t kSubClientPort = 21954;

}  // namespace

void RegisterUnitComm() {
    // Of two stations that count alike, each would take the acknowledgement of the other's text for its own.
    gUnitMessageNumber = uint8_t(CurrentUnixTime());

    SetMessageHandler(kMsgOpenLocalSocket, [](WPARAM, LPARAM) { OpenTcpSocketForPort(kSubClientPort); });
    SetMessageHandler(kMsgDisableAutoAnswer, [](WPARAM port, LPARAM) { DisableModemAutoAnswer(int(port)); });

    SetCommandBlock(kCmdPortMonitorBlock, OpenPortMonitor);

    RegisterLineReaders();
    RegisterModemDrivers();
    RegisterGsmModems();
    RegisterMap27();
    RegisterTetraModem();
    RegisterUnitCarriers();
    RegisterPortSetupDialogs();
    RegisterDialog("KTZMODEMSTP", KtzModemSetupDialogProc);
}

// The unit links' rows in the program's tables.
#include "unitcomm/register.h"

#include "model/steps.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/table.h"
#include "unitcomm/radios/ktz_modem.h"
#include "unitcomm/radios/modem_line.h"

void RegisterUnitComm() {
    SetStep(LoadStep::PortLines, LoadPortSetup);
    SetStep(StartStep::LoadNetwork, LoadWinsock);
    SetStep(StartStep::OpenSerialPorts, OpenAllPorts);
    SetStep(TickStep::PollSerialPorts, PollSerialPorts);
    SetStep(ShutdownStep::CloseSerialPorts, CloseAllPorts);
    SetStep(ShutdownStep::CloseNetwork, CloseNetwork);
    SetMessageHandler(kMsgDisableAutoAnswer, [](WPARAM port, LPARAM) { DisableModemAutoAnswer(int(port)); });

    RegisterLineReaders();
    RegisterModemDrivers();
    RegisterReceivers();
    RegisterBaseStation();
    RegisterGsmModems();
    RegisterMap27();
    RegisterTetraModem();
    RegisterSatelliteWindows();
    RegisterUnitCarriers();
    RegisterPortSetupDialogs();
    RegisterDialog("KTZMODEMSTP", KtzModemSetupDialogProc);
}

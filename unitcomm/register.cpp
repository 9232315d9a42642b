// The unit links' rows in the program's tables.
#include "unitcomm/register.h"

#include "platform/dialog.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/mainwindow/steps.h"
#include "unitcomm/modem_line.h"
#include "unitcomm/port_io.h"
#include "unitcomm/port_poll.h"
#include "unitcomm/port_table.h"
#include "unitcomm/port_windows.h"
#include "unitcomm/socket_layer.h"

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
    RegisterUnitCarriers();
    RegisterPortSetupDialogs();
    RegisterDialog("INMARSAT", InMarSatDialogProc);
}

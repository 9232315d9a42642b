// Where the server of the database clients hangs in the program.
#include "integration/register_clients.h"

#include "gateway/login_steps.h"
#include "integration/db_log.h"
#include "integration/db_server.h"
#include "platform/dialog.h"
#include "shell/mainwindow/mainwindow.h"

void RegisterDbClients() {
    SetStep(SettingsStep::OpenDbListener, OpenDbListenSocket);
    SetStep(EndLoginStep::CloseDbClients, CloseDbClients);
    SetStep(ShutdownStep::CloseDbClients, CloseDbClientsAtExit);
    SetMessageHandler(kMsgDbClientAccept,
                      [](WPARAM socket, LPARAM event) { AcceptDbClient(SOCKET(socket), WSAGETSELECTEVENT(event)); });
    SetMessageHandler(kMsgDbClientData,
                      [](WPARAM socket, LPARAM event) { ReadDbClientData(SOCKET(socket), WSAGETSELECTEVENT(event)); });
    RegisterDialog("DBLOGINDEBUG", DbLogDebugDialogProc);
}

// The rows of the database clients and the plug-ins in the program's tables.
#include "integration/register.h"

#include "gateway/login_steps.h"
#include "integration/db_log.h"
#include "integration/db_server.h"
#include "platform/dialog.h"
#include "shell/mainwindow/mainwindow.h"

void RegisterIntegration() {
    RegisterPlugins();

    SetStep(SettingsStep::OpenDbListener, OpenDbListenSocket);
    SetStep(EndLoginStep::CloseDbClients, CloseDbClients);
    SetStep(ShutdownStep::CloseDbClients, CloseDbClientsAtExit);
    SetMessageHandler(kMsgDbClientAccept,
                      [](WPARAM socket, LPARAM event) { AcceptDbClient(SOCKET(socket), WSAGETSELECTEVENT(event)); });
    SetMessageHandler(kMsgDbClientData,
                      [](WPARAM socket, LPARAM event) { ReadDbClientData(SOCKET(socket), WSAGETSELECTEVENT(event)); });
    RegisterDialog("DBLOGINDEBUG", DbLogDebugDialogProc);
}

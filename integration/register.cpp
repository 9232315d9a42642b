// The rows of the database clients in the program's tables.
#include "integration/register.h"

#include "gateway/server_files.h"
#include "integration/clients/log.h"
#include "integration/clients/reports.h"
#include "integration/clients/server.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"

void RegisterIntegration() {
    SetServerFileReader("Validips", TakeValidIps);
    SetStep(LinkDownStep::CloseDbClients, CloseDbClients);
    WhenTrackRenamed(FollowRenamedTrack);
    SetMessageHandler(kMsgDbClientAccept,
                      [](WPARAM socket, LPARAM event) { AcceptDbClient(SOCKET(socket), WSAGETSELECTEVENT(event)); });
    SetMessageHandler(kMsgDbClientData,
                      [](WPARAM socket, LPARAM event) { ReadDbClientData(SOCKET(socket), WSAGETSELECTEVENT(event)); });
    RegisterDialog("DBLOGINDEBUG", DbLogDebugDialogProc);
    RegisterQueryDialog();
}

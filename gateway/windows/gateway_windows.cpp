// Registers the gateway's windows, and closes them with the log-in.
#include "gateway/windows/gateway_windows.h"

#include "gateway/register.h"
#include "platform/dialog.h"

// The talk window stays: what it shows may not have been read yet.
void CloseGatewayWindows() {
    for (const char* name : {"RENAMETRACKNAME", "ASSOCIATETRACKNAME"}) DestroyWindow(FindDialog(name));
    for (const char* name : {"USERTLBS", "ACCOUNTS", "NEWPASSWORD", "VALIDIPS", "BROADCASTMESSAGE", "CDPDCTL"})
        EndDialog(FindDialog(name), IDCANCEL);
}

void RegisterGatewayWindows() {
    RegisterAccountWindows();
    RegisterAddressWindows();
    RegisterTalkWindows();
}

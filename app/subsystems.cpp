// The one list of what the program is made of.
#include "app/subsystems.h"

#include "gateway/register.h"
#include "shell/register.h"
#include "shell/register_tools.h"
#include "tracks/register.h"

void RegisterSubsystems() {
    RegisterShell();
    RegisterShellTools();
    RegisterTracks();
    RegisterGateway();
}

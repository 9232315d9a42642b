// The one list of what the program is made of.
#include "app/subsystems.h"

#include "alerts/register.h"
#include "gateway/register.h"
#include "mapobjects/register.h"
#include "requests/register.h"
#include "routes/register.h"
#include "shell/register.h"
#include "tracks/register.h"
#include "unitcomm/register.h"
#include "unitcommands/register.h"
#include "unitreports/register.h"

void RegisterSubsystems() {
    RegisterShell();
    RegisterMapObjects();
    RegisterUnitComm();
    RegisterUnitReports();
    RegisterUnitCommands();
    RegisterAlerts();
    RegisterRoutes();
    RegisterIntegration();
    RegisterGateway();
    RegisterTracks();
}

// The one list of what the program is made of.
#include "app/subsystems.h"

#include "alerts/register.h"
#include "app/register.h"
#include "gateway/register.h"
#include "integration/register.h"
#include "mapobjects/register.h"
#include "receivers/register.h"
#include "requests/register.h"
#include "routes/register.h"
#include "search/register.h"
#include "shell/register.h"
#include "tracks/register.h"
#include "unitcomm/register.h"
#include "unitcommands/register.h"
#include "unitreports/register.h"

void RegisterSubsystems() {
    RegisterShell();
    RegisterGateway();
    RegisterMapObjects();
    RegisterIntegration();
    RegisterUnitComm();
    RegisterAlerts();
    RegisterTracks();
    RegisterSearch();
    RegisterReceivers();
    RegisterUnitCommands();
    RegisterRoutes();
    RegisterUnitReports();
    RegisterRequests();
    RegisterApp();
}

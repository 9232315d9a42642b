// The one list of what the program is made of.
#include "app/subsystems.h"

#include "alerts/register.h"
#include "gateway/register.h"
#include "integration/plugin_host.h"
#include "integration/register_clients.h"
#include "mapengine/register.h"
#include "mapobjects/address_dialog.h"
#include "mapobjects/landmarks.h"
#include "mapobjects/register_places.h"
#include "shell/register.h"
#include "shell/register_tools.h"
#include "tracks/register.h"
#include "tracks/register_panels.h"
#include "tracks/track_action.h"
#include "unitcomm/register.h"
#include "unitreports/link_reports.h"
#include "unitreports/unit_event.h"

void RegisterSubsystems() {
    RegisterShell();
    RegisterShellTools();
    RegisterMapEngine();
    RegisterPlaces();
    RegisterAddressDialogs();
    RegisterLandmarks();
    RegisterTracks();
    RegisterTrackActionWindows();
    RegisterUnitComm();
    RegisterLinkReports();
    RegisterUnitEvents();
    RegisterTrackPanels();
    RegisterAlerts();
    RegisterDbClients();
    RegisterGateway();
    RegisterPlugins();
}

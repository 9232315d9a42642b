// The map engine's rows in the program's tables.
#include "mapengine/register.h"

#include "gateway/login_steps.h"
#include "gateway/packets.h"
#include "mapengine/draw/symbollibrary.h"
#include "mapengine/overlays.h"
#include "mapengine/referencemap.h"
#include "mapengine/streetmarkers.h"
#include "platform/dialog.h"
#include "shell/mainwindow/commands.h"
#include "shell/mainwindow/steps.h"

void RegisterMapEngine() {
    SetStep(LoadStep::RoadShields, LoadRoadShields);
    SetStep(ShutdownStep::FreeRoadShields, FreeRoadShields);
    SetStep(LoadStep::SymbolLibraries, LoadPictureLibraries);
    SetStep(ShutdownStep::FreeSymbolLibraries, FreePictureLibraries);

    SetCommand(kCmdReferenceMap, ToggleReferenceMap);
    RegisterDialog("REFMAPSCALE", ReferenceMapSettingsDlgProc);

    SetGatewayPacketHandler(PacketType::OverlayPolygon,
                            [](std::string_view packet) { DrawProjectedPolygon(AsBytes(packet)); });
    SetGatewayPacketHandler(PacketType::OverlayMarkers,
                            [](std::string_view packet) { DrawOverlayMarkers(AsBytes(packet)); });
    SetStep(EndLoginStep::FreeOverlays, FreeOverlayObjects);
    SetStep(TimerStep::BlinkOverlays, RedrawPendingOverlays);
}

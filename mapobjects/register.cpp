// The map objects' rows in the program's tables.
#include "mapobjects/register.h"

#include "gateway/packets.h"
#include "mapobjects/places/labels.h"
#include "mapobjects/places/location_text.h"
#include "model/lifetime.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/paint_layers.h"

void RegisterMapObjects() {
    RegisterOverlays();
    RegisterLandmarks();
    RegisterObjectDocument();
    RegisterObjectMerge();
    RegisterNamedPoints();
    RegisterStops();
    RegisterIcons();
    RegisterShapes();
    RegisterTextLabels();
    RegisterObjectTables();
    RegisterCityRenaming();
    RegisterLegendEditor();

    SetGatewayPacketHandler(PacketType::PlaceOfPoint, HandlePlaceAnswer);

    SetPaintLayer(Layer::PlaceTags, [](HDC dc, const RECT&) { DrawPlaceTags(dc); });
    RegisterDialog("NEWTAG", NewTagDialogProc);
    SetCommand(kCmdDeleteTag, DeleteTagAt);

    SetPaintLayer(Layer::StreetSigns, [](HDC dc, const RECT&) { DrawSignText(dc); });
    SetCommand(kCmdAddStreetSign, ShowStreetSignAtPoint);
    SetCommand(kCmdDeleteStreetSigns, [] { DeleteStreetSigns(); });
    SetCommand(kCmdZoomToSigns, ZoomToItemExtent);
    WhenOperatorChanges(EnableSignLayerSwitch);
    RegisterBaseMapLayers();
    RegisterStatusLine();
}

// What explains the buttons of the tool bar.
#include <algorithm>
#include <utility>

#include "model/language.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/notes.h"
#include "shell/ui/port_lamps.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"

namespace {

struct ButtonHelp {
    int button;
    int text;
};

constexpr ButtonHelp kToolBarHelp[] = {
    {kToolZoomIn, 958},
    {kToolZoomOut, 959},
    {kToolZoomArea, 960},
    {kToolZoomToSigns, 961},
    {kToolCentreMap, 962},
    {kToolStreetNames, 963},
    {kToolStreetSigns, 964},
    {kToolPlaceTags, 965},
    {kToolOverlays, 966},
    {kToolPinFollow, 1178},
    {kToolAddSign, 967},
    {kToolRemoveSign, 968},
    {kToolAddIcon, 969},
    {kToolRemoveIcon, 970},
    {kToolAddShape, 971},
    {kToolRemoveShape, 972},
    {kToolAddText, 973},
    {kToolRemoveText, 974},
    {kToolReferenceMap, 975},
    {kToolRaster, 976},
    {kScaleList, 986},
    {kToolTrackInfo, 1261},
    {kToolReports, 1191},
    {kToolLocations, 1169},
    {405, 1298},
    {kToolAreas, 1170},
    {kToolTrailers, 1302},
    {kToolFindTrack, 1303},
    {409, 1309},
    {412, 1317},
    {kToolZpuConfig, 1316},
    {kToolPirandel, 1318},
    {kToolFileToServer, 1320},
    {kToolVimbrel, 1321},
    {kToolUkor, 1323},
    {kToolWiFiConfig, 1324},
    {kToolFetchHistory, 1325},
    {kToolFileDownload, 1326},
};

// For the buttons that have no text in the string table.
constexpr std::pair<int, const char*> kButtonNames[] = {
    {kToolMeasure, "Measure a distance..."},
    {kTransmitLamp, "Sending on this port"},
    {kReceiveLamp, "Receiving on this port"},
    {kScaleBar, "Drag to change the scale"},
    {kToolStretchList, "Vehicle list without its filters"},
    {kToolListScrollBar, "Scroll bar of the vehicle list"},
    {kToolClientTree, "Send the vehicles to the plug-ins"},
};

}  // namespace

std::string ToolButtonHelp(int id) {
    if (const auto row = std::ranges::find(kToolBarHelp, id, &ButtonHelp::button); row != std::end(kToolBarHelp))
        return LoadResString(row->text);
    const auto row = std::ranges::find(kButtonNames, id, &std::pair<int, const char*>::first);
    return row == std::end(kButtonNames) ? "" : Translate(row->second);
}

void ShowHelpFor(HWND control, const std::string& text) {
    static HWND explained;
    if (std::exchange(explained, control) == control && gPostItWindow) return;
    DestroyPostIt();
    if (!text.empty()) ShowPostItMessage(text, control);
}

void ShowControlHelp(HWND control) {
    ShowHelpFor(control, ToolButtonHelp(GetDlgCtrlID(control)));
}

// The shell's rows in the program's tables.
#include "shell/register.h"

#include "model/options.h"
#include "model/steps.h"
#include "routes/lines/stop_window.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/notes.h"
#include "shell/view/mouse_tools.h"

namespace {

void DestroyNotes() {
    DestroyPostIt();
    DestroyTrackSpeedWindow();
    DestroyRFTooltip();
}

// The time that a vehicle has stood grows in its label without any report.
void RepaintEveryMinute() {
    constexpr uint8_t kStopTimeLabel = 0x10;
    constexpr DWORD kMinute = 60'000;
    static DWORD lastRepaint;
    if (!(gTrackLabelItems[0] & kStopTimeLabel) || GetTickCount() - lastRepaint < kMinute) return;
    lastRepaint = GetTickCount();
    RedrawTracks();
}

void PaintMouseTool(HDC dc, const RECT&) {
    if (gMouseTool) gMouseTool(gMainWindow, WM_PAINT, HandleNumber(dc), 0);
}

}  // namespace

void RegisterShell() {
    RegisterAboutDialogs();
    RegisterViewCommands();
    RegisterViewDialogs();
    RegisterRasterDialog();
    RegisterBaseMapLayers();
    RegisterUnitActions();
    RegisterReferenceMap();
    RegisterCapture();
    RegisterFileChoosers();
    RegisterOptionDialogs();
    RegisterMapListDialogs();
    RegisterUsers();

    SetPaintLayer(Layer::MouseTool, PaintMouseTool);
    SetStep(StartStep::CreateTooltip, [] { CreateRFTooltip(gMainWindow); });
    SetStep(TickStep::RepaintEveryMinute, RepaintEveryMinute);
    SetStep(SecondStep::CloseTrackSpeedWindow, DestroyTrackSpeedWindow);
    SetStep(ClickStep::ShowStop, ShowStopInfo);
    SetStep(MenuStep::ShowStop, ShowStopInfo);
    SetStep(ShutdownStep::DestroyNotes, DestroyNotes);
}

// The shell's rows in the program's tables.
#include "shell/register.h"

#include "model/login_steps.h"
#include "model/options.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/notes.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/windows/operator_windows.h"

namespace {

void PaintMouseTool(HDC dc, const RECT&) {
    if (gMouseTool) gMouseTool(gMainWindow, WM_PAINT, HandleNumber(dc), 0);
}

}  // namespace

void DestroyNotes() {
    DestroyPostIt();
    DestroyTrackSpeedWindow();
    DestroyRFTooltip();
}

void RepaintEveryMinute() {
    constexpr uint8_t kStopTimeLabel = 0x10;
    constexpr DWORD kMinute = 60'000;
    static DWORD lastRepaint;
    if (!(gTrackLabelItems[0] & kStopTimeLabel) || GetTickCount() - lastRepaint < kMinute) return;
    lastRepaint = GetTickCount();
    RedrawTracks();
}

void RegisterShell() {
    RegisterAboutDialogs();
    RegisterViewCommands();
    RegisterViewDialogs();
    RegisterRasterDialog();
    RegisterReferenceMap();
    RegisterCapture();
    RegisterFileChoosers();
    RegisterMapListDialogs();
    RegisterNewNames();

    SetPaintLayer(Layer::MouseTool, PaintMouseTool);
    SetStep(EndLoginStep::CloseWindows, CloseWindowsOfOperator);
}

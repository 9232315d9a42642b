// Closes what an operator leaves open.
#include "shell/windows/operator_windows.h"

#include "platform/dialog.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"

namespace {

constexpr char kStays[] = "StaysForNextOperator";

// A box that only tells something may not have been read either. Nobody else may answer a question.
bool IsNotice(HWND window) {
    return GetDlgItem(window, kMessageBoxText) && !GetDlgItem(window, IDNO) && !GetDlgItem(window, IDCANCEL);
}

}  // namespace

void KeepForNextOperator(HWND window) {
    SetProp(window, kStays, true);
}

void CloseWindowsOfOperator() {
    EndZoomTool();  // or any other
    DestroyWindow(gReferenceWindow);
    for (const HWND window : TopLevelWindows())
        // Plug-ins see to their own windows, which are no dialogs.
        if (!GetProp(window, kStays) && !IsNotice(window) && EndDialog(window, -1)) DestroyWindow(window);
}

// PORTMON: shows what arrives on a port, saves it to a file, and sends typed lines.
#include "unitcomm/ports/port_monitor.h"
#include "base/scan.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTextField = 199, kTrafficLog = 221, kSendButton = 265, kSaveButton = 1099, kStopSavingButton = 1100;
constexpr int kCaptureFiles = 1045;
constexpr char kEndOfFrame = '\xFE';

struct Monitor {
    HWND window = nullptr;
    File capture;
};
std::array<Monitor, kPortCount> gMonitors;

void CaptureInto(Monitor& monitor, File file) {
    monitor.capture = std::move(file);
    EnableDlgItem(monitor.window, kSaveButton, !monitor.capture);
    EnableDlgItem(monitor.window, kStopSavingButton, bool(monitor.capture));
}

void StartCapture(HWND dialog, int port) {
    const std::string path = ChooseFileToSave(dialog, kCaptureFiles, Format("Com%dlog.smp", port + 1));
    if (path.empty() || !IsWindow(dialog)) return;
    CaptureInto(gMonitors[port], File(path, FileMode::Create));
    if (!gMonitors[port].capture) MessageBox(dialog, Translate("The file could not be created."), "", MB_ICONWARNING);
}

INT_PTR PortMonitorDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        SetWindowText(dialog, GetWindowText(dialog) + Format(" Com %d", lParam + 1));
        gMonitors[lParam].window = dialog;
        CaptureInto(gMonitors[lParam], {});
        return TRUE;
    }
    const int port = int(GetWindowLong(dialog, DWL_USER));
    if (message == WM_DESTROY) gMonitors[port] = {};
    if (message != WM_COMMAND) return FALSE;
    switch (LOWORD(wParam)) {
        case kSendButton: WritePortString(port, GetDlgItemText(dialog, kTextField) + '\r'); break;
        case kSaveButton: StartCapture(dialog, port); break;
        case kStopSavingButton: CaptureInto(gMonitors[port], {}); break;
        case IDCANCEL: DestroyWindow(dialog); break;
    }
    return TRUE;
}

// Each frame gets a line; other bytes that are no text show as dots.
std::string Readable(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        if (byte == kEndOfFrame || byte == '\0' || byte == '\n')
            text += "\r\n";
        else if (byte != '\r')
            text += byte >= ' ' && byte <= '~' ? byte : '.';
    }
    return text;
}

}  // namespace

// It belongs to the main window, so that it outlives the set-up dialog.
void OpenPortMonitor(int port) {
    if (!gMonitors[port].window) CreateDialogParam("PORTMON", gMainWindow, PortMonitorDlgProc, port);
    SetActiveWindow(gMonitors[port].window);
}

void EchoToPortMonitor(int port, std::string_view bytes) {
    Monitor& monitor = gMonitors[port];
    if (!monitor.window) return;
    if (monitor.capture && !monitor.capture.Write(bytes)) CaptureInto(monitor, {});
    AppendLogLine(GetDlgItem(monitor.window, kTrafficLog), Readable(bytes));
}

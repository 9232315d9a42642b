// Starts the toolkit.
#include <QApplication>
#include <QSessionManager>
#include <clocale>

#include "platform/widgets/look.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

void AskBeforeSessionEnds(QSessionManager& session) {
    for (const HWND window : TopLevelWindows())
        if (!SendMessage(window, WM_QUERYENDSESSION)) return session.cancel();
}

// Without a screen the toolkit remarks on everything that only a window manager could do.
void HushWithoutScreen(QtMsgType type, const QMessageLogContext&, const QString& text) {
    if (type != QtWarningMsg || !(text.startsWith("This plugin does not support") || text.contains("XDG_RUNTIME_DIR")))
        fprintf(stderr, "%s\n", qPrintable(text));
}

}  // namespace

void InitPlatform() {
    if (qApp) return;
    // Windows are placed and the pointer is moved by the program, which Wayland does not allow; X11 is there too.
    if (qEnvironmentVariableIsSet("DISPLAY")) setenv("QT_QPA_PLATFORM", "xcb", 0);
    qInstallMessageHandler(HushWithoutScreen);

    static int count = 1;
    static char* arguments[] = {program_invocation_short_name, nullptr};
    new QApplication(count, arguments);  // lives as long as the process
    std::setlocale(LC_ALL, "C");
    QApplication::setQuitOnLastWindowClosed(false);
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, AskBeforeSessionEnds);

    ApplyLook();
    WatchPasting();
    WatchInput();  // sees the events first

    const HCURSOR arrow = LoadCursor(IDC_ARROW);
    AddClass({kDialogClass, DialogWindowProc, CS_DBLCLKS, arrow});
    AddClass({"BUTTON", ButtonProc, 0, arrow});
    AddClass({"STATIC", StaticProc, 0, arrow});
    AddClass({"LISTBOX", ListBoxProc, CS_DBLCLKS, arrow});
    AddClass({"COMBOBOX", ComboBoxProc, 0, arrow});
    AddClass({.name = "EDIT", .procedure = EditProc, .style = CS_DBLCLKS, .makeWidget = MakeEdit});
    AddClass({.name = PROGRESS_CLASS, .procedure = ProgressProc, .makeWidget = MakeProgress});
    AddClass({.name = TRACKBAR_CLASS, .procedure = SliderProc, .makeWidget = MakeSlider});
    AddClass({.name = WC_TABCONTROL, .procedure = TabsProc, .makeWidget = MakeTabs});
    AddClass({.name = DATETIMEPICK_CLASS, .procedure = DateTimeProc, .makeWidget = MakeDateTime});
}

// The program's entry point. The folder it is started in is its data folder.
#include "app/startup.h"
#include "app/subsystems.h"
#include "platform/process.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/message_loop.h"

int main() {
    InitPlatform();
    RegisterSubsystems();
    if (!StartApplication()) return 0;
    PostOnTermination(gMainWindow, kMsgExitNow);
    const int exitCode = RunMessageLoop();
    StopApplication();
    return exitCode;
}

// The program's entry point. The folder it is started in is its data folder.
#include <random>

#include "app/startup.h"
#include "app/subsystems.h"
#include "platform/clipboard.h"
#include "platform/process.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/message_loop.h"
#include "unitcomm/messages/requests.h"

int main() {
    InitPlatform();
    // Units answer other stations too, and those count from the same number.
    gUnitMessageNumber = uint8_t(std::random_device()());
    RegisterSubsystems();
    if (!StartApplication()) return 0;
    PostOnTermination(gMainWindow, kMsgExitNow);
    const int exitCode = RunMessageLoop();
    StopApplication();
    LeaveClipboard();
    return exitCode;
}

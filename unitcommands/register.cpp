// The rows of the units' command windows in the program's tables.
#include "unitcommands/register.h"

#include "model/login_steps.h"
#include "unitcommands/unit_windows.h"

void RegisterUnitCommands() {
    SetStep(EndLoginStep::CloseUnitWindows, CloseAllUnitWindows);
    RegisterInputWindows();
    RegisterMessageOutWindow();
}

// The rows of the units' command windows in the program's tables.
#include "unitcommands/register.h"

void RegisterUnitCommands() {
    RegisterInputWindows();
}

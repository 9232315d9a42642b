// The rows of the program's highest floor in its tables.
#include "app/register.h"

#include "app/events.h"
#include "shell/main_window/commands.h"

void RegisterApp() {
    RegisterOptionDialogs();
    RegisterSettings();
    SetCommand(kCmdEditSelected, EditItemAtMark);
    RegisterUsers();
}

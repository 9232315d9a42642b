// The main window's own rows in the tables of commands, steps, layers and dialogs.
#include "shell/register.h"

void RegisterShell() {
    RegisterAboutDialogs();
    RegisterViewCommands();
    RegisterViewDialogs();
    RegisterRasterDialog();
    RegisterBaseMapLayers();
    RegisterUnitActions();
}

// The shell's tools: notes, mouse tools, copying and printing, file choosers, users and the option dialogs.
#pragma once

// Fills their rows in the tables of the main window and registers their dialogs.
void RegisterShellTools();

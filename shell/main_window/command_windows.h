// The commands that do nothing but open a window by the name of its template.
#pragma once

// Whether the command is one of them and a subsystem has registered that template.
bool HasCommandWindow(int command);

// Opens it; false when HasCommandWindow is.
bool OpenCommandWindow(int command);

// A replay's span as text, one line to a record.
#pragma once

#include "platform/types.h"

// Writes "<name>.txt" and opens it in the history viewer, else in the editor. Nothing happens before a span is chosen.
void ExportHistoryText(HWND owner, int track);

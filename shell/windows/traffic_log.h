// Traffic logs: edit controls that show what units, the gateway and clients send, line by line.
#pragma once

#include <string>

#include "platform/types.h"

// Adds the text, with the line breaks the caller put in it, to a log control (null: nothing).
// A text that begins with '\b' continues the last line. The log keeps 500 lines, follows its end
// unless the user has scrolled away, and stands still while its window's "Pause" box is checked.
void AppendLogLine(HWND log, const std::string& text);

// The log that shows this track's traffic at present, or null.
HWND TrackLogWindow(int track);

// While one of these lives, the lines for a log are gathered and shown together, which costs little more than one.
struct ScopedLogBatch {
    ScopedLogBatch();
    ScopedLogBatch(const ScopedLogBatch&) = delete;
    ~ScopedLogBatch();
};

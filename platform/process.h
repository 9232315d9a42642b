// Starting other programs, always with an argument list and never through a shell, and being told to end.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/types.h"

// `program` is a file, or a name without a slash that is looked for in the current folder and then along PATH.
// It runs on by itself, in the current folder. False when it could not be started.
bool StartProgram(TextArg program, const std::vector<std::string>& arguments = {});

// Shows an existing file in the desktop's program for its kind.
bool OpenDocument(TextArg path);

// Shows a text file in `editor` when that can be started, else as OpenDocument does. `failed` runs later, when the
// desktop has found no program either.
void OpenTextFile(TextArg path, TextArg editor, std::function<void()> failed);

// From now on SIGTERM, SIGINT and SIGHUP post the message and then WM_QUIT, so that no question waits for an answer.
// The same signal again ends the process at once.
void PostOnTermination(HWND window, UINT message);

// Makes the file when it is missing and keeps it from every other program for as long as the holder lives, a crash
// included. False when another has it; where there are no locks, everybody gets it.
class FileLock {
public:
    explicit FileLock(TextArg path);
    FileLock(const FileLock&) = delete;
    ~FileLock();

    explicit operator bool() const { return held_; }

private:
    int descriptor_ = -1;
    bool held_ = true;
};

// For tests: from now on nothing is started; what would have been is listed instead, the program first.
const std::vector<std::vector<std::string>>& RecordStartedPrograms();

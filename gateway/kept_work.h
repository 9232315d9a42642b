// A lost link pauses the operator's work: his vehicles, windows and orders stay, and go on when he is logged in again.
// Only what the server does not answer is kept here, to be sent once more. A log-out forgets it, and another user is
// told what was lost.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

struct KeptWork {
    std::string loss = {};  // what another user reads
    std::function<void()> repeat = [] {};
    uint32_t since = 0;  // filled by KeepUntilProven; in milliseconds, as GetTickCount
};

// For a change that the server does not answer: it is repeated after a lost link, unless that has lived on behind it
// for longer than a dead one would have. While the link is down it may be made too, and waits.
void KeepUntilProven(KeptWork work);
// The server has answered something that was sent behind all changes until then.
void NoteProven(uint32_t until);

// Whether a lost link has left any.
bool HasWorkToRepeat();
// The vehicles are in the list again, and their first positions have come under the names that the server knows.
void RepeatWork();

// Whether this log-in is that of the user whose link was lost, by whatever way he came back.
bool IsReturnAfterLoss();

// A line for each thing that the operator waits for, and for each text that he has written and not sent; filled by the
// floor of the windows.
inline std::function<std::vector<std::string>()> gUnfinishedWork = [] { return std::vector<std::string>(); };
inline std::function<std::vector<std::string>()> gUnsentTexts = gUnfinishedWork;

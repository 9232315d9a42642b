// A lost link pauses the operator's work: his vehicles, windows and orders stay, and go on when he is logged in again.
// Only what was on its way to the server is kept here, to be sent once more. A log-out forgets it, and another user is
// told what was lost.
#pragma once

#include <functional>
#include <string>
#include <vector>

struct KeptWork {
    std::string loss = {};                   // what another user reads
    std::function<void()> giveBack;
    std::string oldName = {}, newName = {};  // when it repeats the renaming of a vehicle
};

// When it can be given back: the server has announced its vehicles, or they are in the list.
enum class ReturnPoint { VehiclesKnown, VehiclesListed, Count };

// For a change that the server does not answer: it is repeated after a lost link, unless that has lived on behind it
// for longer than a dead one would have.
void KeepUntilProven(KeptWork work, ReturnPoint point = ReturnPoint::VehiclesKnown);
// The server has answered something that was sent behind all changes until then; in milliseconds, as GetTickCount.
void NoteProven(uint32_t until);

void GiveBackWork(ReturnPoint point);

// The renamings that the server has not heard, the latest first. It has taken one, and all before it, when it knows no
// vehicle of the old name.
std::vector<KeptWork> UnheardRenames(const std::function<bool(const std::string& name)>& isKnown);

// Whether this log-in is that of the user whose link was lost, by whatever way he came back.
bool IsReturnAfterLoss();

// A line for each thing that the operator waits for, or has begun to write; filled by the floor of the windows.
inline std::function<std::vector<std::string>()> gUnfinishedWork = [] { return std::vector<std::string>(); };

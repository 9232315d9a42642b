// What a lost link takes away and the same user finds again when he is logged in: by the names of the vehicles, for
// their numbers end with the log-in. A log-out forgets it. What cannot be given back is named to the operator.
//
//     SetStep(LinkLossStep::KeepOrders, [] { KeepForReturn({.vehicle = "Car1", .giveBack = [](int track) { ... }}); });
#pragma once

#include <functional>
#include <string>

struct KeptWork {
    std::string vehicle = {};                 // empty: it belongs to none, and is given back with -1
    std::string loss = {};                    // what the operator reads when there is nobody to give it to
    std::function<void(int track)> giveBack;  // on the gateway's track of that name
    std::string oldName = {}, newName = {};   // when it repeats the renaming of a vehicle
};

// When it can be given back: the server has announced its vehicles, or they are in the list.
enum class ReturnPoint { VehiclesKnown, VehiclesListed, Count };

// For the steps of a lost link. Things come back in the order in which they were kept.
void KeepForReturn(KeptWork work, ReturnPoint point = ReturnPoint::VehiclesKnown);

// For a change that the server does not answer: it is also kept, and so repeated, unless the link has lived on behind
// it for longer than a dead one would have.
void KeepUntilProven(KeptWork work, ReturnPoint point = ReturnPoint::VehiclesKnown);
// The server has answered something that was sent behind all changes until then; in milliseconds, as GetTickCount.
void NoteProven(uint32_t until);

void GiveBackWork(ReturnPoint point);

// Whether this log-in is that of the user whose link was lost, by whatever way he came back.
bool IsReturnAfterLoss();

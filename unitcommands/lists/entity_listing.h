// Two lists that a unit sends in pages: the regions and routes it holds, and the fixed messages its driver has sent.
#pragma once

#include <cstdint>
#include <string>

#include "model/unit_message.h"

// Into list 1134 of the track's window REGIONMENAGEMENT. Kind 0 asks for all.
void StartEntityListing(int track, uint8_t kind);

// A row of that list is the name with its kind in brackets. The kind is 0 when it tells none.
struct ListedEntity {
    uint8_t kind;
    std::string name;
};
ListedEntity EntityInRow(const std::string& row);

// Takes the entity of that name and kind off that list; without a name, all.
void RemoveFromEntityListing(int track, uint8_t kind, const std::string& name);

// Into the window MESSAGELIST. Page 0 brings those that follow.
void AskMessagePage(int track, uint8_t number);

// Shows in ZPUREGIONSTATUS what the unit holds of regions and routes.
void ShowRegionStatus(int track, const UnitMessageView& report);

// What dispatch tells the database clients, and what it notes of trips and of calls for support.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Answers to a client's numbered question about a point: the region there, and the place.
void SendUrMessage(int32_t number, int32_t latitude, int32_t longitude);
void SendRsnmMessage(int32_t number, int32_t latitude, int32_t longitude, int flag);  // 1: the region's display name

// The text of an entry of the message list.
void SendEntryInfo(int32_t number, int track);

// Adds the trip to "<line>.trp", unless that has it. The line's name is the stored one, not that in display order.
void AppendTripRecord(int track, const std::string& line, uint32_t trip, uint32_t time);

// "support.txt", whose lines are "word,telephone", was there at the log-in.
inline bool gSupportListLoaded = false;
void LoadSupportList();

// A driver calls for support: the operator is told whom to ring.
void TellSupportCall(int track, const std::string& word, uint32_t time);

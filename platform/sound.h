// Sounds: one ".wav" file at a time, and the system's beep.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/types.h"

enum : UINT { SND_ASYNC = 1, SND_NODEFAULT = 2, SND_LOOP = 8, SND_NOSTOP = 16 };

// Plays a file in place of the one that is playing, and never waits for its end. Null or an empty name only stops.
// A file that is missing gives false and a beep (none with SND_NODEFAULT), so that an alarm is still heard.
bool sndPlaySound(const char* file, UINT flags);
inline bool sndPlaySound(const std::string& file, UINT flags) {
    return sndPlaySound(file.c_str(), flags);
}

// The name of the file that is being played, else empty.
std::string SoundBeingPlayed();

bool MessageBeep(UINT kind = 0);

// Calls `unheard` from the message loop if this machine can play no sound.
void CheckSound(std::function<void()> unheard);

// What the program has asked for. Without a screen nothing is heard, and this is all that happens.
struct SoundLog {
    std::vector<std::string> played;  // the latest names as they were given, found or not, oldest first
    std::string looping;              // the name last asked for with SND_LOOP, until it is stopped or replaced
    int beeps = 0;                    // calls of MessageBeep
};
SoundLog& GetSoundLog();

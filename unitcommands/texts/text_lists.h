// The texts that drivers send, and the windows that list texts from files.
#pragma once

#include <cstdint>
#include <string>

// The file that gathers the messages which drivers send today.
std::string TodaysMessagesFile();

// Shows what a driver has written, and adds it to that file.
void TakeDriverText(int track, uint32_t time, const std::string& text);
void SoundDriverText(int beeps);

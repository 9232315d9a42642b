// The windows that list texts from files.
#pragma once

#include <cstdint>
#include <string>

// The file that gathers the messages which drivers send today.
std::string TodaysMessagesFile();

// What a driver has written is shown, and kept in that file.
void TakeDriverText(int track, uint32_t time, const std::string& text);
void SoundDriverText(int beeps);

// The windows that list texts from files.
#pragma once

#include <string>

// The file that gathers the messages which drivers send today.
std::string TodaysMessagesFile();

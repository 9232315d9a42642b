// What a short message that has arrived does.
#pragma once

#include <string_view>

// Gets the PDU in hexadecimal digits. One that is damaged, or whose sender is no unit of ours, is dropped.
void HandleSmsLine(int port, std::string_view line);

// Who has sent a short message.
#pragma once

#include <string_view>

// The unit with this telephone number, be it written in the local or the international form; -1 when there is none.
int FindTrackBySmsSender(std::string_view number);

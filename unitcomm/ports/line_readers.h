// The readers that turn the bytes of a port into unit messages: frames, and the text lines of two kinds of radio.
#pragma once

#include <string_view>

// Decodes one byte of a modem call that carries frames.
void FeedUnitFrameByte(int port, char byte);

// What an MPT1327 radio has said while something was awaited from it.
void TakeMptText(int port, std::string_view text);

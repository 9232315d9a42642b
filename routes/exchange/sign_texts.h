// What the signs on a bus show for its route.
#pragma once

#include <string>

// Sends the route's text of "frontSign.txt" and the pieces of "specialText.txt"; nothing when it has no text.
void BuildSignTexts(int track, const std::string& route);

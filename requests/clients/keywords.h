// The requests of the database clients: a dollar sign, a keyword, and fields between commas.
#pragma once

#include <string_view>
#include <vector>

#include "integration/clients/server.h"

// Hands the line to its keyword's handler and sends the answer.
void DispatchDbMessage(DbClientSlot& client, std::string_view line);

std::vector<std::string_view> DbKeywords();

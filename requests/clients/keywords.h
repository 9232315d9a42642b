// The requests of the database clients: a dollar sign, a keyword, and fields between commas.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "integration/clients/server.h"

constexpr std::string_view kDbLogOffLine = "$O,logoff\r\n";

struct DbRequest {
    DbClientSlot& client;
    std::string_view line;    // without its line end
    std::string_view fields;  // what follows the keyword and its comma
};

// Returns the answer: whole lines, or nothing. Most are "$A,<word>,<code>", where no code means done, S that the fields
// do not fit, T no such track, A that it is not active, N not found, L not logged in, P refused, X logged in already.
using DbHandler = std::string(const DbRequest& request);

// Hands the line to its keyword's handler and sends the answer.
void DispatchDbMessage(DbClientSlot& client, std::string_view line);

// Fills the row of a keyword that another folder serves.
void SetDbKeywordHandler(std::string_view keyword, DbHandler* handler);
std::vector<std::string_view> DbKeywords();

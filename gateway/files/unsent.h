// "unsent.txt": the files that were changed here and that the server has not confirmed yet. Its first line is
// "organisation,user", then comes one name to a line. The file alone holds this knowledge, so it outlives a crash.
#pragma once

#include <optional>
#include <string>
#include <vector>

bool IsUnsent(const std::string& name);
std::vector<std::string> UnsentFiles();
void AddUnsent(const std::vector<std::string>& names);
void RemoveUnsent(const std::vector<std::string>& names);
// The server has the file as it is here.
void ConfirmSent(const std::string& name);
void NoteSameAsOnServer(const std::string& name);

// This folder holds the server's copy of each of them, as it was when the change began, and the copy seen last of those
// that stay here between log-ins. Without one, the file was not there or that copy is not known.
constexpr char kBeforeFolder[] = "unsent/";
void NoteServerCopy(const std::string& name, const std::string& content);

// What was sent of such a file, until the server's copy is known again: its word may be lost with the line.
void NoteSent(const std::string& name, const std::string& content);
std::optional<std::string> SentCopy(const std::string& name);

// At the log-in of "organisation,user". Files that somebody else has left are put aside as "<name>.unsent", and the
// operator is told. What their owner has drawn comes back when he logs in here again. Returns what he has left himself.
std::vector<std::string> ClaimUnsentFiles(const std::string& owner);

// Removes the local copies at the end of a log-in, except those that the server does not have yet, and the texts of the
// inputs.
void DeleteServerFiles();

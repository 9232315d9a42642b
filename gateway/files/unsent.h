// "unsent.txt": the files that were changed here and that the server has not confirmed yet. Its first line is
// "organisation,user", then comes one name to a line. The file alone holds this knowledge, so it outlives a crash.
#pragma once

#include <optional>
#include <string>
#include <vector>

bool IsUnsent(const std::string& name);
void AddUnsent(const std::vector<std::string>& names);
// The server has the file as it is here.
void ConfirmSent(const std::string& name);
void NoteSameAsOnServer(const std::string& name);
bool WasSameAsOnServer(const std::string& name);  // when last heard of, also after the log-in

// This folder holds the server's copy of each of them, as it was when the change began, and the copy seen last of those
// that stay here between log-ins. Without one, the file was not there or that copy is not known.
constexpr char kBeforeFolder[] = "unsent/";
void NoteServerCopy(const std::string& name, const std::string& content);

// What was sent of such a file, until the server's copy is known again: its word may be lost with the line.
void NoteSent(const std::string& name, const std::string& content);
std::optional<std::string> SentCopy(const std::string& name);

// At log-in. Files that somebody else has left are put aside as "<name>.unsent", and the operator is told. What their
// owner has drawn comes back when he logs in here again.
void ClaimUnsentFiles(const std::string& organisation, const std::string& user);

// Once the log-in's files are there: sends what an earlier log-in of this user has left, if need be after asking.
void OfferFilesLeftUnsent(bool ask);

// After a log-out: tells the operator what the server did not get.
void ReportUnsentFiles();

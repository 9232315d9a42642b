// The files that the gateway server keeps for the organisation and for each user: fetched at log-in, read by their
// owners, sent back when they were changed here.
#pragma once

#include <string>

#include "gateway/files/merge.h"
#include "platform/types.h"

// Fills the row of a server file ("alerts.adb", "client.idb", ...; the rows are in files/server_file_table.cpp). The
// reader runs when the file has arrived in the data folder, when the server has no such file, and also when it has
// failed to come: see HasServerFileArrived.
using ServerFileReader = void (*)();
void SetServerFileReader(const std::string& name, ServerFileReader reader);

// For a file that several stations change: puts our change into the server's newer copy. See files/merge.h.
void SetServerFileMerger(const std::string& name, FileMerger merge);

// Button layouts have names of their own, so their reader is told which has come.
constexpr char kLayoutExtension[] = ".tlb";
void SetLayoutReader(void (*reader)(const std::string& name));

// Ask for a file; it arrives later, and its reader runs then. Nothing happens while nobody is logged in.
void RequestServerFile(const std::string& name);    // the organisation's
void RequestServerFileEx(const std::string& name);  // the user's own
void RequestTemperatureText();
void RequestEventManagement();
void RequestSavedMessages();
void RequestOrgAlertCircles();

// Whether the last part of the path names the file that is on its way from the server.
bool IsFileBeingFetched(const std::string& path);

// False while the file, or one that belongs with it, is awaited or has failed to come, and once the log-in has ended.
// What the data folder holds is then not what the server has: it is neither marked as changed nor sent, and a table
// with a heap file must stay closed. A file that has failed is asked for again and again; its reader runs when it
// comes.
bool HasServerFileArrived(const std::string& name);
// The same, and the operator is told when not. For whoever is about to change the file.
bool MayChangeServerFile(const std::string& name, HWND owner);

// For a list in which several operators may change their own lines: waits until the file is here as the server has it
// now. False when the log-in has ended meanwhile.
bool FetchAnew(const std::string& name);

// Whether the server is known to hold the file as it is here. While it does not hold a table so, its own copy may name
// any block of the heap file: none may be freed or overwritten, or an upload that is cut short would mix the two up.
bool IsSameAsOnServer(const std::string& name);

// Send a file of the data folder, as it is now, to the server. An empty server name stands for the file's own.
void QueueFileUploadAs(const std::string& name, const std::string& serverName);  // as the organisation's
void QueueFileUpload(const std::string& name);                                   // as the user's own
// Changed files as the table of them says, and those that belong together in their order.
void UploadChangedFiles(const std::vector<std::string>& names);

// To be called BEFORE a server file is written with a change of the operator's. Until the server has confirmed it,
// the file and those that belong with it are neither replaced nor deleted, not even after a crash, and the log-out
// offers to send them.
void MarkServerFileChanged(const std::string& name);
// The same for a window that has been open for a while. What another station has changed in the file since the window
// took this content from it is no change of the operator's.
void MarkServerFileEdited(const std::string& name, const std::string& shown);

// Asks, for each group of changed files, whether to send it to the server. Only the "No" of a log-out drops a change:
// before that it stays in force, and is asked about again; without an answer it waits for the next log-in. False when
// the operator would rather stay logged in.
bool SaveChangedFilesOnServer(bool atLogout = false);
// Once the log-in's files are there: sends what an earlier log-in of this user has left, if need be after asking.
void OfferFilesLeftUnsent(std::vector<std::string> names, bool ask);
// After a log-out: tells the operator what the server did not get.
void ReportUnsentFiles();

// 0 when the file holds at least one byte, else -1.
int FileIsNotEmpty(const std::string& name);

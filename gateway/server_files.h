// The files that the gateway server keeps for the organisation and for each user: fetched at log-in, read by their
// owners, sent back when they were changed here.
#pragma once

#include <string>

// Fills the row of a server file ("alerts.adb", "client.idb", ...; the rows are in server_file_table.cpp). The reader
// runs when the file has arrived in the data folder, and also when the server has no such file.
using ServerFileReader = void (*)();
void SetServerFileReader(const std::string& name, ServerFileReader reader);

// Ask for a file; it arrives later, and its reader runs then. Nothing happens while nobody is logged in.
void RequestServerFile(const std::string& name);    // the organisation's
void RequestServerFileEx(const std::string& name);  // the user's own
void RequestTemperatureText();
void RequestEventManagement();
void RequestSavedMessages();
void RequestOrgAlertCircles();

// Whether the last part of the path names the file that is on its way from the server.
bool IsFileBeingFetched(const std::string& path);

// Send a file of the data folder to the server. An empty server name stands for the file's own.
void QueueFileUploadAs(const std::string& name, const std::string& serverName);  // as the organisation's
void QueueFileUpload(const std::string& name);                                   // as the user's own

// To be called BEFORE a server file is written with a change of the operator's. Until the server has confirmed it,
// the file and those that belong with it are neither replaced nor deleted, not even after a crash, and the log-out
// offers to send them.
void MarkServerFileChanged(const std::string& name);

// Asks, for each group of changed files, whether to send it to the server.
void SaveChangedFilesOnServer();

// 0 when the file holds at least one byte, else -1.
int FileIsNotEmpty(const std::string& name);

// The two queues of files: those on their way from the server, and those on their way to it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "gateway/protocol.h"

// So long may nothing come of a file that was asked for, and no answer to one that was sent.
constexpr uint32_t kFetchTimeoutMs = 30000;

void FetchLoginFiles();
void TakeFetchedBlock(const FileBlock& block);
bool AreFetchesWaiting();
bool IsFileAskedFor(const std::string& name);
void FetchTick();
void ForgetFetches();

// Sends this content of a file that is kept on the server. `isWhole`: the file is then as it is here.
void SendFile(const std::string& name, uint8_t flags, const std::string& content, bool isWhole);
// Sends this content of any file, in the place of what is queued of it for the same name on the server.
void SendFileAs(const std::string& name, const std::string& serverName, uint8_t flags, std::string content);
bool IsFileBeingSent(const std::string& name);
bool IsLastStateBeingSent(const std::string& name);
void ReportNotStored(const std::string& name);
// The file is about to change: what is on its way now is not its last state.
void OutdateUpload(const std::string& name);
void HandleFileStored(std::string_view packet);
void UploadTick();
// Gives up a file about which the server stays silent.
void CheckUploadAnswer();
// At the end of a log-in. Files that "unsent.txt" does not name stay queued for the same user's next one.
void ForgetUploads();
std::vector<std::string> FilesBeingSent();
void DropUploads();  // it is another user's

// The two queues of files: those on their way from the server, and those on their way to it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// So long may nothing come of a file that was asked for.
constexpr uint32_t kFetchTimeoutMs = 30000;

void FetchLoginFiles();
void HandleFileBlock(std::string_view packet);
bool AreFetchesWaiting();
// Whether the file's reader has run in this log-in.
bool WasServerFileRead(const std::string& name);
void FetchTick();
void ForgetFetches();

// Queues a changed file as its row says.
void UploadChangedFile(const std::string& name);
// Whether the file's present content is queued or on its way.
bool IsUploadQueued(const std::string& name);
// The file is about to change: what is on its way now is not its last state.
void OutdateUpload(const std::string& name);
void HandleFileStored(std::string_view packet);
bool AreUploadsWaiting();
void UploadTick();
void ForgetUploads();

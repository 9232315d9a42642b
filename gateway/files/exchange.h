// Before a changed file is sent, the server's copy is fetched: another station may have changed it too. Then our change
// is put into the new copy, and where both have changed the same, the operator is asked.
#pragma once

#include <string>
#include <string_view>

#include "gateway/protocol.h"

// Takes up what others have changed in the file and those that belong to it, and sends our own change.
void ExchangeFile(const std::string& name, bool send = true);
// Another station has changed the file.
void RefreshServerFile(const std::string& name);

// Whether the file's present content is on its way to the server, or waits for its exchange.
bool IsUploadQueued(const std::string& name);
bool AreUploadsWaiting();
void HandleFileBlock(std::string_view packet);
// It may ask the operator.
void ExchangeTick();
void ForgetExchanges();
// What a crash has left half done.
void FinishExchange();

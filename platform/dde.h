// Dynamic data exchange: conversations between instances inside this process. A transaction is a plain call of the
// server's callback, so none can time out. Texts travel without their terminator.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/types.h"

using HCONV = struct ConversationHandle*;

constexpr UINT XTYP_CONNECT = 0x1062, XTYP_REQUEST = 0x20B0, XTYP_EXECUTE = 0x4050, XTYP_POKE = 0x4090;

struct DdeTransaction {
    UINT type = 0;
    std::string service, topic;
    std::string item;  // of a request or a poke
    std::string data;  // of an execute or a poke
};

// Nothing refuses the transaction. Any text accepts it, and is the data that a request asks for.
using DdeAnswer = std::optional<std::string>;
using DdeCallback = std::function<DdeAnswer(const DdeTransaction&)>;

// Returns the new instance, never 0. With an instance that is 0 or has ended, every call below fails.
DWORD DdeInitialize(DdeCallback callback);
// Also ends its services and its conversations.
bool DdeUninitialize(DWORD instance);

// Service names are compared without regard to letter case. To unregister the empty name is to unregister all.
constexpr UINT DNS_REGISTER = 1, DNS_UNREGISTER = 2;
bool DdeNameService(DWORD instance, TextArg service, UINT command);

// With the first instance that has registered the service and accepts the topic; null when there is none.
HCONV DdeConnect(DWORD instance, TextArg service, TextArg topic);
bool DdeDisconnect(HCONV conversation);
bool IsDdeConnected(HCONV conversation);

// Each fails when the server refuses, or when either side has ended the conversation.
DdeAnswer DdeRequest(HCONV conversation, TextArg item);
bool DdeExecute(HCONV conversation, TextArg command);
bool DdePoke(HCONV conversation, TextArg item, std::string_view data);

// The one instance of all conversations, as a client and as the server; 0 while there is none.
inline DWORD gDdeInstance = 0;

// A conversation of one poke. False when nobody takes it up.
bool PokeDdeItem(const std::string& service, const std::string& topic, const std::string& item,
                 const std::string& text);

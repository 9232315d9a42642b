// The instances with their services, and the conversations between them.
#include "platform/dde.h"

#include <map>
#include <set>
#include <utility>

#include "platform/internal/handle_table.h"
#include "platform/resources/script.h"

using namespace platform;

namespace {

struct Instance {
    DdeCallback callback;
    std::set<std::string, IgnoringCase> services;
};

struct Conversation {
    DWORD client, server;
    std::string service, topic;
};

std::map<DWORD, Instance> gInstances;
DWORD gLastInstance = 0;
HandleTable<HCONV, Conversation> gConversations;

DdeAnswer Call(const Conversation& conversation, UINT type, const std::string& item = {}, std::string_view data = {}) {
    const DdeCallback callback = gInstances.at(conversation.server).callback;  // a copy: it may end its own instance
    if (!callback) return std::nullopt;
    return callback({type, conversation.service, conversation.topic, item, std::string(data)});
}

DdeAnswer Transact(HCONV handle, UINT type, const std::string& item, std::string_view data) {
    return IsDdeConnected(handle) ? Call(*gConversations.Find(handle), type, item, data) : std::nullopt;
}

}  // namespace

DWORD DdeInitialize(DdeCallback callback) {
    gInstances[++gLastInstance].callback = std::move(callback);
    return gLastInstance;
}

bool DdeUninitialize(DWORD instance) {
    return gInstances.erase(instance) > 0;
}

bool DdeNameService(DWORD instance, TextArg service, UINT command) {
    if (!gInstances.contains(instance)) return false;
    auto& services = gInstances[instance].services;
    if (command == DNS_REGISTER)
        services.insert(service.chars);
    else if (*service.chars)
        services.erase(service.chars);
    else
        services.clear();
    return true;
}

HCONV DdeConnect(DWORD instance, TextArg service, TextArg topic) {
    if (!gInstances.contains(instance)) return nullptr;
    for (DWORD server = 1; server <= gLastInstance; ++server) {
        if (!gInstances.contains(server) || !gInstances[server].services.contains(service.chars)) continue;
        const Conversation conversation{instance, server, service.chars, topic.chars};
        if (Call(conversation, XTYP_CONNECT)) return gConversations.Add(std::make_shared<Conversation>(conversation));
    }
    return nullptr;
}

bool DdeDisconnect(HCONV conversation) {
    const bool connected = IsDdeConnected(conversation);
    gConversations.Remove(conversation);
    return connected;
}

bool IsDdeConnected(HCONV handle) {
    const auto conversation = gConversations.Find(handle);
    return conversation && gInstances.contains(conversation->client) && gInstances.contains(conversation->server);
}

DdeAnswer DdeRequest(HCONV conversation, TextArg item) {
    return Transact(conversation, XTYP_REQUEST, item.chars, {});
}

bool DdeExecute(HCONV conversation, TextArg command) {
    return Transact(conversation, XTYP_EXECUTE, {}, command.chars).has_value();
}

bool DdePoke(HCONV conversation, TextArg item, std::string_view data) {
    return Transact(conversation, XTYP_POKE, item.chars, data).has_value();
}

bool PokeDdeItem(const std::string& service, const std::string& topic, const std::string& item,
                 const std::string& text) {
    const HCONV conversation = DdeConnect(gDdeInstance, service, topic);
    DdePoke(conversation, item, text);
    DdeDisconnect(conversation);
    return conversation != nullptr;
}

// A DDE partner for tests.
#include "tests/support/dde.h"

#include <utility>

namespace {

template <class Transaction>
auto WithMap(DWORD instance, const std::string& topic, Transaction transaction) {
    const HCONV conversation = DdeConnect(instance, "KTZ-Map", topic);
    const auto result = transaction(conversation);
    DdeDisconnect(conversation);
    return result;
}

}  // namespace

DdePartner::DdePartner(const std::string& service)
    : instance_(DdeInitialize([this](const DdeTransaction& call) { return Serve(call); })) {
    DdeNameService(instance_, service, DNS_REGISTER);
}

DdePartner::~DdePartner() {
    DdeUninitialize(instance_);
}

DdeAnswer DdePartner::Serve(const DdeTransaction& call) {
    if (call.type == XTYP_CONNECT) return "";
    calls.push_back(call);
    if (refuses) return std::nullopt;
    if (answer) return answer(call);
    if (call.type != XTYP_REQUEST) return "";
    return answers.contains(call.item) ? DdeAnswer(answers[call.item]) : std::nullopt;
}

DdeAnswer DdePartner::Request(const std::string& topic, const std::string& item) const {
    return WithMap(instance_, topic, [&](HCONV map) { return DdeRequest(map, item); });
}

bool DdePartner::Execute(const std::string& topic, const std::string& command) const {
    return WithMap(instance_, topic, [&](HCONV map) { return DdeExecute(map, command); });
}

bool DdePartner::Poke(const std::string& topic, const std::string& item, std::string_view data) const {
    return WithMap(instance_, topic, [&](HCONV map) { return DdePoke(map, item, data); });
}

std::vector<std::string> DdePartner::TakeTexts() {
    std::vector<std::string> texts;
    for (const DdeTransaction& call : std::exchange(calls, {}))
        texts.push_back(call.item + (call.type == XTYP_POKE ? "=" : "") + call.data);
    return texts;
}

// Conversations between two instances.
#include "platform/dde.h"

#include <gtest/gtest.h>

#include "tests/support/dde.h"

namespace {

TEST(Dde, CarriesRequestsCommandsAndPokes) {
    DdePartner partner("Stock");
    partner.answers["Count"] = "7";
    const DWORD instance = DdeInitialize(nullptr);
    EXPECT_FALSE(DdeConnect(0, "Stock", "Parts"));
    EXPECT_FALSE(DdeConnect(instance, "Nobody", "Parts"));

    const HCONV conversation = DdeConnect(instance, "STOCK", "Parts");
    EXPECT_EQ(DdeRequest(conversation, "Count"), "7");
    EXPECT_EQ(DdeRequest(conversation, "Weight"), std::nullopt);
    EXPECT_TRUE(DdeExecute(conversation, "[Sort]"));
    EXPECT_TRUE(DdePoke(conversation, "Bytes", std::string("a\0b", 3)));
    EXPECT_EQ(partner.calls.back().topic, "Parts");
    EXPECT_EQ(partner.TakeTexts(), (std::vector<std::string>{"Count", "Weight", "[Sort]", {"Bytes=a\0b", 9}}));

    EXPECT_TRUE(DdeDisconnect(conversation));
    EXPECT_FALSE(DdeExecute(conversation, "[Sort]"));
    DdeUninitialize(instance);
}

TEST(Dde, AServerMayRefuseATopicAndEndInsideATransaction) {
    const DWORD client = DdeInitialize(nullptr);
    DWORD server = 0;
    server = DdeInitialize([&](const DdeTransaction& call) -> DdeAnswer {
        if (call.type == XTYP_EXECUTE) DdeUninitialize(server);
        return call.topic == "Open" ? DdeAnswer("") : std::nullopt;
    });
    DdeNameService(server, "Shop", DNS_REGISTER);
    EXPECT_FALSE(DdeConnect(client, "Shop", "Closed"));
    const HCONV conversation = DdeConnect(client, "Shop", "Open");

    DdeNameService(server, "", DNS_UNREGISTER);
    EXPECT_FALSE(DdeConnect(client, "Shop", "Open"));
    EXPECT_TRUE(DdeExecute(conversation, "[Quit]"));
    EXPECT_FALSE(IsDdeConnected(conversation));
    EXPECT_FALSE(DdePoke(conversation, "Item", "1"));
    DdeUninitialize(client);
}

}  // namespace

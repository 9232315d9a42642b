// The program with a database client, for tables of requests, their answers and what they make the program send.
#pragma once

#include <gtest/gtest.h>

#include "tests/support/db_client.h"
#include "tests/support/gateway.h"

using Lines = std::vector<std::string>;

// The sample town; the vehicles of SmallOrganisation, and "Idle", which nothing serves. The server takes the texts and
// the messages for units, and answers none of them.
class KeywordTest : public testing::Test {
protected:
    struct Exchange {
        std::string request;
        Lines answer;
        Lines sent = {};
    };

    KeywordTest();

    void Expect(const std::vector<Exchange>& exchanges);

    // What has reached the server since this was last asked: a command as its text, a text as "999 66:text", and a
    // unit's message as "Car1 190/12 05", which is its type, its length, and the bytes behind its head without the last
    // zeros. Among those 'abc' is a text and -- a run of zeros.
    Lines TakeSent();

    struct Folder {
        Folder();  // holds the town, and the probe as the plug-in "P"
    } folder;
    Lines sent;
    LoggedInProgram program;
    DbClient client;
};

// A fixture for what a unit's reports do. "Car1" reports through the gateway and answers nothing by itself; the
// operator has its traffic log open, and a database client and a plug-in listen.
#pragma once

#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"

using Texts = std::vector<std::string>;

// The head of a report, to write its fields behind.
ByteWriter Report(uint8_t type);
// The same bytes, with zeros up to that length.
UnitMessage Padded(const ByteWriter& report, size_t length);

// Whether all parts occur in the texts, in this order.
testing::AssertionResult HoldInOrder(const Texts& texts, const Texts& parts);

class ReportingUnit : public testing::Test {
protected:
    ReportingUnit();

    // Returns when the program has handled the report, and all that it has sent at once in return has arrived.
    void Send(UnitMessageView report);
    void Send(const ByteWriter& report) { Send(report.bytes); }
    // A terminal's text, at `fix`.
    void SendText(std::string_view text, uint16_t flags = 0);
    // The same wait, without a report.
    void Settle();

    TrackActivity& Activity() { return gTrackActivity[track]; }
    std::string Log();
    // Each gives what has come since it was last asked.
    Texts ClientLines() { return client->TakeLines(); }
    Texts PluginLines();
    std::vector<UnitMessage> Commands(uint8_t type);
    Texts GatewayTexts();  // text commands and texts for operators, with the bytes around them

    std::optional<LoggedInProgram> program;
    std::optional<DbClient> client;
    int track = -1;
    UnitFix fix;  // now, in the sample town

private:
    std::vector<UnitMessage> commands_;
    Texts packets_;
};

// Requests against their answers, and the packets that follow from them in a form that can be read.
#include "tests/support/keywords.h"

#include <utility>

#include "base/scan.h"
#include "gateway/services.h"
#include "model/track_tables.h"
#include "samples/mapwriter/map_writer.h"
#include "tests/support/plugins.h"

namespace {

constexpr char kEndMark[] = "end of the test's packets";

std::string Spelled(std::string_view bytes) {
    std::string text;
    bytes = bytes.substr(0, bytes.find_last_not_of('\0') + 1);
    while (!bytes.empty()) {
        const size_t zeros = bytes.find_first_not_of('\0');
        const size_t letters = std::ranges::find_if(bytes, [](char c) { return c < ' ' || c > '~'; }) - bytes.begin();
        text += zeros >= 4     ? " --"
                : letters >= 3 ? Format(" '%s'", bytes.substr(0, letters))
                               : Format(" %02X", uint8_t(bytes[0]));
        bytes.remove_prefix(zeros >= 4 ? zeros : letters >= 3 ? letters : 1);
    }
    return text;
}

// Empty for the packets that the server is to handle as usual.
std::string Described(std::string_view packet) {
    const UnitMessageView all(packet), body = all.bytes(6), message = body.bytes(kNameField);
    const auto addressed = [](UnitMessageView text) {
        return Format("%s %d:%s", text.text(0, kNameField), text.u8(kNameField), text.text(kNameField + 1, SIZE_MAX));
    };
    switch (PacketType(all.u16(0))) {
        case PacketType::TextCommand: return body.text(0, SIZE_MAX);
        case PacketType::TextMessage: return addressed(body);
        case PacketType::UserText: return body.text(0, 13) + "@" + addressed(body.bytes(13));
        case PacketType::UnitMessage:
            return Format("%s %d/%d%s", body.text(0, kNameField), message.type(), message.size(),
                          Spelled(message.bytes(kUnitMessageHead)));
        case PacketType::PositionRequest:
        case PacketType::TrackGroup:
        case PacketType::Rename:
        case PacketType::UserFile: return Format("packet %d/%d%s", all.u16(0), all.size(), Spelled(all.bytes(2)));
        default: return {};
    }
}

}  // namespace

KeywordTest::Folder::Folder() {
    InstallSampleTown();
    InstallPlaces(SampleTown().places);
    InstallPlugin("P");
}

KeywordTest::KeywordTest() {
    AddTrack("Idle", kGatewayTrack, -1);
    program.server.intercept = [this](std::string_view packet) {
        const std::string text = Described(packet);
        if (!text.empty()) sent.push_back(text);
        return !text.empty();
    };
    client.LogIn();
    TakeSent();
    client.TakeLines();
    TakePluginCalls();
}

Lines KeywordTest::TakeSent() {
    RunTicks();
    for (TrackActivity& activity : gTrackActivity) activity.messageQueue.clear();
    SendGatewayCommand(kEndMark);
    EXPECT_TRUE(TickUntil([this] { return std::erase(sent, kEndMark) > 0; }));
    return std::exchange(sent, {});
}

void KeywordTest::Expect(const std::vector<Exchange>& exchanges) {
    for (const Exchange& exchange : exchanges) {
        client.Send(exchange.request + "\r\n");
        EXPECT_EQ(client.TakeLines(), exchange.answer) << exchange.request;
        EXPECT_EQ(TakeSent(), exchange.sent) << exchange.request;
    }
}

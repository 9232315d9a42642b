// The questions of each port, one after the other.
#include "unitcomm/ports/dialogue.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "model/track_types.h"
#include "platform/clock.h"
#include "unitcomm/ports/io.h"

namespace {

struct Dialogue {
    std::deque<PortQuestion> questions;  // the first has been asked
    std::string reply;
    uint32_t askedTick = 0;
    bool answering = false;  // a reply is being taken
    size_t nextPlace = 0;    // of a question that is asked meanwhile
};
std::array<Dialogue, kPortCount> gDialogues;

void AskFirst(int port) {
    Dialogue& dialogue = gDialogues[port];
    if (dialogue.questions.empty()) return;
    dialogue.reply.clear();
    dialogue.askedTick = GetTickCount();
    if (const std::string& text = dialogue.questions.front().text; !text.empty()) WritePortString(port, text);
}

bool HasReply(int port) {
    Dialogue& dialogue = gDialogues[port];
    const PortQuestion& question = dialogue.questions.front();
    if (question.milliseconds == 0) return true;  // what comes is for the port's reader
    for (const uint32_t start = GetTickCount(); GetTickCount() - start <= kPortReadMilliseconds;) {
        const int byte = ReadPortByte(port);
        if (byte < 0) break;
        dialogue.reply += char(byte & 0x7F);
        if (!question.awaited.empty() && dialogue.reply.ends_with(question.awaited)) return true;
    }
    // The port closes when its device has gone.
    return IsPortInDialogue(port) && GetTickCount() - dialogue.askedTick >= uint32_t(question.milliseconds);
}

void TakeReply(int port) {
    Dialogue& dialogue = gDialogues[port];
    const PortQuestion question = std::move(dialogue.questions.front());
    dialogue.questions.pop_front();
    dialogue.nextPlace = 0;
    dialogue.answering = true;
    if (question.then) question.then(std::exchange(dialogue.reply, {}));
    dialogue.answering = false;
    AskFirst(port);
}

}  // namespace

void AskPort(int port, PortQuestion question) {
    if (!IsSerialPort(port)) return;
    Dialogue& dialogue = gDialogues[port];
    if (dialogue.answering) {
        dialogue.questions.insert(dialogue.questions.begin() + dialogue.nextPlace++, std::move(question));
        return;
    }
    dialogue.questions.push_back(std::move(question));
    if (dialogue.questions.size() == 1) AskFirst(port);
}

bool IsPortInDialogue(int port) {
    return IsSerialPort(port) && !gDialogues[port].questions.empty();
}

bool WithdrawQuestion(int port, std::string_view start) {
    Dialogue& dialogue = gDialogues[port];
    const auto first = dialogue.questions.begin() + (dialogue.answering || dialogue.questions.empty() ? 0 : 1);
    const auto question = std::find_if(first, dialogue.questions.end(),
                                       [=](const PortQuestion& waiting) { return waiting.text.starts_with(start); });
    if (question == dialogue.questions.end()) return false;
    dialogue.questions.erase(question);
    dialogue.nextPlace = std::min(dialogue.nextPlace, dialogue.questions.size());
    return true;
}

void EndPortDialogue(int port) {
    gDialogues[port].questions.clear();
    gDialogues[port].nextPlace = 0;
}

void ContinuePortDialogue(int port) {
    while (IsPortInDialogue(port) && HasReply(port)) TakeReply(port);
}

// Gathers the sentences of a receiver, and shows them in the traffic log.
#include "receivers/sentences.h"

#include <utility>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "platform/clock.h"
#include "receivers/fixes.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr uint32_t kMillisecondsBetweenBadLines = 100;

}  // namespace

void RejectStrayByte(int port, int complaint, char byte) {
    ShowPortStatusThrottled(port, complaint);
    AppendLogLine(ReceiverLog(port), {byte >= ' ' && byte <= '~' ? byte : '.'});
}

void ExtendSentence(int port, const SentenceDialect& dialect, std::string& sentence, char byte) {
    if (sentence.size() < kLongestPortLine) return sentence.push_back(byte);
    sentence.clear();
    ShowPortStatusThrottled(port, dialect.complaint);
}

void EndSentence(int port, const SentenceDialect& dialect, std::string& sentence) {
    const std::string whole = std::exchange(sentence, {});
    if (!dialect.handle(port, whole)) {
        ShowPortStatusThrottled(port, dialect.complaint);
        if (GetTickCount() - gReceiverStatus[port].lastLogTick <= kMillisecondsBetweenBadLines) return;
    }
    gReceiverStatus[port].lastLogTick = GetTickCount();
    if (const HWND log = ReceiverLog(port)) AppendLogLine(log, whole + "\r\n");
}

void TakeLineByte(int port, const SentenceDialect& dialect, char first, std::string& sentence, char byte) {
    if (byte == '\r' || byte == '\n') {
        if (!sentence.empty()) EndSentence(port, dialect, sentence);
    } else if (sentence.empty() && byte != first) {
        RejectStrayByte(port, dialect.complaint, byte);
    } else {
        ExtendSentence(port, dialect, sentence, byte);
    }
}

bool ChecksumOk(std::string_view bytes, std::string_view digits) {
    uint8_t told = 0;
    return Scan(digits, "%x", told) == 1 && told == XorChecksum(bytes);
}

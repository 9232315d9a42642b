// Dialogues with a device that answers in its own time. Each question waits for its answer while the program goes on;
// until the last one has had it, the port's reader and the calls on the port rest.
#pragma once

#include <functional>
#include <string>
#include <string_view>

struct PortQuestion {
    std::string text;     // is written; may be empty
    std::string awaited;  // ends the wait; when empty, only the time does
    int milliseconds;     // at most; 0 when no answer is expected
    // Gets all that was heard. What it asks comes before the questions that wait already.
    std::function<void(const std::string& reply)> then = {};
};

void AskPort(int port, PortQuestion question);
bool IsPortInDialogue(int port);
// Takes back a question with that beginning; false when it has been written already, or never was there.
bool WithdrawQuestion(int port, std::string_view start);
// Drops the questions that wait.
void EndPortDialogue(int port);
// At every tick, for an open port.
void ContinuePortDialogue(int port);

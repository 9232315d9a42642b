// What the receivers that speak in lines of text share.
#pragma once

#include <string>
#include <string_view>

struct SentenceDialect {
    int complaint;  // in the string table
    // Gets a whole sentence, without its line end. False when it is not of this dialect or damaged.
    bool (*handle)(int port, std::string_view sentence);
};

// Complains of a byte that begins no sentence, and shows it in the traffic log.
void RejectStrayByte(int port, int complaint, char byte);
// Adds the byte, or drops a sentence that has grown too long.
void ExtendSentence(int port, const SentenceDialect& dialect, std::string& sentence, char byte);
// Handles the sentence, shows it in the traffic log and empties it.
void EndSentence(int port, const SentenceDialect& dialect, std::string& sentence);
// All three, for sentences that begin with `first` and end with their line.
void TakeLineByte(int port, const SentenceDialect& dialect, char first, std::string& sentence, char byte);

// Whether the hexadecimal number that `digits` begins with is the exclusive-or of the bytes.
bool ChecksumOk(std::string_view bytes, std::string_view digits);

// The stations of an organisation change a file of the server's in turns, since the server itself takes whatever comes
// last. A station announces its turn before it asks for the server's copy. The server passes that on in order, so
// when the copy comes, every turn that began earlier is known here.
#pragma once

#include <cstdint>
#include <string>

struct SharedFile {
    std::string name;
    uint8_t flags = 0;  // kOwnFile, or 0
};

// There is one at a time.
void BeginTurn(const SharedFile& file);
void EndTurn(bool changed);  // the others then fetch the file
bool HasLostTurn();          // held up for so long that the others may have gone on
bool IsTurnOfAnother(const SharedFile& file);

std::string TakeFileTurn(const std::string& text);  // returns the file that another station has changed, or nothing
void RepeatTurn();                                  // for a station that has just logged in
void TurnTick();
void ForgetTurns();

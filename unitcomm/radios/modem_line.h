// Telephone modems: their start-up dialogues, dialling and hanging up; and the commands that all modems share.
#pragma once

#include <string>

// What is asked of a modem next waits for the "OK" to this one.
void SendModemCommand(int port, const std::string& command);

// "modem<number>.ini": the settings of the modem on a port.
std::string ModemFileName(int port);
// The operator's own initialisation text, which that file holds.
constexpr size_t kLongestModemInitText = 300;
std::string LoadModemInitText(int port);
bool SaveModemInitText(int port, const std::string& text);

// Finds the rate at which the modem answers, halving from the configured one, and initialises it.
void ModemInitialise(int port);
void DisableModemAutoAnswer(int port);

// Dials the track's telephone number on a free modem. The length of the command; -1 without a free modem or a
// number that can be dialled.
int DialTrack(int track);
// The same for a unit that speaks frames. The operator is told when its number cannot be dialled.
void DialUnitModem(int track);
// On every tick: follows the modem's calls and hands their data to the right reader.
void PollModemLink(int port);
// The call carries the track's data from now on.
void ReleaseModemLine(int port);
// Ends the call on a line, if there is one, and frees the line. Nothing for a number that is no serial port.
void ResetPortLink(int port);
void HangUpModem(int port);
// Hangs up the data calls that have been idle for ten seconds and gModemIdleSetting more.
void HangUpModemIfIdle();

// Writes the keep-alive bytes on a call that wants them, at most every two seconds over all ports.
void KeepModemCallAlive(int port);

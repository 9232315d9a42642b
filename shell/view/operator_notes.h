// How the program tells the operator something: passing notes, message boxes, and the progress window.
#pragma once

#include <string>

#include "platform/types.h"

// A style for the functions below: a note at the top of the map that goes after five seconds. Any other is a message
// box style: MB_OK waits for the operator, who has just asked for something; the others leave him his keyboard.
inline constexpr unsigned kTransientMessage = 0xFFFF;
// The same for what has failed. It has its five seconds, whatever notes follow: they are shown below it.
inline constexpr unsigned kFailureMessage = 0xFFFE;

inline HWND gAlarmUserWindow{};  // that note, while it exists

// Shows the text from the message loop, so the caller never waits. Does nothing while incoming messages are switched
// off.
void PostIncomingMessage(const std::string& text, unsigned style);

// The same whatever the option says.
void PostMainWindowText(const std::string& text, unsigned style);

// A note that stays behind the passing ones until it is taken away with an empty text.
void ShowStandingNote(const std::string& text);

// That a file could not be written: in a passing note, or in a box that waits for the operator, who asked for it.
void NoteNotWritten(const std::string& file);
void ComplainNotWritten(HWND owner, const std::string& path);

// Opens a notice that stays until it is closed and blocks nothing.
void OpenKtzMessageBox(const std::string& text);

// The main window's side: its answers to kMsgIncomingText and kAlarmUserTimer.
void ShowPostedText(unsigned style, LPARAM ticket);
void CloseAlarmUserWindow();

HWND OpenProgressDialog(HWND parent);
void ShowProgressPercent(const std::string& text, int percent);  // an empty text keeps the last one
void CloseProgressDialog();

// Start and end of the program, its small configuration files, and the few services that everyone uses.
#pragma once

#include <array>
#include <string>

#include "platform/messages.h"

inline constexpr char kProductTitle[] = "KTZ Zephalonix Web ";
inline constexpr double kProgramVersion = 1.0;

inline std::string gStartFolder;      // the data folder
inline std::string gLogoName;         // the customer's logo file; empty = none
inline int gClientMode = 0;           // 1 when "ktzClient.cfg" says so
inline int gClientModeUnits = 0;      // the same at start
inline std::string gWindowTitleBase;  // the caption that others extend
inline std::string gEditorPath;       // the program that opens text files
inline int gStartupLogin = 0;         // 1 until the log-in dialog of the start has opened
inline std::array<std::string, 10> gSmsLines;
inline std::array<COLORREF, 16> gCustomColours{};

// What an input of a unit is called: entry 2i when input i + 1 is on, entry 2i + 1 when it is off.
struct SwitchText {
    std::string text;
    bool flagged = false;  // its line began with '$'
};
inline std::array<SwitchText, 48> gSwitchTexts;
inline std::array<SwitchText, 16> gSwitchTexts1000;

// Read "switches" and "switches1000"; without the file the inputs get plain numbered texts.
void ReadSwitchTexts();
void ReadSwitchTexts1000();

// Reads "ktz.cfg", "clientlogo.ini", "ktzClient.cfg", "cellcom.sms", "switches" and "useredit". Each may be missing.
void LoadStartupConfig();

inline HACCEL gAccelerators{};  // of the main window
int RunMessageLoop();           // until the main window is gone; returns the exit code

// One turn of the message loop: dialog keys, accelerators, dispatch.
void HandleMessage(MSG& message);

// Takes one waiting key message out of the queue: 2 for Esc, 1 for Space, else 0. Long drawings ask it.
int PollAbortKey();

void ShowWaitCursor();
void HideWaitCursor();

// "a/b/yy hh:mm:ss" when the month comes first, else "yy/a/b hh:mm:ss".
std::string FormatDateTime(int a, int b, int year, int hour, int minute, int seconds);

// Opens a notice that stays until it is closed and blocks nothing.
void OpenKtzMessageBox(const std::string& text);

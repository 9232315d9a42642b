// What the small configuration files of the data folder say.
#pragma once

#include <array>
#include <string>

inline std::string gLogoName;     // the customer's logo file; empty = none
inline int gClientMode = 0;       // 1 when "ktzClient.cfg" says so
inline int gClientModeUnits = 0;  // the same at start
inline std::string gEditorPath;   // the program that opens text files
inline std::array<std::string, 10> gSmsLines;

// Reads "ktz.cfg", "clientlogo.ini", "ktzClient.cfg", "cellcom.sms", "switches" and "useredit". Each may be missing.
void LoadStartupConfig();

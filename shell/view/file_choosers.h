// Asking the operator for a file. Every chooser gives an empty text or false when it is cancelled, and then changes
// nothing.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

// The texts of the string table that say which files a chooser offers.
enum FileFilter : int {
    kObjectFiles = 163,
    kPseudoRangeFiles = 164,
    kAlertFiles = 165,
    kEventFiles = 166,
    kHistoryFiles = 213,
    kDigitalMapFiles = 215,
    kLegendFiles = 216,
    kScannedMapFiles = 217,
    kSoundFiles = 219,
    kTrackListFiles = 1041,
    kRouteFiles = 1049,
    kScheduleFiles = 1053,
    kUnitApplicationFiles = 1054,
    kMessageLogFiles = 1055,
    kTextFiles = 1057,
    kShapeFiles = 1058,
    kProjectionFiles = 1059,
};

// The full path chosen. `filter` is any text of the string table of the form "Name|*.ext|"; no folder means the current
// one.
std::string ChooseFileToOpen(HWND owner, int filter, const std::string& folder = {});
std::string ChooseFileToSave(HWND owner, int filter, const std::string& proposal = {});

// The name without folder and extension; the operator is warned when the file lies outside the current folder.
std::string ChooseHistoryFile(HWND owner);

// The path without its extension, which only a ".bmp" keeps.
std::string ChooseDigitalMapFile(HWND owner, const std::string& folder);
std::string ChooseScannedMapFile(HWND owner);

// The bare name of a file in the current folder, else its path.
std::string ChooseLegendFile(HWND owner);
std::string ChooseSoundFile(HWND owner);

inline std::string gShapefilePath;  // drawn on the map

void ChooseImportFile();  // the program that makes reports

// Like StartProgram, but the operator is told when it fails.
bool StartOrComplain(const std::string& program, const std::vector<std::string>& arguments);

// Writes how each listed gateway track is reached, and shows the file. False also when it cannot be written.
bool ExportRemoteTracks();

// In the editor that the operator has chosen.
void OpenInEditor(const std::string& path);
void OpenHelpDocument(const std::string& path);  // the text behind a window, such as its log

// Opens a text that the program has just written for people to read, or added to one of the size before. Editors expect
// UTF-8, so it is put into that.
void ShowWrittenText(const std::string& path, size_t sizeBefore = 0);

// Likewise a text that was to be written. Complains, and returns false, when that has failed.
bool ShowIfWritten(const std::string& path, bool written, size_t sizeBefore = 0);

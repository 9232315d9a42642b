// Which file holds the operator's map objects.
#pragma once

#include <string>

inline constexpr char kUntitled[] = "Untitled";
inline std::string gObjectFilePath = "client.idb";
inline std::string gObjectFileName = "client";  // at most 8 characters

// Let the operator choose another, and only take its name. False when he gives up.
bool OpenObjectFile();
bool SaveObjectFileAs();

// Asks whether the changed objects of a kind ("idb", "sdb", "tdb") shall be saved, and for a file when they have none.
// True: the caller saves them now.
bool OfferSaveObjectDb(const std::string& kind);

// What a chooser proposes for a file that goes with the document: its path without extension; empty when untitled.
std::string ProposedFromObjectFile();

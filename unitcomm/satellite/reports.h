// What units send by satellite.
#pragma once

#include <map>
#include <string>

// Gets the fields of a station message of type 76, and hands the unit message that they stand for to the dispatcher.
void HandleInMarSatReport(const std::string& fields);

// The texts that units and the centre know by number: the lines "number,text" of the file "messages".
std::map<int, std::string> ReadStoredMessages();

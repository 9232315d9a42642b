// A script tells the stand-in server what happens when. Each line is the seconds since the start and one of
//   position NAME LATITUDE LONGITUDE KMH DEGREES     (in degrees, west and south negative)
//   message NAME HEX                                 (a message of the track's unit)
//   event NAME CLASS CODE [DATA]
//   state NAME LINK-STATE
//   text TEXT                                        (a notification)
//   drop                                             (closes every connection)
// A name with blanks stands in double quotes.
#pragma once

#include <string>

#include "samples/standin/server.h"

// Does what a line says behind its time. False when it cannot be understood.
bool RunScriptCommand(StandInServer& server, const std::string& command, uint32_t unixTime);

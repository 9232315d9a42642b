// One reader for each dialect of GPS receivers. Each takes what waits on the port and moves the port's tracks.
#pragma once

void ParseNmeaSentences(int port);
void ParseTaipSentences(int port);
void ReadSonyRecords(int port);
void ParseMagellanPackets(int port);
void ReadTsipPackets(int port);

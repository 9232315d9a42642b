// The letters of a track: its kind, and for one with a link of its own the unit's model and the link. The gateway
// server sends them too.
#pragma once

// TrackRecord::kind
constexpr char kGatewayTrack = 'T';
constexpr char kHistoryTrack = 'F';
constexpr char kDataLinkTrack = 'D';
constexpr char kGpsTrack = 'G';

// TrackRecord::subKind, the unit's model
constexpr char kZpuUnit = 's';  // speaks the binary unit messages
constexpr char kRemoteGpsUnit = 'g';
constexpr char kBenefonUnit = 'b';
constexpr char kTcpIpUnit = 't';
// The set-up offers no others. The lists of models in the program hold still more letters, whose models have no name.
constexpr char kSecondZpuUnit = 'V';
constexpr char kPacCommUnit = 'C';
constexpr char kPcsRamUnit = 'x';
constexpr char kInmarsatUnit = 'B';
constexpr char kTorviUnit = 'a';
constexpr char kVantrelUnit = 'p';
constexpr char kRadioUnit = 'R', kSecondRadioUnit = 'r';

// TrackRecord::linkType
constexpr char kPacCommLink = 'C';
constexpr char kKtzModemLink = 'I';
constexpr char kKenwoodLink = 'K';
constexpr char kMobitexLink = 'M';
constexpr char kTelephoneLink = 'P';
constexpr char kSmsLink = 'S';
constexpr char kTetraLink = 'T';
constexpr char kVariableIpLink = 'V';
constexpr char kFixedIpLink = 'c';
constexpr char kMpt1327Link = 'k';
constexpr char kMap27Link = 'm';

// The organisation's tables, as its server files and notifications give them. All are emptied at log-out.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <vector>

struct NamedId {
    std::string name;  // at most 19 characters
    uint32_t id = 0;
};

struct Territory {
    std::string name;
    uint32_t id = 0;
    std::vector<NamedId> subTerritories;  // a track's territoryId is the id of one of these
};

inline std::vector<Territory> gTerritories;  // "Territor"
inline std::vector<NamedId> gTruckTypes;     // "Trucktyp"

// The territory or truck type with that id; null when there is none.
template <class Named>
const Named* FindById(const std::vector<Named>& entries, uint32_t id) {
    const auto found = std::ranges::find(entries, id, &Named::id);
    return found == entries.end() ? nullptr : &*found;
}

// The territory that holds the sub-territory with this id; null when there is none.
const Territory* FindTerritoryOf(uint32_t subTerritoryId);

struct TrailerRecord {
    int32_t id = 0;
    std::string name;  // at most 11 characters
    int32_t latitude = 0;
    int32_t longitude = 0;
    bool hooked = false;
    std::string place;    // at most 29 characters
    uint32_t toldAt = 0;  // when a vehicle last hooked or dropped it, by its clock
};

inline std::vector<TrailerRecord> gTrailers;

// Who may connect as a database client. Each text has at most 19 characters.
struct ValidIpRecord {
    std::string address;  // dotted; the last part, or all four, may be "*"
    std::string login;
    std::string password;
};

inline std::vector<ValidIpRecord> gValidIps;

// The colours of the ten vehicle states, red in the low byte.
inline std::array<uint32_t, 10> gStatusColours{};

// The organisation's names of the temperature sensors.
constexpr char kTemperatureTextFile[] = "temperature.text";
constexpr size_t kSensorNameField = 30;  // a NUL ends each
inline std::array<std::string, 7> gTemperatureNames;

// What an input of a unit is called: entry 2i when input i + 1 is on, entry 2i + 1 when it is off. They outlast the
// log-out.
struct SwitchText {
    std::string text;
    bool flagged = false;  // its line began with '$'
};
inline std::array<SwitchText, 48> gSwitchTexts;      // "switches"
inline std::array<SwitchText, 16> gSwitchTexts1000;  // "switches1000"

// "eventManagement": which events are recorded, and which of those alert the operator. Bytes 0 and 1 hold a pair of
// bits for each family of events; byte 2 + code holds the two flags below for the event codes 13, 21 and 23.
constexpr char kEventManagementFile[] = "eventManagement";
constexpr uint8_t kEventRecorded = 1;
constexpr uint8_t kEventAlerts = 2;
// Where the organisation has said nothing about events, or its file has not come yet, an emergency must still be seen.
constexpr size_t kEmergencyByte = 2 + 21;
constexpr auto kUntoldEventManagement = [] {
    std::array<uint8_t, 32> settings{};
    settings[kEmergencyByte] = kEventRecorded | kEventAlerts;
    return settings;
}();
inline std::array<uint8_t, 32> gEventManagement = kUntoldEventManagement;
inline uint8_t& gEmergencyOptions = gEventManagement[kEmergencyByte];

// The territories whose tracks this operator follows exclusively.
constexpr char kExclusiveTracksFile[] = "tracks.info";
constexpr size_t kMostExclusiveTerritories = 50;
struct ExclusiveTracks {
    std::vector<std::string> territories;
    bool locationOnlyOnDuty = false;
};

inline ExclusiveTracks gExclusiveTracks;

// Each reads its file from the data folder; a missing file leaves the table empty.
void ReadTerritories();
void ReadTruckTypes();
void ReadValidIps();
void ReadStatusColours();
void ReadTemperatureText();
void ReadEventManagement();
void ReadExclusiveTracks();

// False when the file could not be written.
bool WriteTemperatureText(const std::array<std::string, 7>& names);
bool WriteExclusiveTracks();

// Without the file the inputs get plain numbered texts.
void ReadSwitchTexts();
void ReadSwitchTexts1000();

void ClearOrganisationTables();

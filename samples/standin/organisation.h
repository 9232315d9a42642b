// The organisation that a stand-in server serves: its users, its vehicles and the folder of its files.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "samples/standin/unit_answers.h"

struct StandInUser {
    std::string name;
    std::string password;
    uint32_t level = 3;
    bool administrator = false;
};

struct StandInTrack {
    std::string name;
    uint32_t colour = 0x00FF00;  // red in the low byte
    uint8_t symbol = 2;
    uint32_t truckType = 0;
    uint32_t subTerritory = 0;
    uint8_t linkState = 2;
    bool active = true;
    bool silent = false;      // its unit answers nothing
    uint32_t unitNumber = 0;  // given at the first log-in
    UnitState unit = {};
    std::vector<UnitFix> history = {};  // oldest first
};

// Where the vehicles of a sub-territory drive.
struct StandInArea {
    uint32_t subTerritory = 0;
    double latitude = 0;  // degrees
    double longitude = 0;
    double radius = 0;  // metres
};

// Where a driver goes who is sent a text with this word.
struct StandInDestination {
    std::string word;
    double latitude = 0;  // degrees
    double longitude = 0;
};

struct StandInTrailer {
    int32_t id = 0;
    std::string name;
    double latitude = 0;  // DDMMSS.ss
    double longitude = 0;
    bool hooked = false;
    std::string place = {};
};

struct StandInStop {
    int32_t number = 0;
    std::string name;
    double latitude = 0;  // degrees
    double longitude = 0;
    bool hasSign = false;
};

struct StandInBus {
    std::string name;
    int minutesLate = 0;
};

struct StandInBusLine {
    std::string name;  // of its forward route
    std::string title;
    std::vector<StandInStop> stops;
    std::vector<StandInBus> buses;
};

struct StandInOrganisation {
    std::string name;
    uint32_t switches = 0;
    std::vector<StandInUser> users;
    std::vector<StandInTrack> tracks;
    std::vector<StandInArea> areas;
    std::vector<StandInDestination> destinations;
    StandInBusLine busLine;
    std::vector<StandInTrailer> trailers;
    // The organisation's files lie in "files", each user's own in "files-<user>". "schedules.txt" answers the requests
    // for the schedules of bus lines: a line "name,run,run,..." for each.
    std::string folder;
};

// Reads "organisation.txt" of the folder; the sample's file explains the form. On failure `error` says why.
std::optional<StandInOrganisation> LoadOrganisation(const std::string& folder, std::string& error);

// The warnings before something that costs air time, and before history is deleted.
#pragma once

// The operator can silence each of them until the program ends.
enum class AirTimeWarning {
    None = -1,
    UnitConfig = 0,
    GroupUnitConfig = 1,
    FetchEvents = 2,
    FetchHistory = 3,
    AutoHistoryFetch = 4,
    InputSettings = 5,
    SendRegionsOrRoutes = 6,
    IpAddresses = 8,
    GroupIpAddresses = 11,
    GroupFetchEvents = 12,
    LowPowerConfig = 13,
    DriverControl = 14,
    FetchNewHistory = 15,
    GroupDriverControl = 16,
    GroupInputSettings = 17,
};

// True to go on. False also while such a warning is open already, and when the log-in ends under it.
bool ConfirmAirTimeCost(AirTimeWarning warning);
// For one unit: only those behind the gateway cost air time. False when the track is gone.
bool ConfirmAirTimeCost(AirTimeWarning warning, int track);

bool ConfirmPurge();

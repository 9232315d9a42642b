// The operator now working, and what his level allows.
#pragma once

#include <cstdint>
#include <string>

inline constexpr int kAdministratorLevel = 3;
inline constexpr int kSupervisorLevel = 998;
inline constexpr int kServerLevel = 999;

// Of the last log-in that was accepted; the name signs what the operator does.
inline std::string gUserName;
inline std::string gUserPassword;

inline int32_t gUserLevel = 0;
inline uint32_t gUserIsAdmin = 0;  // 1 for the first user of the file

// Those who watch all lines, keep the route logs and speak with the units about routes.
inline bool IsRouteOperator() {
    return gUserLevel == kServerLevel || gUserLevel == kSupervisorLevel;
}

// Does what must be done once for the whole organisation, at a station that nobody sits at.
inline bool IsServerOperator() {
    return gUserLevel == kServerLevel && gUserIsAdmin;
}

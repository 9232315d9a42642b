// An event message as if the organisation wanted its kind recorded, or also to alert.
#pragma once

#include "alerts/events/unit_events.h"
#include "model/organisation.h"

inline constexpr int kEmergencyEventKind = int(EventKind::Emergency);

inline void RecordEventMessage(const std::string& text, uint32_t time, int32_t latitude, int32_t longitude, int track,
                               bool alert, int kind) {
    const auto settings = gEventManagement;
    gEventManagement.fill(alert ? 0xFF : 0x55);
    RecordEventMessage(track, "", text, time, {latitude, longitude}, EventKind(kind));
    gEventManagement = settings;
}

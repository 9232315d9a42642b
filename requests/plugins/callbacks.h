// The table of what plug-ins may call, and those of its entries that stand in files of their own.
#pragma once

#include <optional>
#include <string>

#include "integration/plugins/api.h"
#include "platform/types.h"

extern const PluginHost kPluginHost;

// The gateway track of exactly this name; -1 when there is none.
int GatewayTrackNamed(TextArg name);

// What follows the marker's first occurrence; nothing when it does not occur.
std::optional<std::string> TextAfter(std::string_view marker, const std::string& text);

void PluginHostMessage(const char* text);
const char* PluginAddressToLatLon(const char* request);

void PluginSendRelayText(const char* trackName, const char* text);
void PluginSendFreeMessage(const char* trackName, uint8_t number, const char* text);
void PluginSendEmergencyMessage(const char* trackName, uint8_t number, const char* text);
int32_t PluginSendListEntry(const char* trackName, uint8_t value, uint8_t index, const char* text);
int32_t PluginSendResponseListEntry(const char* trackName, uint8_t index, uint8_t first, uint8_t second,
                                    const char* text);
int32_t PluginSendGatewayBlock(const char* trackName, const void* data, uint32_t length);

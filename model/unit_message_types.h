// Byte 0 of the messages to and from units. A request and its answer often share a type and differ in length.
// The types that only a table needs stand there as numbers; unitcomm/messages/message_table.cpp has all that a unit may
// send.
#pragma once

#include <cstdint>

constexpr uint8_t kHelloType = 100;
constexpr uint8_t kAskConfigurationType = 101;
constexpr uint8_t kAskGpsHealthType = 102;
constexpr uint8_t kCaptureType = 103;   // also its acknowledgement and the configuration
constexpr uint8_t kActivateType = 108;  // also the answer to a hello
constexpr uint8_t kPositionType = 110;
constexpr uint8_t kPseudoRangeType = 111;
constexpr uint8_t kAskPositionType = 112;
constexpr uint8_t kSettingsAckType = 114;
constexpr uint8_t kAskMovementControlType = 116;
constexpr uint8_t kDeleteRegionType = 118;
constexpr uint8_t kRegionDeletedType = 119;
constexpr uint8_t kDefineRegionType = 126;
constexpr uint8_t kRegionDefinedType = 127;
constexpr uint8_t kRegionRefusedType = 128;
constexpr uint8_t kListEntryType = 130;
constexpr uint8_t kListEntryAckType = 131;
constexpr uint8_t kFreeTextType = 132;
constexpr uint8_t kFreeTextAckType = 133;
constexpr uint8_t kEmergencyType = 134;  // from a unit its alarm, to a unit a distress text
constexpr uint8_t kEmergencyAckType = 135;
constexpr uint8_t kUnitEventType = 137;
constexpr uint8_t kSmsGprsSetupType = 141;
constexpr uint8_t kXmitMptType = 145;
constexpr uint8_t kGroupTextType = 148;
constexpr uint8_t kDemoPositionType = 155;
constexpr uint8_t kAskAirTimeType = 164;
constexpr uint8_t kPlaySoundType = 165;
constexpr uint8_t kPacketRelayType = 166;
constexpr uint8_t kOutputsType = 190;
constexpr uint8_t kInputSettingsType = 191;
constexpr uint8_t kDisplayTextType = 193;
constexpr uint8_t kDisplayTextAckType = 194;
constexpr uint8_t kWarningEventType = 195;  // the record of an event that the unit is set to raise as an alarm
constexpr uint8_t kAskDriverControlType = 197;
constexpr uint8_t kInputStatusType = 199;
constexpr uint8_t kRelayedDataType = 204;
constexpr uint8_t kRelayAckType = 206;
constexpr uint8_t kResponseEntryType = 212;  // acknowledged with the same type
constexpr uint8_t kPinRelayType = 215;
constexpr uint8_t kAskMileageType = 226;
constexpr uint8_t kLoadedPositionType = 231;
constexpr uint8_t kEngineType = 234;

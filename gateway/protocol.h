// The packets between the program and the gateway server: their types, their lengths, building them, and cutting a
// stream into them. A packet is a u16 type and either a body whose length the type fixes, or a u32 total length and
// a body. Numbers are little-endian, texts NUL-padded in their fields.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/byte_writer.h"
#include "platform/file.h"

constexpr uint16_t kDefaultGatewayPort = 18771;
constexpr uint32_t kKeepAliveMs = 30000;  // each side sends a keep-alive when it has sent nothing for so long
constexpr uint32_t kSilenceMs = 90000;    // and takes the link as closed when it has received nothing for so long

// Behind each type, its fields in order.
enum class PacketType : uint16_t {
    Login = 1,        // organisation[20], user[17], password[14]
    LoginAnswer = 2,  // u8 result (0 accepted), u32 level, u8 administrator, u32 switches, reason
    TrackSetup = 3,   // name, u32 colour, u8 symbol, u32 truck type, u32 sub-territory, u8 link state, u8 options
    Position = 4,     // name, i32 latitude, i32 longitude, u32 time, u8 km/h, u8 heading, u32 value
    TrackInfo = 5,    // name, link letter, unit id[9], u32 unit number, address[35]
    SetupComplete = 6,
    KeepAlive = 8,
    Logout = 9,
    PositionRequest = 19,  // name
    UnitQuery = 23,        // address[18]
    ViewRequest = 31,      // i32 south, west, north, east, scale
    OverlayPolygon = 32,
    OverlayMarkers = 33,
    UnitMessage = 34,     // name, the unit's message
    PlaceOfPoint = 40,    // u32 window, u16 item, i32 latitude, i32 longitude; the answer adds a text
    TextMessage = 41,     // recipient[17], u8 kind, text
    TextCommand = 42,     // text
    HistoryRequest = 43,  // name, u32 from, u32 to
    FileData = 44,        // u8 flags, u32 offset, u32 file size, file name[40], data
    FileStored = 45,      // u8 flags, u8 result (0 stored), file name[40]
    NewPassword = 46,     // old[14], new[14]
    PasswordAnswer = 47,  // u8 result (0 done)
    UserAccount = 48,     // 'A' or 'D', user[17], password[14], u32 level
    FileRequest = 49,     // to the server: file name with its NUL, u8 flags
    UnitEvent = 49,       // from the server: name, the unit's event record[50]
    TrackGroup = 50,      // name, u32 truck type, u32 sub-territory
    Rename = 51,          // old name, new name
    UserFile = 52,        // name, name
    UserText = 53,        // user[13], name, u8 kind, text
    TrackNotice = 116,    // unit id[9], u8 message number, text[31]
};

// Widths of text fields, with the terminator.
constexpr size_t kNameField = 17;
constexpr size_t kOrganisationField = 20;
constexpr size_t kPasswordField = 14;
constexpr size_t kUserField = 13;  // of a text to a user
constexpr size_t kFileNameField = 40;
constexpr size_t kUnitIdField = 9;
constexpr size_t kUnitAddressField = 35;

constexpr size_t kEventRecordSize = 50;
constexpr size_t kFileBlockSize = 4096;

// Flags of file requests and file blocks.
constexpr uint8_t kOwnFile = 1;
constexpr uint8_t kLastBlock = 2;
constexpr uint8_t kNoSuchFile = 4;

// Options of a track's set-up.
constexpr uint8_t kSetupActive = 1;
constexpr uint8_t kSetupOption = 2;

// The whole packet: its type, its length when the type has one, and the body.
std::string Packet(PacketType type, const ByteWriter& body = {});

// A reader that stands behind the header of a whole packet.
ByteReader PacketBody(std::string_view packet);

PacketType TypeOfPacket(std::string_view packet);

// A file's name as both sides compare it, letter case aside: without the dot that some end in.
std::string ServerFileName(std::string name);

// Whether a file of this name may travel: a plain name that fits its field and is no program or library.
bool IsExchangeableFile(const std::string& name);

// A file that holds passwords is for its owner only.
FileAccess AccessToServerFile(std::string_view name);

// A piece of a file, in either direction.
struct FileBlock {
    uint8_t flags = 0;
    uint32_t offset = 0;
    uint32_t fileSize = 0;
    std::string name;
    std::string_view data;
};

FileBlock ParseFileBlock(std::string_view packet);

// The packet with the block of `content` that begins at `offset`; the last one is marked as such.
std::string FileBlockPacket(std::string_view name, uint8_t flags, std::string_view content, size_t offset);

// Puts a file together from its blocks.
class FileAssembly {
public:
    enum class State { Incomplete, Complete, Damaged };

    State Add(const FileBlock& block);  // a block at offset 0 begins anew
    std::string Take() { return std::move(content_); }

private:
    std::string content_;
};

enum class Sender { Client, Server };

// Cuts the bytes of one direction into packets.
class PacketStream {
public:
    explicit PacketStream(Sender sender) : sender_(sender) {}

    void Append(std::string_view bytes);

    // A copy of the next packet; none while it is incomplete, and never again once the stream is broken.
    std::optional<std::string> Next();

    // An unknown type or an impossible length was met: there is no telling where the next packet begins.
    bool IsBroken() const { return broken_; }

private:
    Sender sender_;
    std::string buffer_;
    size_t taken_ = 0;
    bool broken_ = false;
};

// The length of every packet type, and the framing that follows from it.
#include "gateway/protocol.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"

namespace {

constexpr size_t kTypeSize = 2;
constexpr size_t kVariableHeaderSize = 6;
constexpr size_t kMaxPacketSize = 1 << 20;
constexpr size_t kMaxFileSize = 256 << 20;

enum Form { kFixed, kVariable };

// The length of a fixed packet or the least length of a variable one, by sender; 0 when that side never sends it.
struct PacketRule {
    PacketType type;
    Form form;
    size_t fromClient;
    size_t fromServer;
};

using enum PacketType;

constexpr PacketRule kRules[] = {
    {Position, kFixed, 0, 37},         {Login, kVariable, 57, 0},
    {LoginAnswer, kVariable, 0, 17},   {TrackSetup, kFixed, 34, 34},
    {TrackInfo, kFixed, 0, 68},        {SetupComplete, kFixed, 0, 2},
    {KeepAlive, kFixed, 2, 2},         {Logout, kFixed, 2, 2},
    {PositionRequest, kFixed, 19, 0},  {UnitQuery, kFixed, 20, 0},
    {ViewRequest, kFixed, 22, 0},      {OverlayPolygon, kVariable, 0, 6},
    {OverlayMarkers, kVariable, 0, 6}, {UnitMessage, kVariable, 23, 23},
    {PlaceOfPoint, kVariable, 20, 20}, {TextMessage, kVariable, 24, 24},
    {TextCommand, kVariable, 6, 6},    {HistoryRequest, kVariable, 31, 0},
    {FileData, kVariable, 55, 55},     {FileStored, kVariable, 0, 48},
    {NewPassword, kVariable, 34, 0},   {PasswordAnswer, kFixed, 0, 3},
    {UserAccount, kFixed, 38, 0},      {FileRequest, kVariable, 8, 73},  // from the server it is UnitEvent
    {TrackGroup, kVariable, 31, 31},   {Rename, kVariable, 40, 40},
    {UserFile, kVariable, 40, 0},      {UserText, kVariable, 37, 37},
    {TrackNotice, kFixed, 43, 0},
};

const PacketRule* FindRule(PacketType type) {
    const PacketRule* rule = std::ranges::find(kRules, type, &PacketRule::type);
    return rule == std::end(kRules) ? nullptr : rule;
}

bool HasLength(PacketType type) {
    const PacketRule* rule = FindRule(type);
    return rule && rule->form == kVariable;
}

}  // namespace

std::string Packet(PacketType type, const ByteWriter& body) {
    ByteWriter header;
    header.U16(static_cast<uint16_t>(type));
    if (HasLength(type)) header.U32(kVariableHeaderSize + body.Size());
    return std::string(AsText(header.bytes)).append(AsText(body.bytes));
}

ByteReader PacketBody(std::string_view packet) {
    return ByteReader(packet, HasLength(TypeOfPacket(packet)) ? kVariableHeaderSize : kTypeSize);
}

PacketType TypeOfPacket(std::string_view packet) {
    return static_cast<PacketType>(ByteReader(packet).U16());
}

std::string ServerFileName(std::string name) {
    if (name.ends_with('.')) name.pop_back();
    return name;
}

bool IsExchangeableFile(const std::string& name) {
    // Plug-ins in the data folder are loaded at the next start, so a library from the server would be run.
    constexpr std::string_view kPrograms[] = {".dll", ".so", ".exe", ".com", ".bat", ".sh"};
    return PlainFileName(name) && !name.ends_with('.') && !name.ends_with(' ') && name.size() < kFileNameField &&
           std::ranges::none_of(kPrograms, [&](std::string_view extension) { return HasExtension(name, extension); });
}

FileAccess AccessToServerFile(std::string_view name) {
    return EqualsNoCase(name, "Validips") ? FileAccess::OwnerOnly : FileAccess::Everyone;
}

FileBlock ParseFileBlock(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    return {body.U8(), body.U32(), body.U32(), ServerFileName(ReadField(body, kFileNameField)), AsText(body.Rest())};
}

std::string FileBlockPacket(std::string_view name, uint8_t flags, std::string_view content, size_t offset) {
    if (offset + kFileBlockSize >= content.size()) flags |= kLastBlock;
    ByteWriter body;
    body.U8(flags).U32(offset).U32(content.size()).Text(name, kFileNameField);
    return Packet(FileData, body.Bytes(content.substr(offset, kFileBlockSize)));
}

FileAssembly::State FileAssembly::Add(const FileBlock& block) {
    if (block.offset == 0) content_.clear();
    const size_t end = content_.size() + block.data.size();
    const bool last = block.flags & kLastBlock;
    if (block.offset != content_.size() || block.fileSize > kMaxFileSize || end > block.fileSize ||
        (last && end != block.fileSize)) {
        content_.clear();
        return State::Damaged;
    }
    content_.append(block.data);
    return last ? State::Complete : State::Incomplete;
}

void PacketStream::Append(std::string_view bytes) {
    buffer_.erase(0, taken_);
    taken_ = 0;
    buffer_.append(bytes);
}

std::optional<std::string> PacketStream::Next() {
    const std::string_view waiting = std::string_view(buffer_).substr(taken_);
    if (broken_ || waiting.size() < kTypeSize) return {};
    const PacketRule* rule = FindRule(TypeOfPacket(waiting));
    const size_t least = !rule ? 0 : sender_ == Sender::Client ? rule->fromClient : rule->fromServer;
    size_t length = least;
    if (least > 0 && rule->form == kVariable) {
        if (waiting.size() < kVariableHeaderSize) return {};
        length = ByteReader(waiting, kTypeSize).U32();
    }
    broken_ = least == 0 || length < least || length > kMaxPacketSize;
    if (broken_ || waiting.size() < length) return {};
    taken_ += length;
    return std::string(waiting.substr(0, length));
}

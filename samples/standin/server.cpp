// What the stand-in server answers to the packets of its clients.
#include "samples/standin/server.h"

#include <algorithm>

#include "model/track_letters.h"
#include "platform/file.h"

namespace {

constexpr uint32_t kNoValue = 0xFFFFFFFF;

std::string TrackInfoPacket(const StandInTrack& track) {
    return Packet(PacketType::TrackInfo, ByteWriter()
                                             .Text(track.name, kNameField)
                                             .U8(kVariableIpLink)
                                             .Text(std::to_string(track.unitNumber), kUnitIdField)
                                             .U32(track.unitNumber)
                                             .Text("", kUnitAddressField));
}

std::string FilePackets(std::string_view name, uint8_t flags, std::string_view content) {
    std::string packets = FileBlockPacket(name, flags, content, 0);
    for (size_t offset = kFileBlockSize; offset < content.size(); offset += kFileBlockSize)
        packets += FileBlockPacket(name, flags, content, offset);
    return packets;
}

std::string HistoryRecords(const StandInTrack& track, uint32_t from, uint32_t to) {
    ByteWriter records;
    for (const UnitFix& fix : track.history)
        if (fix.time >= from && fix.time <= to) records.U32(fix.time).U32(fix.latitude).U32(fix.longitude);
    return std::string(AsText(records.bytes));
}

}  // namespace

std::string TrackSetupPacket(const StandInTrack& track) {
    return Packet(PacketType::TrackSetup, ByteWriter()
                                              .Text(track.name, kNameField)
                                              .U32(track.colour)
                                              .U8(track.symbol)
                                              .U32(track.truckType)
                                              .U32(track.subTerritory)
                                              .U8(track.linkState)
                                              .U8(track.active ? kSetupActive : 0));
}

std::string PositionPacket(std::string_view name, const UnitFix& fix) {
    const bool known = fix.time != 0;
    return Packet(PacketType::Position, ByteWriter()
                                            .Text(name, kNameField)
                                            .U32(known ? fix.latitude : -1)
                                            .U32(known ? fix.longitude : -1)
                                            .U32(fix.time)
                                            .U8(fix.speed)
                                            .U8(fix.heading)
                                            .U32(kNoValue));
}

StandInTrack* StandInServer::FindTrack(std::string_view name) {
    // A command to a whole fleet names the vehicles in their order, so the search goes on from the last one found.
    static size_t last = 0;
    auto& tracks = organisation_.tracks;
    for (size_t tried = 0; tried < tracks.size(); ++tried, ++last)
        if (tracks[last %= tracks.size()].name == name) return &tracks[last];
    return nullptr;
}

void StandInServer::MoveTrack(StandInTrack& track, const UnitFix& fix) {
    track.unit.fix = fix;
    track.history.push_back(fix);
    track.unit.memory.StorePosition({fix.time, fix.latitude, fix.longitude});
    Broadcast(PositionPacket(track.name, fix));
}

void StandInServer::SetLinkState(StandInTrack& track, uint8_t state) {
    track.linkState = state;
    Broadcast(TrackSetupPacket(track));
}

void StandInServer::SendUnitMessage(const StandInTrack& track, std::string_view message) {
    Broadcast(Packet(PacketType::UnitMessage, ByteWriter().Text(track.name, kNameField).Bytes(message)));
}

void StandInServer::SendEvent(StandInTrack& track, std::string_view report) {
    track.unit.memory.StoreEvent(report);
    Broadcast(Packet(PacketType::UnitEvent, ByteWriter().Text(track.name, kNameField).Bytes(report)));
}

void StandInServer::Handle(Client& client, std::string_view packet) {
    const PacketType type = TypeOfPacket(packet);
    if (client.user.empty()) {
        if (type == PacketType::Login && !client.refused) HandleLogin(client, PacketBody(packet));
        return;
    }
    if (intercept && intercept(packet)) return;
    switch (type) {
        case PacketType::Logout:
            NoteLogout(client.user);
            client.gone = true;
            break;
        case PacketType::FileRequest: HandleFileRequest(client, PacketBody(packet)); break;
        case PacketType::FileData: HandleUpload(client, ParseFileBlock(packet)); break;
        case PacketType::TrackSetup:
        case PacketType::PositionRequest:
        case PacketType::UnitMessage:
        case PacketType::HistoryRequest: HandleTrackPacket(client, packet); break;
        default: HandleOperatorPacket(client, packet); break;
    }
}

void StandInServer::HandleLogin(Client& client, ByteReader fields) {
    const std::string organisation = fields.Text(kOrganisationField);
    const auto user = std::ranges::find(organisation_.users, fields.Text(kNameField), &StandInUser::name);
    const std::string password = fields.Text(kPasswordField);
    ByteWriter answer;
    const bool isKnown =
        organisation == organisation_.name && user != organisation_.users.end() && password == user->password;
    if (!isKnown || RefusesLogin(user->name)) {
        client.refused = true;
        answer.U8(1).U32(0).U8(0).U32(0).CString(isKnown ? "This user is logged in already"
                                                         : "Wrong organisation, user name or password");
        client.output += Packet(PacketType::LoginAnswer, answer);
        return;
    }
    client.user = user->name;
    answer.U8(0).U32(user->level).U8(user->administrator).U32(organisation_.switches).CString("");
    client.output += Packet(PacketType::LoginAnswer, answer);
    for (StandInTrack& track : organisation_.tracks) {
        if (track.unitNumber == 0) track.unitNumber = ++lastUnitNumber_;
        client.output += TrackSetupPacket(track) + TrackInfoPacket(track);
    }
    client.output += Packet(PacketType::SetupComplete);
    for (const StandInTrack& track : organisation_.tracks)
        if (track.unit.fix.time != 0) client.output += PositionPacket(track.name, track.unit.fix);
    for (const StandInTrailer& trailer : organisation_.trailers) client.output += TrailerPacket(trailer);
}

void StandInServer::AnnounceAnew(Client& client, uint32_t now) {
    constexpr uint32_t kAnewMs = 5000;
    if (!ServerHas("announced-anew") || client.user.empty() || now - client.announcedAt < kAnewMs) return;
    client.announcedAt = now;
    for (StandInTrack track : organisation_.tracks) {
        track.colour ^= 0x101010;
        client.output += TrackSetupPacket(track) + TrackInfoPacket(track);
    }
    client.output += Packet(PacketType::SetupComplete);
}

// The packets that begin with the name of a track.
void StandInServer::HandleTrackPacket(Client& client, std::string_view packet) {
    const PacketType type = TypeOfPacket(packet);
    ByteReader fields = PacketBody(packet);
    const std::string name = fields.Text(kNameField);
    StandInTrack* track = FindTrack(name);
    if (type == PacketType::HistoryRequest) {
        const uint32_t from = fields.U32();
        const uint32_t to = fields.U32();
        client.output += FilePackets(name + ".bin", 0, track ? HistoryRecords(*track, from, to) : "");
    } else if (!track) {
        return;
    } else if (type == PacketType::TrackSetup) {
        track->colour = fields.U32();
        track->symbol = fields.U8();
        track->active = packet.back() & kSetupActive;
    } else if (type == PacketType::PositionRequest) {
        client.output += PositionPacket(name, track->unit.fix);
    } else {
        const std::string_view message = AsText(fields.Rest());
        const std::string answer = ObeyCommand(message, track->unit);
        if (!answer.empty() && !track->silent) SendUnitMessage(*track, answer);  // every operator hears it
        if (onUnitMessage) onUnitMessage(*track, message);
    }
}

std::string StandInServer::FolderOf(const Client& client, uint8_t flags) const {
    return organisation_.folder + (flags & kOwnFile ? "/files-" + client.user : "/files") + "/";
}

void StandInServer::HandleFileRequest(Client& client, ByteReader fields) {
    const std::string name = ServerFileName(fields.CString());
    const uint8_t flags = fields.U8() & kOwnFile;
    std::optional<std::string> content;
    if (IsExchangeableFile(name)) {
        content = ReadWholeFile(FolderOf(client, flags) + name);
        if (!content) content = ReadWholeFile(FolderOf(client, 0) + name);  // a new user starts with the organisation's
    }
    client.output += content ? FilePackets(name, flags, *content) : FilePackets(name, flags | kNoSuchFile, "");
}

void StandInServer::HandleUpload(Client& client, const FileBlock& block) {
    const bool complete = client.upload.Add(block) == FileAssembly::State::Complete;
    if (!(block.flags & kLastBlock)) return;
    const std::string folder = FolderOf(client, block.flags);
    const bool stored = complete && IsExchangeableFile(block.name) && CreateDirectory(folder) &&
                        ReplaceFile(folder + block.name, client.upload.Take(), AccessToServerFile(block.name));
    client.output +=
        Packet(PacketType::FileStored,
               ByteWriter().U8(block.flags & kOwnFile).U8(stored ? 0 : 1).Text(block.name, kFileNameField));
}

// What the stand-in server does for the operators together: it passes their texts and changes on, and keeps their
// accounts.
#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "samples/standin/directions.h"
#include "samples/standin/server.h"

namespace {

constexpr char kPlace[] = "Outside the town";

std::string Notification(const std::string& text) {
    return Packet(PacketType::TextCommand, ByteWriter().CString(text));
}

}  // namespace

std::string TrailerPacket(const StandInTrailer& trailer) {
    return Notification(Format("Trailer,%ld,%s,%.2lf,%.2lf,%d,%s", trailer.id, trailer.name, trailer.latitude,
                               trailer.longitude, trailer.hooked, trailer.place));
}

void StandInServer::SendToOthers(const Client& sender, std::string_view packet) {
    for (Client& client : clients_)
        if ((&client != &sender || ServerHas("echo")) && !client.user.empty()) client.output += packet;
}

void StandInServer::HandleOperatorPacket(Client& client, std::string_view packet) {
    ByteReader fields = PacketBody(packet);
    switch (TypeOfPacket(packet)) {
        case PacketType::TextMessage: SendToOthers(client, packet); break;
        case PacketType::TextCommand:
            if (!AnswerCommand(client, fields.CString())) SendToOthers(client, packet);
            break;
        case PacketType::UserText: {
            const std::string user = fields.Text(kUserField);
            for (Client& other : clients_)
                if (!user.empty() && other.user == user) other.output += packet;
            break;
        }
        case PacketType::TrackGroup:
        case PacketType::Rename:
            if (ChangeTrack(packet)) SendToOthers(client, packet);
            break;
        case PacketType::PlaceOfPoint:
            client.output += Packet(PacketType::PlaceOfPoint, ByteWriter().Bytes(fields.Bytes(14)).CString(kPlace));
            break;
        case PacketType::NewPassword: ChangePassword(client, fields); break;
        case PacketType::UserAccount: ChangeAccount(client, fields); break;
        default: break;
    }
}

// False for a command that is not the server's own business.
bool StandInServer::AnswerCommand(Client& client, const std::string& command) {
    std::string name;
    double latitude = 0, longitude = 0;
    if (command.starts_with("Get-Route-Info,")) {
        client.output += Notification(AnswerRouteRequest(roads, command));
        return true;
    }
    if (Scan(command, "ExpLineSchedReq,%[^,]", name) == 1) {
        const auto lines = ReadTextLines(organisation_.folder + "/schedules.txt");
        for (const std::string& line : lines.value_or(std::vector<std::string>{}))
            if (line.starts_with(name + ",")) client.output += Notification("ExpLineSched," + line);
        return true;
    }
    if (Scan(command, "Client,TrailerUpdate,%[^,],%lf,%lf", name, latitude, longitude) == 3) {
        const auto trailer = std::ranges::find(organisation_.trailers, name, &StandInTrailer::name);
        if (trailer == organisation_.trailers.end()) return true;
        *trailer = {trailer->id, name, latitude, longitude};
        SendToOthers(client, TrailerPacket(*trailer));
        return true;
    }
    return false;
}

bool StandInServer::ChangeTrack(std::string_view packet) {
    ByteReader fields = PacketBody(packet);
    StandInTrack* track = FindTrack(fields.Text(kNameField));
    if (!track) return false;
    if (TypeOfPacket(packet) == PacketType::TrackGroup) {
        track->truckType = fields.U32();
        track->subTerritory = fields.U32();
        return true;
    }
    const std::string name = ReadField(fields, kNameField);
    if (name.empty() || FindTrack(name)) return false;
    track->name = name;
    return true;
}

StandInUser* StandInServer::FindUser(std::string_view name) {
    const auto user = std::ranges::find(organisation_.users, name, &StandInUser::name);
    return user == organisation_.users.end() ? nullptr : &*user;
}

void StandInServer::ChangePassword(Client& client, ByteReader fields) {
    StandInUser* user = FindUser(client.user);
    const std::string oldPassword = fields.Text(kPasswordField), newPassword = fields.Text(kPasswordField);
    const bool done = user && user->password == oldPassword && !newPassword.empty();
    if (done) user->password = newPassword;
    client.output += Packet(PacketType::PasswordAnswer, ByteWriter().U8(done ? 0 : 1));
}

void StandInServer::ChangeAccount(const Client& client, ByteReader fields) {
    const StandInUser* sender = FindUser(client.user);
    const uint8_t action = fields.U8();
    const StandInUser account{fields.Text(kNameField), fields.Text(kPasswordField), fields.U32()};
    if (!sender || !sender->administrator || !PlainFileName(account.name)) return;  // it names a folder
    StandInUser* known = FindUser(account.name);
    if (action == 'D')
        std::erase_if(organisation_.users, [&](const StandInUser& user) { return user.name == account.name; });
    else if (action == 'A' && known)
        *known = {account.name, account.password, account.level, known->administrator};
    else if (action == 'A')
        organisation_.users.push_back(account);
}

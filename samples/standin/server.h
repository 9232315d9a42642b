// A gateway server for tests and for trying the program. It listens on the loopback address only, never blocks, and
// does its work when Serve is called.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <string>
#include <string_view>

#include "gateway/protocol.h"
#include "samples/standin/organisation.h"
#include "samples/standin/roads.h"
#include "samples/standin/unfriendly.h"

class StandInServer {
public:
    explicit StandInServer(StandInOrganisation organisation);
    StandInServer(const StandInServer&) = delete;
    StandInServer& operator=(const StandInServer&) = delete;
    ~StandInServer();

    bool Listen(uint16_t port);  // 0: any free one
    uint16_t Port() const { return port_; }

    // Accepts, reads, answers and sends as far as that goes without waiting. `now` counts milliseconds.
    void Serve(uint32_t now);
    // Sleeps until Serve has something to do, at most so long.
    void Wait(int milliseconds);

    StandInOrganisation& Organisation() { return organisation_; }
    StandInTrack* FindTrack(std::string_view name);
    size_t ClientCount() const { return clients_.size(); }

    // These go to every logged-in client.
    void Broadcast(std::string_view bytes);
    void MoveTrack(StandInTrack& track, const UnitFix& fix);
    void SetLinkState(StandInTrack& track, uint8_t state);
    void SendUnitMessage(const StandInTrack& track, std::string_view message);
    void SendEvent(StandInTrack& track, std::string_view report);

    // Closes every connection without a word.
    void DropClients();

    // Sees each packet of a logged-in client first; true keeps the server from handling it.
    std::function<bool(std::string_view packet)> intercept;
    // Told of each message for a unit, after the unit has answered.
    std::function<void(StandInTrack& track, std::string_view message)> onUnitMessage;

    // The streets along which routes are found; without them there is none.
    RoadNet roads{Town{}};

    // Told of the listener and of each connection, for whoever wants to be woken by them.
    std::function<void(int socket)> onNewSocket = [](int) {};

    // A bad line: so many bytes leave for each client in one Serve, and after so many in all the line is cut, once.
    size_t bytesPerServe = SIZE_MAX;
    size_t bytesUntilCut = SIZE_MAX;

private:
    struct Client {
        int socket = -1;
        PacketStream input{Sender::Client};
        std::string output = {};  // whole packets
        UnfriendlyLine line = {};
        std::string sent = {};  // as the line has let them pass
        std::string user = {};  // empty until the log-in is accepted
        bool refused = false;
        bool gone = false;
        uint32_t lastReceived = 0;
        uint32_t lastSent = 0;
        uint32_t announcedAt = 0;
        FileAssembly upload = {};
    };

    void Accept(uint32_t now);
    void Receive(Client& client, uint32_t now);
    void Send(Client& client, uint32_t now);
    void Handle(Client& client, std::string_view packet);
    void HandleLogin(Client& client, ByteReader fields);
    void AnnounceAnew(Client& client, uint32_t now);
    void HandleTrackPacket(Client& client, std::string_view packet);
    void HandleFileRequest(Client& client, ByteReader fields);
    void HandleUpload(Client& client, const FileBlock& block);
    void HandleOperatorPacket(Client& client, std::string_view packet);
    void SendToOthers(const Client& sender, std::string_view packet);
    bool AnswerCommand(Client& client, const std::string& command);
    bool ChangeTrack(std::string_view packet);
    void ChangePassword(Client& client, ByteReader fields);
    void ChangeAccount(const Client& client, ByteReader fields);
    StandInUser* FindUser(std::string_view name);
    std::string FolderOf(const Client& client, uint8_t flags) const;

    StandInOrganisation organisation_;
    uint32_t lastUnitNumber_ = 1000;
    int listener_ = -1;
    uint16_t port_ = 0;
    std::list<Client> clients_;
};

// The packets that announce a track, its position, and a trailer.
std::string TrackSetupPacket(const StandInTrack& track);
std::string PositionPacket(std::string_view name, const UnitFix& fix);
std::string TrailerPacket(const StandInTrailer& trailer);

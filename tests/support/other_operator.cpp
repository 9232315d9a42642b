// A second station at the stand-in server.
#include "tests/support/other_operator.h"

#include <algorithm>
#include <stdexcept>

SOCKET ConnectToLocalPort(uint16_t port) {
    const SOCKET socket = OpenTcpSocket();
    if (!StartConnect(socket, {kLoopbackAddress, port}) || ConnectState(socket, 10000) != ConnectResult::Connected)
        throw std::runtime_error("cannot connect");
    return socket;
}

OtherOperator::OtherOperator(ProgramWithServer& program, const std::string& user, const std::string& password)
    : socket_(ConnectToLocalPort(program.server.Port())) {
    ByteWriter body;
    body.Text(program.server.Organisation().name, kOrganisationField).Text(user, kNameField);
    SendOnSocket(socket_, Packet(PacketType::Login, body.Text(password, kPasswordField)));
    TickUntil([this] { return Receive(), !received_.empty(); });
}

OtherOperator::~OtherOperator() {
    closesocket(socket_);
}

bool OtherOperator::IsLoggedIn() {
    return !received_.empty() && PacketBody(received_[0]).U8() == 0;
}

void OtherOperator::Send(PacketType type, const ByteWriter& body) {
    SendOnSocket(socket_, Packet(type, body));
    AwaitRoundTrip();
}

void OtherOperator::SendText(const std::string& recipient, uint8_t kind, const std::string& text) {
    Send(PacketType::TextMessage, ByteWriter().Text(recipient, kNameField).U8(kind).CString(text));
}

void OtherOperator::SendCommand(const std::string& text) {
    Send(PacketType::TextCommand, ByteWriter().CString(text));
}

std::vector<std::string> OtherOperator::Received(PacketType type) {
    AwaitRoundTrip();
    std::vector<std::string> packets = received_;
    std::erase_if(packets, [&](const std::string& packet) { return TypeOfPacket(packet) != type; });
    return packets;
}

// The answer to a question comes behind all that was sent before.
void OtherOperator::AwaitRoundTrip() {
    const auto answers = [this] { return std::ranges::count(received_, PacketType::PlaceOfPoint, TypeOfPacket); };
    RunTicks(2);
    const auto before = answers();
    SendOnSocket(socket_, Packet(PacketType::PlaceOfPoint, ByteWriter().Zeros(14)));
    if (!TickUntil([&] { return Receive(), answers() > before; })) throw std::runtime_error("the server is silent");
    RunTicks(2);
}

void OtherOperator::Receive() {
    char buffer[4096];
    for (int count; (count = ReceiveFromSocket(socket_, buffer, sizeof buffer)) > 0;)
        input_.Append({buffer, size_t(count)});
    while (const auto packet = input_.Next()) received_.push_back(*packet);
}

// Reads and writes "Network.cfg" and "authoriz".
#include "model/network_config.h"

#include "base/byte_writer.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/file.h"

namespace {

constexpr char kConfigFile[] = "Network.cfg";
constexpr char kAuthorizedFile[] = "authoriz";

// The widths of the fields of the 263 bytes, in their order. Texts include their terminator.
constexpr size_t kSocketAddressSize = 16;
constexpr size_t kUserSize = 17;
constexpr size_t kMobitexNumberSize = 4;
constexpr size_t kStationTextSize = 11;
constexpr size_t kOrganisationSize = 20;
constexpr size_t kPasswordSize = 12;  // without a terminator; the u16 seed of its scrambling follows
constexpr size_t kImportPathSize = 100;
constexpr size_t kHostSize = 30;

constexpr uint16_t kInternetFamily = 2;
constexpr size_t kAuthorizedEntrySize = 5;

// XORs the words of the password, from the last to the first, with a random sequence; twice gives it back.
// It only keeps the password from a casual look, which is why the file is its owner's alone.
std::string Scrambled(std::string password, uint16_t seed) {
    password.resize(kPasswordSize);
    uint32_t state = seed;
    for (size_t at = kPasswordSize; at > 0; at -= 2) {
        state = state * 214013 + 2531011;
        password[at - 2] ^= char(state >> 16);
        password[at - 1] ^= char(state >> 24 & 0x7F);
    }
    return password;
}

void WriteBigEndian(ByteWriter& out, uint32_t value, int width) {
    while (width-- > 0) out.U8(value >> 8 * width);
}

// u16 family, port and address in network order, eight zeros.
SocketAddress ReadSocketAddress(ByteReader& in) {
    ByteReader field(in.Bytes(kSocketAddressSize), sizeof kInternetFamily);
    const auto port = uint16_t(field.BigEndian(2));
    return {uint32_t(field.BigEndian(4)), port};
}

void WriteSocketAddress(ByteWriter& out, SocketAddress address) {
    out.U16(address == SocketAddress{} ? 0 : kInternetFamily);
    WriteBigEndian(out, address.port, 2);
    WriteBigEndian(out, address.address, 4);
    out.Zeros(8);
}

void WriteKeptBytes(ByteWriter& out, std::string bytes, size_t size) {
    bytes.resize(size);
    out.Bytes(bytes);
}

}  // namespace

void LoadNetworkConfig() {
    const std::string bytes = ReadWholeFile(kConfigFile).value_or("");
    ByteReader in(bytes);
    NetworkConfigRecord& config = gNetworkConfig;
    config.mobitexAddress = AsText(in.Bytes(kSocketAddressSize));
    config.gatewayAddress = ReadSocketAddress(in);
    config.user = in.Text(kUserSize);
    config.mobitexNumber = AsText(in.Bytes(kMobitexNumberSize));
    config.stationAddress = ReadSocketAddress(in);
    config.stationAccount = in.Text(kStationTextSize);
    config.stationPassword = in.Text(kStationTextSize);
    config.unitIpServerAddress = uint32_t(in.BigEndian(4));
    config.organisation = in.Text(kOrganisationSize);
    const std::string scrambled(AsText(in.Bytes(kPasswordSize)));
    const uint16_t seed = in.U16();
    config.savePassword = in.U8() != 0;
    config.password = config.savePassword ? Scrambled(scrambled, seed).c_str() : "";
    in.Skip(1);  // a copy of an option that "settings" holds
    config.importPath = in.Text(kImportPathSize);
    config.gatewayHost = in.Text(kHostSize);
    config.gatewayPort = in.U16();
}

bool SaveNetworkConfig() {
    const NetworkConfigRecord& config = gNetworkConfig;
    ByteWriter out;
    WriteKeptBytes(out, config.mobitexAddress, kSocketAddressSize);
    WriteSocketAddress(out, config.gatewayAddress);
    out.Text(config.user, kUserSize);
    WriteKeptBytes(out, config.mobitexNumber, kMobitexNumberSize);
    WriteSocketAddress(out, config.stationAddress);
    out.Text(config.stationAccount, kStationTextSize).Text(config.stationPassword, kStationTextSize);
    WriteBigEndian(out, config.unitIpServerAddress, 4);
    out.Text(config.organisation, kOrganisationSize);
    const auto seed = uint16_t(GetTickCount());
    if (config.savePassword)
        out.Bytes(Scrambled(config.password, seed)).U16(seed);
    else
        out.Zeros(kPasswordSize + sizeof seed);
    out.U8(config.savePassword).U8(gManualConnection != kOptionOff);
    out.Text(config.importPath, kImportPathSize).Text(config.gatewayHost, kHostSize).U16(config.gatewayPort);
    return ReplaceFile(kConfigFile, AsText(out.bytes), FileAccess::OwnerOnly);
}

void LoadAuthorizedAddresses() {
    const std::string bytes = ReadWholeFile(kAuthorizedFile).value_or("");
    gAuthorizedAddresses.clear();
    for (ByteReader in(bytes);
         in.Remaining() >= kAuthorizedEntrySize && gAuthorizedAddresses.size() < kMostAuthorizedAddresses;)
        gAuthorizedAddresses.push_back({in.U8(), {in.U8(), in.U8(), in.U8(), in.U8()}});
}

bool SaveAuthorizedAddresses() {
    if (gAuthorizedAddresses.empty()) return !FileExists(kAuthorizedFile) || DeleteFile(kAuthorizedFile);
    ByteWriter out;
    for (const AuthorizedAddress& entry : gAuthorizedAddresses) out.U8(entry.matchedOctets).Bytes(entry.octets);
    return ReplaceFile(kAuthorizedFile, AsText(out.bytes));
}

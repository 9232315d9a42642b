// Changes what the server sends, trait by trait.
#include "samples/standin/unfriendly.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <tuple>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/protocol.h"
#include "samples/standin/unit_answers.h"

namespace {

constexpr std::string_view kTraits[] = {
    "positions-first",    // a vehicle's position comes before the vehicle is announced
    "positions-between",  // ... before the announcements are complete
    "messages-between",   // units report between the announcements
    "slow-setup",         // the vehicles are announced one by one, 0.3 s apart, while other traffic passes
    "announced-twice",    // each vehicle is announced twice
    "announced-anew",     // every 5 s all vehicles are announced again, in another colour
    "order-changed",      // after a lost link the vehicles are announced in another order
    "vehicle-late",       // after a lost link the first vehicle is missing, and is announced a minute later
    "refused-once",       // after a lost link the first log-in is refused: the server still holds the old one
    "logout-said",        // the server says that it closes the link
    "chopped",            // the bytes come in pieces of any length
    "slow",               // everything comes half a second late
    "files-reversed",     // files come in another order than they were asked for
    "files-mixed",        // the blocks of several files come in turn
    "files-twice",        // each file comes twice
    "files-again",        // ... the second time 3 s later
    "files-lost",         // every fifth file never comes
    "empty-for-missing",  // a file that the server does not have comes as an empty one
    "missing-for-empty",  // an empty file is said to be missing
    "file-names",         // the names of files come in other letters, and with a dot at the end
    "line-ends",          // the lines of text files end with LF alone, the last one with nothing
    "answers-twice",      // each message of a unit comes twice
    "events-twice",       // each event of a unit comes twice
    "strangers",          // each message and event of a unit comes for an unknown vehicle as well
    "unknown-texts",      // texts of kinds that nobody knows come between all packets
    "texts-unended",      // texts come without the NUL at their end
    "texts-padded",       // behind the NUL of a text, more bytes follow
    "clock-ahead",        // the server's positions are of three hours later
    "clock-behind",       // ... of three hours earlier
    "echo",               // an operator's own texts and changes come back to him
};

constexpr char kStranger[] = "Ghost";

std::map<std::string, int> gLogins;  // since the user's last log-out, with the refused one

const std::vector<std::string>& Traits() {
    static const std::vector<std::string> traits = [] {
        const char* names = std::getenv("KTZ_SERVER");
        std::vector<std::string> wanted = SplitFields(names ? names : "");
        std::erase(wanted, "");
        for (const std::string& name : wanted)
            if (std::ranges::count(kTraits, name) == 0) throw std::runtime_error("KTZ_SERVER: what is " + name + "?");
        return wanted;
    }();
    return traits;
}

bool Is(const std::string& packet, PacketType type) {
    return TypeOfPacket(packet) == type;
}

std::string NameIn(const std::string& packet) {
    return PacketBody(packet).Text(kNameField);
}

// Nothing when a test has sent something else than whole packets.
std::optional<Packets> Split(const std::string& bytes) {
    PacketStream stream(Sender::Server);
    stream.Append(bytes);
    Packets packets;
    size_t size = 0;
    while (const auto packet = stream.Next()) size += packets.emplace_back(*packet).size();
    return size == bytes.size() ? std::optional(packets) : std::nullopt;
}

std::string Join(const Packets& packets) {
    std::string bytes;
    for (const std::string& packet : packets) bytes += packet;
    return bytes;
}

Packets TakeOut(Packets& packets, const std::function<bool(const std::string&)>& which) {
    Packets taken;
    std::erase_if(packets, [&](const std::string& packet) { return which(packet) && (taken.push_back(packet), true); });
    return taken;
}

void Insert(Packets& packets, size_t at, const Packets& more) {
    packets.insert(packets.begin() + static_cast<std::ptrdiff_t>(std::min(at, packets.size())), more.begin(),
                   more.end());
}

std::string WithLength(std::string packet) {
    const auto size = static_cast<uint32_t>(packet.size());
    for (int i = 0; i < 4; ++i) packet[2 + i] = static_cast<char>(size >> 8 * i);
    return packet;
}

std::string UnitReport(const std::string& position) {
    ByteReader body = PacketBody(position);
    const std::string name = body.Text(kNameField);
    const int32_t latitude = body.I32(), longitude = body.I32();
    const uint32_t time = body.U32();
    const uint8_t speed = body.U8(), heading = body.U8();
    const std::string report = UnitPositionReport({time, latitude, longitude, speed, heading});
    return Packet(PacketType::UnitMessage, ByteWriter().Text(name, kNameField).Bytes(report));
}

std::string ForStranger(std::string packet) {
    const std::string name(AsText(ByteWriter().Text(kStranger, kNameField).bytes));
    return packet.replace(packet.size() - PacketBody(packet).Remaining(), name.size(), name);
}

std::string WithOtherClock(std::string packet) {
    constexpr size_t kTime = 2 + kNameField + 8;
    const int32_t error = (ServerHas("clock-ahead") - ServerHas("clock-behind")) * 3 * 3600;
    if (error == 0 || !Is(packet, PacketType::Position)) return packet;
    const uint32_t time = ByteReader(packet, kTime).U32();
    for (int i = 0; time && i < 4; ++i) packet[kTime + i] = static_cast<char>((time + error) >> 8 * i);
    return packet;
}

std::string WithOtherEnd(std::string packet) {
    if (!Is(packet, PacketType::TextCommand) && !Is(packet, PacketType::TextMessage)) return packet;
    const size_t least = Is(packet, PacketType::TextMessage) ? 24 : 6;
    if (ServerHas("texts-unended") && packet.size() > least && packet.back() == 0) packet.pop_back();
    if (ServerHas("texts-padded")) packet.append("\0\0old text\0", 11);
    return WithLength(packet);
}

const Packets& UnknownTexts() {
    static const Packets texts = [] {
        Packets all;
        for (const char* recipient : {"999", "Car1", "", kStranger})
            for (const int kind : {1, 2, 126, 200, 255})
                all.push_back(Packet(PacketType::TextMessage,
                                     ByteWriter().Text(recipient, kNameField).U8(kind).CString("1,2,unknown")));
        for (const char* text : {"", ",", "Weather,Rain", "Client,", "Trailer", "Lupo,Something,Car1"})
            all.push_back(Packet(PacketType::TextCommand, ByteWriter().CString(text)));
        return all;
    }();
    return texts;
}

std::string WithOtherLineEnds(std::string text) {
    if (text.find('\0') != text.npos || text.find("\r\n") == text.npos) return text;
    std::erase(text, '\r');
    if (text.ends_with('\n')) text.pop_back();
    return text;
}

struct SentFile {
    std::string name;
    uint8_t flags = 0;
    std::string content;
    Packets blocks;
};

Packets BlocksOf(const SentFile& file) {
    Packets blocks{FileBlockPacket(file.name, file.flags, file.content, 0)};
    for (size_t offset = kFileBlockSize; offset < file.content.size(); offset += kFileBlockSize)
        blocks.push_back(FileBlockPacket(file.name, file.flags, file.content, offset));
    return blocks;
}

std::vector<SentFile> FilesIn(const Packets& blocks) {
    std::vector<SentFile> files;
    bool isNew = true;
    for (const std::string& packet : blocks) {
        const FileBlock block = ParseFileBlock(packet);
        if (isNew) files.push_back({block.name, static_cast<uint8_t>(block.flags & ~kLastBlock)});
        files.back().content += block.data;
        files.back().blocks.push_back(packet);
        isNew = block.flags & kLastBlock;
    }
    return files;
}

void ChangeFile(SentFile& file) {
    const SentFile before = file;
    if (ServerHas("empty-for-missing")) file.flags &= ~kNoSuchFile;
    if (ServerHas("missing-for-empty") && file.content.empty()) file.flags |= kNoSuchFile;
    if (ServerHas("line-ends")) file.content = WithOtherLineEnds(file.content);
    if (ServerHas("file-names")) {
        for (char& letter : file.name) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
        if (file.name.find('.') == file.name.npos) file.name += '.';
    }
    if (std::tie(file.name, file.flags, file.content) != std::tie(before.name, before.flags, before.content))
        file.blocks = BlocksOf(file);
}

Packets Mixed(std::vector<SentFile> files) {
    Packets packets;
    for (size_t i = 0, size = 0; i == 0 || packets.size() > size; ++i) {
        size = packets.size();
        for (const SentFile& file : files)
            if (i < file.blocks.size()) packets.push_back(file.blocks[i]);
    }
    return packets;
}

}  // namespace

bool ServerHas(std::string_view trait) {
    return std::ranges::count(Traits(), trait) > 0;
}

bool RefusesLogin(const std::string& user) {
    return ++gLogins[user] == 2 && ServerHas("refused-once");
}

void NoteLogout(const std::string& user) {
    gLogins.erase(user);
}

void UnfriendlyLine::ChangeLogin(const std::string& user, Packets& packets, uint32_t now) {
    const bool isReturn = gLogins[user] > 1;
    const auto announces = [](const std::string& packet) {
        return Is(packet, PacketType::TrackSetup) || Is(packet, PacketType::TrackInfo);
    };
    const auto isPosition = [](const std::string& packet) { return Is(packet, PacketType::Position); };

    Packets announcements = TakeOut(packets, announces);  // two for each vehicle
    const auto announced = [&] {
        return static_cast<size_t>(
            std::ranges::find_if(packets,
                                 [](const std::string& packet) { return Is(packet, PacketType::SetupComplete); }) -
            packets.begin());
    };
    if (isReturn && ServerHas("vehicle-late") && !announcements.empty()) {
        const std::string name = NameIn(announcements[0]);
        const auto isAbout = [&](const std::string& packet) { return NameIn(packet) == name; };
        Packets late = TakeOut(announcements, isAbout);
        Insert(late, late.size(),
               TakeOut(packets, [&](const std::string& packet) { return isPosition(packet) && isAbout(packet); }));
        late_.push_back({now + 60000, late});
    }
    if (isReturn && ServerHas("order-changed"))
        for (size_t i = 0, last = announcements.size(); i + 2 < last; i += 2) {
            last -= 2;
            std::swap(announcements[i], announcements[last]);
            std::swap(announcements[i + 1], announcements[last + 1]);
        }
    if (ServerHas("announced-twice")) Insert(announcements, announcements.size(), Packets(announcements));
    if (ServerHas("messages-between")) {
        Packets reports;
        for (const std::string& packet : packets)
            if (isPosition(packet)) reports.push_back(UnitReport(packet));
        for (size_t i = 0; i < reports.size(); ++i) Insert(announcements, 3 * i + 2, {reports[i]});
    }
    if (ServerHas("positions-between")) {
        const Packets positions = TakeOut(packets, isPosition);
        Insert(announcements, announcements.size(), positions);
    }
    if (ServerHas("positions-first")) Insert(announcements, 0, TakeOut(packets, isPosition));
    if (!ServerHas("slow-setup")) return Insert(packets, announced(), announcements);

    const size_t first = announced();
    const Packets rest(packets.begin() + static_cast<std::ptrdiff_t>(first), packets.end());
    packets.resize(first);
    for (const std::string& packet : announcements) late_.push_back({now += 150, {packet}});
    late_.push_back({now + 150, rest});
}

void UnfriendlyLine::ChangeFiles(Packets& packets, uint32_t now) {
    const auto isBlock = [](const std::string& packet) { return Is(packet, PacketType::FileData); };
    const auto first = static_cast<size_t>(std::ranges::find_if(packets, isBlock) - packets.begin());
    if (first == packets.size()) return;
    std::vector<SentFile> files = FilesIn(TakeOut(packets, isBlock));
    if (ServerHas("files-lost")) std::erase_if(files, [&](const SentFile&) { return ++filesSent_ % 5 == 0; });
    std::ranges::for_each(files, ChangeFile);
    if (ServerHas("files-reversed")) std::ranges::reverse(files);
    Packets blocks;
    for (const SentFile& file : files)
        for (int i = 0; i < (ServerHas("files-twice") ? 2 : 1); ++i) Insert(blocks, blocks.size(), file.blocks);
    if (ServerHas("files-mixed")) blocks = Mixed(files);
    if (ServerHas("files-again")) late_.push_back({now + 3000, blocks});
    Insert(packets, first, blocks);
}

void UnfriendlyLine::ChangeTraffic(Packets& packets) {
    Packets changed;
    for (const std::string& packet : packets) {
        const bool isMessage = Is(packet, PacketType::UnitMessage), isEvent = Is(packet, PacketType::UnitEvent);
        if ((isMessage || isEvent) && ServerHas("strangers")) changed.push_back(ForStranger(packet));
        if ((isMessage && ServerHas("answers-twice")) || (isEvent && ServerHas("events-twice")))
            changed.push_back(packet);
        changed.push_back(WithOtherEnd(WithOtherClock(packet)));
        if (ServerHas("unknown-texts")) Insert(changed, changed.size(), UnknownTexts());
    }
    packets = changed;
}

std::string UnfriendlyLine::Pass(const std::string& user, std::string bytes, uint32_t now) {
    if (Traits().empty()) return bytes;
    if (std::optional<Packets> packets = Split(bytes); packets && !packets->empty() && !user.empty()) {
        if (Is(packets->front(), PacketType::LoginAnswer)) ChangeLogin(user, *packets, now);
        ChangeFiles(*packets, now);
        ChangeTraffic(*packets);
        bytes = Join(*packets);
    }
    if (ServerHas("slow") && !bytes.empty()) late_.push_back({now + 500, {std::exchange(bytes, {})}});

    std::string due;
    std::erase_if(late_, [&](const Late& late) {
        const bool isDue = static_cast<int32_t>(now - late.due) >= 0;
        if (isDue) due += Join(late.packets);
        return isDue;
    });
    return due + bytes;
}

size_t UnfriendlyLine::Piece(size_t waiting) {
    if (!ServerHas("chopped")) return waiting;
    constexpr size_t kLengths[] = {1, 2, 3, 5, 40, 300, 1500, 4100, 9000};
    random_ = random_ * 1103515245 + 12345;
    return std::min(waiting, kLengths[(random_ >> 16) % std::size(kLengths)]);
}

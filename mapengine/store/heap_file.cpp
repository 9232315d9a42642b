// A heap file is six bytes of header and then blocks, back to back:
//
//     below 65,536 bytes:  u16 size, data          the others:  u32 size, u16 0, data
//
// A block is named by its link position, that of the u16. The data of a free block begin with the u32 link position of
// the next free one; the header stands for a free block at 0. The list rises, and free neighbours are merged.
#include "mapengine/store/heap_file.h"

#include <optional>
#include <vector>

#include "base/byte_writer.h"
#include "platform/dialog.h"

void (*gReportDataFileFault)(const std::string& text) = [](const std::string& text) {
    MessageBox(nullptr, text, "", MB_OK | MB_ICONEXCLAMATION);
};

namespace {

constexpr i64 kHeaderSize = 6;
constexpr i64 kSmallestBlock = 6;
constexpr i64 kLargeBlock = 65536;
constexpr i64 kLargeSizeField = 4;
constexpr i64 kLinkToData = 2;

struct Block {
    i64 start = 0;
    i64 size = 0;
    i64 link = 0;

    i64 End() const { return start + size; }
    i64 Data() const { return link + kLinkToData; }
};

Block BlockOver(i64 start, i64 size) {
    return {start, size, size < kLargeBlock ? start : start + kLargeSizeField};
}

i64 ReadNumber(const File& file, i64 position, size_t width) {
    uint8_t bytes[4] = {};
    if (position >= 0) file.ReadAt(position, bytes, width);
    return ByteReader(ByteSpan(bytes)).U32();
}

bool Write(File& file, i64 position, const ByteWriter& writer) {
    return file.WriteAt(position, writer.bytes.data(), writer.Size());
}

bool WriteSize(File& file, const Block& block) {
    ByteWriter field;
    return Write(file, block.start, block.link == block.start ? field.U16(block.size) : field.U32(block.size).U16(0));
}

bool WriteNext(File& file, const Block& block, i64 nextLink) {
    return Write(file, block.Data(), ByteWriter().U32(nextLink));
}

std::optional<Block> BlockAt(const File& file, i64 link) {
    const i64 small = ReadNumber(file, link, 2), start = small != 0 ? link : link - kLargeSizeField;
    const Block block{start, small != 0 ? small : ReadNumber(file, start, 4), link};
    if (block.start < kHeaderSize || block.End() < block.Data() + 4) return std::nullopt;
    return block;
}

// The header, the free blocks, and an end whose link is 0. A link that falls back or leaves the file ends the list.
std::vector<Block> FreeList(const File& file) {
    const i64 length = file.Size();
    std::vector<Block> list(1);
    for (;;) {
        const i64 link = ReadNumber(file, list.back().Data(), 4);
        const auto next =
            link > list.back().link && link + kSmallestBlock <= length ? BlockAt(file, link) : std::nullopt;
        list.push_back(next.value_or(Block{}));
        if (!next) return list;
    }
}

// Takes the block from the free one at `index`, whole or from its end.
std::optional<Block> Carve(File& file, const std::vector<Block>& list, size_t index, i64 need) {
    const Block &before = list[index - 1], &from = list[index], &after = list[index + 1];
    const Block rest = BlockOver(from.start, from.size - need), taken = BlockOver(rest.End(), need);
    if (rest.size < kSmallestBlock) return WriteNext(file, before, after.link) ? std::optional(from) : std::nullopt;
    const bool written = WriteSize(file, rest) && WriteNext(file, rest, after.link) &&
                         WriteNext(file, before, rest.link) && WriteSize(file, taken);
    return written ? std::optional(taken) : std::nullopt;
}

std::optional<Block> Allocate(File& file, i64 length) {
    i64 need = std::max<i64>(length, 4) + kLinkToData;
    if (need >= kLargeBlock) need += kLargeSizeField;
    if (file.Size() < kHeaderSize && !ResetDataFile(file)) return std::nullopt;

    const i64 end = file.Size();
    const std::vector<Block> list = FreeList(file);
    for (size_t index = 1; index + 1 < list.size(); ++index) {
        // A large block may be long enough and still too tight, since its longer size field stays when it goes whole.
        const Block& block = list[index];
        const bool roomy = block.size >= need && block.End() - block.Data() >= length;
        if (roomy && block.End() <= end) return Carve(file, list, index, need);
    }
    const Block block = BlockOver(end, need);
    if (block.End() <= UINT32_MAX && file.Truncate(block.End()) && WriteSize(file, block)) return block;
    file.Truncate(end);
    return std::nullopt;
}

// The faults are told afterwards: while a message box is open, others may use the file.
using Faults = std::vector<int>;

void FreeAtEnd(File& file, const Block& block, Faults& faults) {
    if (block.End() > file.Size()) faults.push_back(1);
    file.Truncate(block.start);
    const std::vector<Block> list = FreeList(file);
    for (size_t index = 1; index + 1 < list.size(); ++index) {
        if (list[index].End() < block.start) continue;
        if (list[index].End() > block.start) faults.push_back(2);
        WriteNext(file, list[index - 1], 0);
        file.Truncate(list[index].start);
        return;
    }
    WriteNext(file, list[list.size() - 2], 0);  // in case it pointed into what is gone
}

void FreeInside(File& file, Block block, Faults& faults) {
    const std::vector<Block> list = FreeList(file);
    size_t after = 1;
    while (list[after].link != 0 && list[after].link <= block.start) ++after;
    size_t before = after - 1;

    if (before > 0 && list[before].End() >= block.start) {
        if (list[before].End() > block.start) faults.push_back(3);
        block = BlockOver(list[before].start, block.End() - list[before].start);
        --before;
    }
    if (list[after].link != 0 && block.End() >= list[after].start) {
        if (block.End() > list[after].start) faults.push_back(4);
        block = BlockOver(block.start, list[after].End() - block.start);
        ++after;
    }
    if (WriteSize(file, block) && WriteNext(file, block, list[after].link)) WriteNext(file, list[before], block.link);
}

}  // namespace

File OpenOrCreateDataFile(const std::string& path) {
    File file(path, FileMode::UpdateOrCreate);
    if (file && file.Size() == 0 && !ResetDataFile(file)) file.Close();
    return file;
}

bool ResetDataFile(File& file) {
    return file.Truncate(0) && Write(file, 0, ByteWriter().Zeros(kHeaderSize));
}

uint32_t AllocDataBlock(File& file, uint32_t length) {
    const std::optional<Block> block = Allocate(file, length);
    return block && file.Seek(block->Data()) ? static_cast<uint32_t>(block->Data()) : 0;
}

uint32_t StoreDataBlock(File& file, std::string_view bytes) {
    const uint32_t position = AllocDataBlock(file, static_cast<uint32_t>(bytes.size()));
    if (position == 0 || file.Write(bytes)) return position;
    FreeDataBlock(file, position);
    return 0;
}

void FreeDataBlock(File& file, uint32_t position) {
    if (position < kHeaderSize + kLinkToData || position >= file.Size()) return;
    const std::optional<Block> block = BlockAt(file, position - kLinkToData);
    if (!block) return;
    Faults faults;
    if (block->End() >= file.Size()) {
        FreeAtEnd(file, *block, faults);
    } else {
        FreeInside(file, *block, faults);
    }
    for (const int fault : faults) gReportDataFileFault("Data file discrepency (" + std::to_string(fault) + ")");
}

void FreeDataBlocksExcept(File& file, const std::set<uint32_t>& positions) {
    std::vector<Block> list(1);  // the header, and the gaps between the blocks that stay
    i64 end = kHeaderSize;
    for (const uint32_t position : positions) {
        if (position == 0) continue;
        const std::optional<Block> block = BlockAt(file, i64{position} - kLinkToData);
        if (!block || block->start < end || block->End() > file.Size()) return;
        if (block->start - end >= kSmallestBlock) list.push_back(BlockOver(end, block->start - end));
        end = block->End();
    }
    // From the last to the header, so that the list is sound after every write.
    if (!WriteNext(file, list[0], 0) || !file.Truncate(end)) return;
    i64 next = 0;
    for (; list.size() > 1; list.pop_back()) {
        if (!WriteSize(file, list.back()) || !WriteNext(file, list.back(), next)) return;
        next = list.back().link;
    }
    WriteNext(file, list[0], next);
}

uint32_t StoreDataText(File& file, const std::string& text) {
    return StoreDataBlock(file, {text.c_str(), text.size() + 1});
}

std::string ReadDataText(const File& file, uint32_t position, size_t limit) {
    if (position == 0 || position >= file.Size()) return {};
    std::string text(std::min<size_t>(limit, file.Size() - position), '\0');
    file.ReadAt(position, text.data(), text.size());
    return text.c_str();
}

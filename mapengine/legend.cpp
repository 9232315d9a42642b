// Reads the three layouts of the legend file and the texts beside it.
#include "mapengine/legend.h"

#include "base/files.h"
#include "mapengine/draw/palette.h"

namespace {

constexpr size_t kPaletteRecordSize = 8;
constexpr size_t kOneColourRecordSize = 13;
constexpr size_t kTwoColourRecordSize = 17;
constexpr uint8_t kHollowPaletteIndex = 255;
constexpr size_t kMaxLegendTextLength = 200;

StreetStyleRecord ReadPaletteRecord(ByteReader& reader) {
    StreetStyleRecord style;
    style.textOffset = reader.U24();
    style.centreColour = PaletteColor(reader.U8());
    style.switchOffLimit = reader.U16();
    const uint8_t lineIndex = reader.U8();
    style.lineColour = PaletteColor(lineIndex);
    style.hollow = lineIndex == kHollowPaletteIndex;
    const uint8_t flags = reader.U8();
    style.widthCode = flags & 7;
    style.visibility = flags >> 3 & 3;
    style.streetClass = flags >> 5;
    style.findable = style.visibility != kNeverVisible;
    return style;
}

StreetStyleRecord ReadColourRecord(ByteReader& reader, bool twoColours) {
    StreetStyleRecord style;
    style.textOffset = reader.U32();
    style.switchOffLimit = reader.U16();
    style.lineColour = reader.U32();
    if (twoColours) style.centreColour = reader.U32();
    style.widthCode = reader.U8() & 7;
    const uint8_t mode = reader.U8();
    style.visibility = mode & 3;
    style.hollow = twoColours && (mode & 4);
    style.findable = twoColours ? style.visibility != kNeverVisible : mode != 0;
    style.streetClass = reader.U8() & 7;
    return style;
}

}  // namespace

Legend::Legend(MapFile file) : file_(std::move(file)) {
    for (size_t size : {kPaletteRecordSize, kOneColourRecordSize, kTwoColourRecordSize}) {
        if (file_.Bytes().size() == size * kLegendRecordCount) recordSize_ = size;
    }
}

StreetStyleRecord Legend::Style(int index) const {
    if (!Valid() || index < 0 || index >= kLegendRecordCount) return {};
    ByteReader reader(file_.Bytes(), index * recordSize_);
    if (recordSize_ == kPaletteRecordSize) return ReadPaletteRecord(reader);
    return ReadColourRecord(reader, recordSize_ == kTwoColourRecordSize);
}

std::optional<std::string> ReadAreaLegendText(int high, int low, const std::string& legendPath) {
    const uint32_t offset = Legend(legendPath).Style(StyleIndex(high, low)).textOffset;
    if (offset == 0) return std::nullopt;
    const MapFile texts = OpenMapFile(WithoutExtension(legendPath) + ".lgt");
    if (offset >= texts.Bytes().size()) return std::nullopt;
    return std::string(TextAt(texts.Bytes(), offset, kMaxLegendTextLength));
}

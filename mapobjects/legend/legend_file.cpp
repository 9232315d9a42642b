// Writes the two layouts of the legend's table, and its names.
#include "mapobjects/legend/legend_file.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/byte_writer.h"
#include "base/files.h"
#include "mapengine/draw/palette.h"
#include "mapengine/store/heap_file.h"

namespace {

constexpr size_t kShortRecord = 8, kLongRecord = 17;
constexpr size_t kCentreIndexByte = 3, kLineIndexByte = 6;  // of a short record
constexpr uint8_t kNoColourIndex = 255;
constexpr uint32_t kLastShortOffset = 0xFFFFFF;

std::string NamesPath(const std::string& path) {
    return WithoutExtension(path) + ".lgt";
}

// The map is drawn from the file meanwhile, so a copy is changed and then put in its place.
template <class Edit>
bool EditHeapFile(const std::string& path, Edit edit) {
    const std::string copy = path + ".work~";
    File file = CopyFile(path, copy) ? OpenOrCreateDataFile(copy) : File();
    const bool done = file && edit(file) && file.Sync() && MoveFile(copy, path);
    DeleteFile(copy);
    return done;
}

// The palette has some colours twice, and others that are nearest to none.
uint8_t IndexOf(COLORREF colour, uint8_t before) {
    if (PaletteColor(before) == colour) return before;
    return colour == NoLegendColour() ? kNoColourIndex : NearestPaletteIndex(colour);
}

// Whether the short layout, which names colours by their place in the palette, can hold it.
bool IsPaletteColour(COLORREF colour) {
    return PaletteColor(NearestPaletteIndex(colour)) == colour;
}

}  // namespace

COLORREF NoLegendColour() {
    return PaletteColor(kNoColourIndex);
}

EditedLegend::Failure EditedLegend::Load(const std::string& path) {
    *this = {};
    path_ = path;
    bytes_ = ReadWholeFile(path).value_or("");
    const Legend legend(path);
    if (!legend.Valid()) return Failure::Table;
    const File names(NamesPath(path), FileMode::Read);
    if (!names) return Failure::Names;
    for (int type = 0; type < kLegendRecordCount; ++type) {
        styles_.push_back(legend.Style(type));
        names_.push_back(ReadDataText(names, styles_.back().textOffset, kMaxTypeName));
    }
    if (!IsShort() && bytes_.size() != kLongRecord * kLegendRecordCount) ConvertLegendToLongLayout();
    return Failure::None;
}

void EditedLegend::SetStyle(int type, const StreetStyleRecord& style) {
    const auto fits = [](COLORREF colour, COLORREF before) { return colour == before || IsPaletteColour(colour); };
    const bool lineFits = style.hollow || fits(style.lineColour, styles_[type].lineColour);
    const bool centreFits =
        style.centreColour == NoLegendColour() || fits(style.centreColour, styles_[type].centreColour);
    if (IsShort() && !(lineFits && centreFits)) ConvertLegendToLongLayout();
    styles_[type] = style;
    Encode(type);
}

void EditedLegend::SetName(int type, const std::string& name) {
    if (name == names_[type]) return;
    renamed_.emplace(type, styles_[type].textOffset);
    names_[type] = name;
}

bool EditedLegend::Save() {
    const auto addNames = [&](File& file) {
        return std::ranges::all_of(renamed_, [&](const auto& entry) {
            const std::string& name = names_[entry.first];
            const uint32_t offset = styles_[entry.first].textOffset = name.empty() ? 0 : StoreDataText(file, name);
            Encode(entry.first);
            return (offset != 0 || name.empty()) && (!IsShort() || offset <= kLastShortOffset);
        });
    };
    if ((!renamed_.empty() && !EditHeapFile(NamesPath(path_), addNames)) || !ReplaceFile(path_, bytes_)) return false;

    std::set<uint32_t> unused;
    for (const auto& [type, offset] : std::exchange(renamed_, {})) unused.insert(offset);
    for (const StreetStyleRecord& style : styles_) unused.erase(style.textOffset);
    if (unused.empty()) return true;
    EditHeapFile(NamesPath(path_), [&](File& file) {
        for (const uint32_t offset : unused) FreeDataBlock(file, offset);
        return true;
    });
    return true;
}

bool EditedLegend::IsShort() const {
    return bytes_.size() == kShortRecord * kLegendRecordCount;
}

void EditedLegend::ConvertLegendToLongLayout() {
    bytes_.assign(kLongRecord * kLegendRecordCount, '\0');
    for (int type = 0; type < kLegendRecordCount; ++type) Encode(type);
}

void EditedLegend::Encode(int type) {
    const StreetStyleRecord& style = styles_[type];
    const size_t size = IsShort() ? kShortRecord : kLongRecord, at = type * size;
    ByteWriter record;
    if (IsShort()) {
        const uint8_t lineBefore = bytes_[at + kLineIndexByte];
        const bool sameLine = lineBefore != kNoColourIndex && PaletteColor(lineBefore) == style.lineColour;
        record.U24(style.textOffset).U8(IndexOf(style.centreColour, bytes_[at + kCentreIndexByte]));
        record.U16(style.switchOffLimit);
        record.U8(style.hollow ? kNoColourIndex : sameLine ? lineBefore : NearestPaletteIndex(style.lineColour));
        record.U8(style.widthCode | style.visibility << 3 | style.streetClass << 5);
    } else {
        record.U32(style.textOffset).U16(style.switchOffLimit).U32(style.lineColour).U32(style.centreColour);
        record.U8(style.widthCode).U8(style.visibility | style.hollow << 2).U8(style.streetClass);
    }
    bytes_.replace(at, size, AsText(record.bytes));
}

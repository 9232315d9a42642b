// Keeps, finds and draws the text labels.
#include "mapobjects/objects/text_labels.h"

#include <cmath>
#include <cstring>
#include <tuple>

#include "mapengine/store/heap_file.h"
#include "mapobjects/objects/document_name.h"
#include "model/language.h"
#include "platform/window.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kNoDocumentText = 500, kCannotOpenText = 501;

int gTallestText = 12;  // pixels; a label is hit from so far

// In tenths of a degree, counter-clockwise, to the nearest 2 degrees.
int EscapementOf(double angle) {
    constexpr int kWholeTurn = 3600, kStep = 20;
    constexpr double kTenthsPerRadian = 572.957795130822;  // a hair less than exact, as in the labels on the server
    const int tenths = TruncateInt(-angle * kTenthsPerRadian);
    return ((tenths % kWholeTurn + kWholeTurn) % kWholeTurn + kStep / 2) / kStep * kStep;
}

int MeasureTextExtent(const LOGFONT& font, const std::string& text) {
    const HDC dc = GetDC(nullptr);
    SIZE size{};
    {
        const ScopedObject selected(dc, CreateFontIndirect(&font));
        size = GetTextExtent(dc, text);
    }
    ReleaseDC(nullptr, dc);
    gTallestText = std::max(gTallestText, size.cy);
    return size.cx;
}

MapBounds BoxOfLine(const TextLabelRecord& record) {
    const double metres = PixelsToMetres(gMainView, gViewWidth, gViewHeight, record.width);
    const double north = -std::sin(record.angle) * metres * kUnitsPerMetre;
    const double east =
        std::cos(record.angle) * metres / (std::cos(record.latitude * kRadiansPerUnit) * kMetresPerUnit);
    return BoxOfSegment({record.latitude, record.longitude},
                        {TruncateInt(record.latitude + north), WrapLongitude(TruncateInt(record.longitude + east))});
}

void DrawTextLabel(HDC dc, const TextLabel& label) {
    const ScopedObject font(dc, CreateFontIndirect(&label.font));
    const POINT pixel = MapPixelOf(label.anchor.lat, label.anchor.lon);
    SetTextColor(dc, GetNearestColor(dc, label.colour));
    TextOut(dc, pixel.x, pixel.y, label.text);
}

bool AreEqual(const TextLabel& a, const TextLabel& b) {
    return std::tie(a.text, a.anchor, a.angle, a.colour) == std::tie(b.text, b.anchor, b.angle, b.colour) &&
           std::memcmp(&a.font, &b.font, sizeof a.font) == 0;
}

}  // namespace

LOGFONT TextLabelRecord::Font() const {
    LOGFONT font;
    std::memcpy(static_cast<void*>(&font), fontBytes, sizeof font);
    font.lfFaceName[sizeof font.lfFaceName - 1] = 0;
    return font;
}

bool TextLabelRecord::IsSound(i64 dataSize) const {
    return IsOnEarth({latitude, longitude}) && textPosition < dataSize && std::isfinite(angle);
}

void OpenTextLabels() {
    gTextLabels.Close();
    if (gObjectFilePath.empty())
        PostIncomingMessage(LoadResString(kNoDocumentText), kTransientMessage);
    else if (gTextLabels.Open())
        gTextLabels.SortByLatitude();
    else
        PostIncomingMessage(LoadResString(kCannotOpenText), kTransientMessage);
}

bool SaveTextLabels() {
    return gTextLabels.Save();
}

TextLabel ReadTextLabel(const TextLabelRecord& record) {
    return {ReadDataText(gTextLabels.data, record.textPosition, kMaxLabelText),
            {record.latitude, record.longitude},
            record.angle,
            record.Font(),
            record.colour};
}

bool StoreTextLabel(const TextLabel& label, const std::optional<TextLabel>& replaced) {
    LOGFONT font = label.font;
    font.lfEscapement = font.lfOrientation = EscapementOf(label.angle);
    TextLabelRecord record{.latitude = label.anchor.lat,
                           .longitude = label.anchor.lon,
                           .angle = label.angle,
                           .colour = label.colour & 0xFFFFFF,
                           .width = uint16_t(std::min<int>(MeasureTextExtent(font, label.text), UINT16_MAX))};
    std::memcpy(record.fontBytes, &font, sizeof font);
    return IsOnEarth(label.anchor) && gTextLabels.Change([&](auto& table) {
        record.textPosition = StoreDataText(gTextLabels.data, label.text.substr(0, kMaxLabelText));
        const auto old = std::ranges::find_if(
            table, [&](const TextLabelRecord& other) { return replaced && AreEqual(ReadTextLabel(other), *replaced); });
        if (old != table.end()) table.erase(old);
        InsertRecordSorted(table, record);
        return record.textPosition != 0;
    });
}

std::vector<int> TextLabelsInBox(const MapBounds& box) {
    std::vector<int> indexes;
    for (int index = 0; index < std::ssize(gTextLabels.Records()); ++index)
        if (BoxesOverlap(BoxOfLine(gTextLabels.Records()[index]), box)) indexes.push_back(index);
    return indexes;
}

MapBounds TextBoxAtMark() {
    return BoxAroundPixel(MarkedPixel(), gTallestText);
}

// The letters hang from the line, into parts of the view that it does not meet.
void DrawTextLabels(HDC dc, const RECT& update) {
    constexpr int kTallestLetters = 500;
    if (!gTextLabelsShown || gTextLabels.Records().empty()) return;
    int reach = gTallestText;
    for (const TextLabelRecord& record : gTextLabels.Records())
        reach = std::max(reach, 2 * std::abs(std::clamp(record.Font().lfHeight, -kTallestLetters, kTallestLetters)));
    RECT around = update;
    InflateRect(&around, reach, reach);
    SetBkMode(dc, TRANSPARENT);
    for (const int index : TextLabelsInBox(BoxOfPixels(gMainView, gViewWidth, gViewHeight, around)))
        DrawTextLabel(dc, ReadTextLabel(gTextLabels.Records()[index]));
}

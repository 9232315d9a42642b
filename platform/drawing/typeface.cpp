// Fonts: from a LOGFONT to a typeface of this machine, and its kept texts.
#include "platform/drawing/typeface.h"

#include <QApplication>
#include <QFontDatabase>
#include <cmath>
#include <cstring>

#include "platform/internal/convert.h"

using namespace platform;

namespace {

constexpr int kLargestFont = 2000;
constexpr int kDefaultPixelSize = 13;
constexpr size_t kMostKeptBytes = 32 << 20;  // for each typeface: the labels of some 15,000 tracks
constexpr size_t kBytesPerEntry = 100;
constexpr size_t kMostTypefaces = 64;

std::string_view FaceName(const LOGFONT& description) {
    return {description.lfFaceName, strnlen(description.lfFaceName, sizeof description.lfFaceName)};
}

// The Liberation faces have the measures of the common ones, and Hebrew letters.
QString FamilyOf(const LOGFONT& description) {
    const QString name = ToQt(FaceName(description));
    const bool fixed = name.isEmpty() && (description.lfPitchAndFamily & FIXED_PITCH);
    if (fixed || name.startsWith("Courier", Qt::CaseInsensitive)) return "Liberation Mono";
    if (name.startsWith("Times", Qt::CaseInsensitive)) return "Liberation Serif";
    return !name.isEmpty() && name != "Arial" && QFontDatabase::hasFamily(name) ? name : "Liberation Sans";
}

int PixelSizeOf(QFont font, int height) {
    if (height == 0) return kDefaultPixelSize;
    if (height < 0) return -height;
    constexpr int kTrialSize = 100;
    font.setPixelSize(kTrialSize);
    return std::max(1, qRound(height * kTrialSize / QFontMetricsF(font).height()));
}

double MeanLetterWidth(const QFontMetricsF& metrics) {
    const QString letters = "abcdefghijklmnopqrstuvwxyz";
    return metrics.horizontalAdvance(letters) / letters.size();
}

std::shared_ptr<Typeface> TypefaceOf(LOGFONT description) {
    static auto& faces = *new std::unordered_map<std::string, std::shared_ptr<Typeface>>;
    description.lfEscapement = description.lfOrientation = 0;
    const std::string key(reinterpret_cast<const char*>(&description), sizeof description);
    if (const auto found = faces.find(key); found != faces.end()) return found->second;
    if (faces.size() >= kMostTypefaces)
        std::erase_if(faces, [](const auto& face) { return face.second.use_count() == 1; });
    return faces[key] = std::make_shared<Typeface>(description);
}

// Every value becomes the greatest of itself and its neighbours: all eight, or the four at its sides.
Coverage Grown(const Coverage& from, bool corners) {
    Coverage wide = from;
    for (size_t i = 1; i + 1 < from.values.size(); ++i)
        wide.values[i] = std::max(from.values[i], std::max(from.values[i - 1], from.values[i + 1]));
    Coverage grown = wide;
    const u8* around = (corners ? wide : from).values.data();
    const size_t row = from.width;
    for (size_t i = row; i + row < from.values.size(); ++i)
        grown.values[i] = std::max(wide.values[i], std::max(around[i - row], around[i + row]));
    return grown;
}

// About a pixel and a half wide.
Coverage HaloOf(const Coverage& letters, int zoom) {
    Coverage halo = Grown(letters, true);
    if (zoom > 1) halo = Grown(Grown(halo, false), false);
    for (u8& value : halo.values) value = static_cast<u8>(std::min(255, value * 3 / 2));
    return halo;
}

}  // namespace

Typeface::Typeface(const LOGFONT& description) : font_(FamilyOf(description)) {
    const int height = std::clamp(description.lfHeight, -kLargestFont, kLargestFont);
    if (description.lfWeight > 0) font_.setWeight(QFont::Weight(std::clamp(description.lfWeight, 100, 900)));
    font_.setItalic(description.lfItalic);
    font_.setUnderline(description.lfUnderline);
    font_.setStrikeOut(description.lfStrikeOut);
    font_.setStyleStrategy(QFont::NoSubpixelAntialias);
    font_.setHintingPreference(QFont::PreferVerticalHinting);  // keeps widths in proportion when a text is enlarged
    font_.setPixelSize(PixelSizeOf(font_, height));

    const QFontMetricsF measures(font_);
    const double mean = MeanLetterWidth(measures);
    if (description.lfWidth > 0 && mean > 0 && std::abs(description.lfWidth - mean) >= 0.5)
        stretch_ = std::clamp(description.lfWidth / mean, 0.25, 4.0);
    metrics_.tmAscent = qRound(measures.ascent());
    metrics_.tmHeight = height > 0 ? height : metrics_.tmAscent + qRound(measures.descent());
    metrics_.tmDescent = metrics_.tmHeight - metrics_.tmAscent;
    metrics_.tmInternalLeading = std::max(0, metrics_.tmHeight - font_.pixelSize());
    metrics_.tmExternalLeading = std::max(0, qRound(measures.leading()));
    metrics_.tmAveCharWidth = std::max(1, qRound(mean * stretch_));
    metrics_.tmMaxCharWidth = qRound(measures.horizontalAdvance(QChar('W')) * stretch_);
}

Typeface::KeptText& Typeface::Kept(std::string_view text) {
    if (keptBytes_ > kMostKeptBytes) {
        texts_.clear();
        keptBytes_ = 0;
    }
    const auto [entry, isNew] = texts_.try_emplace(std::string(text));
    if (isNew) {
        entry->second.width = qCeil(QFontMetricsF(font_).horizontalAdvance(ToQt(text)) * stretch_);
        keptBytes_ += text.size() + kBytesPerEntry;
    }
    return entry->second;
}

int Typeface::Width(std::string_view text) {
    return Kept(text).width;
}

void Typeface::Paint(QPainter& painter, std::string_view text, Reading reading) const {
    constexpr QChar kLeftToRightOverride(0x202D);
    painter.setFont(font_);
    painter.setLayoutDirection(reading == Reading::RightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    painter.scale(stretch_, 1);
    painter.drawText(QPointF(0, metrics_.tmAscent),
                     reading == Reading::AsGiven ? kLeftToRightOverride + ToQt(text) : ToQt(text));
}

TextPicture Typeface::Render(std::string_view text, int width, Reading reading, int zoom) const {
    const int margin = 3 + metrics_.tmHeight / 8;  // for the halo and for letters that lean out of their cell
    QImage image((width + 2 * margin) * zoom, (metrics_.tmHeight + 2 * margin) * zoom,
                 QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.scale(zoom, zoom);
    painter.translate(margin, margin);
    Paint(painter, text, reading);
    painter.end();

    TextPicture picture{Coverage(image.width(), image.height()), {}, margin, reading, zoom};
    const auto* pixels = reinterpret_cast<const QRgb*>(image.constBits());
    std::transform(pixels, pixels + picture.letters.values.size(), picture.letters.values.begin(),
                   [](QRgb pixel) { return qAlpha(pixel); });
    return picture;
}

const TextPicture& Typeface::Picture(std::string_view text, Reading reading, int zoom, bool withHalo) {
    KeptText& kept = Kept(text);
    auto found = std::ranges::find_if(
        kept.pictures, [&](const TextPicture& picture) { return picture.reading == reading && picture.zoom == zoom; });
    if (found == kept.pictures.end()) {
        found = kept.pictures.insert(found, Render(text, kept.width, reading, zoom));
        keptBytes_ += (withHalo ? 2 : 1) * found->letters.values.size() + kBytesPerEntry;
    }
    TextPicture& picture = *found;
    if (withHalo && picture.halo.width == 0) picture.halo = HaloOf(picture.letters, zoom);
    return picture;
}

QFont platform::FontOf(HFONT handle) {
    const auto font = FindAs<Font>(handle);
    return font ? font->face->ToolkitFont() : QApplication::font();
}

HFONT CreateFontIndirect(const LOGFONT* font) {
    return static_cast<HFONT>(AddObject({Font{*font, TypefaceOf(*font)}}));
}

HFONT CreateFont(int height, int weight, std::string_view face) {
    LOGFONT font{.lfHeight = height, .lfWeight = weight};
    face.copy(font.lfFaceName, sizeof font.lfFaceName - 1);
    return CreateFontIndirect(&font);
}

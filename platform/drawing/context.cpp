// Device contexts: their life, the objects selected into them, their modes and their clipping.
#include "platform/drawing/context.h"

#include <utility>

#include "platform/internal/convert.h"
#include "platform/internal/handle_table.h"

using namespace platform;

namespace {

constexpr i64 kFarthestPixel = 500'000'000;

HandleTable<HDC, Dc>& Contexts() {
    static HandleTable<HDC, Dc> contexts;
    return contexts;
}

template <class Kind>
HGDIOBJ Select(Selected<Kind>& slot, HGDIOBJ handle, const std::shared_ptr<GdiObject>& object) {
    slot.object = std::shared_ptr<Kind>(object, &std::get<Kind>(object->value));
    return std::exchange(slot.handle, handle);
}

HDC NewDc() {
    const HDC handle = Contexts().Add(std::make_shared<Dc>());
    for (const int which : {BLACK_PEN, WHITE_BRUSH, DEFAULT_GUI_FONT}) SelectObject(handle, GetStockObject(which));
    return handle;
}

template <class Value>
Value Exchange(HDC handle, Value DcState::*field, Value value, Value failure) {
    Dc* dc = FindDc(handle);
    return dc ? std::exchange(dc->*field, value) : failure;
}

bool SetPoint(HDC handle, POINT DcState::*field, POINT point, POINT* before) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    if (before) *before = dc->*field;
    dc->*field = point;
    return true;
}

bool SetClip(Dc& dc, const QRegion& clip) {
    dc.clip = clip;
    dc.ClipChanged();
    return true;
}

QPainter::CompositionMode CompositionOf(Mix mix) {
    constexpr QPainter::CompositionMode kModes[] = {
        QPainter::CompositionMode_SourceOver,   QPainter::RasterOp_SourceAndDestination,
        QPainter::RasterOp_SourceOrDestination, QPainter::RasterOp_SourceXorDestination,
        QPainter::RasterOp_NotDestination,      QPainter::RasterOp_SetDestination};
    return kModes[static_cast<int>(mix)];
}

}  // namespace

void Dc::Attach(std::shared_ptr<Surface> target, const QRegion& limit) {
    if (painter_.isActive()) painter_.end();
    surface_ = std::move(target);
    QImage& image = surface_->image;
    pixels_ = reinterpret_cast<QRgb*>(image.bits());
    stride_ = image.bytesPerLine() / sizeof(QRgb);
    view_ = QImage(image.bits(), image.width(), image.height(), image.bytesPerLine(), image.format());
    limit_ = limit & image.rect();
    ClipChanged();
}

void Dc::ClipChanged() {
    visible_ = clip ? limit_ & *clip : limit_;
    parts_.assign(visible_.begin(), visible_.end());
    painterClipped_ = false;
}

void Dc::Close() {
    if (painter_.isActive()) painter_.end();
    if (surface_->changed && !touched_.isEmpty()) surface_->changed(touched_);
}

void Dc::Touch(const QRect& part) {
    if (!bitmap.object) {
        touched_ |= part;
        return;
    }
    for (Coverage& ink : bitmap->ink) ink.width = 0;
}

QPoint Dc::ToPixel(i64 x, i64 y) const {
    const auto near = [](i64 value) { return static_cast<int>(std::clamp(value, -kFarthestPixel, kFarthestPixel)); };
    return {near(x - windowOrigin.x), near(y - windowOrigin.y)};
}

QRect Dc::ToPixels(i64 left, i64 top, i64 right, i64 bottom) const {
    return {ToPixel(std::min(left, right), std::min(top, bottom)),
            ToPixel(std::max(left, right), std::max(top, bottom)) - QPoint(1, 1)};
}

QRect Dc::ToPixels(const RECT& rect) const {
    return IsRectEmpty(&rect) ? QRect() : ToPixels(rect.left, rect.top, rect.right, rect.bottom);
}

Mix Dc::PenMix() const {
    switch (rop) {
        case R2_NOT: return Mix::NotTarget;
        case R2_MASKPEN: return Mix::And;
        case R2_MERGEPEN: return Mix::Or;
        default: return Mix::Copy;
    }
}

QPainter* Dc::Painter(const QRect& area, Mix mix, bool smooth) {
    bool seen = false;
    ForEachVisiblePart(area, [&](const QRect&) { seen = true; });
    if (!seen || (!painter_.isActive() && !painter_.begin(&view_))) return nullptr;
    if (!std::exchange(painterClipped_, true)) painter_.setClipRegion(visible_);
    if (painter_.compositionMode() != CompositionOf(mix)) painter_.setCompositionMode(CompositionOf(mix));
    painter_.setRenderHint(QPainter::Antialiasing, smooth);
    painter_.setPen(Qt::NoPen);
    painter_.setBrush(Qt::NoBrush);
    return &painter_;
}

Dc* platform::FindDc(HDC handle) {
    return Contexts().Find(handle).get();
}

HDC platform::OpenDc(std::shared_ptr<Surface> surface, const QRegion& clip) {
    const HDC handle = NewDc();
    FindDc(handle)->Attach(std::move(surface), clip);
    return handle;
}

void platform::CloseDc(HDC dc) {
    DeleteDC(dc);
}

HDC CreateCompatibleDC(HDC) {
    const HDC handle = NewDc();
    FindDc(handle)->bitmap.handle = StockBitmap();
    SelectObject(handle, StockBitmap());
    return handle;
}

bool DeleteDC(HDC handle) {
    const std::shared_ptr<Dc> dc = Contexts().Find(handle);
    Contexts().Remove(handle);
    if (dc) dc->Close();
    return dc != nullptr;
}

HGDIOBJ SelectObject(HDC handle, HGDIOBJ objectHandle) {
    Dc* dc = FindDc(handle);
    const std::shared_ptr<GdiObject> object = FindObject(objectHandle);
    if (!dc || !object) return nullptr;
    if (std::holds_alternative<Pen>(object->value)) return Select(dc->pen, objectHandle, object);
    if (std::holds_alternative<Brush>(object->value)) return Select(dc->brush, objectHandle, object);
    if (std::holds_alternative<Font>(object->value)) return Select(dc->font, objectHandle, object);
    if (!std::holds_alternative<Bitmap>(object->value) || !dc->bitmap.handle) return nullptr;
    const HGDIOBJ before = Select(dc->bitmap, objectHandle, object);
    dc->Attach(dc->bitmap->surface, dc->bitmap->surface->image.rect());
    return before;
}

int SaveDC(HDC handle) {
    Dc* dc = FindDc(handle);
    if (!dc) return 0;
    dc->saved.push_back(*dc);
    return static_cast<int>(dc->saved.size());
}

bool RestoreDC(HDC handle, int saved) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    const ptrdiff_t index = saved < 0 ? std::ssize(dc->saved) + saved : saved - 1;
    if (index < 0 || index >= std::ssize(dc->saved)) return false;
    const bool sameClip = dc->clip == dc->saved[index].clip;
    static_cast<DcState&>(*dc) = std::move(dc->saved[index]);
    dc->saved.resize(index);
    if (!sameClip) dc->ClipChanged();
    return true;
}

int GetDeviceCaps(HDC handle, int index) {
    const Dc* dc = FindDc(handle);
    if (!dc) return 0;
    switch (index) {
        case HORZRES: return dc->Image().width();
        case VERTRES: return dc->Image().height();
        case LOGPIXELSX:
        case LOGPIXELSY: return dc->dotsPerInch;
        default: return 0;
    }
}

COLORREF SetTextColor(HDC dc, COLORREF color) {
    return Exchange(dc, &DcState::textColor, color, CLR_INVALID);
}

COLORREF SetBkColor(HDC dc, COLORREF color) {
    return Exchange(dc, &DcState::backColor, color, CLR_INVALID);
}

COLORREF SetTextHalo(HDC dc, COLORREF color) {
    return Exchange(dc, &DcState::haloColor, color, CLR_INVALID);
}

UINT SetTextAlign(HDC dc, UINT align) {
    return Exchange(dc, &DcState::textAlign, align, 0u);
}

int SetBkMode(HDC dc, int mode) {
    return Exchange(dc, &DcState::backMode, mode, 0);
}

int SetROP2(HDC dc, int operation) {
    return Exchange(dc, &DcState::rop, operation, 0);
}

int SetStretchBltMode(HDC dc, int mode) {
    return Exchange(dc, &DcState::stretchMode, mode, 0);
}

bool SetSmoothing(HDC dc, bool on) {
    return Exchange(dc, &DcState::smoothing, on, false);
}

bool SetWindowOrgEx(HDC dc, int x, int y, POINT* before) {
    return SetPoint(dc, &DcState::windowOrigin, {x, y}, before);
}

bool SetBrushOrgEx(HDC dc, int x, int y, POINT* before) {
    return SetPoint(dc, &DcState::brushOrigin, {x, y}, before);
}

bool MoveToEx(HDC dc, int x, int y, POINT* before) {
    return SetPoint(dc, &DcState::position, {x, y}, before);
}

bool IntersectClipRect(HDC handle, int left, int top, int right, int bottom) {
    Dc* dc = FindDc(handle);
    return dc && SetClip(*dc, dc->Visible() & dc->ToPixels(left, top, right, bottom));
}

bool ExcludeClipRect(HDC handle, int left, int top, int right, int bottom) {
    Dc* dc = FindDc(handle);
    return dc && SetClip(*dc, dc->Visible() - dc->ToPixels(left, top, right, bottom));
}

bool GetClipBox(HDC handle, RECT* box) {
    const Dc* dc = FindDc(handle);
    *box = {};
    if (!dc) return false;
    if (!dc->Visible().isEmpty()) *box = FromQt(dc->Visible().boundingRect().translated(-dc->ToPixel(0, 0)));
    return true;
}

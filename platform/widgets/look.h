// The colours of the interface, and the drawing that the controls share.
#pragma once

#include <QPainter>

#include "platform/windowing/core.h"

namespace platform {

constexpr QColor kFace(0xF3, 0xF4, 0xF6), kField(0xFF, 0xFF, 0xFF), kLine(0xC5, 0xCB, 0xD3), kText(0x1F, 0x29, 0x37),
    kGreyText(0x9C, 0xA3, 0xAF), kAccent(0x25, 0x63, 0xEB), kAccentTint(0xDB, 0xEA, 0xFE);

void ApplyLook();  // to the toolkit's own widgets

// The language of the toolkit's own texts: its choosers and the menus of edit fields.
void SetToolkitLanguage(bool hebrew);

// Alignments are those of a window that runs from the left; they are turned round for one that runs from the right.
// The letters themselves run from the right only when the text begins with the right-to-left mark.
void DrawLabel(QPainter& painter, const Window& window, const QRect& rect, std::string_view text, int flags);
QSize TextSize(const QFont& font, std::string_view text, int width, int flags);
void DrawRounded(QPainter& painter, const QRect& rect, QColor fill, QColor line, double radius = 4);
QColor TextColorOf(const Window& window);
// The same place seen from the other side, for a window that runs from the right.
QRect Mirrored(const Window& window, const QRect& rect);

// Answers WM_PAINT of a control: paints on its kept picture, over its background.
class ControlPainter : public QPainter {
public:
    explicit ControlPainter(Window& window);
    ControlPainter(Window& window, QColor background);
    ~ControlPainter();

    const QRegion area;

private:
    std::shared_ptr<Surface> surface_;
    QImage view_;
};

// Sends WM_DRAWITEM to `receiver`, with a device context that reaches only `area` of the item's rectangle.
void AskOwnerToDraw(Window& window, HWND receiver, DRAWITEMSTRUCT item, const QRegion& area);

}  // namespace platform

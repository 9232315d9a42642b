// The look of the interface.
#include "platform/widgets/look.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>
#include <QTextLayout>
#include <QTranslator>

#include "platform/draw.h"
#include "platform/widgets/widgets.h"

namespace platform {
namespace {

// %1 face, %2 field, %3 line, %4 text, %5 greyed text, %6 accent, %7 its tint, %8 width of a scroll bar
constexpr const char* kStyleSheet = R"(
    QLineEdit[bordered="true"], QPlainTextEdit[bordered="true"] { border: 1px solid %3; border-radius: 4px; }
    QLineEdit[bordered="true"] { padding: 0 2px; }
    QLineEdit[bordered="true"]:focus, QPlainTextEdit[bordered="true"]:focus { border-color: %6; }
    QScrollBar { background: %1; width: %8px; height: %8px; }
    QScrollBar:vertical { height: -1; }
    QScrollBar:horizontal { width: -1; }
    QScrollBar::handle { background: %3; border-radius: 4px; margin: 2px; }
    QScrollBar::handle:vertical { min-height: 24px; }
    QScrollBar::handle:horizontal { min-width: 24px; }
    QScrollBar::handle:hover { background: %5; }
    QScrollBar::add-line, QScrollBar::sub-line { width: 0; height: 0; }
    QScrollBar::add-page, QScrollBar::sub-page { background: none; }
    QMenuBar { background: %1; border-bottom: 1px solid %3; }
    QMenuBar::item { padding: 5px 10px; }
    QMenuBar::item:selected { background: %7; }
    QProgressBar { background: %2; border: 1px solid %3; border-radius: 4px; }
    QProgressBar::chunk { background: %6; border-radius: 3px; }
    QDialog QPushButton { background: %2; border: 1px solid %3; border-radius: 4px; padding: 5px 12px; min-width: 60px; }
    QDialog QPushButton:hover { background: %7; }
    QDialog QPushButton:focus { border-color: %6; }
    QDialog QPushButton:default:enabled { background: %6; border-color: %6; color: %2; }
    QDialog QDialogButtonBox { dialogbuttonbox-buttons-have-icons: 0; }
    QToolTip { background: #FFFFCD; color: %4; border: 1px solid #B5A642; padding: 4px; }
)";

QString Shown(std::string_view text) {
    return ToQt(text).remove('\r');
}

// The slash at the start of a path would jump to its end.
QString WithPathsInOrder(QString text) {
    static const QRegularExpression path("(?<![^\\s\"'(])/(?=[\\w.])");
    return text.replace(path, "\u200E/");
}

// Qt leaves the blank at which it breaks a line in front of that line, where one begins at the right.
QString BrokenIntoLines(QString text, const QFont& font, int width) {
    text.replace('\n', QChar::LineSeparator);
    QTextLayout layout(text, font);
    layout.beginLayout();
    for (QTextLine line; (line = layout.createLine()).isValid();) {
        line.setLineWidth(width);
        const int end = line.textStart() + line.textLength();
        if (end < text.size() && text[end - 1] == ' ') text[end - 1] = QChar::LineSeparator;
    }
    layout.endLayout();
    return text;
}

// In a window that runs from the right, the first letter decides; and the colon of a label stands beside its field.
bool IsReadFromRight(const Window& window, const QString& text) {
    constexpr QChar kRightToLeftMark(0x200F);
    return text.startsWith(kRightToLeftMark) ||
           (window.RunsFromRight() && (text.isRightToLeft() || text.endsWith(':')));
}

// Fusion aligns the items of a menu by the painter's direction, which does not follow that of the menu.
class Style : public QProxyStyle {
public:
    Style() : QProxyStyle("Fusion") {}

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
        if (element == CE_MenuItem) painter->setLayoutDirection(option->direction);
        QProxyStyle::drawControl(element, option, painter, widget);
    }
};

}  // namespace

void ApplyLook() {
    QApplication::setStyle(new Style);
    QFont font("Liberation Sans");
    font.setPixelSize(13);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    QApplication::setFont(font);
    QPalette palette(kFace, kFace);
    palette.setColor(QPalette::Base, kField);
    palette.setColor(QPalette::Highlight, kAccent);
    palette.setColor(QPalette::HighlightedText, kField);
    palette.setColor(QPalette::Disabled, QPalette::Base, kFace);
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(role, kText);
        palette.setColor(QPalette::Disabled, role, kGreyText);
    }
    QApplication::setPalette(palette);
    qApp->setStyleSheet(QString(kStyleSheet)
                            .arg(kFace.name(), kField.name(), kLine.name(), kText.name(), kGreyText.name(),
                                 kAccent.name(), kAccentTint.name(), QString::number(kScrollBarWidth)));
}

void SetToolkitLanguage(bool hebrew) {
    static QTranslator* translator = nullptr;
    if (!qApp || hebrew == (translator != nullptr)) return;
    delete std::exchange(translator, nullptr);
    if (!hebrew) return;
    QApplication::setLayoutDirection(Qt::LeftToRight);  // else the translation would turn every window around
    translator = new QTranslator(qApp);
    if (translator->load("qtbase_he", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(translator);
}

void DrawLabel(QPainter& painter, const Window& window, const QRect& rect, std::string_view text, int flags) {
    if (!(flags & Qt::AlignHCenter)) {
        const bool atRight = bool(flags & Qt::AlignRight) != window.RunsFromRight();
        flags = (flags & ~Qt::AlignHorizontal_Mask) | Qt::AlignAbsolute | (atRight ? Qt::AlignRight : Qt::AlignLeft);
    }
    QString shown = Shown(text);
    if (IsReadFromRight(window, shown)) {
        if (!shown.isRightToLeft() && shown.endsWith(':')) shown.insert(shown.size() - 1, QChar(0x200E));
        shown = WithPathsInOrder(shown);
        if ((flags & Qt::TextWordWrap) && !shown.contains('&'))
            shown = BrokenIntoLines(shown, painter.font(), rect.width());
        painter.drawText(rect, flags | Qt::TextForceRightToLeft, shown);
    } else {
        painter.drawText(rect, flags | Qt::TextForceLeftToRight, shown);
    }
}

QSize TextSize(const QFont& font, std::string_view text, int width, int flags) {
    return QFontMetrics(font).boundingRect(0, 0, width, INT16_MAX, flags, Shown(text)).size();
}

void DrawRounded(QPainter& painter, const QRect& rect, QColor fill, QColor line, double radius) {
    painter.save();
    painter.setPen(line);
    painter.setBrush(fill);
    painter.drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.restore();
}

QColor TextColorOf(const Window& window) {
    return window.Has(WS_DISABLED) ? kGreyText : window.textColor.isValid() ? window.textColor : kText;
}

QRect Mirrored(const Window& window, const QRect& rect) {
    return window.RunsFromRight()
               ? QRect(QPoint(window.client.width() - rect.x() - rect.width(), rect.y()), rect.size())
               : rect;
}

ControlPainter::ControlPainter(Window& window) : ControlPainter(window, BackgroundOf(window)) {}

// A device context of the program may be open on the same picture, and an image takes only one painter.
ControlPainter::ControlPainter(Window& window, QColor background)
    : area(TakeInvalid(window)),
      surface_(window.surface),
      view_(const_cast<uchar*>(surface_->image.constBits()), surface_->image.width(), surface_->image.height(),
            surface_->image.format()) {
    begin(&view_);
    setClipRegion(area);
    fillRect(window.ClientArea(), background);
    setRenderHint(Antialiasing);
    setFont(FontOf(window.font));
    setPen(TextColorOf(window));
}

ControlPainter::~ControlPainter() {
    end();
    surface_->changed(area.boundingRect());
}

void AskOwnerToDraw(Window& window, HWND receiver, DRAWITEMSTRUCT item, const QRegion& area) {
    item.itemAction = ODA_DRAWENTIRE;
    if (window.Has(WS_DISABLED)) item.itemState |= ODS_DISABLED;
    item.hDC = OpenDc(window.surface, area & ToQt(item.rcItem));
    if (window.font) SelectObject(item.hDC, window.font);
    SendMessage(receiver, WM_DRAWITEM, item.CtlID, &item);
    CloseDc(item.hDC);
}

}  // namespace platform

void SetControlColors(HWND handle, COLORREF text, COLORREF background) {
    using namespace platform;
    const WindowRef window = Find(handle);
    if (!window) return;
    window->textColor = text == CLR_DEFAULT ? QColor() : ToQtColor(text);
    window->backColor = background == CLR_DEFAULT ? QColor() : ToQtColor(background);
    if (window->kind.name == "EDIT") ColorEdit(*window);
    InvalidateRect(handle, nullptr, true);
}

void SetControlTip(HWND handle, TextArg text) {
    if (const platform::WindowRef window = platform::Find(handle))
        window->clientWidget->setToolTip(platform::ToQt(text.chars));
}

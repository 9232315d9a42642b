// Edit fields of one line and of many.
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextBlock>
#include <QValidator>

#include "platform/widgets/look.h"
#include "platform/widgets/widgets.h"

using namespace platform;

namespace {

struct Edit {
    int limit = INT32_MAX;
    bool setByProgram = false;
};

QLineEdit* LineOf(const Window& window) {
    return qobject_cast<QLineEdit*>(window.clientWidget);
}

QPlainTextEdit* PageOf(const Window& window) {
    return qobject_cast<QPlainTextEdit*>(window.clientWidget);
}

QString ForPage(const char* text) {
    return ToQt(TextArg(text).chars).remove('\r');
}

std::string ReadText(Window& window) {
    return FromQt(LineOf(window) ? LineOf(window)->text()
                                 : PageOf(window)->document()->toRawText().replace(QChar::ParagraphSeparator, "\r\n"));
}

auto CountLetters(const QString& text) {
    return std::ranges::count_if(text, [](QChar character) { return character < '0' || character > '9'; });
}

// Holds what the user types or pastes to the field's limit and style; a text that the program sets is not touched.
class TypingRule : public QValidator {
public:
    TypingRule(HWND window, QObject* parent) : QValidator(parent), window_(window) {}

    State validate(QString& text, int&) const override {
        const WindowRef window = Find(window_);
        if (!window || window->State<Edit>().setByProgram) return Acceptable;
        // What the program has set may break the rules, but no change may make it worse.
        const QString before = ToQt(window->text);
        const bool isTooLong = text.size() > window->State<Edit>().limit && text.size() > before.size();
        if (isTooLong) PostMessage(GetParent(window_), WM_COMMAND, MAKEWPARAM(window->id, EN_MAXTEXT));
        return isTooLong || (window->Has(ES_NUMBER) && CountLetters(text) > CountLetters(before)) ? Invalid
                                                                                                  : Acceptable;
    }

private:
    HWND window_;
};

// The program counts the end of a line as two characters, the toolkit as one.
int ToProgramPosition(const QPlainTextEdit& page, int position) {
    return position + page.document()->findBlock(position).blockNumber();
}

QTextBlock BlockAt(const QPlainTextEdit& page, int programPosition) {
    int low = 0, high = page.blockCount() - 1;
    while (low < high) {
        const int middle = (low + high + 1) / 2;
        if (page.document()->findBlockByNumber(middle).position() + middle <= programPosition)
            low = middle;
        else
            high = middle - 1;
    }
    return page.document()->findBlockByNumber(low);
}

int ToToolkitPosition(const QPlainTextEdit& page, int programPosition) {
    const QTextBlock block = BlockAt(page, programPosition);
    return std::min(programPosition - block.blockNumber(), block.position() + block.length() - 1);
}

std::pair<int, int> Selection(const Window& window) {
    if (const QLineEdit* line = LineOf(window))
        return line->hasSelectedText() ? std::pair(line->selectionStart(), line->selectionEnd())
                                       : std::pair(line->cursorPosition(), line->cursorPosition());
    const QPlainTextEdit& page = *PageOf(window);
    return {ToProgramPosition(page, page.textCursor().selectionStart()),
            ToProgramPosition(page, page.textCursor().selectionEnd())};
}

// A negative start takes the selection away; a negative end is the end of the text.
void Select(const Window& window, int start, int end) {
    if (start < 0) start = end = Selection(window).second;
    if (end < 0) end = INT32_MAX;
    if (QLineEdit* line = LineOf(window)) {
        const int length = static_cast<int>(line->text().size());
        line->setCursorPosition(std::min(start, length));
        return line->setSelection(std::min(start, length), std::min(end, length) - std::min(start, length));
    }
    QPlainTextEdit& page = *PageOf(window);
    QTextCursor cursor(page.document());
    cursor.setPosition(ToToolkitPosition(page, start));
    cursor.setPosition(ToToolkitPosition(page, end), QTextCursor::KeepAnchor);
    page.setTextCursor(cursor);
}

template <class Change>
LRESULT ChangeText(Window& window, Change change) {
    window.State<Edit>().setByProgram = true;
    change();
    window.State<Edit>().setByProgram = false;
    NotifyParent(window, EN_CHANGE);
    return TRUE;
}

void OnTextChanged(HWND handle) {
    const WindowRef window = Find(handle);
    if (!window) return;
    if (LineOf(*window)) window->text = ReadText(*window);
    if (!window->State<Edit>().setByProgram) NotifyParent(*window, EN_CHANGE);
}

LRESULT PageMessage(Window& window, QPlainTextEdit& page, UINT message, WPARAM wParam, LPARAM lParam) {
    const int number = static_cast<int>(wParam);
    const char* text = reinterpret_cast<const char*>(lParam);
    switch (message) {
        case WM_SETTEXT: return ChangeText(window, [&] { page.setPlainText(ForPage(text)); });
        case EM_REPLACESEL: return ChangeText(window, [&] { page.insertPlainText(ForPage(text)); });
        case WM_GETTEXTLENGTH: return page.document()->characterCount() + page.blockCount() - 2;
        case EM_GETLINECOUNT: return page.blockCount();
        case EM_GETFIRSTVISIBLELINE: return page.verticalScrollBar()->value();
        case EM_LINEFROMCHAR: return number < 0 ? page.textCursor().blockNumber() : BlockAt(page, number).blockNumber();
        case EM_LINEINDEX: {
            const QTextBlock block =
                number < 0 ? page.textCursor().block() : page.document()->findBlockByNumber(number);
            return block.isValid() ? block.position() + block.blockNumber() : -1;
        }
        case EM_CHARFROMPOS: {
            const QTextCursor cursor = page.cursorForPosition({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
            return MAKELPARAM(ToProgramPosition(page, cursor.position()), cursor.blockNumber());
        }
        case EM_LINESCROLL:
            page.verticalScrollBar()->setValue(page.verticalScrollBar()->value() + static_cast<int>(lParam));
            return TRUE;
        case EM_SCROLLCARET: page.ensureCursorVisible(); return TRUE;
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS | DLGC_WANTCHARS |
                   (wParam == VK_RETURN && window.Has(ES_WANTRETURN) ? DLGC_WANTALLKEYS : 0);
        case WM_KEYDOWN:
            if (wParam != VK_RETURN) break;
            // With Shift, the toolkit's own separator would reach a vehicle as a question mark.
            Forward(&page, *MakeKeyEvent(QEvent::KeyPress, VK_RETURN, HeldKeys() & ~MK_SHIFT));
            return 0;
        case WM_CHAR: {
            const auto [start, end] = Selection(window);
            if (start == end && SendMessage(window.handle, WM_GETTEXTLENGTH) >= window.State<Edit>().limit) return 0;
            break;
        }
    }
    return DefWidgetProc(window.handle, message, wParam, lParam);
}

// Whether the next letter typed in a dialog would replace all that the field holds. Then it is to replace also what the
// program writes there meanwhile, such as the answer of a vehicle.
bool IsNextToType(const Window& window, const QLineEdit& line) {
    const WindowRef root = RootOf(window.handle);
    return root->kind.name == kDialogClass && root->lastFocus == window.handle && line.selectedText() == line.text();
}

LRESULT LineMessage(Window& window, QLineEdit& line, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto text = [&] { return ToQt(TextArg(reinterpret_cast<const char*>(lParam)).chars); };
    switch (message) {
        case WM_SETTEXT:
            return ChangeText(window, [&] {
                const bool isNext = IsNextToType(window, line);
                line.setText(text());
                line.setCursorPosition(0);
                if (isNext) line.selectAll();
            });
        case EM_REPLACESEL: return ChangeText(window, [&] { line.insert(text()); });
        case EM_GETLINECOUNT: return 1;
        case EM_CHARFROMPOS: return line.cursorPositionAt({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    }
    return DefWidgetProc(window.handle, message, wParam, lParam);
}

QWidget* MakeLine(Window& window) {
    auto* line = new QLineEdit(ToQt(window.text));
    line->setFrame(window.Has(WS_BORDER));
    line->setValidator(new TypingRule(window.handle, line));
    line->setAlignment(window.Has(ES_CENTER)
                           ? Qt::AlignHCenter
                           : Qt::AlignAbsolute |
                                 (window.Has(ES_RIGHT) != window.RunsFromRight() ? Qt::AlignRight : Qt::AlignLeft));
    if (window.Has(ES_PASSWORD)) line->setEchoMode(QLineEdit::Password);
    QObject::connect(line, &QLineEdit::textChanged, [handle = window.handle] { OnTextChanged(handle); });
    return line;
}

// A text with a Hebrew letter is ordered from the right as a whole, as those who get it will read it.
void OrderPage(QPlainTextEdit& page) {
    const bool isHebrew =
        std::ranges::any_of(page.toPlainText(), [](QChar letter) { return letter.script() == QChar::Script_Hebrew; });
    const Qt::LayoutDirection direction = isHebrew ? Qt::RightToLeft : Qt::LeftToRight;
    QTextOption option = page.document()->defaultTextOption();
    if (option.textDirection() == direction) return;
    option.setTextDirection(direction);
    const QSignalBlocker quiet(page);
    page.document()->setDefaultTextOption(option);
}

class Page : public QPlainTextEdit {
    using QPlainTextEdit::QPlainTextEdit;

    // Else a drag of the marked text would begin, and the program stand still until it ends.
    void mousePressEvent(QMouseEvent* event) override {
        QTextCursor cursor = textCursor();
        cursor.clearSelection();
        if (event->button() == Qt::LeftButton && !(event->modifiers() & Qt::ShiftModifier)) setTextCursor(cursor);
        QPlainTextEdit::mousePressEvent(event);
    }
};

QWidget* MakePage(Window& window) {
    auto* page = new Page(ForPage(window.text.c_str()));
    page->setFrameShape(QFrame::NoFrame);
    page->setUndoRedoEnabled(!window.Has(ES_READONLY));
    if (window.style & (ES_AUTOHSCROLL | WS_HSCROLL)) page->setLineWrapMode(QPlainTextEdit::NoWrap);
    if (window.RunsFromRight()) {
        page->document()->setDefaultTextOption(QTextOption(Qt::AlignRight | Qt::AlignAbsolute));
        OrderPage(*page);
        QObject::connect(page, &QPlainTextEdit::textChanged, [page] { OrderPage(*page); });
    }
    QObject::connect(page, &QPlainTextEdit::textChanged, [handle = window.handle] { OnTextChanged(handle); });
    return page;
}

}  // namespace

QWidget* platform::MakeEdit(Window& window) {
    QWidget* edit = window.Has(ES_MULTILINE) ? MakePage(window) : MakeLine(window);
    edit->setProperty("bordered", window.Has(WS_BORDER));
    edit->setAcceptDrops(false);
    window.readText = ReadText;
    return edit;
}

void platform::ColorEdit(Window& window) {
    const bool isGrey = window.Has(WS_DISABLED) || (window.Has(ES_READONLY) && !window.Has(ES_MULTILINE));
    const QColor background = window.backColor.isValid() ? window.backColor : isGrey ? kFace : kField;
    window.clientWidget->setStyleSheet(QString("QLineEdit, QPlainTextEdit { color: %1; background: %2; }")
                                           .arg(TextColorOf(window).name(), background.name()));
}

LRESULT platform::EditProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef window = Find(handle);
    switch (message) {
        case EM_SETREADONLY:
            window->style = wParam ? window->style | ES_READONLY : window->style & ~ES_READONLY;
            [[fallthrough]];
        case WM_CREATE:
        case WM_ENABLE:
            window->clientWidget->setProperty("readOnly", window->Has(ES_READONLY));
            ColorEdit(*window);
            return TRUE;
        case EM_GETLIMITTEXT: return window->State<Edit>().limit;
        case EM_LIMITTEXT: window->State<Edit>().limit = wParam ? static_cast<int>(wParam) : INT32_MAX; return 0;
        case EM_SETSEL: Select(*window, static_cast<int>(wParam), static_cast<int>(lParam)); return 0;
        case EM_GETSEL: {
            const auto [start, end] = Selection(*window);
            if (wParam) *reinterpret_cast<DWORD*>(wParam) = start;
            if (lParam) *reinterpret_cast<DWORD*>(lParam) = end;
            return MAKELPARAM(start, end);
        }
        case EM_GETMODIFY:  // by the user, since the program has set the text
            return LineOf(*window) ? LineOf(*window)->isModified() : PageOf(*window)->document()->isModified();
        case WM_SETFOCUS: NotifyParent(*window, EN_SETFOCUS); return 0;
        case WM_KILLFOCUS: NotifyParent(*window, EN_KILLFOCUS); return 0;
    }
    if (QPlainTextEdit* page = PageOf(*window)) return PageMessage(*window, *page, message, wParam, lParam);
    return LineMessage(*window, *LineOf(*window), message, wParam, lParam);
}

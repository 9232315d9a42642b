// The menu of the text fields, and pasting what other programs have copied.
//
// The toolkit would stand still until such a program has handed its text over, and for many seconds when that hangs. So
// the X server is asked here. Only the user's next keys and clicks wait for the answer: they come after the text. When
// it never comes, or its field is gone, the keys and the buttons pressed there are forgotten: they would send half a
// text, or answer a new question.
#include <QAbstractNativeEventFilter>
#include <QClipboard>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>

#include "platform/clipboard.h"
#include "platform/internal/x_server.h"
#include "platform/widgets/widgets.h"

using namespace platform;

namespace {

constexpr int kPatience = 2000;        // milliseconds
constexpr u32 kLongestText = 0x10000;  // bytes; the toolkit takes seconds to lay out more

constexpr std::pair<const char*, Qt::Key> kMenu[] = {
    {"&Undo", Qt::Key_Z}, {"Cu&t", Qt::Key_X}, {"&Copy", Qt::Key_C}, {"&Paste", Qt::Key_V}, {"Select All", Qt::Key_A}};

// Asks the owner of a selection for its text.
class TextRequest : public QObject, QAbstractNativeEventFilter {
public:
    TextRequest(QWidget* field, xcb_atom_t selection, xcb_atom_t form) : field(field) {
        xcb_create_window(server_, 0, window_, RootWindow(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
        xcb_convert_selection(server_, window_, selection, form, utf8_, XCB_CURRENT_TIME);
        xcb_flush(server_);
        qApp->installNativeEventFilter(this);
    }

    const QPointer<QWidget> field;
    const bool holdsInput = WindowOfWidget(field);  // a dialog of the toolkit gets its keys and clicks at once
    QString text;

private:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        const auto* answer = static_cast<xcb_selection_notify_event_t*>(message);
        if ((answer->response_type & 0x7F) != XCB_SELECTION_NOTIFY || answer->requestor != window_) return false;
        const auto question = xcb_get_property(server_, false, window_, utf8_, utf8_, 0, kLongestText / 4);
        const auto reply = Owned(xcb_get_property_reply(server_, question, nullptr));
        if (reply && reply->bytes_after == 0)
            text = QString::fromUtf8(static_cast<const char*>(xcb_get_property_value(reply.get())),
                                     xcb_get_property_value_length(reply.get()));
        // Only now: a late answer to a window that is gone would end some programs.
        xcb_destroy_window(server_, window_);
        if (!PostMessage(WindowOfWidget(field), kTextArrived)) QTimer::singleShot(0, this, InsertArrivedText);
        return true;
    }

    xcb_connection_t* const server_ = XServer();
    const xcb_window_t window_ = xcb_generate_id(server_);
    const xcb_atom_t utf8_ = Atom("UTF8_STRING");
};

std::unique_ptr<TextRequest> gRequest;

// What is copied from a table or a page often ends with its line.
QString AsOneLine(QString text) {
    const auto breaks = [](QChar character) { return character < ' '; };
    while (!text.isEmpty() && breaks(text.back())) text.chop(1);
    std::ranges::replace_if(text, breaks, ' ');
    return text;
}

void Insert(QWidget* field, QString text) {
    if (text.isEmpty()) return;  // a picture, or nothing: what is marked stays
    text.remove('\r').replace(QChar::LineSeparator, '\n').replace(QChar::ParagraphSeparator, '\n');
    // The user sees at once which letters the program cannot keep or send.
    if (WindowOfWidget(field)) text = ToQt(FromQt(text));
    if (auto* line = qobject_cast<QLineEdit*>(field)) return line->insert(AsOneLine(text));
    auto* page = static_cast<QPlainTextEdit*>(field);
    page->insertPlainText(text);
    page->ensureCursorVisible();
}

void Ask(QWidget* field, std::string_view selection, std::string_view form) {
    if (gRequest) return;
    gRequest = std::make_unique<TextRequest>(field, Atom(selection), Atom(form));
    QTimer::singleShot(kPatience, gRequest.get(), [] {
        gRequest.reset();
        ForgetKeysAndButtons();
    });
}

bool IsReadOnly(const QWidget& field) {
    return field.property("readOnly").toBool();
}

void Paste(QWidget* field, QClipboard::Mode mode) {
    if (IsReadOnly(*field)) return;
    const QClipboard& clipboard = *QGuiApplication::clipboard();
    const bool isOwn = mode == QClipboard::Clipboard ? clipboard.ownsClipboard() : clipboard.ownsSelection();
    if (isOwn || !XServer()) return Insert(field, clipboard.text(mode));
    Ask(field, mode == QClipboard::Clipboard ? "CLIPBOARD" : "PRIMARY", "UTF8_STRING");
}

void OpenMenu(QWidget* field, QPoint place) {
    auto* menu = new QMenu(field);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const bool isPassword = field->property("echoMode").toInt() == QLineEdit::Password;
    for (const auto& [text, key] : kMenu) {
        if (IsReadOnly(*field) && key != Qt::Key_C && key != Qt::Key_A) continue;
        if (isPassword && (key == Qt::Key_C || key == Qt::Key_X)) continue;
        menu->addAction(QLineEdit::tr(text), field, [field, key = key] {
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, key, Qt::ControlModifier);
                QApplication::sendEvent(field, &event);
            }
        });
    }
    menu->popup(place);
}

class PasteFilter : public QObject {
    using QObject::QObject;

    bool eventFilter(QObject* receiver, QEvent* event) override {
        // A page gets the keys itself, and its view the mouse.
        auto* page = qobject_cast<QPlainTextEdit*>(receiver->parent());
        if (!page) page = qobject_cast<QPlainTextEdit*>(receiver);
        QWidget* field = page ? page : static_cast<QWidget*>(qobject_cast<QLineEdit*>(receiver));
        if (!field) return false;
        switch (event->type()) {
            case QEvent::ContextMenu:
                if (field->contextMenuPolicy() == Qt::NoContextMenu) return false;  // that of a date
                OpenMenu(field, static_cast<QContextMenuEvent*>(event)->globalPos());
                return true;
            case QEvent::KeyPress:
                if (!static_cast<QKeyEvent*>(event)->matches(QKeySequence::Paste)) return false;
                Paste(field, QClipboard::Clipboard);
                return true;
            case QEvent::MouseButtonRelease: {
                const auto& mouse = *static_cast<QMouseEvent*>(event);
                if (mouse.button() != Qt::MiddleButton) return false;
                if (page) page->setTextCursor(page->cursorForPosition(mouse.position().toPoint()));
                Paste(field, QClipboard::Selection);
                return true;
            }
            default: return false;
        }
    }
};

}  // namespace

void platform::WatchPasting() {
    qApp->installEventFilter(new PasteFilter(qApp));
}

bool platform::IsPasting() {
    return gRequest && gRequest->holdsInput;
}

void platform::InsertArrivedText() {
    const std::unique_ptr<TextRequest> request = std::move(gRequest);
    // Clicks wait, so only the program can have moved the keyboard: to a question, perhaps.
    if (GetFocus() != (request ? WindowOfWidget(request->field) : nullptr)) ForgetKeysAndButtons();
    if (request && request->field) Insert(request->field, request->text);
}

void LeaveClipboard() {
    if (!XServer() || !QGuiApplication::clipboard()->ownsClipboard()) return;
    Ask(nullptr, "CLIPBOARD_MANAGER", "SAVE_TARGETS");
    while (gRequest) RunToolkit(QEventLoop::WaitForMoreEvents);
}

// Progress bars, sliders, tabs and date fields, and the keys of all controls that are widgets of the toolkit.
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>
#include <QProgressBar>
#include <QSlider>
#include <QTabBar>
#include <QTimeZone>

#include "platform/widgets/widgets.h"

using namespace platform;

namespace {

template <class Widget>
Widget& As(HWND handle) {
    return *static_cast<Widget*>(Find(handle)->clientWidget.data());
}

// The user's change is posted to the control itself first: the program never runs inside the toolkit's mouse handling.
constexpr UINT kChangedByUser = 0x10010;

auto Poster(const Window& window) {
    return [handle = window.handle] { PostMessage(handle, kChangedByUser); };
}

LRESULT Notify(HWND control, int code) {
    const NMHDR header{control, Find(control)->id, code};
    return SendMessage(GetParent(control), WM_NOTIFY, header.idFrom, &header);
}

// The toolkit takes the least and greatest time of day from this machine's zone, where they are not midnight. Dates
// first: it refuses a time on a day out of range.
void AllowAllDatesAndTimes(QDateTimeEdit& field) {
    field.clearMinimumDate();
    field.clearMaximumDate();
    field.clearMinimumTime();
    field.clearMaximumTime();
}

// A date and a time are typed as they stand in the field, or with other marks: "2.1.27", "18:30". What the toolkit does
// with the digits depends on the date that was there before: no 31st could be typed in February.
class DateTimeField : public QDateTimeEdit {
    void keyPressEvent(QKeyEvent* event) override {
        const QString text = event->text(), selected = lineEdit()->selectedText();
        const bool goesBack = event->key() == Qt::Key_Left || event->key() == Qt::Key_Backspace;
        const bool moves = !event->modifiers() && (goesBack || event->key() == Qt::Key_Right);
        if (!moves && text.isEmpty()) {
            const QString before = lineEdit()->text();
            QDateTimeEdit::keyPressEvent(event);
            if (lineEdit()->text() != before) digits_.clear();  // by Delete or an arrow
            wentOn_ = false;
            return;
        }
        if (selected == lineEdit()->text()) setCurrentSectionIndex(0);
        if (selected != sectionText(currentSection())) {
            digits_.clear();
            wentOn_ = false;
        }
        if (!text.isEmpty() && text[0].isDigit()) return Type(text[0]);
        // Behind a full part the field has gone on by itself.
        if (moves ? goesBack ? digits_.isEmpty() : !std::exchange(wentOn_, false) : !digits_.isEmpty())
            GoTo(currentSectionIndex() + (goesBack ? -1 : 1));
        digits_.clear();
    }

    void focusOutEvent(QFocusEvent* event) override {
        digits_.clear();
        day_ = 0;
        wentOn_ = false;
        QDateTimeEdit::focusOutEvent(event);
    }

    void GoTo(int part) {
        setCurrentSectionIndex(std::clamp(part, 0, sectionCount() - 1));
        setSelectedSection(currentSection());
    }

    void Type(QChar digit) {
        const Section part = currentSection();
        const int most = part == YearSection    ? 9999
                         : part == MonthSection ? 12
                         : part == DaySection   ? 31
                         : part == HourSection  ? 23
                                                : 59;
        const int value = (digits_ + digit).toInt();
        if (value > most) return;
        digits_ += digit;
        Set(part, value);
        setSelectedSection(part);
        wentOn_ = digits_.size() == (part == YearSection ? 4 : 2) || value * 10 > most;
        if (!wentOn_) return;
        digits_.clear();
        GoTo(currentSectionIndex() + 1);
    }

    void Set(Section part, int value) {
        QDate date = this->date();
        QTime time = this->time();
        // The day may have been typed before the month that has it.
        int day = std::min(day_, date.daysInMonth()) == date.day() ? day_ : date.day();
        if (part == DaySection) day = day_ = value;
        const int typedYear = value < 100 ? 2000 + value : value;
        const int year = part == YearSection && typedYear >= minimumDate().year() ? typedYear : date.year();
        const int month = part == MonthSection ? value : date.month();
        if (const int days = QDate(year, month, 1).daysInMonth(); days > 0 && day > 0)
            date = {year, month, std::min(day, days)};
        time.setHMS(part == HourSection ? value : time.hour(), part == MinuteSection ? value : time.minute(),
                    part == SecondSection ? value : time.second());
        setDateTime({date, time, QTimeZone::utc()});
    }

    QString digits_;  // typed so far into the selected part
    int day_ = 0;     // as it was typed
    bool wentOn_ = false;
};

}  // namespace

LRESULT platform::DefWidgetProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef window = Find(handle);
    if (!window) return 0;
    const char character = static_cast<char>(wParam);
    switch (message) {
        case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN:
        case WM_MBUTTONDOWN: SetFocus(handle); return 0;
        case WM_KEYDOWN:
            if (wParam != VK_TAB)
                Forward(window->clientWidget, *MakeKeyEvent(QEvent::KeyPress, static_cast<UINT>(wParam), HeldKeys()));
            return 0;
        case WM_CHAR:
            if (wParam >= ' ')
                Forward(window->clientWidget, *MakeKeyEvent(QEvent::KeyPress, 0, 0, ToQt({&character, 1})));
            return 0;
        case kTextArrived: InsertArrivedText(); return 0;
    }
    return DefWindowProc(handle, message, wParam, lParam);
}

QWidget* platform::MakeProgress(Window&) {
    auto* bar = new QProgressBar;
    bar->setTextVisible(false);
    bar->setValue(0);
    return bar;
}

LRESULT platform::ProgressProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    QProgressBar& bar = As<QProgressBar>(handle);
    switch (message) {
        case PBM_SETRANGE: bar.setRange(LOWORD(lParam), HIWORD(lParam)); return 0;
        case PBM_SETPOS: bar.setValue(std::clamp(static_cast<int>(wParam), bar.minimum(), bar.maximum())); return 0;
    }
    return DefWindowProc(handle, message, wParam, lParam);
}

QWidget* platform::MakeSlider(Window& window) {
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setRange(0, 100);
    QObject::connect(slider, &QSlider::valueChanged, Poster(window));
    return slider;
}

LRESULT platform::SliderProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    QSlider& slider = As<QSlider>(handle);
    const QSignalBlocker silence(message == TBM_SETRANGE || message == TBM_SETPOS ? &slider : nullptr);
    switch (message) {
        case TBM_SETRANGE: slider.setRange(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)); return 0;
        case TBM_SETPOS: slider.setValue(static_cast<int>(lParam)); return 0;
        case TBM_GETPOS: return slider.value();
        case kChangedByUser:
            return SendMessage(GetParent(handle), WM_HSCROLL, MAKEWPARAM(SB_THUMBTRACK, slider.value()), handle);
    }
    return DefWidgetProc(handle, message, wParam, lParam);
}

QWidget* platform::MakeTabs(Window& window) {
    auto* tabs = new QTabBar;
    tabs->setExpanding(false);
    QObject::connect(tabs, &QTabBar::currentChanged, Poster(window));
    return tabs;
}

LRESULT platform::TabsProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    QTabBar& tabs = As<QTabBar>(handle);
    const QSignalBlocker silence(message == TCM_INSERTITEM || message == TCM_SETCURSEL ? &tabs : nullptr);
    switch (message) {
        case TCM_INSERTITEM:
            return tabs.insertTab(static_cast<int>(wParam), ToQt(reinterpret_cast<const char*>(lParam)));
        case TCM_SETCURSEL: tabs.setCurrentIndex(static_cast<int>(wParam)); return 0;
        case TCM_GETCURSEL: return tabs.currentIndex();
        case kChangedByUser: return Notify(handle, TCN_SELCHANGE);
    }
    return DefWidgetProc(handle, message, wParam, lParam);
}

QWidget* platform::MakeDateTime(Window& window) {
    auto* field = new DateTimeField;
    // Plain numbers: no hour is skipped because this machine's zone changes its clocks.
    field->setTimeSpec(Qt::UTC);
    field->setFocusPolicy(Qt::StrongFocus);  // not by the wheel
    AllowAllDatesAndTimes(*field);
    field->setDateTime(QDateTime::fromSecsSinceEpoch(CurrentUnixTime() + i64{LocalZoneOffset()}, QTimeZone::utc()));
    field->setDisplayFormat(window.Has(DTS_TIMEFORMAT) ? "HH:mm:ss" : "dd/MM/yyyy");
    field->setCalendarPopup(!window.Has(DTS_TIMEFORMAT));
    window.exStyle &= ~WS_EX_RTLREADING;  // or the day and the year would change places
    QObject::connect(field, &QDateTimeEdit::dateTimeChanged, Poster(window));
    return field;
}

LRESULT platform::DateTimeProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    QDateTimeEdit& field = As<QDateTimeEdit>(handle);
    auto* value = reinterpret_cast<SYSTEMTIME*>(lParam);
    const QSignalBlocker silence(message == DTM_SETSYSTEMTIME || message == DTM_SETFORMAT ? &field : nullptr);
    switch (message) {
        case DTM_SETFORMAT: field.setDisplayFormat(reinterpret_cast<const char*>(lParam)); return TRUE;
        case DTM_SETSYSTEMTIME:
            AllowAllDatesAndTimes(field);
            field.setDateTime({{value->wYear, value->wMonth, value->wDay},
                               {value->wHour, value->wMinute, value->wSecond},
                               QTimeZone::utc()});
            return TRUE;
        case DTM_GETSYSTEMTIME: {
            field.interpretText();
            const QDate date = field.date();
            const QTime time = field.time();
            *value = {WORD(date.year()), WORD(date.month()),  WORD(date.dayOfWeek() % 7), WORD(date.day()),
                      WORD(time.hour()), WORD(time.minute()), WORD(time.second())};
            return 0;
        }
        case kChangedByUser: return Notify(handle, DTN_DATETIMECHANGE);
    }
    return DefWidgetProc(handle, message, wParam, lParam);
}

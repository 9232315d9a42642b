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

// A date and a time are typed as they stand in the field, with other marks, or with none: "2.1.27", "1830". What the
// toolkit does with the digits depends on the date that was there before: no 31st could be typed in February.
class DateTimeField : public QDateTimeEdit {
public:
    DateTimeField() { lineEdit()->setReadOnly(true); }

private:
    void keyPressEvent(QKeyEvent* event) override {
        const QString text = event->text(), marked = lineEdit()->selectedText();
        if (marked == lineEdit()->text())
            GoTo(0);
        else if (marked != sectionText(currentSection()))
            typed_.clear();  // the mouse was here
        switch (event->key()) {
            case Qt::Key_Left: return GoTo(currentSectionIndex() - 1);
            case Qt::Key_Right: return GoTo(currentSectionIndex() + 1);
            case Qt::Key_Backspace:
            case Qt::Key_Delete: return typed_.clear();
            case Qt::Key_Up:
            case Qt::Key_Down:
            case Qt::Key_PageUp:
            case Qt::Key_PageDown: typed_.clear(); return QDateTimeEdit::keyPressEvent(event);
        }
        if (!text.isEmpty() && text[0].isDigit()) return Type(text[0]);
        if (!text.isEmpty() && !typed_.isEmpty()) GoTo(currentSectionIndex() + 1);
    }

    void focusOutEvent(QFocusEvent* event) override {
        typed_.clear();
        day_ = 0;
        QDateTimeEdit::focusOutEvent(event);
    }

    void GoTo(int part) {
        typed_.clear();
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
        if (typed_.size() == (part == YearSection ? 4 : 2) || typed_.toInt() * 10 > most) {
            GoTo(currentSectionIndex() + 1);
            return Type(digit);
        }
        const int value = (typed_ + digit).toInt();
        if (value > most) return;
        typed_ += digit;
        Set(part, part == YearSection && value < 100 ? 2000 + value : value);
        setSelectedSection(part);
    }

    void Set(Section part, int value) {
        const auto either = [&](Section one, int now) { return part == one ? value : now; };
        const QDate date = this->date();
        const QTime time = this->time();
        // The day may have been typed before the month that has it.
        if (part == DaySection || std::min(day_, date.daysInMonth()) != date.day())
            day_ = either(DaySection, date.day());
        const QDate month(either(YearSection, date.year()), either(MonthSection, date.month()), 1);
        const bool isDate = month > minimumDate() && day_ > 0;
        setDateTime({isDate ? month.addDays(std::min(day_, month.daysInMonth()) - 1) : date,
                     {either(HourSection, time.hour()), either(MinuteSection, time.minute()),
                      either(SecondSection, time.second())},
                     QTimeZone::utc()});
    }

    QString typed_;  // of the selected part
    int day_ = 0;    // as it was typed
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
    field->setContextMenuPolicy(Qt::NoContextMenu);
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

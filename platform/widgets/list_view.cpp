// Where the items of a list box lie, its scroll bars, and its painting.
#include "platform/widgets/list_box.h"
#include "platform/widgets/look.h"
#include "platform/widgets/widgets.h"

namespace platform {
namespace {

constexpr int kTextInset = 4, kUsualTabWidth = 56;

bool HasColumns(const Window& window) {
    return window.Has(LBS_MULTICOLUMN);
}

int LastTop(Window& window) {
    const ListBox& list = window.State<ListBox>();
    const int rows = RowsPerPage(window);
    if (!HasColumns(window)) return std::max(list.Count() - rows, 0);
    return std::max((list.Count() + rows - 1) / rows - std::max(window.client.width() / list.columnWidth, 1), 0) * rows;
}

QScrollBar* MakeBar(const Window& window) {
    auto* bar = new QScrollBar(HasColumns(window) ? Qt::Horizontal : Qt::Vertical, window.widget);
    bar->setFocusPolicy(Qt::NoFocus);
    bar->setContextMenuPolicy(Qt::NoContextMenu);
    QObject::connect(bar, &QScrollBar::valueChanged, [handle = window.handle](int value) {
        if (const WindowRef list = Find(handle))
            PostMessage(handle, WM_VSCROLL, SB_THUMBPOSITION, value * (HasColumns(*list) ? RowsPerPage(*list) : 1));
    });
    return bar;
}

void SetBar(QScrollBar* bar, bool shown, const QRect& place, int last, int page, int value) {
    if (!bar) return;
    const QSignalBlocker silence(bar);
    bar->setGeometry(place);
    bar->setRange(0, last);
    bar->setPageStep(page);
    if (!bar->isSliderDown()) bar->setValue(value);
    bar->setVisible(shown);
}

int NextTabStop(const ListBox& list, int x) {
    for (const int stop : list.tabStops)
        if (stop > x) return stop;
    const int step = list.tabStops.size() == 1 ? std::max(list.tabStops[0], 1) : kUsualTabWidth;
    return (x / step + 1) * step;
}

void DrawItemText(QPainter& painter, Window& window, QRect rect, std::string_view text) {
    rect.adjust(kTextInset, 0, -kTextInset, 0);
    for (int x = 0;;) {
        const std::string_view cell = text.substr(0, window.Has(LBS_USETABSTOPS) ? text.find('\t') : text.npos);
        const QRect room = window.RunsFromRight() ? rect.adjusted(0, 0, -x, 0) : rect.adjusted(x, 0, 0, 0);
        const QString shown = ToQt(cell);
        const int width = painter.fontMetrics().horizontalAdvance(shown);
        // A text that does not fit must lose its end, not its start.
        const bool atOtherSide = width > room.width() && window.RunsFromRight() && !shown.isRightToLeft();
        DrawLabel(painter, window, room, cell,
                  Qt::AlignVCenter | Qt::TextSingleLine | (atOtherSide ? Qt::AlignRight : Qt::AlignLeft));
        if (cell.size() == text.size()) return;
        x = NextTabStop(window.State<ListBox>(), x + width);
        text.remove_prefix(cell.size() + 1);
    }
}

void DrawItem(QPainter& painter, Window& window, int index) {
    const ListBox& list = window.State<ListBox>();
    const QRect rect = ItemRect(window, index);
    const bool selected = IsSelected(window, index);
    if (selected) painter.fillRect(rect, window.Has(WS_DISABLED) ? kLine : kAccent);
    if (GetFocus() == window.handle && index == list.caret && !selected)
        DrawRounded(painter, rect, Qt::transparent, kAccentTint, 0);
    painter.setPen(selected ? kField : TextColorOf(window));
    DrawItemText(painter, window, rect, list.items[index].text);
}

void AskOwnerForItem(Window& window, int index, const QRegion& area) {
    const ListBox& list = window.State<ListBox>();
    const WindowRef control = Find(list.combo ? list.combo : window.handle);
    if (!control) return;
    const UINT state = (IsSelected(window, index) ? ODS_SELECTED : 0) |
                       (GetFocus() == window.handle && index == list.caret ? ODS_FOCUS : 0);
    AskOwnerToDraw(window, GetParent(control->handle),
                   {.CtlType = list.combo ? ODT_COMBOBOX : ODT_LISTBOX,
                    .CtlID = control->id,
                    .itemID = index,
                    .itemState = state,
                    .hwndItem = control->handle,
                    .rcItem = FromQt(ItemRect(window, index)),
                    .itemData = list.items[index].data},
                   area);
}

}  // namespace

bool IsSelected(Window& window, int index) {
    const ListBox& list = window.State<ListBox>();
    return list.Holds(index) && (AllowsSeveral(window) ? list.items[index].selected : index == list.current);
}

int RowsPerPage(Window& window) {
    return std::max(window.client.height() / window.State<ListBox>().itemHeight, 1);
}

QRect ItemRect(Window& window, int index) {
    const ListBox& list = window.State<ListBox>();
    const int rows = RowsPerPage(window);
    if (HasColumns(window))
        return Mirrored(window, {(index / rows - list.top / rows) * list.columnWidth, index % rows * list.itemHeight,
                                 list.columnWidth, list.itemHeight});
    return {0, (index - list.top) * list.itemHeight, window.client.width(), list.itemHeight};
}

int ItemAt(Window& window, QPoint point) {
    const ListBox& list = window.State<ListBox>();
    const int row = point.y() < 0 ? -1 : point.y() / list.itemHeight;
    if (!HasColumns(window)) return list.top + row;
    const int column = Mirrored(window, {point, QSize(1, 1)}).x() / list.columnWidth;
    return list.top + column * RowsPerPage(window) + std::min(row, RowsPerPage(window) - 1);
}

void ScrollTo(Window& window, int top) {
    ListBox& list = window.State<ListBox>();
    top = std::clamp(HasColumns(window) ? top - top % RowsPerPage(window) : top, 0, LastTop(window));
    if (std::exchange(list.top, top) != top) InvalidateRect(window.handle, nullptr, false);
}

void ScrollIntoView(Window& window, int index) {
    const ListBox& list = window.State<ListBox>();
    const int rows = RowsPerPage(window),
              columns = HasColumns(window) ? std::max(window.client.width() / list.columnWidth, 1) : 1;
    if (index < list.top)
        ScrollTo(window, index);
    else if (index >= list.top + rows * columns)
        ScrollTo(window, HasColumns(window) ? index - (columns - 1) * rows : index - rows + 1);
}

// Bars appear only when they are needed. Done before painting, not for each of ten thousand new rows.
void UpdateBars(Window& window) {
    ListBox& list = window.State<ListBox>();
    const bool columns = HasColumns(window);
    const bool rowsScroll = (columns || window.Has(WS_VSCROLL)) && LastTop(window) > 0;
    if (rowsScroll && !list.rowBar) list.rowBar = MakeBar(window);

    const int side = rowsScroll && !columns ? kScrollBarWidth : 0, bottom = rowsScroll && columns ? kScrollBarWidth : 0;
    window.bars = window.RunsFromRight() ? QMargins(side, 0, 0, bottom) : QMargins(0, 0, side, bottom);
    LayOutClient(window);
    ScrollTo(window, list.top);

    const QRect& client = window.client;
    const QRect below(client.x(), client.bottom() + 1, client.width(), bottom);
    const QRect beside(window.RunsFromRight() ? client.x() - side : client.right() + 1, client.y(), side,
                       client.height() + bottom);
    const int rows = RowsPerPage(window), unit = columns ? rows : 1;
    SetBar(list.rowBar, rowsScroll, columns ? below : beside, LastTop(window) / unit, rows / unit, list.top / unit);
}

void NoteShownRows(ListBox& list, int count) {
    const size_t known = list.shown.size();
    list.shown.resize(std::clamp(list.Count() - list.top, 0, count));
    for (size_t place = 0; place < list.shown.size(); ++place) {
        auto& [before, since] = list.shown[place];
        const ListItem& item = list.items[list.top + place];
        // A row that has only got another name or number is still the same.
        if (place < known && before.text != item.text && before.data != item.data) since = GetTickCount();
        before = item;
    }
}

void PaintList(Window& window) {
    UpdateBars(window);
    ListBox& list = window.State<ListBox>();
    const int shown = HasColumns(window) ? RowsPerPage(window) * (window.client.width() / list.columnWidth + 1)
                                         : RowsPerPage(window) + 1;
    NoteShownRows(list, shown);
    ControlPainter painter(window, window.backColor.isValid() ? window.backColor
                                   : window.Has(WS_DISABLED)  ? kFace
                                                              : kField);
    // The owner may change the list while it draws.
    for (int index = list.top; index < list.top + shown && list.Holds(index); ++index) {
        if (!painter.area.intersects(ItemRect(window, index))) continue;
        if (window.Has(LBS_OWNERDRAWFIXED))
            AskOwnerForItem(window, index, painter.area);
        else
            DrawItem(painter, window, index);
    }
}

}  // namespace platform

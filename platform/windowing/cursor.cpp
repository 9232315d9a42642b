// Mouse cursors and window icons.
#include <QIcon>
#include <cstdio>
#include <utility>

#include "platform/file.h"
#include "platform/internal/handle_table.h"
#include "platform/resource.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

HandleTable<HCURSOR, QCursor> gCursors;
HandleTable<HICON, QIcon> gIcons;
HCURSOR gCursor = nullptr;
HWND gPointedAt = nullptr;

std::shared_ptr<QCursor> MakeCursor(const std::string& name) {
    static const std::map<std::string, Qt::CursorShape> kShapes = {{IDC_ARROW, Qt::ArrowCursor},
                                                                   {IDC_WAIT, Qt::WaitCursor},
                                                                   {IDC_CROSS, Qt::CrossCursor},
                                                                   {IDC_SIZEWE, Qt::SizeHorCursor}};
    if (kShapes.contains(name)) return std::make_shared<QCursor>(kShapes.at(name));

    const QImage picture = LoadPicture(name);
    if (picture.isNull()) return nullptr;
    int x = -1, y = -1;
    const std::string_view source = ResourceFile("pictures/" + name + ".svg");
    if (const size_t at = source.find("data-hotspot="); at != source.npos)
        std::sscanf(source.data() + at, "data-hotspot=\"%d %d", &x, &y);
    return std::make_shared<QCursor>(QPixmap::fromImage(picture), x, y);
}

void ShowCursorShape() {
    const WindowRef window = Find(gPointedAt);
    const auto cursor = gCursors.Find(gCursor);
    if (window && cursor && window->IsPainted()) window->clientWidget->setCursor(*cursor);
}

}  // namespace

void platform::PointAt(HWND window) {
    const HWND before = std::exchange(gPointedAt, window);
    if (before == window) return;
    CancelLater(before, WM_MOUSEHOVER);
    if (GetCapture()) ShowCursorShape();
}

QIcon platform::IconOf(HICON icon) {
    const auto found = gIcons.Find(icon);
    return found ? *found : QIcon();
}

HCURSOR LoadCursor(TextArg name) {
    static std::map<std::string, HCURSOR> loaded;
    HCURSOR& handle = loaded[name.chars];
    if (const auto cursor = handle ? nullptr : MakeCursor(name.chars)) handle = gCursors.Add(cursor);
    return handle;
}

HICON LoadIcon(TextArg name) {
    const QImage picture = LoadPicture(name);
    return picture.isNull() ? nullptr : gIcons.Add(std::make_shared<QIcon>(QPixmap::fromImage(picture)));
}

HICON LoadIconFile(TextArg path) {
    const QImage picture(QString::fromStdString(NativePath(path)));
    return picture.isNull() ? nullptr : gIcons.Add(std::make_shared<QIcon>(QPixmap::fromImage(picture)));
}

HCURSOR SetCursor(HCURSOR cursor) {
    const HCURSOR before = std::exchange(gCursor, cursor);
    ShowCursorShape();
    return before;
}

HCURSOR GetCursor() {
    return gCursor;
}

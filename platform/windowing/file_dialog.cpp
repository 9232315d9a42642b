// The toolkit's file choosers.
#include <QApplication>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <deque>

#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/internal/lost_letters.h"
#include "platform/internal/toolkit.h"
#include "platform/testing.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

std::deque<std::string> gAnswers;

// "Sound Files (*.wav)|*.wav|" becomes "Sound Files (*.wav *.WAV)".
QStringList NameFilters(const std::string& filter) {
    const QStringList fields = ToQt(filter).split('|');
    QStringList filters;
    for (qsizetype i = 0; i + 1 < fields.size(); i += 2) {
        QString patterns = fields[i + 1].toLower().replace(';', ' ').replace("*.*", "*");
        if (patterns != patterns.toUpper()) patterns += ' ' + patterns.toUpper();
        filters << fields[i].section('(', 0, 0).trimmed() + " (" + patterns + ')';
    }
    return filters;
}

// The toolkit's own widths cut off sizes and dates. A chooser of the desktop has no such header.
void FitColumns(QFileDialog& chooser) {
    QHeaderView* header = chooser.findChild<QHeaderView*>();
    if (!header) return;
    header->parentWidget()->setLayoutDirection(Qt::LeftToRight);  // from the right, they would fall apart
    header->setStretchLastSection(false);
    header->setSectionResizeMode(QHeaderView::ResizeToContents);
    header->setSectionResizeMode(0, QHeaderView::Stretch);
    chooser.resize(760, 480);
}

std::vector<std::string> Choose(const OPENFILENAME& request, QFileDialog::AcceptMode accept,
                                QFileDialog::FileMode mode) {
    std::vector<std::string> paths;
    if (!gAnswers.empty()) {
        for (const QString& path : ToQt(gAnswers.front()).split('|', Qt::SkipEmptyParts))
            paths.push_back(GetFullPathName(FromQt(path)));
        gAnswers.pop_front();
        return paths;
    }
    QFileDialog chooser(WidgetOf(request.owner), ToQt(request.title),
                        QString::fromStdString(NativePath(request.initialFolder)));
    FitColumns(chooser);
    chooser.setAcceptMode(accept);
    chooser.setFileMode(mode);
    chooser.setOption(QFileDialog::DontConfirmOverwrite, !(request.flags & OFN_OVERWRITEPROMPT));
    chooser.setDefaultSuffix(ToQt(request.defaultExtension));
    if (!request.filter.empty()) chooser.setNameFilters(NameFilters(request.filter));
    if (!request.file.empty()) chooser.selectFile(QString::fromStdString(NativePath(request.file)));
    if (RunToolkitDialog(chooser, request.owner))
        for (const QString& path : chooser.selectedFiles()) paths.push_back(PathFromNative(path.toStdString()));
    return paths;
}

std::optional<std::string> First(const std::vector<std::string>& paths) {
    return paths.empty() ? std::nullopt : std::optional(paths.front());
}

}  // namespace

std::optional<std::string> GetOpenFileName(const OPENFILENAME& request) {
    return First(Choose(request, QFileDialog::AcceptOpen,
                        request.flags & OFN_FILEMUSTEXIST ? QFileDialog::ExistingFile : QFileDialog::AnyFile));
}

std::vector<std::string> GetOpenFileNames(const OPENFILENAME& request) {
    return Choose(request, QFileDialog::AcceptOpen, QFileDialog::ExistingFiles);
}

std::optional<std::string> GetSaveFileName(const OPENFILENAME& request) {
    return First(Choose(request, QFileDialog::AcceptSave, QFileDialog::AnyFile));
}

void AnswerNextFileDialog(TextArg path) {
    gAnswers.emplace_back(path.chars);
}

void EnterInFileDialog(std::string_view path) {
    QTimer::singleShot(0, qApp, [path = QString::fromUtf8(path)] {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            auto* chooser = qobject_cast<QFileDialog*>(window);
            if (!chooser) continue;
            chooser->findChild<QLineEdit*>()->setText(path);
            static_cast<QDialog*>(chooser)->accept();
        }
    });
}

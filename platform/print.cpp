// Printing. A page is a picture like any other, which goes to the printer when it is finished.
#include "platform/print.h"

#include <QPrintDialog>
#include <QPrinter>

#include "platform/drawing/context.h"
#include "platform/file.h"
#include "platform/internal/convert.h"
#include "platform/internal/toolkit.h"

using namespace platform;

struct platform::PrintJob {
    QPrinter printer{QPrinter::HighResolution};
    QPainter painter;
    int pages = 0;
};

namespace {

constexpr int kDotsPerInch = 300;

std::string gPrintFile;

// Null unless a document has been started.
PrintJob* RunningJob(HDC handle) {
    const Dc* dc = FindDc(handle);
    return dc && dc->printJob && dc->printJob->painter.isActive() ? dc->printJob.get() : nullptr;
}

}  // namespace

void PrintToFile(std::string_view path) {
    gPrintFile = path.empty() ? "" : NativePath(std::string(path));
}

HDC PrintDlg(HWND owner) {
    const auto job = std::make_shared<PrintJob>();
    job->printer.setPageOrientation(QPageLayout::Landscape);
    if (gPrintFile.empty()) {
        QPrintDialog dialog(&job->printer, WidgetOf(owner));
        dialog.setOption(QPrintDialog::PrintPageRange, false);
        if (!RunToolkitDialog(dialog, owner)) return nullptr;
    } else {
        job->printer.setOutputFormat(QPrinter::PdfFormat);
        job->printer.setOutputFileName(QString::fromStdString(gPrintFile));
    }
    const QSize size = job->printer.pageLayout().paintRectPixels(kDotsPerInch).size();
    const auto page = std::make_shared<Surface>(Surface{NewImage(size.width(), size.height())});
    if (page->image.isNull()) return nullptr;
    const HDC handle = OpenDc(page, page->image.rect());
    FindDc(handle)->dotsPerInch = kDotsPerInch;
    FindDc(handle)->printJob = job;
    return handle;
}

int StartDoc(HDC handle, std::string_view documentName) {
    const Dc* dc = FindDc(handle);
    if (!dc || !dc->printJob || RunningJob(handle)) return 0;
    PrintJob& job = *dc->printJob;
    job.printer.setDocName(ToQt(documentName));
    job.pages = 0;
    return job.painter.begin(&job.printer);
}

int StartPage(HDC handle) {
    PrintJob* job = RunningJob(handle);
    if (!job || (job->pages++ > 0 && !job->printer.newPage())) return 0;
    return PatBlt(handle, 0, 0, GetDeviceCaps(handle, HORZRES), GetDeviceCaps(handle, VERTRES), WHITENESS);
}

int EndPage(HDC handle) {
    PrintJob* job = RunningJob(handle);
    if (!job) return 0;
    job->painter.setRenderHint(QPainter::LosslessImageRendering);
    job->painter.drawImage(job->painter.viewport(), FindDc(handle)->Image().copy());
    return 1;
}

int EndDoc(HDC handle) {
    PrintJob* job = RunningJob(handle);
    return job && job->painter.end();
}

int AbortDoc(HDC handle) {
    PrintJob* job = RunningJob(handle);
    if (job) job->printer.abort();
    return job && job->painter.end();
}

// Printing. A page is a picture like any other, which goes to the printer when it is finished.
#include "platform/print.h"

#include <QFile>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <future>
#include <thread>

#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/drawing/context.h"
#include "platform/file.h"
#include "platform/internal/convert.h"
#include "platform/internal/toolkit.h"
#include "platform/resource.h"

using namespace platform;

struct platform::PrintJob {
    QPrinter printer{QPrinter::HighResolution};
    QPainter painter;
    int pages = 0;
};

namespace {

constexpr int kDotsPerInch = 300;
constexpr DWORD kPatience = 3000;  // milliseconds

std::string gPrintFile;

// Asked in the background first: a print server that hangs would stop the whole program for minutes.
bool DoesPrintServerAnswer() {
    static std::future<void> answer;  // of a question that may be old
    if (!answer.valid()) {
        std::packaged_task<void()> ask([] { QPrinterInfo::availablePrinterNames(); });
        answer = ask.get_future();
        std::thread(std::move(ask)).detach();
    }
    const DWORD start = GetTickCount();
    while (answer.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready)
        if (GetTickCount() - start > kPatience) return false;
    answer = {};
    return true;
}

// The toolkit does not say that a disk was full.
bool IsWhole(const QPrinter& printer) {
    if (printer.outputFormat() != QPrinter::PdfFormat) return true;
    constexpr qint64 kEndLength = 16;
    QFile file(printer.outputFileName());
    return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(file.size() - kEndLength, 0)) &&
           file.readAll().contains("%%EOF");
}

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
    if (!DoesPrintServerAnswer()) {
        MessageBox(owner, Translate("The print server does not answer."), "", MB_ICONERROR);
        return nullptr;
    }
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
    return job && job->painter.end() && IsWhole(job->printer);
}

int AbortDoc(HDC handle) {
    PrintJob* job = RunningJob(handle);
    if (job) job->printer.abort();
    return job && job->painter.end();
}

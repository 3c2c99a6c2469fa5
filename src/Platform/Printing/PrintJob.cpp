#include "Platform/Printing/PrintJob.h"

#include "Drawing/BackEnds/PDFGraphics.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/ShellState.h"
#include "Platform/Toolkit/SystemDialog.h"

#include <algorithm>
#include <cerrno>
#include <dlfcn.h>
#include <limits>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QPageLayout>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QStandardPaths>
#include <QTemporaryDir>

namespace {

// The program's own units, so that no coordinate is rounded.
constexpr int UnitsToInch = 72 * FixCoordsPerPoint;
constexpr int MostPages = 9999;

// Without any printer there is a file for the pages.
QString fileFor(std::string const& title)
{
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const QString folder = QFileInfo(documents).isDir() ? documents : QDir::homePath();
    const QString name = QFileInfo(QString::fromStdString(title)).completeBaseName();
    return QDir(folder).filePath((name.isEmpty() ? QStringLiteral("Print") : name) + QStringLiteral(".pdf"));
}

// The toolkit hands the pages over without looking at the answer, so the system's library is asked for its
// last one. Where that is not loaded, there was no printer.
int refusal()
{
    constexpr int lastSuccess = 0xFF;
    void* const library = dlopen("libcups.so.2", RTLD_LAZY | RTLD_NOLOAD);
    if (!library)
        return 0;
    const auto lastAnswer = reinterpret_cast<int (*)()>(dlsym(library, "cupsLastError"));
    const int answer = lastAnswer ? lastAnswer() : 0;
    dlclose(library);
    return answer > lastSuccess ? answer : 0;
}

// A little smaller will do: the same paper has other measures in inches.
bool holds(QSizeF const& paper, QSizeF const& wanted)
{
    constexpr double tolerance = 2;
    return paper.width() + tolerance >= wanted.width() && paper.height() + tolerance >= wanted.height();
}

// The smallest paper of the printer that holds it; that size itself where none does, or where there is no
// printer. Both stand upright.
QPageSize paperFor(QPrinter const& device, QSizeF const& wanted)
{
    QPageSize best(wanted, QPageSize::Point);
    if (device.outputFormat() != QPrinter::NativeFormat)
        return best;
    double least = std::numeric_limits<double>::infinity();
    for (QPageSize const& size : QPrinterInfo(device).supportedPageSizes()) {
        const QSizeF points = size.size(QPageSize::Point);
        const double area = points.width() * points.height();
        if (area < least && holds(points, wanted)) {
            best = size;
            least = area;
        }
    }
    return best;
}

void centerAround(FixCoord& start, FixCoord& end, double length)
{
    const FixCoord more = PointsToFixCoord(length) - (end - start);
    start -= more / 2;
    end += more - more / 2;
}

}

struct PrintJob::Printer
{
    QPrinter device{QPrinter::HighResolution};
    // The toolkit tells nobody about a full disk, so a file gets the pages only when all are there.
    const QTemporaryDir scratch;
    const QString pages = scratch.filePath(QStringLiteral("pages.pdf"));
};

PrintJob::PrintJob(PrintSettings const& settings) : printer(std::make_unique<Printer>()), given(settings)
{
    QPrinter& device = printer->device;
    device.setResolution(UnitsToInch);
    device.setDocName(QString::fromStdString(settings.title));
    const double width = FixCoordToPoints(settings.paper.width());
    const double height = FixCoordToPoints(settings.paper.height());
    const bool isLandscape = width > height;
    if (QPrinterInfo::availablePrinterNames().isEmpty())
        device.setOutputFileName(fileFor(settings.title));
    const QPageSize size = paperFor(device, {std::min(width, height), std::max(width, height)});
    device.setPageLayout(
        QPageLayout(size, isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()));
    device.setFullPage(true);
    device.setCopyCount(std::max(settings.copies, 1));
    if (settings.firstPage > 0 || settings.lastPage > 0) {
        device.setPrintRange(QPrinter::PageRange);
        const auto [first, last] = std::minmax(
            {std::max(settings.firstPage, 1), settings.lastPage > 0 ? settings.lastPage : MostPages});
        device.setFromTo(first, last);
    }
}

PrintJob::~PrintJob() = default;

bool PrintJob::askUser(MacWindow* owner)
{
    if (NoDialogMode)
        return false;
    QPrinter& device = printer->device;
    QPrintDialog dialog(&device);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, false);
    dialog.setMinMax(1, MostPages);
    if (!RunSystemDialog(dialog, owner))
        return false;
    device.setFullPage(true);
    return device.outputFileName().isEmpty() || !QFileInfo(device.outputFileName()).isDir();
}

PrintSettings PrintJob::settings() const
{
    QPrinter const& device = printer->device;
    PrintSettings chosen = given;
    chosen.copies = std::max(device.copyCount(), 1);
    const bool hasRange = device.printRange() == QPrinter::PageRange;
    chosen.firstPage = hasRange && device.fromPage() > 1 ? device.fromPage() : 0;
    chosen.lastPage = hasRange && device.toPage() > 0 && device.toPage() < MostPages ? device.toPage() : 0;
    return chosen;
}

std::unique_ptr<NGraphics> PrintJob::begin()
{
    QPrinter& device = printer->device;
    file = device.outputFileName().toStdString();
    if (isForFile())
        device.setOutputFileName(printer->pages);
    return std::make_unique<PDFGraphics>(device);
}

NRect PrintJob::paperAround(NRect const& paper) const
{
    const QRectF whole = printer->device.pageLayout().fullRect(QPageLayout::Point);
    NRect around = paper;
    centerAround(around.left, around.right, whole.width());
    centerAround(around.top, around.bottom, whole.height());
    return around;
}

int PrintJob::finish()
{
    const QPrinter::PrinterState state = printer->device.printerState();
    if (state == QPrinter::Error || state == QPrinter::Aborted)
        return int(state);
    if (isForFile()) {
        QFile pages(printer->pages);
        const QByteArray document = pages.open(QIODevice::ReadOnly) ? pages.readAll() : QByteArray();
        if (!document.trimmed().endsWith("%%EOF"))
            return ENOSPC;
        return ReplaceFile(file.c_str(), {document.constData(), std::size_t(document.size())}) ? 0 : errno;
    }
    return printer->device.outputFormat() == QPrinter::NativeFormat ? refusal() : 0;
}

void PrintJob::cancel()
{
    printer->device.abort();
}

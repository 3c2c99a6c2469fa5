#include "Platform/Printing/PrintJob.h"

#include "Drawing/BackEnds/PDFGraphics.h"
#include "Foundation/ShellState.h"
#include "Platform/Toolkit/SystemDialog.h"

#include <algorithm>
#include <QDir>
#include <QFileInfo>
#include <QPageLayout>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QStandardPaths>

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

}

struct PrintJob::Printer
{
    QPrinter device{QPrinter::HighResolution};
};

PrintJob::PrintJob(PrintSettings const& settings) : printer(std::make_unique<Printer>()), given(settings)
{
    QPrinter& device = printer->device;
    device.setResolution(UnitsToInch);
    device.setDocName(QString::fromStdString(settings.title));
    const double width = FixCoordToPoints(settings.paper.width());
    const double height = FixCoordToPoints(settings.paper.height());
    const bool isLandscape = width > height;
    const QPageSize size(QSizeF(std::min(width, height), std::max(width, height)), QPageSize::Point);
    device.setPageLayout(
        QPageLayout(size, isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()));
    device.setFullPage(true);
    device.setCopyCount(std::max(settings.copies, 1));
    if (settings.firstPage > 0 || settings.lastPage > 0) {
        device.setPrintRange(QPrinter::PageRange);
        device.setFromTo(std::max(settings.firstPage, 1),
                         settings.lastPage > 0 ? settings.lastPage : MostPages);
    }
    if (QPrinterInfo::availablePrinterNames().isEmpty())
        device.setOutputFileName(fileFor(settings.title));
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
    return std::make_unique<PDFGraphics>(printer->device);
}

bool PrintJob::isPrinted() const
{
    return printer->device.printerState() != QPrinter::Error &&
           printer->device.printerState() != QPrinter::Aborted;
}

void PrintJob::cancel()
{
    printer->device.abort();
}

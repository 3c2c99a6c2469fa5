#include "Platform/Printing/PrintJob.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Platform/Printing/PrintSystem.h"
#include "Platform/Toolkit/ReachGuard.h"
#include "Platform/Toolkit/SystemDialog.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>
#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QDoubleSpinBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QPageLayout>
#include <QPageRanges>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <QPushButton>
#include <QRadioButton>
#include <QStandardPaths>

namespace {

constexpr int MostPages = 9999;

bool canHoldFile(QString const& folder)
{
    const QFileInfo file(folder);
    return !folder.isEmpty() && IsInReach(folder.toStdString()) && file.isDir() && file.isWritable();
}

// Without any printer there is a file for the pages: in the first of these folders that can take it.
QString fileFor(std::string const& title, std::string const& ownFolder)
{
    const QString own = QString::fromStdString(ownFolder);
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const QString folder = canHoldFile(own) ? own : canHoldFile(documents) ? documents : QDir::homePath();
    const QString name = QFileInfo(QString::fromStdString(title)).completeBaseName();
    return QDir(folder).filePath((name.isEmpty() ? QStringLiteral("Print") : name) + QStringLiteral(".pdf"));
}

// What the user has chosen on the dialog's further pages, as names and values in turn.
class ChosenOptions
{
public:
    explicit ChosenOptions(QPrinter const& device)
        : words(device.printEngine()->property(OfPrintSystem).toStringList())
    {}

    // Empty when there was none.
    QString take(QString const& name)
    {
        for (qsizetype i = 0; i + 1 < words.size(); i += 2)
            if (words[i] == name) {
                words.removeAt(i);
                return words.takeAt(i);
            }
        return {};
    }
    QStringList const& all() const { return words; }

private:
    static constexpr auto OfPrintSystem = QPrintEngine::PrintEnginePropertyKey(0xfe00);

    QStringList words;
};

// A list of pages that the print system would choose from the whole document. They are chosen here, as only
// here their numbers are known, and so are the odd or even ones among them.
struct ListedPages
{
    explicit ListedPages(ChosenOptions& options)
        : isList(!options.take(QStringLiteral("page-ranges")).isEmpty()),
          side(isList ? options.take(QStringLiteral("page-set")) : QString())
    {}

    std::vector<PageRange> of(QPageRanges const& ranges) const
    {
        // The dialog says whether they are the odd ones counted from the first on the list.
        const int start = ranges.firstPage() + (side == QStringLiteral("even"));
        std::vector<PageRange> pages, everySecond;
        for (auto const [first, last] : ranges.toRangeList()) {
            pages.push_back({first > 1 ? first : 0, last < MostPages ? last : 0});
            for (int page = first + std::abs(first - start) % 2; page <= last; page += 2)
                everySecond.push_back({page, page});
        }
        const bool isWhole = side.isEmpty() || side == QStringLiteral("all") || everySecond.empty();
        return isWhole ? pages : everySecond;
    }

    bool const isList;
    QString const side;
};

QStringList optionsOf(QPrinter const& device)
{
    const QString media = device.pageLayout().pageSize().key();
    const bool isUpright = device.pageLayout().orientation() == QPageLayout::Portrait;
    QStringList options = {QStringLiteral("copies"), QString::number(std::max(device.copyCount(), 1)),
                           QStringLiteral("collate"),
                           device.collateCopies() ? QStringLiteral("true") : QStringLiteral("false")};
    if (!media.isEmpty())
        options << QStringLiteral("media") << media;
    if (device.pageOrder() == QPrinter::LastPageFirst)
        options << QStringLiteral("outputorder") << QStringLiteral("reverse");
    const bool turnsAtLongEdge =
        device.duplex() == QPrinter::DuplexLongSide || (device.duplex() == QPrinter::DuplexAuto && isUpright);
    options << QStringLiteral("sides")
            << (device.duplex() == QPrinter::DuplexNone ? QStringLiteral("one-sided")
                : turnsAtLongEdge                       ? QStringLiteral("two-sided-long-edge")
                                                        : QStringLiteral("two-sided-short-edge"));
    ChosenOptions chosen(device);
    const ListedPages chosenHere(chosen);
    return options + chosen.all();
}

// A little smaller will do: the same paper has other measures in inches.
bool holds(QSizeF const& paper, QSizeF const& wanted)
{
    constexpr double tolerance = 2;
    return paper.width() + tolerance >= wanted.width() && paper.height() + tolerance >= wanted.height();
}

// The smallest that holds it; -1 where none does. All stand upright.
int placeOfPaper(QList<QPageSize> const& sizes, QSizeF const& wanted)
{
    int best = -1;
    double least = std::numeric_limits<double>::infinity();
    for (int i = 0; i < sizes.size(); ++i) {
        const QSizeF points = sizes[i].size(QPageSize::Point);
        const double area = points.width() * points.height();
        if (area < least && holds(points, wanted)) {
            best = i;
            least = area;
        }
    }
    return best;
}

QSizeF uprightSize(Rect const& paper)
{
    const double width = FixCoordToPoints(paper.width()), height = FixCoordToPoints(paper.height());
    return {std::min(width, height), std::max(width, height)};
}

bool isLandscape(Rect const& paper)
{
    return paper.width() > paper.height();
}

// The dialog folds away what the job begins with.
void openOptions(QPrintDialog const& dialog)
{
    for (QPushButton* const button : dialog.findChildren<QPushButton*>())
        if (button->text().endsWith(QStringLiteral(">>")))
            button->click();
}

// The dialog asks the printer for the pages before it has told it the list that was typed, and refuses every
// one.
void acceptListsOfPages(QPrintDialog const& dialog, QPrinter& device)
{
    if (auto const* const list = dialog.findChild<QLineEdit*>(QStringLiteral("pagesLineEdit")))
        QObject::connect(list, &QLineEdit::textChanged, [&device](QString const& text) {
            device.setPageRanges(QPageRanges::fromString(text));
        });
}

// The toolkit proposes the user's home, and the button beside the field for a file would open a dialog of its
// own that looks at silent disks.
void chooseFileInReach(QPrintDialog& dialog, QString const& proposed)
{
    auto* const field = dialog.findChild<QLineEdit*>(QStringLiteral("filename"));
    auto* const button = dialog.findChild<QAbstractButton*>(QStringLiteral("fileBrowser"));
    if (!field || !button)
        return;
    field->setText(proposed);
    new ReachGuard(dialog, field,
                   [field] { return field->isEnabled() ? QFileInfo(field->text()).dir() : QDir::home(); });
    button->disconnect();
    QObject::connect(button, &QAbstractButton::clicked, &dialog, [field] {
        const QFileInfo file(field->text());
        ChooserDialog request{.purpose = ChooserDialog::Save,
                              .folder = file.absolutePath().toStdString(),
                              .name = file.fileName().toStdString(),
                              .formats = {{String(u"PDF"), {"*.pdf"}, "pdf"}}};
        if (request.run())
            field->setText(QString::fromStdString(request.paths.front()));
    });
}

// Whatever is chosen, the dialog asks the printer what it can do, and at the end once more.
class PrinterGuard final : public SilenceGuard
{
public:
    PrinterGuard(QPrintDialog& dialog, QPrinter const& device) : SilenceGuard(dialog), device(device) {}

private:
    bool mayPress(QWidget const&, QEvent const&) const override
    {
        const QByteArray queue = device.printerName().toLocal8Bit();
        if (queue.isEmpty() || EndsSoon([queue] { PrintSystem().askFor(queue); }))
            return true;
        const MessageArgument reason[] = {std::strerror(ETIMEDOUT)};
        tell(FormatMessageText(GetTextResourceString(TextResource::printingFailed), reason));
        return false;
    }

    QPrinter const& device;
};

QMarginsF inPoints(Rect const& margins)
{
    return {FixCoordToPoints(margins.left), FixCoordToPoints(margins.top), FixCoordToPoints(margins.right),
            FixCoordToPoints(margins.bottom)};
}

// The page of the dialog on which paper and margins are chosen begins with the printer's usual ones. This has
// it begin with the document's.
class PaperProposal final : public QObject
{
public:
    explicit PaperProposal(PrintSettings const& given) : paper(given.paper), margins(inPoints(given.margins))
    {
        qApp->installEventFilter(this);
    }

    // Whether the user has agreed to it, or chosen another one.
    static bool wasAcceptedIn(QPrintDialog const& dialog)
    {
        return std::ranges::any_of(dialog.findChildren<QDialog*>(),
                                   [](QDialog const* page) { return page->property(IsAccepted).toBool(); });
    }

private:
    static constexpr char const* IsAccepted = "isPaperAccepted";

    // From then on the page remembers it. Once cancelled, it shows the printer's usual one again.
    bool eventFilter(QObject* object, QEvent* event) override
    {
        auto* const page = event->type() == QEvent::Show ? qobject_cast<QDialog*>(object) : nullptr;
        auto* const sizes = page ? page->findChild<QComboBox*>(QStringLiteral("pageSizeCombo")) : nullptr;
        if (!sizes || page->property(IsAccepted).toBool())
            return false;
        if (!page->property(IsAccepted).isValid())
            connect(page, &QDialog::accepted, page, [page] { page->setProperty(IsAccepted, true); });
        page->setProperty(IsAccepted, false);
        propose(*page, *sizes);
        return false;
    }

    void propose(QDialog const& page, QComboBox& sizes) const
    {
        QList<QPageSize> papers;
        for (int i = 0; i < sizes.count(); ++i)
            papers.push_back(sizes.itemData(i).value<QPageSize>());
        if (const int place = placeOfPaper(papers, uprightSize(paper)); place >= 0)
            sizes.setCurrentIndex(place);
        const QString orientation =
            isLandscape(paper) ? QStringLiteral("landscape") : QStringLiteral("portrait");
        if (auto* const button = page.findChild<QRadioButton*>(orientation))
            button->click();
        proposeMargins(page);
    }

    void proposeMargins(QDialog const& page) const
    {
        auto const* const units = page.findChild<QComboBox*>(QStringLiteral("unitCombo"));
        if (!units)
            return;
        QPageLayout layout(QPageSize(QPageSize::A4), QPageLayout::Portrait, margins);
        layout.setUnits(units->currentData().value<QPageLayout::Unit>());
        const QMarginsF shown = layout.margins();
        const std::pair<char const*, double> fields[] = {{"leftMargin", shown.left()},
                                                         {"topMargin", shown.top()},
                                                         {"rightMargin", shown.right()},
                                                         {"bottomMargin", shown.bottom()}};
        for (auto const& [name, width] : fields)
            if (auto* const field = page.findChild<QDoubleSpinBox*>(QLatin1String(name)))
                field->setValue(width);
    }

    Rect const paper;
    QMarginsF const margins;
};

// The given ones where they are as they were: the dialog shows them less exactly.
Rect marginsOf(QPrinter const& device, Rect const& given)
{
    constexpr double exactness = 0.5;
    const QMarginsF chosen = device.pageLayout().margins(QPageLayout::Point), before = inPoints(given);
    const auto width = [](double now, double then, FixCoord exact) {
        return std::abs(now - then) < exactness ? exact : PointsToFixCoord(now);
    };
    return {width(chosen.left(), before.left(), given.left), width(chosen.top(), before.top(), given.top),
            width(chosen.right(), before.right(), given.right),
            width(chosen.bottom(), before.bottom(), given.bottom)};
}

// Where the user has last printed on paper, and how.
struct PrinterChoice
{
    QString printer;
    QPrinter::DuplexMode duplex;
};
PrinterChoice lastChoice;

}

struct PrintJob::Printer
{
    QPrinter device{QPrinter::HighResolution};
};

bool PrintJob::canBegin()
{
    return MayUseHome();
}

int PrintJob::countPrinters()
{
    return PrintSystem().countPrinters();
}

PrintJob::PrintJob(PrintSettings const& settings) : printer(std::make_unique<Printer>()), given(settings)
{
    QPrinter& device = printer->device;
    device.setDocName(QString::fromStdString(settings.title));
    if (const QStringList printers = QPrinterInfo::availablePrinterNames(); printers.isEmpty()) {
        device.setOutputFileName(fileFor(settings.title, {})); // nobody is asked before one is replaced
    } else if (printers.contains(lastChoice.printer)) {
        device.setPrinterName(lastChoice.printer);
        device.setDuplex(lastChoice.duplex);
    }
    choosePaper();
    device.setCopyCount(std::max(settings.copies, 1));
    if (!settings.pages.empty()) {
        auto const [from, to] = settings.pages.front();
        device.setPrintRange(QPrinter::PageRange);
        const auto [first, last] = std::minmax({std::max(from, 1), to > 0 ? to : MostPages});
        device.setFromTo(first, last);
    }
}

PrintJob::~PrintJob() = default;

void PrintJob::choosePaper()
{
    QPrinter& device = printer->device;
    QPageSize size(uprightSize(given.paper), QPageSize::Point);
    if (device.outputFormat() == QPrinter::NativeFormat) {
        const QPrinterInfo queue(device);
        const QList<QPageSize> papers = queue.supportedPageSizes();
        const int place = placeOfPaper(papers, uprightSize(given.paper));
        size = place < 0 ? queue.defaultPageSize() : papers[place];
    }
    device.setPageSize(size);
    device.setPageOrientation(isLandscape(given.paper) ? QPageLayout::Landscape : QPageLayout::Portrait);
}

bool PrintJob::askUser(DesktopWindow* owner)
{
    if (NoDialogMode)
        return false;
    QPrinter& device = printer->device;
    QPrintDialog dialog(&device);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, false);
    dialog.setMinMax(1, MostPages);
    if (given.copies > 1 || !given.pages.empty())
        openOptions(dialog);
    acceptListsOfPages(dialog, device);
    chooseFileInReach(dialog, fileFor(given.title, given.folder));
    new PrinterGuard(dialog, device);
    const PaperProposal proposal(given);
    if (!RunSystemDialog(dialog, owner))
        return false;
    hasChosenPaper = PaperProposal::wasAcceptedIn(dialog);
    if (!hasChosenPaper)
        choosePaper(); // the dialog has put the printer's usual one in its place
    if (file().empty())
        lastChoice = {device.printerName(), device.duplex()};
    return file().empty() || !QFileInfo(device.outputFileName()).isDir();
}

std::string PrintJob::file() const
{
    return printer->device.outputFileName().toLocal8Bit().toStdString();
}

PrintSettings PrintJob::settings() const
{
    QPrinter const& device = printer->device;
    PrintSettings chosen = given;
    chosen.copies = std::max(device.copyCount(), 1);
    if (hasChosenPaper)
        chosen.margins = marginsOf(device, given.margins);
    chosen.isCollated = device.collateCopies();
    chosen.isReversed = device.pageOrder() == QPrinter::LastPageFirst;
    chosen.pages.clear();
    if (device.printRange() == QPrinter::PageRange) {
        ChosenOptions options(device);
        chosen.pages = ListedPages(options).of(device.pageRanges());
    }
    return chosen;
}

Point PrintJob::sheet() const
{
    const QSizeF size = printer->device.pageLayout().fullRect(QPageLayout::Point).size();
    return {PointsToFixCoord(size.width()), PointsToFixCoord(size.height())};
}

std::function<std::string()> PrintJob::sending(std::string document, std::stop_token givenUp) const
{
    QPrinter const& device = printer->device;
    std::vector<QByteArray> words;
    for (QString const& word : optionsOf(device))
        words.push_back(word.toLocal8Bit());
    // Behind a slash stands a set of options that has a name.
    const QByteArray queue = device.printerName().section(u'/', 0, 0).toLocal8Bit();
    return [words = std::move(words), queue, title = device.docName().toLocal8Bit(),
            document = std::move(document), givenUp = std::move(givenUp)] {
        std::vector<PrintSystem::Option> options;
        for (std::size_t i = 0; i + 1 < words.size(); i += 2)
            options.push_back({words[i], words[i + 1]});
        return PrintSystem().print(queue, title, document, options, givenUp);
    };
}

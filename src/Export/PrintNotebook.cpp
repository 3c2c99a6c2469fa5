#include "Export/PrintNotebook.h"

#include "Cells/CellOperations.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Cells/ServicesForBoxes.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Files/FileThread.h"
#include "Files/SaveNotebook.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/Printing/PrintJob.h"
#include "Platform/UserInterrupt.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <array>
#include <stop_token>

namespace {

using Sheets = std::vector<PrintedSheet>;

String filledIn(TextResource text, MessageArguments arguments)
{
    return String(FormatMessageText(GetTextResourceString(text), arguments));
}

// The user is told when no page has such a number.
Sheets chosenSheets(PrintedPages const& pages, std::vector<PageRange> const& ranges)
{
    Sheets sheets = pages.sheets(ranges);
    if (sheets.empty()) {
        const std::array numbers = {MessageArgument(pages.numbers().first),
                                    MessageArgument(pages.numbers().last)};
        ReportError(TextResource::printingFailed,
                    filledIn(TextResource::wantsNumberBetween, numbers).toUTF8());
    }
    return sheets;
}

// A printer does so itself with the pages that it gets.
Sheets asOrdered(Sheets sheets, PrintSettings const& settings)
{
    if (settings.isReversed)
        std::ranges::reverse(sheets);
    const std::size_t copies = settings.copies, count = sheets.size();
    Sheets ordered;
    for (std::size_t i = 0; i < copies * count; ++i)
        ordered.push_back(sheets[settings.isCollated ? i % count : i / copies]);
    return ordered;
}

// False when the user has stopped it.
bool drawDocument(Graphics& graphics, PrintedPages& pages, Sheets const& sheets, Point paper)
{
    const int count = int(sheets.size());
    ProgressScope progress(u"", ProgressDelay::Short, true);
    graphics.startDocument();
    int drawn = 0;
    while (drawn < count && !IsUserInterrupting()) {
        PrintedSheet const& sheet = sheets[std::size_t(drawn++)];
        graphics.startPage({0, 0, paper.x, paper.y}, drawn);
        pages.draw(graphics, sheet, paper);
        graphics.endPage(drawn);
        const std::array number = {MessageArgument(sheet.page)};
        progress.show(drawn, count, filledIn(TextResource::printingPageStatus, number).view());
    }
    graphics.endDocument(drawn);
    if (drawn < count)
        return false;
    if (const int page = pages.firstCutPage(sheets))
        ReportError(TextResource::pageCutOff, page);
    // Who sees no window is told of all that the document lacks (Export/DocumentProblems.h).
    if (!NoDialogMode && !TagsWithoutCell().empty())
        ReportError(TextResource::numberWithoutCell, *TagsWithoutCell().begin());
    return true;
}

template <class Document>
std::string documentText(Document& graphics, PrintedPages& pages, Sheets const& sheets, Point paper)
{
    if (!drawDocument(graphics, pages, sheets, paper))
        return {};
    const std::unique_ptr<ByteArray> data = graphics.getStreamData();
    return data ? std::string(data->text()) : std::string();
}

std::string titleOf(Notebook& notebook)
{
    return NotebookTitle(notebook, TitleUse::Name).toUTF8();
}

// Readers name the document as it does itself where it begins with a title, and else by its file.
std::string titleInDocument(Notebook& notebook)
{
    Cell* const first = notebook.cells.first();
    const bool isTitle = first && GetCellStyleGrouping(first->style(), StyleOption::CellGroupingRules).rule ==
                                      GroupingRule::TitleGrouping;
    std::string title = isTitle ? ToUTF8(TextOfCell(*first, TextUse::Reading)) : std::string();
    std::ranges::replace(title, '\n', ' ');
    return title.empty() ? titleOf(notebook) : title;
}

std::string pdf(Notebook& notebook, PrintedPages& pages, Sheets const& sheets, Point paper)
{
    PDFGraphics graphics(nullptr);
    graphics.setTitle(titleInDocument(notebook));
    graphics.setLinks(pages.links(sheets, paper));
    return documentText(graphics, pages, sheets, paper);
}

std::string postScript(Notebook& notebook, PrintedPages& pages, Sheets const& sheets)
{
    const Point paper = pages.paper();
    PostScriptDocumentInfo info;
    info.title = titleOf(notebook);
    info.paper = {0, 0, paper.x, paper.y};
    info.isLandscape = info.paper.width() > info.paper.height();
    info.pages = int(sheets.size());
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Document, info);
    return documentText(graphics, pages, sheets, paper);
}

bool writeToCommand(std::string const& command, std::string_view text)
{
    const TextStreamHandle stream(OpenTextStream(false, command.c_str(), true, "wb"));
    if (!stream)
        return false;
    SetTextStreamErrorMessage(stream.get(), int(TextResource::fileTakesFewerBytes));
    WriteBytesToTextStream(stream.get(), text.data(), int(text.size()));
    return GetTextStreamError(stream.get()) == 0;
}

// Page numbers are kept in sixteenths, as all lengths.
int pageFromStored(FixCoord page)
{
    return page == AutomaticLength ? 0 : page / FixCoordsPerPoint;
}

PageRange rangeOf(Notebook& notebook)
{
    const Point range = GetCellStylePoint(notebook.style(), StyleOption::PrintingPageRange);
    return {pageFromStored(range.x), pageFromStored(range.y)};
}

PrintSettings settingsOf(Notebook& notebook)
{
    const PageRange range = rangeOf(notebook);
    return {.title = titleOf(notebook),
            .paper = PaperFor(notebook.style()),
            .margins = GetCellStyleRect(notebook.style(), StyleOption::PrintingOptionsPrintingMargins),
            .pages = range.first || range.last ? std::vector{range} : std::vector<PageRange>(),
            .copies = GetCellStyleInteger(notebook.style(), StyleOption::PrintingCopies),
            .folder = SplitPath(notebook.filePath).directory};
}

}

std::string DrawPrintedPages(Notebook& notebook, PrintedPart part, FileFormat format, PageRange const& range)
{
    const LiveRef<Notebook> original = notebook;
    ForgetTagsWithoutCell();
    PrintedPages pages(notebook, part);
    if (!original || pages.pageCount() == 0)
        return {};
    const Sheets sheets = chosenSheets(pages, {range});
    if (sheets.empty())
        return {};
    if (format == FileFormat::PDF)
        return pdf(notebook, pages, sheets, pages.paper());
    if (format == FileFormat::EPS)
        return postScript(notebook, pages, sheets);
    DumpGraphics graphics;
    return drawDocument(graphics, pages, sheets, pages.paper()) ? graphics.takeText() : std::string();
}

bool PrintNotebookToFile(Notebook& notebook, PrintedPart part, std::string const& path)
{
    const bool isPDF = FileFormatFromName(path) == FileFormat::PDF;
    const std::string document =
        DrawPrintedPages(notebook, part, isPDF ? FileFormat::PDF : FileFormat::EPS, rangeOf(notebook));
    if (document.empty())
        return false;
    if (path.starts_with('!'))
        return writeToCommand(path.substr(1), document);
    return SaveForOthers(path, document);
}

bool PrintNotebook(Notebook& notebook, PrintedPart part, PrintDialogUse dialog)
{
    const LiveRef<Notebook> original = notebook;
    constexpr auto progress = TextResource::optionCategoryPrinting;
    if (!PrintJob::canBegin() || !CallOnFileThread(progress, PrintJob::countPrinters) || !original)
        return false;
    PrintJob job(settingsOf(notebook));
    if (dialog == PrintDialogUse::Ask && (!job.askUser(notebook.window()) || !original))
        return false;
    const PrintSettings chosen = job.settings();
    ForgetTagsWithoutCell();
    PrintedPages pages(notebook, part, job.sheet(), chosen.margins);
    if (pages.pageCount() == 0 || !original)
        return false;
    Sheets sheets = chosenSheets(pages, chosen.pages);
    if (!job.file().empty())
        sheets = asOrdered(std::move(sheets), chosen);
    const std::string document = sheets.empty() ? std::string() : pdf(notebook, pages, sheets, job.sheet());
    if (document.empty())
        return false;
    if (!job.file().empty())
        return SaveForOthers(job.file(), document);
    std::stop_source givenUp;
    const std::optional<std::string> failure =
        CallOnFileThread(progress, job.sending(document, givenUp.get_token()));
    if (!failure)
        givenUp.request_stop();
    if (failure && !failure->empty())
        ReportError(TextResource::printingFailed, *failure);
    return failure && failure->empty();
}

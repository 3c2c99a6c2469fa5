#include "Export/PrintNotebook.h"

#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Files/FileText.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/Printing/PrintJob.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

#include <array>

namespace {

// False when the user has stopped it.
bool drawDocument(NGraphics& graphics, PrintedPages& pages, NRect const& paper)
{
    const std::vector<PrintedSheet> sheets = pages.sheets();
    const int count = int(sheets.size());
    ProgressScope progress(u"", ProgressDelay::Short, true);
    graphics.startDocument();
    int drawn = 0;
    while (drawn < count && !IsUserInterrupting()) {
        PrintedSheet const& sheet = sheets[std::size_t(drawn++)];
        graphics.startPage(paper, drawn);
        pages.draw(graphics, sheet);
        graphics.endPage(drawn);
        const std::array number = {MessageArgument(sheet.page)};
        progress.show(
            drawn, count,
            NString(FormatMessageText(GetTextResourceString(TextResource::printingPageStatus), number))
                .view());
    }
    graphics.endDocument(drawn);
    return drawn == count;
}

template <class Document>
std::string documentText(Document& graphics, PrintedPages& pages)
{
    if (!drawDocument(graphics, pages, pages.paper()))
        return {};
    const std::unique_ptr<NData> data = graphics.getStreamData();
    return data ? std::string(data->text()) : std::string();
}

std::string titleOf(Notebook& notebook)
{
    return NoteWindowTitle(notebook, TitleUse::Name).toUTF8();
}

std::string postScript(Notebook& notebook, PrintedPages& pages)
{
    PostScriptDocumentInfo info;
    info.title = titleOf(notebook);
    info.paper = pages.paper();
    info.isLandscape = info.paper.width() > info.paper.height();
    info.pages = int(pages.sheets().size());
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Document, info);
    return documentText(graphics, pages);
}

bool writeToCommand(std::string const& command, std::string_view text)
{
    const NoteStreamHandle stream(OpenNoteStream(false, command.c_str(), true, "wb"));
    if (!stream)
        return false;
    SetNoteStreamErrorMessage(stream.get(), int(TextResource::fileTakesFewerBytes));
    WriteBytesToNoteStream(stream.get(), text.data(), int(text.size()));
    return GetNoteStreamError(stream.get()) == 0;
}

// Page numbers are kept in sixteenths, as all lengths.
FixCoord storedPage(int page)
{
    return page > 0 ? page * FixCoordsPerPoint : AutomaticLength;
}

int pageFromStored(FixCoord page)
{
    return page == AutomaticLength ? 0 : page / FixCoordsPerPoint;
}

PrintSettings settingsOf(Notebook& notebook)
{
    sCellStyle const* const style = notebook.style();
    const NPoint range = GetCellStylePoint(style, CellStyleCommand::PrintingPageRange);
    return {.title = titleOf(notebook),
            .paper = PaperFor(style),
            .firstPage = pageFromStored(range.x),
            .lastPage = pageFromStored(range.y),
            .copies = GetCellStyleInteger(style, CellStyleCommand::PrintingCopies)};
}

void keepSettings(Notebook& notebook, PrintSettings const& chosen)
{
    const PrintSettings before = settingsOf(notebook);
    sCellStyle* style = notebook.ownStyle();
    if (chosen.firstPage != before.firstPage || chosen.lastPage != before.lastPage)
        style = SetCellStylePoint(style, CellStyleCommand::PrintingPageRange,
                                  {storedPage(chosen.firstPage), storedPage(chosen.lastPage)});
    if (chosen.copies != before.copies)
        style = SetCellStyleInt(style, CellStyleCommand::PrintingCopies, chosen.copies * FixCoordsPerPoint);
    notebook.recordWindowOptions(style);
}

}

std::string DrawPrintedPages(Notebook& notebook, PrintedPart part, FileFormat format)
{
    const LiveRef<Notebook> original = notebook;
    PrintedPages pages(notebook, part);
    if (!original || pages.pageCount() == 0)
        return {};
    if (format == FileFormat::PDF) {
        PDFGraphics graphics(nullptr);
        graphics.setTitle(titleOf(notebook));
        return documentText(graphics, pages);
    }
    if (format == FileFormat::EPS)
        return postScript(notebook, pages);
    DumpGraphics graphics;
    return drawDocument(graphics, pages, pages.paper()) ? graphics.takeText() : std::string();
}

bool PrintNotebookToFile(Notebook& notebook, PrintedPart part, std::string const& path)
{
    const bool isPDF = FileTypeFromName(path) == FileFormat::PDF;
    const std::string document = DrawPrintedPages(notebook, part, isPDF ? FileFormat::PDF : FileFormat::EPS);
    if (document.empty())
        return false;
    if (path.starts_with('!'))
        return writeToCommand(path.substr(1), document);
    const FileWriting writing = ReplaceFileText(path, document, false);
    if (writing.error != 0 && writing.isMade)
        ReportError(TextResource::fileTakesFewerBytes);
    else if (writing.error != 0)
        ReportError(TextResource::cannotCreateFile, path);
    return writing.error == 0;
}

bool PrintNotebook(Notebook& notebook, PrintedPart part, PrintDialogUse dialog)
{
    const LiveRef<Notebook> original = notebook;
    PrintJob job(settingsOf(notebook));
    if (dialog == PrintDialogUse::Ask) {
        if (!job.askUser(notebook.window()) || !original)
            return false;
        keepSettings(notebook, job.settings());
    }
    PrintedPages pages(notebook, part);
    if (pages.pageCount() == 0)
        return false;
    const bool isDrawn = drawDocument(*job.begin(), pages, job.paperAround(pages.paper()));
    if (!isDrawn)
        job.cancel();
    const int error = isDrawn ? job.finish() : 0;
    if (error != 0 && job.isForFile())
        ReportError(TextResource::fileTakesFewerBytes);
    else if (error != 0)
        ReportError(TextResource::printingFailed, error);
    return isDrawn && error == 0;
}

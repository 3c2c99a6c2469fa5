#include "Notebook/Clipboard/FileCells.h"

#include "Cells/Pictures/PictureContent.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/FileTypes.h"
#include "Files/PictureConverters.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/Handles.h"

#include <cerrno>
#include <filesystem>
#include <optional>

namespace {

CellHandle makeTextCell(std::string const& richText, Notebook& notebook)
{
    const ExprRef text = ReadRTF(richText);
    if (!text)
        return nullptr;
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    MakeFunctionExpr("Cell", text, MakeStringExpr("Text"))->putToLink(link.get());
    return ReadCellFromExpression(link.get(), notebook);
}

// Into a notebook without cells.
bool readFile(std::string const& path, Notebook& notebook)
{
    if (!IsImportedFile(path))
        return ReadNoteFile(notebook, path);
    const std::optional<FileText> file =
        CallOnFileThread(TextResource::readingFileProgress, [path] { return ReadFileText(path); });
    errno = file ? file->error : ECANCELED;
    const FileFormat format = FileTypeFromName(path);
    CellHandle cell;
    if (GetPictureConverters().canImport(path))
        cell = MakePictureCell(GetPictureConverters().importFile(path), notebook);
    if (errno == 0 && !cell)
        cell = format == FileFormat::RichText ? makeTextCell(file->text, notebook)
                                              : MakePictureCell(format, file->text, notebook);
    if (!cell) {
        ReportError(TextResource::cannotOpenFile, std::filesystem::path(path).filename().string(), errno);
        return false;
    }
    notebook.cells.insertBehind(std::move(cell));
    return true;
}

}

bool IsImportedFile(std::string_view path)
{
    const FileFormat format = FileTypeFromName(path);
    return format == FileFormat::RichText || GetPictureConverters().canImport(path) ||
           (RowOfFormat(format).family == FileFamily::Pictures && CanOpenFormat(format));
}

bool HoldsCells(std::string_view path)
{
    return !std::filesystem::path(path).extension().empty() && CanOpenFormat(FileTypeFromName(path));
}

bool TakeCellsOfFiles(std::vector<std::string> const& paths, Clipboard& clipboard)
{
    std::vector<LiveOwner<Notebook>> files;
    std::vector<cellRecord*> cells;
    for (std::string const& path : paths) {
        files.push_back(LiveOwner<Notebook>::make());
        if (readFile(path, *files.back()))
            for (cellRecord& cell : files.back()->cells)
                cells.push_back(&cell);
    }
    clipboard.setCells(cells);
    return !cells.empty();
}

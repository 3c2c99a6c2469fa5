#include "Files/FileOpeners.h"

#include "Cells/CellRecord.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/ParseExpr.h"
#include "Files/FileTypes.h"
#include "Files/PictureConverters.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Files/Version2/ReadVersion2.h"
#include "Foundation/Everlasting.h"
#include "Notebook/Notebook.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <vector>

namespace {

std::vector<FileOpener>& openers()
{
    static Everlasting<std::vector<FileOpener>> only;
    return *only;
}

bool addCell(Notebook& notebook, CellHandle cell)
{
    if (!cell)
        return false;
    notebook.cells.insertBehind(std::move(cell));
    return true;
}

bool openRichText(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    const std::vector<ExprRef> cells = ReadRTFCells(file.bytes);
    for (ExprRef const& cell : cells) {
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        cell->putToLink(link.get());
        addCell(*notebook, ReadCellFromExpression(link.get(), *notebook));
    }
    return !cells.empty();
}

bool openPicture(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    if (GetPictureConverters().canImport(file.path))
        if (const FERef<NBitmap> picture = GetPictureConverters().importFile(file.path))
            return notebook && addCell(*notebook, MakePictureCell(picture, *notebook));
    return notebook &&
           addCell(*notebook, MakePictureCell(FileTypeFromName(file.path), file.bytes, *notebook));
}

// The old file stays as it is; its cells live in a notebook beside it.
bool openOldNotebook(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    const std::string path = ConvertVersion2Notebook(file.path, {}, OldNotebookSettings::ofUser());
    return !path.empty() && notebook && ReadNoteFile(notebook, path);
}

constexpr FileOpener AnyPicture = {FileFormat::PNG, "", NotebookHome::Nowhere, openPicture};

}

void AddFileOpeners(std::span<FileOpener const> added)
{
    openers().insert(openers().end(), added.begin(), added.end());
}

FileOpener const* FindFileOpener(std::string_view path, std::string_view bytes)
{
    const FileFormat format = FileTypeFromName(path);
    std::vector<FileOpener> const& rows = openers();
    const auto opens = [&](FileOpener const& opener) {
        return opener.format == format || (!opener.beginning.empty() && bytes.starts_with(opener.beginning));
    };
    const auto found = std::find_if(rows.rbegin(), rows.rend(), opens);
    if (found != rows.rend())
        return &*found;
    const bool isPicture = RowOfFormat(format).family == FileFamily::Pictures && CanOpenFormat(format);
    return isPicture || GetPictureConverters().canImport(path) ? &AnyPicture : nullptr;
}

bool IsImportedFile(std::string_view path)
{
    FileOpener const* const opener = FindFileOpener(path, {});
    return opener && opener->home == NotebookHome::Nowhere;
}

void InitFileOpeners()
{
    static constexpr FileOpener Rows[] = {
        {FileFormat::OldNotebook, Version2Start, NotebookHome::Elsewhere, openOldNotebook},
        {FileFormat::RichText, "{\\rtf", NotebookHome::Nowhere, openRichText},
    };
    AddFileOpeners(Rows);
}

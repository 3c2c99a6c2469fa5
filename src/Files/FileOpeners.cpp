#include "Files/FileOpeners.h"

#include "Cells/Cell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureSounds.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/FileKinds.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/LinkedPictures.h"
#include "Files/PictureConverters.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Files/TextEncodings.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Files/Version2/ReadVersion2.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Images/ImageFiles.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "PostScript/EPSHeader.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <numeric>
#include <optional>
#include <vector>

namespace {

std::vector<FileOpener>& openers()
{
    static Everlasting<std::vector<FileOpener>> only;
    return *only;
}

bool addCell(Notebook& notebook, CellOwner cell)
{
    if (!cell)
        return false;
    notebook.cells.insertBehind(std::move(cell));
    return true;
}

ReadResult openRichText(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    std::string language;
    const std::vector<ExprRef> cells = ReadRTFCells(file.bytes, &language);
    if (!language.empty())
        notebook->setOwnStyle(SetCellStyleExpr(notebook->ownStyle(), StyleOption::DefaultNaturalLanguage,
                                               MakeStringExpr(language).get()));
    for (ExprRef const& cell : cells) {
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        cell->putToLink(link.get());
        addCell(*notebook, ReadCellFromExpression(link.get(), *notebook));
    }
    return {.isRead = true}; // word processors save empty pages, too
}

// What the function makes of the file's bytes; nothing when the user gives up, of which it can ask.
template <class Convert>
auto convert(OpenedFile const& file, Convert function)
{
    const auto isStopped = std::make_shared<std::atomic<bool>>(false);
    auto made =
        CallOnFileThread(TextResource::readingFileProgress, [bytes = file.bytes, function, isStopped] {
            return function(bytes, [isStopped] { return isStopped->load(); });
        });
    *isStopped = !made;
    return made;
}

// A cell for each page.
template <class Pages, class MakeCell>
ReadResult addPages(Notebook& notebook, Pages const& pages, MakeCell const& makeCell)
{
    const auto added =
        std::ranges::count_if(pages, [&](auto const& page) { return addCell(notebook, makeCell(page)); });
    ReadResult result{.isRead = added > 0};
    if (added > 0 && added < std::ssize(pages))
        result.remarks.push_back({TextResource::pictureLeftOut});
    return result;
}

ReadResult openPages(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    const auto decoded = convert(
        file, [](std::string const& bytes, auto const& isStopped) { return DecodePages(bytes, isStopped); });
    if (!decoded || !notebook)
        return {};
    return addPages(*notebook, (*decoded)(),
                    [&](CountedRef<Bitmap> const& page) { return MakePictureCell(page, *notebook); });
}

ReadResult openPicture(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    if (GetPictureConverters().canImport(file.path))
        if (const CountedRef<Bitmap> picture = GetPictureConverters().importFile(file.path))
            return {.isRead = notebook && addCell(*notebook, MakePictureCell(picture, *notebook))};
    if (HasSeveralPages(file.bytes))
        return openPages(notebook, file);
    if (notebook && addCell(*notebook, MakePictureCell(FileFormatFromName(file.path), file.bytes, *notebook)))
        return {.isRead = true};
    if (IsTooLargeImage(file.bytes))
        return {.remarks = {CannotOpen(file.path, GetTextResourceString(TextResource::pictureTooLarge))}};
    return {};
}

// Of so many, as the user's settings ask. Each counts from 1; one that there is not gives the nearest.
std::vector<int> pagesToOpen(int count)
{
    ExprObject const* const asked = ImportSetting("PDF", "Pages");
    std::vector<int> pages;
    const auto add = [&](ExprObject const& page) {
        if (page.isMachineInteger())
            pages.push_back(std::clamp(page.integerValue(), 1, count));
    };
    if (!asked || (asked->isSymbol() && std::string_view(asked->text()) == "All")) {
        pages.resize(std::size_t(count));
        std::iota(pages.begin(), pages.end(), 1);
    } else if (asked->isList()) {
        for (int i = 1; i <= asked->length(); ++i)
            add(*asked->part(i));
    } else {
        add(*asked);
    }
    return pages.empty() ? std::vector{1} : pages;
}

// A cell for each page. It shows the first one of its document, so that others need one of their own.
ReadResult openPDF(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    if (GetPictureConverters().canImport(file.path) || IsImageData(file.bytes))
        return openPicture(notebook, file);
    const CountedRef<PDFPicture> document = PDFPicture::open(file.bytes);
    if (!document)
        return {};
    const std::vector<int> pages = pagesToOpen(document->getPageCount());
    std::vector<int> different = pages;
    std::ranges::sort(different);
    different.erase(std::ranges::unique(different).begin(), different.end());
    // Entries of forms show only as parts of a page.
    const bool hasForm = file.bytes.find("/AcroForm") != file.bytes.npos;
    ReadResult result;
    if (document->getPageCount() > 1 || hasForm) {
        const auto separate = convert(file, [different](std::string const& bytes, auto const& isStopped) {
            return SeparatePDFPages(bytes, different, isStopped);
        });
        if (!separate || !notebook)
            return {};
        result = addPages(*notebook, pages, [&](int page) {
            const auto place = std::ranges::lower_bound(different, page) - different.begin();
            std::string const& single = (*separate)[std::size_t(place)];
            return single.empty() ? CellOwner() : MakePictureCell(FileFormat::PDF, single, *notebook);
        });
        if (result)
            return result;
        result.remarks.push_back({TextResource::pictureLeftOut});
    }
    result.isRead = notebook && addCell(*notebook, MakePictureCell(FileFormat::PDF, file.bytes, *notebook));
    return result;
}

// Many documents do not name their pages in comments, so that only drawing them tells how many there are.
bool canHavePages(std::string_view postScript)
{
    constexpr std::string_view page = "\n%%Page: ";
    const std::size_t first = postScript.find(page);
    return postScript.starts_with("%!") &&
           (!ReadEPSHeader(postScript).isEPS ||
            (first != postScript.npos && postScript.find(page, first + 1) != postScript.npos));
}

// Documents of several pages become pictures of these.
ReadResult openPostScript(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    if (canHavePages(file.bytes) && !GetPictureConverters().canImport(file.path)) {
        const auto document = convert(file, [](std::string const& program, auto const& isStopped) {
            return ConvertPostScriptToPDF(program, isStopped).pdf;
        });
        if (!document)
            return {};
        const CountedRef<PDFPicture> pages = PDFPicture::open(*document);
        if (pages && pages->getPageCount() > 1) {
            file.bytes = *document;
            return openPDF(notebook, file);
        }
    }
    return openPicture(notebook, file);
}

ReadResult openSVG(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    if (GetPictureConverters().canImport(file.path))
        return openPicture(notebook, file);
    struct Converted
    {
        std::string document;
        bool isWhole;
    };
    const std::filesystem::path folder = std::filesystem::absolute(file.path).parent_path();
    std::optional<Converted> converted = convert(file, [folder](std::string const& drawing, auto) {
        const LinkedPictures linked = ReadLinkedPictures(drawing, folder);
        return Converted{ConvertSVGToPDF(drawing, linked.files), linked.isWhole};
    });
    if (!converted || !notebook)
        return {};
    file.bytes = std::move(converted->document);
    ReadResult result = openPDF(notebook, file);
    if (result && !converted->isWhole)
        result.remarks.push_back({TextResource::linkedPicturesMissing});
    return result;
}

ReadResult openSound(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    const CountedRef<Sound> sound = SoundFromWave(file.bytes);
    return {.isRead = sound && addCell(*notebook, MakeSoundCell(*sound, *notebook))};
}

// Archives and shares take no new files: there it gets one when it is saved.
ReadResult openFromArchive(LiveRef<Notebook> const& notebook, std::filesystem::path const& path)
{
    std::string folder = AppendPathComponent(GetStartupDirectories().temporary, "quorvelline-XXXXXX");
    if (!mkdtemp(folder.data()))
        return {};
    const std::string converted = ConvertVersion2Notebook(
        path, AppendPathComponent(folder, path.stem().string() + ".nb"), OldNotebookSettings::ofUser());
    ReadResult result;
    if (!converted.empty() && notebook)
        result = ReadNotebookFile(notebook, converted);
    std::error_code none;
    std::filesystem::remove_all(folder, none);
    if (!result || !notebook)
        return result;
    const bool isMarked = notebook->origin->kind == ContentOrigin::Others;
    notebook->origin = isMarked ? ContentOrigin::ofOthers(path) : ContentOrigin::ofFile(path);
    notebook->filePath.clear();
    notebook->name = path.stem();
    notebook->setModified(true);
    return result;
}

// The old file stays as it is; its cells live in a notebook beside it.
ReadResult openOldNotebook(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    if (!ExamineSaveTarget(file.path, {}).takesNewFiles)
        return openFromArchive(notebook, file.path);
    const std::string path = ConvertVersion2Notebook(file.path, {}, OldNotebookSettings::ofUser());
    return path.empty() || !notebook ? ReadResult() : ReadNotebookFile(notebook, path);
}

constexpr FileOpener AnyPicture = {FileFormat::PNG, "", NotebookHome::Nowhere, openPicture};

}

void AddFileOpeners(std::span<FileOpener const> added)
{
    openers().insert(openers().end(), added.begin(), added.end());
}

FileOpener const* FindFileOpener(std::string_view path, std::string_view bytes)
{
    const FileFormat format = FileFormatFromName(path);
    std::vector<FileOpener> const& rows = openers();
    // Many a plain text has the name of a rich one.
    const bool isMisnamed =
        format == FileFormat::RichText && !bytes.empty() && bytes.find("{\\rtf") == bytes.npos;
    const auto opens = [&](FileOpener const& opener) {
        return (opener.format == format && !isMisnamed) ||
               (!opener.beginning.empty() && bytes.starts_with(opener.beginning));
    };
    const auto found = std::find_if(rows.rbegin(), rows.rend(), opens);
    if (found != rows.rend())
        return &*found;
    const FileFamily family = RowOfFormat(format).family;
    const bool isPicture =
        ((family == FileFamily::Pictures || family == FileFamily::Films) && CanOpenFormat(format)) ||
        IsImageData(bytes);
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
        {FileFormat::PDF, "%PDF-", NotebookHome::Nowhere, openPDF},
        {FileFormat::EPS, "", NotebookHome::Nowhere, openPostScript},
        {FileFormat::SVG, "", NotebookHome::Nowhere, openSVG},
        {FileFormat::Wave, "", NotebookHome::Nowhere, openSound},
    };
    AddFileOpeners(Rows);
}

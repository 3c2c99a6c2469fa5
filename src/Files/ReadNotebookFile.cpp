#include "Expressions/ParseExpr.h"
#include "Files/CutOffFiles.h"
#include "Files/FileKinds.h"
#include "Files/FileOpeners.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/LineEnds.h"
#include "Files/MergeConflicts.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Packages/ReadPackage.h"
#include "Files/ReadNotebook.h"
#include "Files/TextFiles.h"
#include "Files/TrustedPlaces.h"
#include "Files/WebFiles.h"
#include "Files/WholeNotebooks.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Images/ImageFiles.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <iterator>
#include <utility>
#include <vector>

namespace {

bool isText(Notebook::FileKind kind)
{
    return kind == Notebook::FileKind::Text || kind == Notebook::FileKind::Package;
}

// Desktops make new documents so.
bool isBlank(std::string_view text)
{
    return text.find_first_not_of(" \t\r\n") == text.npos;
}

// Saved again, what other programs have packed would be lost. Some logs and listings hold such characters,
// too, but do not begin with them; damaged notebooks may.
bool isPacked(std::string_view text)
{
    constexpr std::size_t beginning = 1024;
    return text.substr(0, beginning).find('\0') != text.npos && !HoldsNotebook(text);
}

// Whoever wants to be told of notebooks of older versions sees it at the top of their windows.
void tellOfOldVersion(Notebook& notebook, std::string_view text)
{
    constexpr double firstAlike = 6;
    constexpr std::string_view version = "FrontEndVersion->\"";
    if (!GetCellStyleBool(GetGlobalCellStyle(), StyleOption::MessageOptionsCompatibilityToolWarning))
        return;
    const std::size_t place = text.rfind(version);
    const bool isOld = place != text.npos && std::atof(text.data() + place + version.size()) < firstAlike;
    if (!isOld || CellStyleSetsOption(notebook.ownStyle(), StyleOption::DockedCells) ||
        notebook.windowFrame() != WindowFrame::Normal)
        return;
    const OptionRule note = {
        CommandOrOption::DockedCells, false,
        ParseStringToExpr("FEPrivate`FrontEndResource[\"FEExpressions\", \"CompatibilityToolbar\"]")};
    notebook.setOwnStyle(AddToCellStyle(notebook.ownStyle(), {&note, 1}));
}

// Whoever opens the notebook begins where there is something to decide.
void selectOtherVersions(Notebook& notebook, MergedNotebook const& merged)
{
    std::vector<LiveRef<Cell>> cells;
    for (Cell& cell : notebook.cells)
        if (std::ranges::find(merged.otherCells, cell.stored.text()) != merged.otherCells.end()) {
            OpenGroupsHidingCell(cell);
            cells.emplace_back(cell);
        }
    if (!cells.empty())
        SelectCells(notebook, cells);
}

std::vector<ReadRemark> readAs(Notebook::FileKind kind, Notebook& notebook, std::string text,
                               FileFacts& facts)
{
    std::vector<ReadRemark> remarks;
    const std::string name = std::filesystem::path(notebook.origin->file).filename().string();
    if (isText(kind)) {
        (kind == Notebook::FileKind::Package ? ReadPackageFile : ReadTextIntoNotebook)(notebook, text, facts);
        notebook.stored = {CountedRef<NotebookFile>::make(std::move(text), facts)};
    } else {
        // File systems leave them after a power cut.
        if (const std::size_t end = text.find_last_not_of('\0') + 1; end < text.size()) {
            facts.digest = DigestOfBytes(text);
            text.resize(end);
        }
        std::optional<MergedNotebook> merged = MergeVersions(text);
        if (merged) {
            // One of the versions may be somebody else's, whatever the options say that stay.
            if (IsMarkedAsForeign(text))
                notebook.origin = ContentOrigin::ofOthers(notebook.origin->file);
            facts.digest = facts.digest.value_or(DigestOfBytes(text));
            facts.lineEnds = LineEnds(facts.lineEnds.first());
            text = std::move(merged->text);
            if (merged->hasBothVersions)
                remarks.push_back({TextResource::versionsNotMerged, {name}});
        }
        const auto file = CountedRef<NotebookFile>::make(std::move(text), facts);
        if (isBlank(file->text())) {
            EmptyNotebook(notebook);
            notebook.stored = {file};
        } else
            std::ranges::move(ReadNotebookText(notebook, file, notebook.origin).remarks,
                              std::back_inserter(remarks));
        if (!isBlank(file->text()) && LacksPart(file->text()))
            remarks.push_back({TextResource::notebookCutOff, {name}});
        if (merged) {
            selectOtherVersions(notebook, *merged);
            MarkAsModifiedByFile(notebook); // saving takes the marks out of the file
        }
        tellOfOldVersion(notebook, file->text());
    }
    notebook.fileKind = kind;
    return remarks;
}

}

// Who is being asked about this one has not seen the next.
static ContentOriginRef nextVersionOf(ContentOrigin const& origin)
{
    ContentOriginRef next = CountedRef<ContentOrigin>::make(origin.kind, origin.file);
    next->trust = origin.trust;
    return next;
}

// Who opens a table or a letter expects no code, wherever it lies.
static ContentOriginRef originOf(std::string const& path, Notebook::FileKind kind)
{
    return kind == Notebook::FileKind::Text || CanHoldCode(path) ? ContentOrigin::ofFile(path)
                                                                 : ContentOrigin::ofOthers(path);
}

// Notebooks, programs and texts, which are saved where they were read from.
static ReadResult openDocument(Notebook& notebook, OpenedFile& file, DamagedNotebook damaged)
{
    const EncodingScheme encodingScheme = ConvertToUTF8(file.bytes);
    const bool isRepaired = RepairLineEnds(file.bytes);
    FileFacts facts{
        .lineEnds = LineEnds::normalize(file.bytes), .stamp = file.stamp, .encodingScheme = encodingScheme};
    if (isPacked(file.bytes)) {
        const bool isOfOthers =
            FileFormatFromName(file.path) == FileFormat::Text && !IsNameOfImage(file.path);
        return {.remarks = {CannotOpen(file.path,
                                       GetTextResourceString(isOfOthers ? TextResource::noTextInFile
                                                                        : TextResource::unreadableContent))}};
    }
    Notebook::FileKind kind = FileKindOf(file.path, file.bytes);
    if (!isText(kind) && !isBlank(file.bytes) && !HoldsNotebook(file.bytes)) {
        if (damaged == DamagedNotebook::IsRefused)
            return {
                .isNoNotebook = true,
                .remarks = {CannotOpen(file.path, GetTextResourceString(TextResource::unreadableContent))}};
        kind = Notebook::FileKind::Text;
    }
    // Who has refused a file is not asked again. Who has agreed to it did not know its next version, nor what
    // he had taken out of this one.
    NotebookFile const* const known = FileOfNotebook(notebook);
    const bool isKnown = known && known->comparison()(file.bytes);
    const bool isShown = isKnown && !notebook.isModified();
    if (notebook.origin->file != file.path || (!isShown && !IsFromElsewhere(notebook)))
        notebook.origin = originOf(file.path, kind);
    else if (!isKnown)
        notebook.origin = nextVersionOf(*notebook.origin);
    ReadResult result{.isRead = true, .remarks = readAs(kind, notebook, std::move(file.bytes), facts)};
    notebook.filePath = file.path;
    notebook.needsNewName = IsInWebCache(file.path);
    if (notebook.needsNewName) {
        notebook.setOwnStyle(SetCellStyleString(notebook.ownStyle(), StyleOption::NotebookWebSource,
                                                InternText(WebSourceOf(file.path))));
        notebook.setModified(false);
    }
    if (isRepaired)
        result.remarks.push_back(
            {TextResource::lineBreaksRepaired, {std::filesystem::path(file.path).filename().string()}});
    return result;
}

// Cells that come from what cannot be the notebook's own file.
static ReadResult openOther(LiveRef<Notebook> const& notebook, OpenedFile& file, FileOpener const& opener)
{
    const std::filesystem::path path = file.path;
    const bool isCutOff = EndsTooEarly(file.bytes);
    if (!notebook->cells.isEmpty() || notebook->stored.text)
        EmptyNotebook(*notebook);
    notebook->origin = ContentOrigin::ofFile(file.path);
    const int interrupts = UserInterruptCount();
    ReadResult result = opener.open(notebook, file);
    if (!result) {
        const bool isStopped = interrupts != UserInterruptCount();
        if (opener.home == NotebookHome::Nowhere && !isStopped && result.remarks.empty())
            result.remarks = {CannotOpen(path, GetTextResourceString(TextResource::unreadableContent))};
        return result;
    }
    if (isCutOff)
        result.remarks.push_back({TextResource::notebookCutOff, {path.filename().string()}});
    if (notebook)
        ComputeAutomaticCellGroups(*notebook);
    if (notebook && opener.home == NotebookHome::Nowhere) {
        notebook->filePath.clear();
        notebook->name = path.stem().string();
        notebook->setModified(true);
    }
    result.isRead = bool(notebook);
    return result;
}

ReadResult ReadNotebookFile(LiveRef<Notebook> notebook, std::string const& path, DamagedNotebook damaged)
{
    // Each character of a text takes many bytes once it shows.
    constexpr std::size_t longestText = std::size_t(1) << 28;
    if (!CanOpenFormat(FileFormatFromName(path)) && !IsImportedFile(path))
        return {.remarks = {CannotOpen(path, ENOTSUP)}};
    std::optional<FileText> file =
        CallOnFileThread(TextResource::readingFileProgress, [path] { return ReadFileText(path); });
    if (!file || !notebook)
        return {};
    FileOpener const* const opener = file->error ? nullptr : FindFileOpener(path, file->text);
    if (!file->error && !opener && file->text.size() > longestText && isText(FileKindOf(path, file->text)))
        file->error = EFBIG;
    if (file->error)
        return {.remarks = {CannotOpen(path, file->error)}};
    OpenedFile opened{path, std::move(file->text), file->stamp};
    return opener ? openOther(notebook, opened, *opener) : openDocument(*notebook, opened, damaged);
}

ReadResult ReadNotebookVersion(Notebook& notebook, NotebookVersion const& version)
{
    FileFacts const& known = version.file->facts;
    FileFacts facts{.lineEnds = known.lineEnds,
                    .stamp = known.stamp,
                    .encodingScheme = known.encodingScheme,
                    .digest = known.digest};
    notebook.origin = version.origin;
    return {.isRead = true,
            .remarks = readAs(notebook.fileKind, notebook, std::string(version.file->text()), facts)};
}

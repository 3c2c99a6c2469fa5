#include "Files/ReadNotebook.h"

#include "Boxes/HarmlessContent.h"
#include "Editing/Undo.h"
#include "Expressions/ParseExpr.h"
#include "Files/CellHeights.h"
#include "Files/CutOffFiles.h"
#include "Files/FileKinds.h"
#include "Files/FileOpeners.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/LineEnds.h"
#include "Files/MergeConflicts.h"
#include "Files/NotebookScanner.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Packages/ReadPackage.h"
#include "Files/ReadCell.h"
#include "Files/TextFiles.h"
#include "Files/TrustedPlaces.h"
#include "Files/WebFiles.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Images/ImageFiles.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/UserInterrupt.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

ExprRef parsed(std::string_view text)
{
    return ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
}

// As a list. One that came to harm costs no other.
ExprRef parsedArguments(std::string_view text)
{
    ExprRef list = parsed("{" + std::string(text) + "}");
    return list ? list : parsed("{" + ReadableArguments(text) + "}");
}

std::unique_ptr<GroupState> readGroupState(std::string_view text)
{
    constexpr std::string_view Blanks = " \t\n";
    text = text.substr(std::min(text.find_first_not_of(Blanks), text.size()));
    text = text.substr(0, text.find_last_not_of(Blanks) + 1);
    if (text.empty() || text == "Open" || text == "True")
        return nullptr;
    auto state = std::make_unique<GroupState>();
    if (text == "Closed" || text == "False") {
        state->kind = GroupState::Closed;
        return state;
    }
    state->expression = parsed(text);
    if (state->expression && state->expression->isList()) {
        state->kind = GroupState::Partly;
        for (int i = 1; i <= state->expression->length(); ++i)
            state->shownPlaces.push_back(state->expression->partInteger(i));
        std::ranges::sort(state->shownPlaces);
    }
    return state;
}

// Makes the records of the cells; what is in them stays in the text until somebody looks.
class NotebookMaker final : public ScannedNotebook
{
public:
    NotebookMaker(Notebook& notebook, CountedRef<StoredText> const& source, CellHeights& heights)
        : notebook(notebook), source(source), heights(heights)
    {}

    void cell(ScannedCell const& scanned) override
    {
        CellOwner cell = CellOwner::make(notebook, nullptr, CellTypeOfText(part(scanned.content)));
        if (scanned.isDamaged) {
            if (!std::exchange(isDamaged, true)) {
                const std::string_view before = source->text().substr(0, scanned.content.start);
                ReportCellSyntaxError(part(scanned.content), {.line = 1 + long(CountLines(before))});
            }
            ShowAsText(*cell, part(scanned.content));
        } else {
            cell->isNative = !ShowsExpression(part(scanned.content));
            cell->stored = {source, scanned.whole.start, scanned.whole.length};
        }
        if (scanned.rest.length > 0)
            ReadCellOptions(*cell, part(scanned.rest));
        if (const std::optional<FixCoord> height = heights.next(scanned.whole))
            cell->measures.height = *height;
        // Groups that have just begun have no head yet: this cell becomes it.
        const auto known = std::find_if(heads.rbegin(), heads.rend(), [](Cell* head) { return head; });
        cell->parentCell = known == heads.rend() ? nullptr : *known;
        std::fill(heads.rbegin(), known, &notebook.cells.insertBehind(std::move(cell)));
    }
    void beginGroup() override { heads.push_back(nullptr); }
    void endGroup(ScannedRange openState, ScannedRange options) override
    {
        Cell* const head = heads.back();
        heads.pop_back();
        if (!head)
            return;
        // Of the groups that one cell heads, the outermost comes last.
        if (auto state = readGroupState(part(openState)))
            head->group = std::move(state);
        if (options.length > 0)
            readGroupOptions(*head, part(options));
    }
    void options(ScannedRange range) override
    {
        const ExprRef rules = range.length > 0 ? parsedArguments(part(range)) : ExprRef();
        if (!rules)
            return;
        ExprObject const* const list = rules.get();
        notebook.setOwnStyle(ReadCellStyleFromExprs({&list, 1}, notebook.ownStyle(), {notebook}));
    }

private:
    std::string_view part(ScannedRange range) const
    {
        return source->text().substr(range.start, range.length);
    }
    static void readGroupOptions(Cell& head, std::string_view text)
    {
        ExprRef rules = parsedArguments(text);
        if (!rules || rules->length() == 0)
            return;
        if (!head.group)
            head.group = std::make_unique<GroupState>();
        head.group->options = std::move(rules);
    }

    Notebook& notebook;
    CountedRef<StoredText> const source;
    CellHeights& heights;
    std::vector<Cell*> heads;
    bool isDamaged = false;
};

// Of the comments that belong to the notebook the outline is the last.
std::size_t endOfData(std::string_view text, std::size_t notebookEnd)
{
    constexpr std::string_view CommentEnd = "\n*)\n";
    const std::size_t outline = text.find("(*NotebookFileOutline", notebookEnd);
    const std::size_t end = text.find(CommentEnd, outline);
    return end == text.npos ? notebookEnd : end + CommentEnd.size();
}

bool holdsNotebook(std::string_view text)
{
    const std::optional<FileOutlineCache> cache = ReadFileOutlineCache(text);
    if (IsNotebookText(text, cache ? cache->start : 0))
        return true;
    const std::optional<MergedNotebook> merged = MergeVersions(text);
    return merged && IsNotebookText(merged->text);
}

void empty(Notebook& notebook)
{
    DeselectAll(notebook);
    while (Cell* const cell = notebook.cells.last())
        notebook.cells.remove(*cell);
    notebook.setStyleDefinitions(nullptr);
    notebook.setOwnStyle(CellStyleWithNothingSet(GetGlobalCellStyle()));
    notebook.stored = {};
    notebook.changes().contentReplaced();
}

bool agreesToOpenAsText(std::string const& path, std::string_view text)
{
    ReportFileSyntaxError(TextResource::syntaxErrorInFile, path.c_str(), path.c_str(), text.substr(0, 100), 0,
                          0, 0);
    return AskYesOrNo(TextResource::openDamagedNotebookText, TextResource::openDamagedNotebookSubText,
                      std::filesystem::path(path).filename().string());
}

// People write comments around notebooks, also around those that have no comment of the program's own.
bool holdsComment(std::string_view around)
{
    return around.find("(*") != around.npos;
}

}

NotebookFile const* FileOfNotebook(Notebook const& notebook)
{
    return dynamic_cast<NotebookFile const*>(notebook.stored.text.get());
}

bool IgnoresFileOutlineCache(CellStyle const* style)
{
    constexpr int ignored = 3; // None, Prescan, IgnoreCache
    return GetCellStyleInt(style, StyleOption::PrivateNotebookOptionsSafeFileOpen) == ignored;
}

void ReadScannedNotebook(Notebook& notebook, CountedRef<StoredText> text, std::span<ScannedCell const> cells,
                         ScannedRange options, ContentOriginRef origin)
{
    if (!notebook.cells.isEmpty() || notebook.stored.text)
        empty(notebook);
    notebook.origin = std::move(origin);
    CellHeights heights;
    NotebookMaker maker(notebook, text, heights);
    maker.options(options);
    for (ScannedCell const& cell : cells)
        maker.cell(cell);
    notebook.stored = {text};
    ComputeAutomaticCellGroups(notebook);
    notebook.setModified(false);
}

bool ReadNotebookText(Notebook& notebook, CountedRef<StoredText> text, ContentOriginRef origin)
{
    if (!holdsNotebook(text->text()))
        return false;
    const std::optional<FileOutlineCache> cache = ReadFileOutlineCache(text->text());
    const bool isIgnored = IgnoresFileOutlineCache(GetGlobalCellStyle());
    const std::size_t start = cache ? cache->start : 0;
    if (!notebook.cells.isEmpty() || notebook.stored.text)
        empty(notebook);
    const bool isMarked = IsMarkedAsForeign(text->text());
    if (isMarked && origin->kind == ContentOrigin::File)
        origin = ContentOrigin::ofOthers(origin->file);
    notebook.origin = std::move(origin);
    const bool hasOutline = cache && cache->hasOutline && !isIgnored;
    CellHeights heights = hasOutline ? CellHeights(text->text(), *cache) : CellHeights();
    NotebookMaker maker(notebook, text, heights);
    const std::size_t end = ScanNotebook(text->text(), maker, start);
    notebook.stored = {text, start, 0};
    if (cache)
        notebook.stored.dataEnd = endOfData(text->text(), end);
    else if (const std::size_t found = FindNotebook(text->text());
             holdsComment(text->text().substr(0, found)) || holdsComment(text->text().substr(end)))
        notebook.stored = {text, found, end};
    if (isMarked)
        notebook.setOwnStyle(MarkCellStyleOption(notebook.ownStyle(),
                                                 StyleOption::NotebookSecurityOptionsTrustByDefault, false));
    ShowDefinitionsOnThoseBelow(notebook);
    ComputeAutomaticCellGroups(notebook);
    notebook.setModified(false);
    return true;
}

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
    return text.substr(0, beginning).find('\0') != text.npos && !holdsNotebook(text);
}

// None when the user does not want to see what is no notebook.
std::optional<Notebook::FileKind> chooseKind(std::string const& path, std::string_view text)
{
    const Notebook::FileKind kind = FileKindOf(path, text);
    if (isText(kind) || isBlank(text) || holdsNotebook(text))
        return kind;
    return agreesToOpenAsText(path, text) ? std::optional(Notebook::FileKind::Text) : std::nullopt;
}

// Whoever wants to be told of notebooks of older versions sees it at the top of their windows.
void tellOfOldVersion(Notebook& notebook, std::string_view text)
{
    constexpr double firstAlike = 6;
    constexpr std::string_view version = "FrontEndVersion->\"";
    constexpr int normalFrame = 1;
    if (!GetCellStyleBool(GetGlobalCellStyle(), StyleOption::MessageOptionsCompatibilityToolWarning))
        return;
    CellStyle const* const style = notebook.style();
    const std::size_t place = text.rfind(version);
    const bool isOld = place != text.npos && std::atof(text.data() + place + version.size()) < firstAlike;
    if (!isOld || CellStyleSetsOption(notebook.ownStyle(), StyleOption::DockedCells) ||
        GetCellStyleInt(style, StyleOption::WindowFrame) != normalFrame)
        return;
    const OptionRule note = {
        CommandOrOption::DockedCells, false,
        ParseStringToExpr("FEPrivate`FrontEndResource[\"FEExpressions\", \"CompatibilityToolbar\"]")};
    notebook.setOwnStyle(AddToCellStyle(notebook.ownStyle(), {&note, 1}));
}

// A disk that was full, a stick that was pulled out or a copy on its way leaves the beginning alone. Where a
// block was lost stand zeros.
bool lacksPart(std::string_view text)
{
    if (text.find('\0') != text.npos)
        return true;
    const std::string_view read = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
    const std::size_t start = read.ends_with("*)") ? read.npos : FindNotebook(read);
    if (start == read.npos)
        return false;
    if (read[start] == '{')
        return !read.ends_with('}');
    if (ScanCall(read, start).isClosed)
        return false;
    const ScannedRange options = FindNotebookOptions(read);
    return options.length == 0 || read.substr(options.start + options.length, 1) != "]";
}

void readAs(Notebook::FileKind kind, Notebook& notebook, std::string text, FileFacts& facts)
{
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
                ReportError(TextResource::versionsNotMerged,
                            std::filesystem::path(notebook.origin->file).filename().string());
        }
        const auto file = CountedRef<NotebookFile>::make(std::move(text), facts);
        if (isBlank(file->text())) {
            empty(notebook);
            notebook.stored = {file};
        } else
            ReadNotebookText(notebook, file, notebook.origin);
        if (!isBlank(file->text()) && lacksPart(file->text()))
            ReportError(TextResource::notebookCutOff,
                        std::filesystem::path(notebook.origin->file).filename().string());
        if (merged)
            MarkAsModifiedByFile(notebook); // saving takes the marks out of the file
        tellOfOldVersion(notebook, file->text());
    }
    notebook.fileKind = kind;
}

}

bool HoldsWholeNotebook(std::string_view text)
{
    const std::optional<MergedNotebook> merged = MergeVersions(text);
    return holdsNotebook(text) && !lacksPart(merged ? merged->text : text);
}

// Who is being asked about this one has not seen the next.
static ContentOriginRef nextVersionOf(ContentOrigin const& origin)
{
    ContentOriginRef next = CountedRef<ContentOrigin>::make(origin.kind, origin.file);
    next->trust = origin.trust;
    return next;
}

// Notebooks, programs and texts, which are saved where they were read from.
static bool openDocument(LiveRef<Notebook> const& notebook, OpenedFile& file)
{
    const EncodingScheme encodingScheme = ConvertToUTF8(file.bytes);
    const bool isRepaired = RepairLineEnds(file.bytes);
    FileFacts facts{
        .lineEnds = LineEnds::normalize(file.bytes), .stamp = file.stamp, .encodingScheme = encodingScheme};
    if (isPacked(file.bytes)) {
        const bool isOfOthers =
            FileFormatFromName(file.path) == FileFormat::Text && !IsNameOfImage(file.path);
        ReportError(
            TextResource::cannotOpenFile, std::filesystem::path(file.path).filename().string(),
            GetTextResourceString(isOfOthers ? TextResource::noTextInFile : TextResource::unreadableContent));
        return false;
    }
    const std::optional<Notebook::FileKind> kind = chooseKind(file.path, file.bytes);
    if (!kind || !notebook)
        return false;
    // Who has refused a file is not asked again. Who has agreed to it did not know its next version.
    NotebookFile const* const known = FileOfNotebook(*notebook);
    const bool isKnown = known && known->comparison()(file.bytes);
    if (notebook->origin->file != file.path || (!isKnown && !IsFromElsewhere(*notebook)))
        notebook->origin = ContentOrigin::ofFile(file.path);
    else if (!isKnown)
        notebook->origin = nextVersionOf(*notebook->origin);
    readAs(*kind, *notebook, std::move(file.bytes), facts);
    notebook->filePath = file.path;
    notebook->needsNewName = IsInWebCache(file.path);
    if (notebook->needsNewName) {
        notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::NotebookWebSource,
                                                 InternText(WebSourceOf(file.path))));
        notebook->setModified(false);
    }
    if (isRepaired)
        ReportError(TextResource::lineBreaksRepaired, std::filesystem::path(file.path).filename().string());
    return true;
}

// Cells that come from what cannot be the notebook's own file.
static bool openOther(LiveRef<Notebook> const& notebook, OpenedFile& file, FileOpener const& opener)
{
    const std::filesystem::path path = file.path;
    const bool isCutOff = EndsTooEarly(file.bytes);
    if (!notebook->cells.isEmpty() || notebook->stored.text)
        empty(*notebook);
    notebook->origin = ContentOrigin::ofFile(file.path);
    const int interrupts = UserInterruptCount();
    if (!opener.open(notebook, file)) {
        const bool isStopped = interrupts != UserInterruptCount();
        if (opener.home == NotebookHome::Nowhere && !isStopped)
            ReportError(TextResource::cannotOpenFile, path.filename().string(),
                        GetTextResourceString(file.fault));
        return false;
    }
    if (isCutOff)
        ReportError(TextResource::notebookCutOff, path.filename().string());
    if (notebook)
        ComputeAutomaticCellGroups(*notebook);
    if (notebook && opener.home == NotebookHome::Nowhere) {
        notebook->filePath.clear();
        notebook->name = path.stem().string();
        notebook->setModified(true);
    }
    return bool(notebook);
}

bool ReadNotebookFile(LiveRef<Notebook> notebook, std::string const& path)
{
    // Each character of a text takes many bytes once it shows.
    constexpr std::size_t longestText = std::size_t(1) << 28;
    const std::string name = std::filesystem::path(path).filename().string();
    if (!CanOpenFormat(FileFormatFromName(path)) && !IsImportedFile(path)) {
        ReportError(TextResource::cannotOpenFile, name, std::strerror(ENOTSUP));
        return false;
    }
    std::optional<FileText> file =
        CallOnFileThread(TextResource::readingFileProgress, [path] { return ReadFileText(path); });
    if (!file || !notebook)
        return false;
    FileOpener const* const opener = file->error ? nullptr : FindFileOpener(path, file->text);
    if (!file->error && !opener && file->text.size() > longestText && isText(FileKindOf(path, file->text)))
        file->error = EFBIG;
    if (file->error) {
        ReportError(TextResource::cannotOpenFile, name, std::strerror(file->error));
        return false;
    }
    OpenedFile opened{path, std::move(file->text), file->stamp};
    return opener ? openOther(notebook, opened, *opener) : openDocument(notebook, opened);
}

void ReadNotebookVersion(Notebook& notebook, NotebookVersion const& version)
{
    FileFacts const& known = version.file->facts;
    FileFacts facts{.lineEnds = known.lineEnds,
                    .stamp = known.stamp,
                    .encodingScheme = known.encodingScheme,
                    .digest = known.digest};
    notebook.origin = version.origin;
    readAs(notebook.fileKind, notebook, std::string(version.file->text()), facts);
}

// The places of cells that are the same in both. Of several equal ones the first and last are told by where
// they stand.
static void matchCells(Notebook& known, Notebook& notebook, std::vector<PackageCell>& places)
{
    const auto isSame = [](Cell const* a, Cell const* b) {
        return a && b && a->stored.text() == b->stored.text();
    };
    for (PackageCell& place : places)
        place.cell = 0;
    Cell *from = known.cells.first(), *to = notebook.cells.first();
    auto first = places.begin(), last = places.end();
    for (; first != last && isSame(from, to); from = from->node.next, to = to->node.next)
        first++->cell = to->number;
    Cell *fromEnd = known.cells.last(), *toEnd = notebook.cells.last();
    for (; first != last && to && isSame(fromEnd, toEnd) && toEnd != to->node.previous;
         fromEnd = fromEnd->node.previous, toEnd = toEnd->node.previous)
        (--last)->cell = toEnd->number;
    std::unordered_multimap<std::string_view, PackageCell*> others;
    for (; first != last; from = from->node.next)
        others.emplace(from->stored.text(), &*first++);
    for (; to && toEnd && to != toEnd->node.next; to = to->node.next)
        if (const auto same = others.find(to->stored.text()); same != others.end()) {
            same->second->cell = to->number;
            others.erase(same);
        }
}

void ReadFileFacts(Notebook& notebook)
{
    if (!isText(notebook.fileKind))
        return;
    const CountedRef<NotebookFile const> known(FileOfNotebook(notebook));
    notebook.stored = {};
    const auto look = [path = notebook.filePath] { return FileExistsAndReadable(path); };
    if (!CallOnFileThread(TextResource::readingFileProgress, look).value_or(false))
        return;
    const LiveOwner<Notebook> read = LiveOwner<Notebook>::make();
    if (!ReadNotebookFile(*read, notebook.filePath) || read->fileKind != notebook.fileKind)
        return;
    NotebookFile const& file = *FileOfNotebook(*read);
    FileFacts facts = file.facts;
    if (known) {
        facts.stamp = known->facts.stamp;
        facts.digest = known->facts.digest;
    }
    matchCells(*read, notebook, facts.package);
    notebook.stored = {CountedRef<NotebookFile>::make(std::string(file.text()), facts)};
}

bool ReadNextFile(LiveRef<Notebook> notebook, std::string const& path)
{
    ExprObject const* const names = GetCellStyleExpr(notebook->style(), StyleOption::WindowPersistentStyles);
    OptionRuleArray before, kept;
    for (int i = 1; names->isList() && i <= names->length(); ++i)
        if (const CommandOrOption option = OptionNumberFromName(names->text(i) ? names->text(i) : "");
            option != CommandOrOption::None)
            GetCellStyleRules(notebook->style(), option, before);
    const ExprRef sheet = notebook->getStyleDefinitions();
    // The next page may be trusted, and this one not.
    const bool isTrusted = !IsFromElsewhere(*notebook);
    const auto staysOn = [&](ExprRef const& value) { return !value || isTrusted || IsHarmless(*value); };
    for (OptionRule const& rule : before)
        if (staysOn(rule.value))
            kept.add(rule);
    if (!ReadNotebookFile(notebook, path) || !notebook)
        return false;
    if (!notebook->getStyleDefinitions() && staysOn(sheet))
        notebook->setStyleDefinitions(sheet.get());
    notebook->setOwnStyle(AddToCellStyle(notebook->ownStyle(), kept));
    notebook->setModified(false);
    return true;
}

#include "Files/ReadNotebook.h"

#include "Editing/Undo.h"
#include "Expressions/ParseExpr.h"
#include "Files/CellHeights.h"
#include "Files/LineEnds.h"
#include "Files/NotebookFile.h"
#include "Files/NotebookScanner.h"
#include "Files/ReadCell.h"
#include "Files/TrustedPlaces.h"
#include "Files/WholeNotebooks.h"
#include "Foundation/NoLoopScope.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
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

    ReadResult result{.isRead = true};

    void cell(ScannedCell const& scanned) override
    {
        CellOwner cell = CellOwner::make(notebook, nullptr, CellTypeOfText(part(scanned.content)));
        if (scanned.isDamaged) {
            if (result.remarks.empty()) {
                const std::string_view before = source->text().substr(0, scanned.content.start);
                result.remarks.push_back(
                    CellSyntaxError(part(scanned.content), {.line = 1 + long(CountLines(before))}));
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
        // A style sheet groups the cells, unless another option says that somebody has done it by hand.
        const NoLoopScope untilAllAreSet;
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
};

// Of the comments that belong to the notebook the outline is the last.
std::size_t endOfData(std::string_view text, std::size_t notebookEnd)
{
    constexpr std::string_view CommentEnd = "\n*)\n";
    const std::size_t outline = text.find("(*NotebookFileOutline", notebookEnd);
    const std::size_t end = text.find(CommentEnd, outline);
    return end == text.npos ? notebookEnd : end + CommentEnd.size();
}

// People write comments around notebooks, also around those that have no comment of the program's own.
bool holdsComment(std::string_view around)
{
    return around.find("(*") != around.npos;
}

}

void EmptyNotebook(Notebook& notebook)
{
    DeselectAll(notebook);
    while (Cell* const cell = notebook.cells.last())
        notebook.cells.remove(*cell);
    notebook.setStyleDefinitions(nullptr);
    notebook.setOwnStyle(CellStyleWithNothingSet(GetGlobalCellStyle()));
    notebook.stored = {};
    notebook.changes().contentReplaced();
}

NotebookFile const* FileOfNotebook(Notebook const& notebook)
{
    return dynamic_cast<NotebookFile const*>(notebook.stored.text.get());
}

bool IgnoresFileOutlineCache(CellStyle const* style)
{
    return GetCellStyleKeyword<SafeFileOpen>(style, StyleOption::PrivateNotebookOptionsSafeFileOpen) ==
           SafeFileOpen::IgnoreCache;
}

void ReadScannedNotebook(Notebook& notebook, CountedRef<StoredText> text, std::span<ScannedCell const> cells,
                         ScannedRange options, ContentOriginRef origin)
{
    if (!notebook.cells.isEmpty() || notebook.stored.text)
        EmptyNotebook(notebook);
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

ReadResult ReadNotebookText(Notebook& notebook, CountedRef<StoredText> text, ContentOriginRef origin)
{
    if (!HoldsNotebook(text->text()))
        return {.isNoNotebook = true};
    const std::optional<FileOutlineCache> cache = ReadFileOutlineCache(text->text());
    const bool isIgnored = IgnoresFileOutlineCache(GetGlobalCellStyle());
    const std::size_t start = cache ? cache->start : 0;
    if (!notebook.cells.isEmpty() || notebook.stored.text)
        EmptyNotebook(notebook);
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
    return std::move(maker.result);
}

#include "Notebook/CellCounters.h"

#include "Boxes/EmbeddedCell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlinePlacement.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/InternedStrings.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <utility>

namespace {

using Changes = std::vector<CounterChange>;

// What comes after the others.
void append(Changes& changes, CounterChange const& next)
{
    auto const same = std::ranges::find(changes, next.name, &CounterChange::name);
    if (same == changes.end())
        changes.push_back(next);
    else if (next.isSet)
        *same = next;
    else
        same->value += next.value;
}

void append(Changes& changes, Changes const& next)
{
    for (CounterChange const& change : next)
        append(changes, change);
}

// {name, value, …} or {{name, value}, …}
void appendAssignments(Changes& changes, ExprObject const* list)
{
    if (!list->isList())
        return;
    for (int i = 1; i <= list->length(); ++i) {
        ExprObject const* const element = list->part(i);
        if (element->isListOf(2))
            appendAssignments(changes, element);
        else if (element->text() && i < list->length())
            append(changes, {InternText(element->text()), list->partInteger(++i), true});
    }
}

void appendIncrements(Changes& changes, ExprObject const* names)
{
    if (char const* const only = names->text(); only && names->isString())
        append(changes, {InternText(only), 1, false});
    for (int i = 1; names->isList() && i <= names->length(); ++i)
        if (char const* const name = names->text(i))
            append(changes, {InternText(name), 1, false});
}

// What the style says itself; around a style without one it says all.
void appendOptions(Changes& changes, CellStyle const* style, CellStyle const* around, bool isInline)
{
    const auto value = [=](StyleOption option) {
        ExprObject const* const own = GetCellStyleExpr(style, option);
        return around && own == GetCellStyleExpr(around, option) ? BuiltinSymbol(Symbol::None) : own;
    };
    appendAssignments(
        changes, value(isInline ? StyleOption::InlineCounterAssignments : StyleOption::CounterAssignments));
    appendIncrements(changes,
                     value(isInline ? StyleOption::InlineCounterIncrements : StyleOption::CounterIncrements));
}

void appendOwnOptions(Changes& changes, Cell const& cell)
{
    if (!cell.isInline())
        return appendOptions(changes, cell.style(), nullptr, false);
    CellStyle const* const around = cell.inlinePlacement->style;
    appendOptions(changes, cell.style(), around ? around : cell.notebook().style(), true);
}

Changes changesOf(Cell& cell);

// Styles within a text count in the order in which they stand there, among the cells.
void appendRuns(Changes& changes, Cell const& cell, StyledText const& text, int start, int end)
{
    FormatRuns const& runs = text.runs();
    for (int i = runs.indexAt(start); i < runs.count() && runs[i].start < end; ++i) {
        if (runs[i].start < start)
            continue;
        appendOptions(changes, runs[i].style, cell.style(), true);
        if (EmbeddedCell* const inside = runs[i].object ? runs[i].object->cell() : nullptr)
            append(changes, changesOf(inside->cell()));
    }
}

// A text in the file is read only when it says that something in it counts.
void loadWhatCounts(Cell& cell)
{
    if (cell.type == CellType::Text && cell.unreadText().find("InlineCounter") != std::string_view::npos)
        const CellScope scope(cell);
}

Changes copiedCounters(Cell const& cell)
{
    auto const& copied = cell.notebook().copiedCounters;
    auto const found = copied.empty() ? copied.end() : copied.find(cell.number);
    return found == copied.end() ? Changes() : found->second;
}

Changes changesOf(Cell& cell)
{
    loadWhatCounts(cell);
    Changes changes = copiedCounters(cell);
    appendOwnOptions(changes, cell);
    if (StyledText const* const text = cell.content ? cell.content->styledText() : nullptr)
        appendRuns(changes, cell, *text, 0, text->length());
    else if (cell.content)
        for (Cell* const inside : cell.content->inlineCells())
            append(changes, changesOf(*inside));
    return changes;
}

// Of the cell and all below it in the tree.
Changes const& totalChanges(Cell* cell, std::uint32_t stamp)
{
    static const Changes none;
    if (!cell)
        return none;
    CellNode const& node = cell->node();
    if (node.countersStamp != stamp) {
        Changes all = totalChanges(node.left, stamp);
        append(all, changesOf(*cell));
        append(all, totalChanges(node.right, stamp));
        node.counters = std::move(all);
        node.countersStamp = stamp;
    }
    return node.counters;
}

// From the first cell to this one, with its content or without.
Changes changesUpTo(Cell& cell, bool withContent)
{
    const std::uint32_t stamp = cell.notebook().stylesStamp();
    std::vector<Cell*> way; // those to the left of which the cell does not stand, from the root
    for (Cell *at = &cell, *from = nullptr; at; from = at, at = at->node().up)
        if (at == &cell || at->node().right == from)
            way.push_back(at);
    Changes changes;
    for (std::size_t i = way.size(); i-- > 0;) {
        append(changes, totalChanges(way[i]->node().left, stamp));
        if (i > 0 || withContent)
            append(changes, changesOf(*way[i]));
    }
    if (!withContent) {
        append(changes, copiedCounters(cell));
        appendOwnOptions(changes, cell);
    }
    return changes;
}

// Where the content begins.
Changes changesBeforeContent(Cell& cell)
{
    if (!cell.isInline() || !cell.parentCell)
        return changesUpTo(cell, false);
    Cell& parent = *cell.parentCell;
    CounterWalk* const walk = CounterWalk::in(parent);
    Changes changes = walk ? walk->here() : changesBeforeContent(parent);
    StyledText const* const text = walk || !parent.content ? nullptr : parent.content->styledText();
    if (text)
        appendRuns(changes, parent, *text, 0, parent.content->rangeOfInlineCell(cell).start);
    appendOwnOptions(changes, cell);
    return changes;
}

CounterWalk* innermostWalk = nullptr;

PaperPlace placeOnPaper(Cell const& cell)
{
    NotebookDisplay const* const display = cell.notebook().display;
    return display ? display->placeOnPaper(cell) : PaperPlace();
}

// In a window, pages are what its page breaks divide.
int pageOf(Cell& cell)
{
    Notebook& notebook = cell.notebook();
    const int page = placeOnPaper(cell).page;
    if (page == 0 && !cell.isLinked())
        return 0;
    return (page > 0 ? page - 1 : notebook.cells.pageBreaksBefore(cell)) +
           GetCellStyleInteger(notebook.style(), StyleOption::PrintingStartingPageNumber);
}

int lastPage(Cell& cell)
{
    const PaperPlace place = placeOnPaper(cell);
    Cell* const last = cell.notebook().cells.last();
    return place.page > 0 ? pageOf(cell) + place.pages - place.page : last ? pageOf(*last) : 0;
}

}

CounterWalk::CounterWalk(StyledText const& text) : text(text), around(std::exchange(innermostWalk, this))
{}

CounterWalk::~CounterWalk()
{
    innermostWalk = around;
}

CounterWalk* CounterWalk::in(Cell const& cell)
{
    CounterWalk* walk = innermostWalk;
    while (walk && walk->text.owner.cell != &cell)
        walk = walk->around;
    return walk;
}

std::vector<CounterChange> const& CounterWalk::here()
{
    Cell& cell = *text.owner.cell;
    if (counted < 0)
        changes = changesBeforeContent(cell);
    appendRuns(changes, cell, text, std::max(counted, 0), place);
    counted = place;
    return changes;
}

int CellCounterValue(Cell& cell, std::string_view name)
{
    Cell& outermost = OutermostCell(cell);
    if (name == "Page")
        return pageOf(outermost);
    if (name == "LastPage")
        return lastPage(outermost);
    if (name == "HorizontalPage")
        return std::max(placeOnPaper(outermost).column, 1);
    // What stands at the edge of a page counts with its first cell.
    if (!outermost.isLinked()) {
        Cell* const first = placeOnPaper(outermost).firstCell;
        return first ? CellCounterValue(*first, name) : 0;
    }
    CounterWalk* const walk = CounterWalk::in(cell);
    const Changes changes = walk              ? walk->here()
                            : cell.isInline() ? changesBeforeContent(cell)
                                              : changesUpTo(cell, true);
    auto const found =
        std::ranges::find_if(changes, [&](CounterChange const& change) { return change.name == name; });
    return found == changes.end() ? 0 : found->value;
}

std::vector<std::pair<char const*, int>> CellCounterValues(Cell& cell)
{
    std::vector<std::pair<char const*, int>> values;
    if (Cell& outermost = OutermostCell(cell); outermost.isLinked())
        for (CounterChange const& change : changesUpTo(outermost, true))
            values.emplace_back(change.name, change.value);
    return values;
}

std::vector<CounterChange> CountersBefore(Cell& cell)
{
    Changes counters = cell.node().previous ? changesUpTo(*cell.node().previous, true) : Changes();
    append(counters, copiedCounters(cell));
    for (CounterChange& counter : counters)
        counter.isSet = true;
    return counters;
}

std::vector<char const*> CountersOfStyle(CellStyle const* style)
{
    Changes changes;
    appendOptions(changes, style, nullptr, false);
    std::vector<char const*> names;
    for (CounterChange const& change : changes)
        names.push_back(change.name);
    return names;
}

#include "Notebook/CheckSpelling.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Text/Spelling/Dictionary.h"
#include "Text/Spelling/Letters.h"

#include <utility>

namespace {

struct TextPosition
{
    Cell* cell = nullptr;
    int start = 0;
    bool isCaret = false; // which may stand within a word
};

// What follows a cell inside of another follows it there.
TextPosition behindContentSelection(NotebookSelection const& selection)
{
    const ContentSelection::Range range = selection.content->range();
    TextPosition place = {selection.anchorCell, range.end, range.isCaret()};
    while (place.cell->isInline() && place.cell->parentCell) {
        Cell const& inside = *place.cell;
        place = {inside.parentCell, CellScope(*inside.parentCell).shown().rangeOfInlineCell(inside).end};
    }
    return place;
}

TextPosition behindSelection(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.content)
        return behindContentSelection(selection);
    if (selection.isGap())
        return {selection.cellPart == NotebookSelection::BelowCell ? selection.anchorCell->node().next
                                                                   : selection.anchorCell};
    Cell* const first = FirstSelectedCell(notebook);
    return {first ? first : notebook.cells.first()};
}

int startOfWord(std::u16string_view text, int place)
{
    const auto isLetter = [&](int at) {
        return at >= 0 && at < int(text.size()) && IsLetter(text[std::size_t(at)]);
    };
    while (isLetter(place) && isLetter(place - 1))
        --place;
    return place;
}

std::optional<FoundMisspelling> findIn(TextPosition const& place, SpellingRound& round)
{
    if (!IsSpellingChecked(GetCellSpellingLanguage(place.cell->style())))
        return {};
    const std::u16string text = TextOfCell(*place.cell, TextUse::Spelling);
    const CellScope scope(*place.cell);
    CellStyle const* const style = place.cell->style();
    FoundMisspelling found;
    found.language = GetCellSpellingLanguage(style);
    found.lists = GetSpellingWordLists(style);
    if (!text.empty() && !SpellingDictionary::of(found.language))
        round.unknownLanguage = found.language;
    const std::optional<SpellingFault> fault =
        FindSpellingFault(found.language, text, place.isCaret ? startOfWord(text, place.start) : place.start,
                          GetSpellingOptions(style), found.lists);
    if (!fault)
        return {};
    found.problem = fault->problem;
    found.word = text.substr(std::size_t(fault->start), std::size_t(fault->end - fault->start));
    found.cell = *place.cell;
    found.range = {fault->start, fault->end};
    return found;
}

// Where a word stands twice, both are.
void select(FoundMisspelling& found, SpellingRound& round)
{
    Cell& cell = *found.cell;
    Notebook& notebook = cell.notebook();
    const bool isRepeated = found.problem == TextResource::spellingRepeatedWord;
    CloseAgain(round.opened);
    round.opened = ShowContentOfCell(cell);
    SelectContent(notebook, cell, isRepeated ? found.range.end : found.range.start, found.range.end);
    if (isRepeated)
        DoEditingCommand(notebook, CommandOrOption::SelectPreviousWord, 2);
    if (notebook.selection.content)
        found.range = notebook.selection.content->range();
}

void collect(Cell& cell, std::set<std::u16string>& words)
{
    const std::u16string text = TextOfCell(cell, TextUse::Spelling);
    const CellScope scope(cell);
    CollectMisspellings(text, cell.style(), words);
    for (Cell* const inside : scope.shown().inlineCells())
        collect(*inside, words);
}

}

bool FoundMisspelling::isSelected() const
{
    if (!cell)
        return false;
    NotebookSelection const& selection = cell->notebook().selection;
    if (!selection.content || selection.anchorCell != cell.get())
        return false;
    const ContentSelection::Range selected = selection.content->range();
    return selected.start == range.start && selected.end == range.end;
}

static std::optional<FoundMisspelling> selectNext(TextPosition place, SpellingRound& round)
{
    constexpr std::size_t moment = 100'000, ofCell = 100; // in characters to be read
    std::size_t done = 0;
    for (; place.cell; place = {place.cell->node().next}) {
        if (done > moment) {
            round.next = *place.cell;
            return {};
        }
        done += ofCell + place.cell->unreadText().size();
        const bool isLastCell = round.isFromStart && place.cell == round.cell.get();
        while (std::optional<FoundMisspelling> found = findIn(place, round)) {
            if (isLastCell && found->range.start >= round.place)
                return {};
            place = {place.cell, found->range.end};
            select(*found, round);
            if (found->isSelected())
                return found;
        }
        if (isLastCell)
            return {};
    }
    return {};
}

std::optional<FoundMisspelling> SelectNextMisspelling(Notebook& notebook, SpellingRound& round)
{
    const LiveRef<Cell> next = std::exchange(round.next, nullptr);
    const TextPosition place = next ? TextPosition{next.get()} : behindSelection(notebook);
    if (!std::exchange(round.hasBegun, true)) {
        round.cell = place.cell;
        round.place = place.start;
    }
    std::optional<FoundMisspelling> found = selectNext(place, round);
    if (!found && !round.next && !std::exchange(round.isFromStart, true))
        found = selectNext({notebook.cells.first()}, round);
    if (!found && !round.next)
        CloseAgain(std::exchange(round.opened, {}));
    return found;
}

std::set<std::u16string> ListMisspellings(Notebook& notebook)
{
    std::set<std::u16string> words;
    for (Cell& cell : notebook.cells)
        collect(cell, words);
    return words;
}

// Kernels search notebooks: in what cells hold, and in what they are called.
#include "Cells/CellOperations.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/String.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/SelectionMoves.h"
#include "Kernels/Packets/ShowSelection.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/ReplaceInNotebook.h"
#include "Notebook/View/NotebookView.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"

namespace {

struct Search
{
    ContentQuery query;
    KeywordSet<FindElement> elements = InContents;
    MoveDirection direction = MoveDirection::Next;
};

// A word that is none of them means the first.
FindElement elementNamed(std::string_view word)
{
    return KeywordFromName<FindElement>(WithoutFrontEndContext(word)).value_or(FindElement::CellContents);
}

// A text, Automatic for the user's own, Selection for what is selected, or boxes.
std::u16string takeText(PacketCall& call, Notebook& notebook)
{
    const ExprRef data = call.argument();
    if (data->isString())
        return std::u16string(String(data->text()).view());
    if (data->isSymbol()) {
        const std::string_view word = WithoutFrontEndContext(data->text());
        if (word != "Automatic" && word != "Selection")
            throw NothingThere();
        return word == "Automatic" ? CurrentFind().text : SelectedPlainText(notebook);
    }
    Clipboard boxes;
    if (!boxes.setExpression(data.get()))
        throw PacketError{"A text is expected."};
    return TextOfCell(*boxes.cells().first());
}

// Behind the direction one element may stand, or a list of them.
Search takeSearch(PacketCall& call, Notebook& notebook)
{
    Search search;
    search.query = CurrentQuery();
    search.query.text = takeText(call, notebook);
    search.query.ignoresCase = call.option("IgnoreCase", search.query.ignoresCase);
    if (call.hasArgument() && !call.nextArgument()->isList()) {
        search.direction = call.keyword<MoveDirection>();
    }
    if (call.hasArgument()) {
        const ExprRef elements = call.argument();
        search.elements = {};
        if (elements->isSymbolOrString())
            search.elements = search.elements.with(elementNamed(elements->text()));
        for (int i = 1; elements->isList() && i <= elements->length(); ++i)
            if (char const* const word = elements->text(i))
                search.elements = search.elements.with(elementNamed(word));
    }
    search.query.isForward = search.direction != MoveDirection::Previous;
    return search;
}

// Behind the last cell comes the first.
bool selectNextCell(Notebook& notebook, Search const& search)
{
    const bool isForward = search.query.isForward;
    Cell* cell = isForward ? LastSelectedCell(notebook) : FirstSelectedCell(notebook);
    if (!cell)
        cell = notebook.selection.anchorCell;
    for (int left = notebook.cells.size(); left > 0; --left) {
        cell = !cell ? nullptr : isForward ? cell->node().next : cell->node().previous;
        if (!cell)
            cell = isForward ? notebook.cells.first() : notebook.cells.last();
        if (!IsCellFound(*cell, search.query, search.elements))
            continue;
        OpenGroupsHidingCell(*cell);
        SelectBracket(notebook, *cell);
        return true;
    }
    return false;
}

bool run(Notebook& notebook, Search const& search)
{
    if (search.query.text.empty())
        return false;
    if (search.direction == MoveDirection::All)
        return FindAllInNotebook(notebook, search.query, search.elements);
    return search.elements == InContents ? FindInNotebook(notebook, search.query)
                                         : selectNextCell(notebook, search);
}

// True, Top or anything else for not at all.
void scrollToFound(Notebook& notebook, ExprObject const* wish)
{
    auto* const view = dynamic_cast<NotebookView*>(notebook.display);
    const bool isTop = wish && wish->isSymbol() && WithoutFrontEndContext(wish->text()) == "Top";
    if (isTop && view)
        view->scrollSelectionToTop();
    else if (!wish || wish == BuiltinSymbol(Symbol::True))
        ShowSelectionSoon(notebook);
}

void find(PacketCall& call)
{
    const LiveRef<Notebook> notebook = call.notebook({.opensFiles = true});
    const Search search = takeSearch(call, *notebook);
    FlushPendingOutput(*call.kernel);
    const bool isFound = notebook && run(*notebook, search);
    if (!isFound || !notebook)
        throw NothingThere();
    scrollToFound(*notebook, call.option("AutoScroll"));
    call.reply(MakeFunctionExpr("NotebookSelection", NotebookReference(notebook.get())));
}

void findQuietly(PacketCall& call)
{
    find(call);
    call.answer = nullptr;
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::NotebookFind, findQuietly, 2},
    {PacketCommand::NotebookFindReturnObject, find, 2, true},
};

}

void InitFindPackets()
{
    AddPacketHandlers(Handlers);
}

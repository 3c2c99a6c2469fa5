#include "Kernels/Packets/ObjectReferences.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlinePlacement.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Packets/NotebookArguments.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

namespace {

// Those that a kernel knows, by their own numbers.
struct NumberedCells
{
    std::unordered_map<int, LiveRef<Cell>> cells;
    std::size_t sweepSize = 1024;

    void add(Cell& cell)
    {
        cells.try_emplace(cell.number, cell);
        if (cells.size() < sweepSize)
            return;
        std::erase_if(cells, [](auto const& entry) { return !entry.second; });
        sweepSize = 2 * std::max<std::size_t>(cells.size(), 512);
    }
};

NumberedCells& numberedCells()
{
    static Everlasting<NumberedCells> only;
    return *only;
}

}

ExprRef ObjectReference(NumberedObject const* object)
{
    return object ? MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(object->number))
                  : ExprRef(Symbol::Failed);
}

ExprRef ObjectReference(Cell* cell)
{
    return ObjectReference(cell ? NumberedObjectAt(*cell) : nullptr);
}

ExprRef NumberedCellReference(Cell* cell)
{
    if (!cell)
        return Symbol::Failed;
    numberedCells().add(*cell);
    return MakeFunctionExpr("CellObject", NotebookReference(&cell->notebook()),
                            MakeIntegerExpr(cell->number));
}

static NumberedObject const* findObject(ExprObject const* reference)
{
    if (reference->isAtom() || !reference->head()->isSymbol())
        return nullptr;
    const std::string_view head = WithoutFrontEndContext(reference->head()->text());
    if (head == "NotebookInterfaceObject" && reference->length() >= 1)
        return FindNumberedObject(reference->partInteger(1));
    if (head != "CellObject" || reference->length() != 2)
        return nullptr;
    auto const& cells = numberedCells().cells;
    auto const found = cells.find(reference->partInteger(2));
    Cell* const cell = found == cells.end() ? nullptr : found->second.get();
    return cell ? NumberedObjectAt(*cell) : nullptr;
}

// A cell that shows as text has none.
static bool isAmongShownBoxes(Box const& box, Cell& cell)
{
    const CellScope scope(cell);
    return scope.shown().boxTree() == &BoxRoot(box);
}

// What was deleted lives on for Undo, which makes references to it good again.
static bool isInDocument(NumberedObject const& object)
{
    Box const* box = object.box;
    Cell* cell = object.cell();
    while (cell) {
        if (box && !isAmongShownBoxes(*box, *cell))
            return false;
        if (!cell->isInline())
            return cell->isLinked();
        box = cell->inlinePlacement->box;
        cell = cell->parentCell;
    }
    return !object.box && object.innermost() == object.notebook();
}

// The cells of a notebook that was closed may live on for a while.
NumberedObject const* FindReferredObject(ExprObject const* reference)
{
    NumberedObject const* const object = findObject(reference);
    const bool isThere =
        object && object->notebook() && !object->notebook()->isDisposed() && isInDocument(*object);
    return isThere ? object : nullptr;
}

Cell* FindReferredCell(ExprObject const* reference)
{
    NumberedObject const* const object = FindReferredObject(reference);
    return object && !object->box ? object->cell() : nullptr;
}

#include "Kernels/Packets/ObjectReferences.h"

#include "Cells/CellRecord.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Packets/NotebookArguments.h"
#include "Notebook/Notebook.h"

#include <string_view>
#include <unordered_map>

namespace {

using ReferredCells = std::unordered_map<int, int>; // objects, by the cells' own numbers

int numberOf(cellRecord& cell)
{
    const int number = GetFEObj(&cell.notebook(), &cell)->number;
    Everlasting<ReferredCells>()[cell.number] = number;
    return number;
}

cellRecord* find(int number)
{
    FEObj const* const object = FEObjFromNumber(number);
    return object ? object->cell() : nullptr;
}

}

ExprRef CellReference(cellRecord* cell)
{
    return cell ? MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(numberOf(*cell)))
                : ExprRef(Symbol::Failed);
}

ExprRef NumberedCellReference(cellRecord* cell)
{
    if (!cell)
        return Symbol::Failed;
    numberOf(*cell); // by which it is found again
    return MakeFunctionExpr("CellObject", NotebookReference(&cell->notebook()),
                            MakeIntegerExpr(cell->number));
}

cellRecord* FindReferredCell(ExprObject const* reference)
{
    if (reference->isAtom() || !reference->head()->isSymbol())
        return nullptr;
    const std::string_view head = WithoutFrontEndContext(reference->head()->text());
    if (head == "NotebookInterfaceObject" && reference->length() >= 1)
        return find(reference->partInteger(1));
    if (head != "CellObject" || reference->length() != 2)
        return nullptr;
    auto const& referred = Everlasting<ReferredCells>();
    auto const known = referred.find(reference->partInteger(2));
    return known == referred.end() ? nullptr : find(known->second);
}

#include "Kernels/Packets/ObjectReferences.h"

#include "Cells/CellRecord.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"

#include <string_view>
#include <unordered_map>

namespace {

// The bits between belong to whoever hands a number on.
constexpr int FirstNumber = 49, Step = 16;

struct ReferredCells
{
    std::unordered_map<int, LiveRef<cellRecord>> cells;
    std::unordered_map<int, int> numbers; // by those of the cells
    int next = FirstNumber;
};

}

ExprRef CellReference(cellRecord* cell)
{
    if (!cell)
        return Symbol::Failed;
    auto& referred = Everlasting<ReferredCells>();
    auto const [known, isNew] = referred.numbers.try_emplace(cell->number, referred.next);
    if (isNew) {
        referred.cells.emplace(referred.next, *cell);
        referred.next += Step;
    }
    return MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(known->second));
}

cellRecord* FindReferredCell(ExprObject const* reference)
{
    if (reference->isAtom() || !reference->head()->isSymbol() || reference->length() < 1)
        return nullptr;
    const std::string_view head = reference->head()->text();
    if (head.substr(head.rfind('`') + 1) != "NotebookInterfaceObject")
        return nullptr;
    auto& cells = Everlasting<ReferredCells>().cells;
    auto const found = cells.find(reference->partInteger(1) & ~(Step - 2));
    return found == cells.end() ? nullptr : found->second.get();
}

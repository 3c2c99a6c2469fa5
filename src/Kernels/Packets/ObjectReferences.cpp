#include "Kernels/Packets/ObjectReferences.h"

#include "Cells/CellRecord.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Packets/NotebookArguments.h"
#include "Notebook/Notebook.h"

#include <string_view>
#include <unordered_map>

namespace {

// The bits between belong to whoever hands a number on.
constexpr int FirstNumber = 49, Step = 16;

struct ReferredCells
{
    std::unordered_map<int, LiveRef<cellRecord>> byNumber; // that the kernel has been given
    std::unordered_map<int, int> numbers;                  // by those of the cells
    int next = FirstNumber;
};

int numberOf(cellRecord& cell)
{
    auto& referred = Everlasting<ReferredCells>();
    auto const [known, isNew] = referred.numbers.try_emplace(cell.number, referred.next);
    if (isNew) {
        referred.byNumber.emplace(referred.next, cell);
        referred.next += Step;
    }
    return known->second;
}

cellRecord* find(int number)
{
    auto& cells = Everlasting<ReferredCells>().byNumber;
    auto const found = cells.find(number);
    return found == cells.end() ? nullptr : found->second.get();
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
        return find(reference->partInteger(1) & ~(Step - 2));
    if (head != "CellObject" || reference->length() != 2)
        return nullptr;
    auto const& numbers = Everlasting<ReferredCells>().numbers;
    auto const known = numbers.find(reference->partInteger(2));
    return known == numbers.end() ? nullptr : find(known->second);
}

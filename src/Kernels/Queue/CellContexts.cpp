#include "Kernels/Queue/CellContexts.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Kernel.h"
#include "Notebook/CellGroups.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>
#include <unordered_map>

namespace {

constexpr std::string_view GlobalContext = "Global`";
constexpr std::string_view ContextSymbol = "$CellContext";

// Equal names have equal numbers for as long as the program runs.
int numberOfStyle(char const* internedName)
{
    static Everlasting<std::unordered_map<char const*, int>> only;
    auto& numbers = *only;
    return numbers.try_emplace(internedName, int(numbers.size()) + 1).first->second;
}

std::string ofCell(Cell const& cell)
{
    return "Cell$$" + std::to_string(cell.number) + '`';
}

// Groups of input share a context, not whole sections.
Cell* headOfInputGroup(Cell& cell)
{
    Cell* head = nullptr;
    for (Cell* around = &cell; around; around = around->parentCell) {
        const GroupingRule rule = GetCellStyleGrouping(around->style(), StyleOption::CellGroupingRules).rule;
        if (rule < GroupingRule::InputGrouping || rule > GroupingRule::GraphicsGrouping)
            break;
        head = around;
    }
    return head;
}

}

std::string CellContextName(LivePlace const& place)
{
    Cell* const cell = place.cell ? &OutermostCell(*place.cell) : nullptr;
    if (!cell && !place.notebook)
        return std::string(GlobalContext);
    Notebook& notebook = cell ? cell->notebook() : *place.notebook;
    CellStyle const* const style = cell ? cell->style() : notebook.style();
    char const* const asked = GetCellStyleString(style, StyleOption::CellContext);
    const std::string_view kind = asked ? asked : GlobalContext;

    const std::string ofNotebook = "Notebook$$" + std::to_string(notebook.number);
    if (cell && kind == "Cell")
        return ofCell(*cell);
    if (cell && kind == "CellGroup")
        if (Cell const* const head = headOfInputGroup(*cell))
            return ofCell(*head);
    if (cell && kind == "Style")
        return ofNotebook + '$' + std::to_string(numberOfStyle(cell->styleName)) + '`';
    if (kind == "Notebook" || kind == "Cell" || kind == "CellGroup" || kind == "Style")
        return ofNotebook + '`';
    return std::string(kind);
}

CellContextScope::CellContextScope(SYLink* link, LivePlace const& place) : link(link)
{
    std::string context = CellContextName(place);
    if (context.ends_with('`'))
        context.pop_back();
    SYSetSymbolReplacement(link, ContextSymbol.data(), int(ContextSymbol.size()), context.data(),
                           int(context.size()));
}

CellContextScope::~CellContextScope()
{
    SYClearAllSymbolReplacements(link);
}

ExprRef SwitchCellContext(Kernel& kernel, std::string const& context)
{
    const std::string present = std::exchange(kernel.cellContext, context);
    if (context == present)
        return nullptr;
    return MakeFunctionExpr("FrontEnd`Private`SwitchCellContext", MakeStringExpr(present),
                            MakeStringExpr(context));
}

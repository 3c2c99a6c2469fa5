#include "Cells/ModuleVariables.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Controls/DynamicModuleBox.h"

#include <algorithm>

namespace {

template <class Visit>
void visitModules(Cell& cell, Visit const& visit)
{
    const CellScope scope(cell);
    FindInTree(scope.shown().boxTree(), [&](Box& box) {
        if (box.is(BoxTypeNumber::DynamicModuleBox))
            visit(static_cast<DynamicModuleBox&>(box));
        return false;
    });
    for (Cell* const inside : scope.shown().inlineCells())
        visitModules(*inside, visit);
}

}

ModuleVariables::ModuleVariables(Cell& cell)
{
    visitModules(cell, [this](DynamicModuleBox& module) {
        Module& kept = modules.emplace_back(Module{module.originalNumber(), {}});
        for (DynamicModuleBox::Variable const& variable : module.variables())
            kept.values.push_back(variable.value);
    });
}

void ModuleVariables::giveTo(Cell& cell)
{
    if (modules.empty())
        return;
    visitModules(cell, [this](DynamicModuleBox& module) {
        const std::span<DynamicModuleBox::Variable> variables = module.variables();
        const auto same = std::ranges::find(modules, module.originalNumber(), &Module::original);
        if (same == modules.end() || same->values.size() != variables.size())
            return;
        for (std::size_t i = 0; i < variables.size(); ++i)
            module.setVariable(variables[i], same->values[i].get());
        modules.erase(same); // the next copy has values of its own
    });
}

// What the variables of dynamic content in a cell are set to. Undo exchanges the content, but what was set
// meanwhile stays.
#pragma once

#include "Expressions/ExprObject.h"

#include <vector>

struct Cell;

class ModuleVariables
{
public:
    explicit ModuleVariables(Cell& cell);
    void giveTo(Cell& cell);

private:
    struct Module
    {
        int original;
        std::vector<ExprRef> values;
    };
    std::vector<Module> modules;
};

// What the variables of dynamic content in a cell are set to. Undo exchanges the content, but what was set
// meanwhile stays.
#pragma once

#include "Expressions/ExprObject.h"

#include <vector>

struct cellRecord;

class ModuleVariables
{
public:
    explicit ModuleVariables(cellRecord& cell);
    void giveTo(cellRecord& cell);

private:
    struct Module
    {
        int original;
        std::vector<ExprRef> values;
    };
    std::vector<Module> modules;
};

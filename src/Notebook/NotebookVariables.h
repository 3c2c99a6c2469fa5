// Variables that all dynamic content of a notebook shares, and their values: the options NotebookVariables
// and ValuesData.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandNumbers.h"

#include <memory>

class DynamicModuleBox;

class NotebookVariables
{
public:
    NotebookVariables();
    ~NotebookVariables();

    static constexpr CommandOrOption Options[] = {CommandOrOption::NotebookVariables,
                                                  CommandOrOption::ValuesData};
    // None and null take it away.
    void setOption(CommandOrOption option, ExprObject const* value);
    // As it is now; null when there is nothing to write.
    ExprRef option(CommandOrOption option) const;

    // Null while the notebook has none.
    DynamicModuleBox* module() const { return made.get(); }

private:
    std::unique_ptr<DynamicModuleBox> made;
};

#include "Notebook/NotebookVariables.h"

#include "Controls/DynamicModuleBox.h"
#include "Options/CommandNumbers.h"

NotebookVariables::NotebookVariables() = default;
NotebookVariables::~NotebookVariables() = default;

void NotebookVariables::setOption(CommandOrOption option, ExprObject const* value)
{
    const ExprRef given = value && value->isList() ? value : nullptr;
    if (option == CommandOrOption::ValuesData && made)
        made->setKeptValues(given.get());
    else if (option == CommandOrOption::ValuesData)
        made = given ? DynamicModuleBox::forNotebook(nullptr, given.get()) : nullptr;
    else
        made = given ? DynamicModuleBox::forNotebook(given.get(),
                                                     this->option(CommandOrOption::ValuesData).get())
                     : nullptr;
}

ExprRef NotebookVariables::option(CommandOrOption option) const
{
    if (!made)
        return nullptr;
    const ExprRef list =
        option == CommandOrOption::ValuesData ? ExprRef(made->keptValues()) : made->variablesAsNamed();
    return list && list->isList() && list->length() > 0 ? list : nullptr;
}

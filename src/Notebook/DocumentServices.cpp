// What options and styles ask of the document.
#include "Cells/Cell.h"
#include "Cells/ServicesForBoxes.h"
#include "Controls/DynamicServices.h"
#include "Export/PrintNotebook.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookValues.h"
#include "Notebook/NotebookVariables.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/NotebookStyles.h"
#include "Options/Styles/StyleRules.h"

namespace {

class DocumentStyles final : public StyledNotebooks
{
public:
    StyleSheet* styleSheet(Notebook* notebook) const override
    {
        return notebook ? notebook->styleSheet() : nullptr;
    }
    char const* styleEnvironment(Notebook* notebook) const override
    {
        return notebook ? notebook->styleEnvironment() : nullptr;
    }
    CellStyle* notebookStyle(Notebook* notebook) const override
    {
        return notebook ? notebook->style() : nullptr;
    }
    std::vector<char const*> furtherStyleNames(Cell* cell) const override
    {
        std::vector<char const*> names;
        if (!CellStyleSetsOption(cell->ownStyle(), StyleOption::StyleNames))
            return names;
        ExprObject const* const value = GetCellStyleExpr(cell->ownStyle(), StyleOption::StyleNames);
        for (int i = 1; value->isList() && i <= value->length(); ++i)
            if (char const* const name = value->text(i))
                names.push_back(InternText(name));
        return names;
    }

    SheetStyles const named{*this};
};

class DocumentProperties final : public PropertyReceiver
{
    bool setCellProperty(Notebook*, Cell* cell, CommandOrOption property,
                         ExprObject const* value) const override;
    bool setNotebookProperty(Notebook* notebook, CommandOrOption property,
                             ExprObject const* value) const override
    {
        const bool isVariables =
            std::ranges::find(NotebookVariables::Options, property) != std::end(NotebookVariables::Options);
        if (property == CommandOrOption::StyleDefinitions)
            notebook->setStyleDefinitions(value);
        else if (isVariables)
            notebook->variables().setOption(property, value);
        return property == CommandOrOption::StyleDefinitions ||
               property == CommandOrOption::FrontEndVersion || isVariables;
    }
};

std::vector<std::string> tagsOf(ExprObject const& value)
{
    std::vector<std::string> tags;
    if (char const* const only = value.text())
        tags.push_back(only);
    for (int i = 1; value.isList() && i <= value.length(); ++i)
        if (char const* const tag = value.text(i))
            tags.push_back(tag);
    return tags;
}

// As far as a number can be written back exactly.
std::int64_t numberOf(ExprObject const& value)
{
    constexpr double most = 9007199254740992;
    const double number = value.realValue();
    return number > 0 && number <= most ? std::int64_t(number) : 0;
}

bool DocumentProperties::setCellProperty(Notebook*, Cell* cell, CommandOrOption property,
                                         ExprObject const* value) const
{
    switch (property) {
    case CommandOrOption::CellLabel:
        cell->label = value->isString() ? ExprToUnicode(value).view() : std::u16string_view();
        break;
    case CommandOrOption::CellTags:
        cell->tags = tagsOf(*value);
        break;
    case CommandOrOption::CellID:
        cell->cellID = numberOf(*value);
        break;
    default:
        return false;
    }
    return true;
}

}

void InitDocuments()
{
    ConnectBoxesToCells();
    static Everlasting<DynamicServices> dynamicServices;
    SetFrontEndServices(&*dynamicServices);
    static Everlasting<DocumentStyles> documentStyles;
    SetNamedStyles(&documentStyles->named);
    InitStyleSheetFiles();
    static Everlasting<DocumentProperties> documentProperties;
    SetPropertyReceiver(&*documentProperties);
    RegisterNotebookValues();
    InitNotebookCommands();
    InitDocumentCommands();
    InitPrintCommands();
}

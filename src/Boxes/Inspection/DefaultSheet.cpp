#include "Boxes/Inspection/DefaultSheet.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CellServices.h"
#include "Drawing/Fonts/FontTables.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/NotebookStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/ResourceMessageServices.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"

#include <string_view>
#include <vector>

namespace {

using namespace std::string_view_literals;

char const* nameOrAll(ExprObject const* name)
{
    char const* const text = name ? name->text() : nullptr;
    return text && text != "All"sv ? InternCString(text) : nullptr;
}

// Cell[StyleData[name, environment], option -> value, …]
StyleDefinition readDefinition(ExprObject const& cell)
{
    std::vector<ExprObject const*> rules;
    for (int i = 2; i <= cell.length(); ++i)
        rules.push_back(cell.part(i));
    return {nameOrAll(cell.part(1, 1)), nameOrAll(cell.part(1, 2)),
            ReadCellStyleFromExprs(rules, GetBaseCellStyle())};
}

class DefaultSheet : public StyledNotebooks, public CellServices
{
public:
    DefaultSheet() : styles(*this)
    {
        const std::string text = GetTextResource(TextResource::builtInStyleDefinitions).value_or("");
        const ExprRef notebook = ParseStringToExpr(text);
        std::vector<StyleDefinition> definitions;
        ExprObject const* const cells = notebook ? notebook->part(1) : nullptr;
        for (int i = 1; cells && i <= cells->length(); ++i)
            definitions.push_back(readDefinition(*cells->part(i)));
        sheet.setDefinitions(std::move(definitions));
    }

    StyleSheet* styleSheet(MacWindow*, Notebook*) const override { return &sheet; }
    sCellStyle* namedStyle(char const* name) const override { return sheet.namedValues(name, nullptr); }

    SheetStyles const styles;
    ResourceMessageServices const messages; // boxes keep those about themselves

private:
    mutable StyleSheet sheet;
};

DefaultSheet& defaultSheet()
{
    return Everlasting<DefaultSheet>();
}

sCellStyle* laidOver(sCellStyle* style, char const* name)
{
    return CombineCellStyles(nullptr, style, defaultSheet().namedStyle(name), nullptr,
                             StyleCombination::BothValues, true);
}

}

bool LoadForFormulas(std::string const& resources)
{
    InitCellStyles();
    if (!InitStartupDirectories({}) || !LoadTextResourceIndex({{resources}}, true) || !InitFontTables())
        return false;
    InitBoxModule();
    UseDefaultSheet();
    return true;
}

void UseDefaultSheet()
{
    SetNamedStyles(&defaultSheet().styles);
    SetCellServices(&defaultSheet());
    SetMessageServices(&defaultSheet().messages);
}

sCellStyle* DefaultSheetStyle(char const* cell, char const* form)
{
    return laidOver(laidOver(laidOver(RootCellStyle(), "Notebook"), cell), form);
}

#include "Options/Styles/SheetDefinitions.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <string_view>

namespace {

using namespace std::string_view_literals;

char const* nameOrAll(ExprObject const* name)
{
    char const* const text = name ? name->text() : nullptr;
    return text && text != "All"sv ? InternText(text) : nullptr;
}

StyleDefinition readDefinition(ExprObject const& cell, ExprObject const& data, SheetPlaces const& places)
{
    ExprObject const* const first = data.part(1);
    if (first && first->isRule()) {
        StyleDefinition reference;
        const std::string sheet = NamedStyleSheet(first->part(2));
        reference.reference = sheet.empty() ? nullptr : OpenStyleSheetOfDocument(sheet, places);
        return reference;
    }
    std::vector<ExprObject const*> rules;
    for (int i = 2; i <= cell.length(); ++i)
        rules.push_back(cell.part(i));
    return {nameOrAll(first), nameOrAll(data.part(2)), ReadCellStyleFromExprs(rules, GetBaseCellStyle())};
}

void readCells(ExprObject const* cells, SheetPlaces const& places, std::vector<StyleDefinition>& definitions)
{
    for (int i = 1; cells && i <= cells->length(); ++i) {
        ExprObject const* const cell = cells->part(i);
        ExprObject const* const data = cell->isCallOf("Cell") ? cell->part(1) : nullptr;
        if (!data)
            continue;
        if (data->isCallOf("CellGroupData"))
            readCells(data->part(1), places, definitions);
        else if (data->isCallOf("StyleData"))
            definitions.push_back(readDefinition(*cell, *data, places));
        else if (data->isCallOf("RawData", 1) && data->text(1)) // it shows as its expression
            readCells(MakeListExpr(ParseStringToExpr(data->text(1), TextEncoding::LinkText)).get(), places,
                      definitions);
    }
}

}

std::string NamedStyleSheet(ExprObject const* definitions)
{
    return FileNameExprToPath(definitions);
}

StyleSheet* OpenStyleSheetOfDocument(std::string_view name, SheetPlaces const& places)
{
    const bool isFollowed = places.isAnywhere || !IsAbsoluteFileName(name);
    const std::string sheet = isFollowed ? std::string(name) : SplitPath(name).name;
    const std::string path = IsAbsoluteFileName(sheet) ? sheet : AppendPathComponent(places.folder, sheet);
    if (places.isForCopy && PathsOfMissingStyleSheets().contains(path))
        return OpenStyleSheet(
            NamedStyleSheet(GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultStyleDefinitions)));
    return OpenStyleSheet(sheet, places.folder);
}

std::vector<StyleDefinition> ReadStyleDefinitions(ExprObject const* notebook, SheetPlaces const& places)
{
    std::vector<StyleDefinition> definitions;
    if (notebook)
        readCells(notebook->part(1), places, definitions);
    return definitions;
}

StyleSheet& BuiltInStyleSheet()
{
    struct Sheet : StyleSheet
    {
        Sheet()
        {
            const std::string text = GetTextResource(TextResource::builtInStyleDefinitions).value_or("");
            setDefinitions(ReadStyleDefinitions(ParseStringToExpr(text).get()));
        }
    };
    static Everlasting<Sheet> only;
    return *only;
}

#include "Options/Styles/NotebookStyles.h"

#include "Foundation/InternedStrings.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

// A style of its own: the values over another style, and set bits for them alone.
sCellStyle* standOn(sCellStyle* below, sCellStyle* values)
{
    return CombineCellStyles(nullptr, below, values, nullptr, StyleCombination::OverlayValues, false);
}

}

bool SheetStyles::areForDarkPages(Notebook* notebook) const
{
    char const* const environment = notebooks.styleEnvironment(notebook);
    return environment && environment == std::string_view("Dark");
}

char const* SheetStyles::environmentOf(Notebook* notebook) const
{
    return LightStylesScope::isActive() && areForDarkPages(notebook) ? "Working"
                                                                     : notebooks.styleEnvironment(notebook);
}

sCellStyle* SheetStyles::valuesOf(NamedStyleRequest const& request, char const* name) const
{
    StyleSheet* const sheet = notebooks.styleSheet(request.place.notebook);
    if (!sheet)
        return nullptr;
    return sheet->namedValues(name, request.useEnvironment ? environmentOf(request.place.notebook) : nullptr);
}

sCellStyle* SheetStyles::specialStyle(NamedStyleRequest const& request) const
{
    const std::string_view name = request.name;
    if (name == "GlobalRoot")
        return RootCellStyle();
    if (name == "SessionRoot")
        return GetSessionCellStyle();
    if (name == "GlobalPreferences")
        return GetGlobalCellStyle();
    if (name == "NotebookDefault")
        return notebooks.notebookStyle(request.place.notebook);
    if (name != "Notebook")
        return nullptr;
    sCellStyle* const values = valuesOf(request, request.name);
    return values ? standOn(GetGlobalCellStyle(), values) : GetGlobalCellStyle();
}

sCellStyle* SheetStyles::getNamedCellStyle(NamedStyleRequest const& request) const
{
    if (!request.name || std::string_view(request.name) == "InheritFromParent")
        return nullptr;
    if (sCellStyle* const special = specialStyle(request))
        return special;
    sCellStyle* values = valuesOf(request, request.name);
    if (!values)
        return nullptr;
    if (request.withFurtherNames && request.place.cell)
        for (char const* const name : notebooks.furtherStyleNames(request.place.cell))
            if (sCellStyle* const further = valuesOf(request, name))
                values =
                    CombineCellStyles(nullptr, values, further, nullptr, StyleCombination::BothValues, false);
    sCellStyle* const notebookStyle =
        request.inherit ? notebooks.notebookStyle(request.place.notebook) : nullptr;
    return standOn(notebookStyle ? notebookStyle : GetBaseCellStyle(), values);
}

std::uint64_t SheetStyles::definitionsFor(Notebook* notebook) const
{
    StyleSheet* const sheet = notebooks.styleSheet(notebook);
    return sheet ? sheet->stampFor(environmentOf(notebook)) : 0;
}

namespace {

CellStyleCommand listingOption(StyleMenu menu)
{
    switch (menu) {
    case StyleMenu::Buttons:
        return CellStyleCommand::ButtonStyleMenuListing;
    case StyleMenu::Counters:
        return CellStyleCommand::CounterStyleMenuListing;
    default:
        return CellStyleCommand::StyleMenuListing;
    }
}

}

// In plain words where the name is none.
static char const* titleOfStyle(char const* name)
{
    std::string const* const title = AreTextResourcesLoaded() ? GetResourceMapString(name) : nullptr;
    return title ? InternCString(title->c_str()) : name;
}

std::vector<StyleMenuEntry> ListSheetStyles(StyleSheet& sheet, char const* environment, StyleMenu menu)
{
    std::vector<StyleMenuEntry> entries;
    for (char const* const name : sheet.styleNames()) {
        sCellStyle const* const style = sheet.namedValues(name, environment);
        char const* const listing = style ? GetCellStyleString(style, listingOption(menu)) : nullptr;
        if (!listing)
            continue;
        entries.push_back({name, std::string_view(listing) == "Automatic" ? titleOfStyle(name) : listing,
                           GetCellStyleString(style, CellStyleCommand::MenuCommandKey),
                           GetCellStyleInteger(style, CellStyleCommand::MenuPosition)});
    }
    std::ranges::stable_sort(entries, {}, &StyleMenuEntry::position);
    return entries;
}

#include "Options/Styles/NotebookStyles.h"

#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

constexpr char const* EveryStyle = nullptr; // among the names of definitions

// A style of its own: the values over another style, and set bits for them alone.
CellStyle* standOn(CellStyle* below, CellStyle* values)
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

CellStyle* SheetStyles::valuesOf(NamedStyleRequest const& request, char const* name) const
{
    StyleSheet* const sheet = notebooks.styleSheet(request.place.notebook);
    if (!sheet)
        return nullptr;
    return sheet->namedValues(name, request.useEnvironment ? environmentOf(request.place.notebook) : nullptr);
}

double SheetStyles::sizeOf(Notebook* notebook) const
{
    CellStyle const* const style = notebooks.notebookStyle(notebook);
    return style ? style->font->magnification : 1;
}

// What a style says of its size is multiplied by the notebook's.
CellStyle* SheetStyles::shownValuesOf(NamedStyleRequest const& request, char const* name) const
{
    CellStyle* const values = valuesOf(request, name);
    if (!values || !CellStyleSetsOption(values, CommandOrOption::Magnification) ||
        CellStyleOptionValue(values, CommandOrOption::Magnification)->isRelative())
        return values;
    const double factor = sizeOf(request.place.notebook);
    return factor == 1
               ? values
               : CellStyleWithFont(values,
                                   SetFontMagnification(values->font, values->font->magnification * factor));
}

// The size of all styles is that of their cells. That of the notebook is what the user makes it.
CellStyle* SheetStyles::styleOfNotebooks(NamedStyleRequest const& request) const
{
    constexpr CommandOrOption size = CommandOrOption::Magnification;
    CellStyle* values = valuesOf(request, request.name);
    if (!values)
        return GetGlobalCellStyle();
    CellStyle const* const ofAll = valuesOf(request, EveryStyle);
    if (ofAll && CellStyleSetsOption(ofAll, size) &&
        CellStyleOptionValue(ofAll, size) == CellStyleOptionValue(values, size))
        values = MarkCellStyleOption(values, size, false);
    return standOn(GetGlobalCellStyle(), values);
}

CellStyle* SheetStyles::specialStyle(NamedStyleRequest const& request) const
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
    return name == "Notebook" ? styleOfNotebooks(request) : nullptr;
}

CellStyle* SheetStyles::getNamedCellStyle(NamedStyleRequest const& request) const
{
    if (!request.name || std::string_view(request.name) == "InheritFromParent")
        return nullptr;
    if (CellStyle* const special = specialStyle(request))
        return special;
    CellStyle* values = shownValuesOf(request, request.name);
    if (!values && request.withFurtherNames)
        values = shownValuesOf(request, EveryStyle);
    if (!values)
        return nullptr;
    if (request.withFurtherNames && request.place.cell)
        for (char const* const name : notebooks.furtherStyleNames(request.place.cell))
            if (CellStyle* const further = shownValuesOf(request, name))
                values =
                    CombineCellStyles(nullptr, values, further, nullptr, StyleCombination::BothValues, false);
    CellStyle* const notebookStyle =
        request.inherit ? notebooks.notebookStyle(request.place.notebook) : nullptr;
    return standOn(notebookStyle ? notebookStyle : GetBaseCellStyle(), values);
}

std::uint64_t SheetStyles::definitionsFor(Notebook* notebook) const
{
    StyleSheet* const sheet = notebooks.styleSheet(notebook);
    if (!sheet)
        return 0;
    constexpr int placesOfSize = 20; // in thousandths
    return sheet->stampFor(environmentOf(notebook)) << placesOfSize | std::uint64_t(1000 * sizeOf(notebook));
}

namespace {

StyleOption listingOption(StyleMenu menu)
{
    switch (menu) {
    case StyleMenu::Buttons:
        return StyleOption::ButtonStyleMenuListing;
    case StyleMenu::Counters:
        return StyleOption::CounterStyleMenuListing;
    default:
        return StyleOption::StyleMenuListing;
    }
}

}

// In plain words where the name is none.
static char const* titleOfStyle(char const* name)
{
    std::string const* const title = AreTextResourcesLoaded() ? GetResourceMapString(name) : nullptr;
    return title ? InternText(title->c_str()) : name;
}

std::vector<StyleMenuEntry> ListSheetStyles(StyleSheet& sheet, char const* environment, StyleMenu menu)
{
    std::vector<StyleMenuEntry> entries;
    for (char const* const name : sheet.styleNames()) {
        CellStyle const* const style = sheet.namedValues(name, environment);
        char const* const listing = style ? GetCellStyleString(style, listingOption(menu)) : nullptr;
        if (!listing)
            continue;
        entries.push_back({name, std::string_view(listing) == "Automatic" ? titleOfStyle(name) : listing,
                           GetCellStyleString(style, StyleOption::MenuCommandKey),
                           GetCellStyleInteger(style, StyleOption::MenuPosition)});
    }
    std::ranges::stable_sort(entries, {}, &StyleMenuEntry::position);
    return entries;
}

// Named styles as notebooks and their cells see them.
#pragma once

#include "Options/Styles/StyleSheet.h"
#include "Options/Values/OptionStyles.h"

// What a notebook says about its styles.
class StyledNotebooks
{
public:
    virtual ~StyledNotebooks() = default;

    // Null for notebooks without one.
    virtual StyleSheet* styleSheet(Notebook*) const { return nullptr; }
    // "Working", "Printout" and the like; null for none.
    virtual char const* styleEnvironment(Notebook*) const { return nullptr; }
    // The notebook's resolved style.
    virtual CellStyle* notebookStyle(Notebook*) const { return nullptr; }
    // The names after the first in the cell's StyleNames.
    virtual std::vector<char const*> furtherStyleNames(Cell*) const { return {}; }
};

// Answers by the sheets of these notebooks, and knows the names of the styles below all sheets.
class SheetStyles : public NamedStyles
{
public:
    explicit SheetStyles(StyledNotebooks const& notebooks) : notebooks(notebooks) {}

    CellStyle* getNamedCellStyle(NamedStyleRequest const& request) const override;
    std::uint64_t definitionsFor(Notebook* notebook) const override;
    bool areForDarkPages(Notebook* notebook) const override;

private:
    char const* environmentOf(Notebook* notebook) const;
    double sizeOf(Notebook* notebook) const;
    CellStyle* specialStyle(NamedStyleRequest const& request) const;
    CellStyle* styleOfNotebooks(NamedStyleRequest const& request) const;
    CellStyle* valuesOf(NamedStyleRequest const& request, char const* name) const;
    CellStyle* shownValuesOf(NamedStyleRequest const& request, char const* name) const;

    StyledNotebooks const& notebooks;
};

// The choices of menus.
enum class StyleMenu
{
    Styles,
    Buttons,
    Counters
};
struct StyleMenuEntry
{
    char const* name = nullptr;  // interned
    char const* title = nullptr; // what the menu shows
    char const* key = nullptr;   // its key equivalent, or null
    int position = 0;
};
// By their positions, equal ones in the order of the definitions.
std::vector<StyleMenuEntry> ListSheetStyles(StyleSheet& sheet, char const* environment, StyleMenu menu);

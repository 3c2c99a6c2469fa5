// The definition of a style, as cells of style sheets hold it: StyleData["name"], StyleData["name",
// "environment"], StyleData[All, "environment"], or StyleData[StyleDefinitions -> "sheet"] for all that
// another sheet defines. What the style sets are the cell's own options, and the cell shows them on the
// style's name.
#pragma once

#include "Cells/ExpressionContent.h"

class StyleDataContent final : public ExpressionContent
{
public:
    static std::unique_ptr<CellContent> read(Cell& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(Cell& cell);

    CellType type() const override { return CellType::StyleData; }
    char const* formatName() const override;
    std::unique_ptr<CellContent> duplicate(Cell& target) const override;

    // Interned; null for every style, and for a reference to another sheet.
    char const* definedName() const;

private:
    using ExpressionContent::ExpressionContent;
};

// The style that a cell defines; null for every other cell, and while its content is only stored.
char const* StyleDefinedByCell(Cell const& cell);

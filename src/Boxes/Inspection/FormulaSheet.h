// A page of formulas without a notebook: what tests lay out and compare, and what the program
// quorvelline-boxes shows.
//
//     = Fractions
//     @ cell Output form TraditionalForm width 300 options FontSize -> 20
//
//     FractionBox["a", RowBox[{"b", "+", "c"}]]
//
//     f(x) + \!\(a\/b\)
//
// Empty lines divide formulas. One that begins with the name of a box is a box expression, everything else is
// text as it is typed. A line with "=" is a heading. A line with "@" says how all that follows is laid out;
// what it does not name goes back to usual: cells of the style Output, StandardForm, no limit to the width.
#pragma once

#include "Boxes/Box.h"

#include <string>
#include <string_view>
#include <vector>

class Graphics;

struct SheetFormula
{
    std::string source; // a heading when there is no box
    BoxSlot box;        // laid out
    Point place;        // of its baseline's left end on the page
};

class FormulaSheet
{
public:
    // Needs the default sheet (Boxes/Inspection/DefaultSheet.h).
    explicit FormulaSheet(std::string_view text);

    std::vector<SheetFormula> const& formulas() const { return items; }
    // Each source with the boxes that it became, and what is wrong with them.
    std::string dump() const;

    Rect page() const { return {0, 0, pageWidth, pageHeight}; }
    void draw(Graphics& graphics) const;
    // As its ending says: .png, .pdf, .svg, or .txt for the drawing calls. False when it cannot be written.
    bool drawToFile(std::string const& path) const;

private:
    void placeItems();

    std::vector<SheetFormula> items;
    FixCoord pageWidth = 0, pageHeight = 0;
};

// One formula as above, not laid out. Text that is no expression becomes an error box.
BoxSlot ReadFormula(std::string_view source, CellStyle* style);

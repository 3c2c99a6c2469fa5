// How a text as a whole is set: what its cell's styles say about paragraphs and lines.
#pragma once

#include "Foundation/Geometry.h"
#include "Options/TypedColor.h"

#include <vector>

struct CellStyle;

// What the text shows for special characters; `ShowSpecialCharacters`.
enum class SpecialCharacters
{
    ByName = 0, // \[Alpha]
    AsCharacters = 1,
    AsWritten = 2 // nothing is converted but names between two presses of Esc
};

struct TextSettings
{
    // Of paragraphs: indent, the space between them, hyphens; null is the base style.
    CellStyle* style = nullptr;

    FixCoord width = UnboundedWidth;
    bool wraps = true;
    // The room in which lines are aligned, where it is not the width: an inline cell's own.
    FixCoord alignmentWidth = 0;

    double alignment = -1;    // from -1, left, to 1, right
    double justification = 0; // how much of a line's free width goes between its words, from 0 to 1

    // Distances between tab stops in widths of an m; the last one repeats. Without any, tabs have no width.
    std::vector<double> tabSpacings;

    // Of the cell: runs with another background paint their own.
    TypedColor background;

    SpecialCharacters specialCharacters = SpecialCharacters::AsWritten;
    bool indentsNewLines = false; // like the line before

    friend bool operator==(TextSettings const&, TextSettings const&) = default;
};

// What the options of a cell's resolved style say; width and background are left to the caller.
TextSettings GetTextSettings(CellStyle* style);

// What a cell inside of another one knows of its place there, and the small cells around a cell.
#pragma once

#include "Cells/Cell.h"
#include "Expressions/ExprObject.h"
#include "Foundation/Transform2D.h"

#include <array>
#include <optional>
#include <string>

class Box;

struct InlinePlacement
{
    CellStyle* style = nullptr; // that it inherits: of the box or text around it
    Box* box = nullptr;         // that shows it, when boxes do
    Point place;                // of its top left corner in a text around it, as it was drawn last
    FixCoord formatWidth = UnboundedWidth;
    bool isDeletable = true;
    int notebook = 0;        // its number: it may be closed before the last copy of what was in it goes
    std::u16string words;    // of a text, where a key has made the formula of them
    bool takesWords = false; // that are typed at its end, until its key or the caret leaves it
    std::optional<std::u16string> marksBehind; // that the text got of it when what was typed next ended it
};

struct AttachedCells
{
    enum Place
    {
        LeftLabel,
        RightLabel,
        BottomLabel,
        TopLabel,
        Dingbat,
        Count
    };
    std::array<CellOwner, Count> cells;
    std::array<ExprRef, Count> values; // of the options that they were made of
    // In the cell's coordinates.
    std::array<Rect, Count> rects = {};
};

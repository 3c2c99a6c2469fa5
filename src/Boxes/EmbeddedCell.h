// A cell inside of boxes or text, as they see it: something that is laid out, drawn, clicked at and written.
// Who shows it owns it. MakeEmbeddedCell (Cells/InlineCell.h) makes one of a cell.
#pragma once

#include "Foundation/Geometry.h"
#include "Options/Place.h"

#include <memory>
#include <string>

class Box;
class Graphics;
class SYLink;
struct CellStyle;
struct TextStream;

class EmbeddedCell
{
public:
    virtual ~EmbeddedCell() = default;
    // A copy, which nobody shows yet.
    virtual std::unique_ptr<EmbeddedCell> clone() const = 0;
    // The box that shows it; null when a text does.
    virtual void setBox(Box* box) = 0;

    struct Surroundings
    {
        Place place;                // with the cell around it
        CellStyle* style = nullptr; // that it inherits
        FixCoord width = UnboundedWidth;
    };
    struct Extent
    {
        FixCoord width = 0, ascent = 0, descent = 0;
    };
    virtual Extent format(Surroundings const& surroundings, bool isForced) = 0;
    virtual Extent extent() const = 0;
    // With the left end of its baseline there. The area that has to be drawn is counted as the place is.
    virtual void draw(Graphics& graphics, Point place, Rect const& area) = 0;

    virtual Cell& cell() const = 0;
    virtual bool isDeletable() const = 0;
    // Its size is that of what it shows, not of letters.
    virtual bool isPicture() const = 0;
    virtual bool equals(EmbeddedCell const& other) const = 0;
    virtual std::size_t dataSize() const = 0;
    virtual void markStylesInUse() = 0;

    // What people read of it.
    virtual std::u16string text() const = 0;
    // As Cell[…].
    virtual void writeToLink(SYLink* link) const = 0;
    virtual void writeToStream(TextStream* stream) const = 0;
};

// Makes a cell of the next expression; null when it is none. Without a reader such expressions are only kept.
using EmbeddedCellReader = std::unique_ptr<EmbeddedCell> (*)(SYLink* link);
void SetEmbeddedCellReader(EmbeddedCellReader reader);

// What is selected inside one cell: places in its boxes or in its text. Contents hold none themselves; the
// notebook's selection does, and hands it to them.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>

struct Cell;

class ContentSelection
{
public:
    virtual ~ContentSelection() = default;

    virtual std::unique_ptr<ContentSelection> clone() const = 0;
    // From the first selected character to behind the last, in the content's own count.
    struct Range
    {
        int start = 0, end = 0;
        bool isCaret() const { return start == end; }
    };
    virtual Range range() const = 0;
    // The cell inside of the content that a motion has come to, and from which side: whoever moved the
    // selection lets it go on in there (Cells/InlineCell.h).
    struct Entry
    {
        Cell* cell = nullptr;
        bool isAtEnd = false;
    };
    virtual Entry enteredCell() const { return {}; }
    virtual void markStylesInUse() const {}
    // Where no keys go it is only framed.
    virtual void takeKeys(bool) {}
};

// While the button is down. Places are in the cell's coordinates.
class ContentPress
{
public:
    virtual ~ContentPress() = default;
    virtual void dragTo(Point point) = 0;
};

// The root of every cell's content. It knows where the content stands in its cell, which form it is in, and
// what of it has still to be redrawn; it is never less high than a line of its font.
//
// Its one child is the line-wrap box around the content.
#pragma once

#include "Boxes/BoxKinds.h"

struct Cell;

class BoxDataBox : public ConcreteBox<BoxDataBox, PassThroughBox>
{
public:
    using ConcreteBox::ConcreteBox;
    BoxDataBox(BoxDataBox const& other);

    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    Cell* cell = nullptr; // null in copies
    Point position;       // of its top left corner in the cell

    // StandardForm, TraditionalForm, …: interned.
    char const* formatType() const;
    bool hasFormatType() const; // or it is only the default
    void setFormatType(char const* form);

    // The content inside the line-wrap box.
    Box* content() const;

    // The box that shows the cell in the one around it; null at the outermost.
    Box* enclosingCellBox() const;
    void markCellsForLayout() const;

    // The content has taken another room by itself.
    void takeContentExtent();

    Point pointOffsetToChild(int) const override { return {position.x, position.y + ascent}; }
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* ownStyle(CellStyle* style, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    Box const* boxAtPoint(Point point) const override;
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    Point toChild(Point point) const { return {point.x - position.x, point.y - position.y - ascent}; }
    void setContent(BoxSlot content);
    void takeContent(BoxSlot content, CharacterRange& selected);
    void parseAgain(BoxSlot& slot, int offset, Selection* selection);
    void reportChange(EditReport& update);

    bool isInline = false;
};

// Whether its content is, or that of a cell in it; false for null.
bool IsBeingLaidOut(Cell const* cell);

// The content in the form, as a cell holds it; null is StandardForm.
BoxSlot MakeBoxDataBox(BoxSlot content, char const* form = nullptr, CellStyle* style = nullptr);

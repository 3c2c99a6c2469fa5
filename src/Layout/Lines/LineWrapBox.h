// Shows its one child broken into lines. The child is laid out as a single long line, and each BrokenLine
// says where a part of that line stands. The box is invisible otherwise: no characters and no expression of
// its own.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Editing/Selection.h"
#include "Layout/Lines/BrokenLine.h"

#include <vector>

class FormatFrame;
struct LineSettings;

class LineWrapBox final : public ConcreteBox<LineWrapBox, PassThroughBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    // At least one, once it has been laid out.
    std::span<BrokenLine const> lines() const { return breaks; }
    // The next layout finds them anew.
    void discardLines();
    // Those of a text around the content, until the next layout.
    void standOn(std::vector<BrokenLine> lines);
    bool standsOnLinesOfText() const { return !breaks.empty() && !breakStyle; }

    // From the long line to the lines.
    Point pointOnLines(Point point) const;
    // Back, with the line at the point. A point beside it belongs to one of its ends.
    struct PointInLine
    {
        Point point;
        int character = 0; // where the line begins or, at its end, ends
        BrokenLine const* line = nullptr;
        SelectionState::SideOfLine side = SelectionState::NoLineSide;
    };
    PointInLine pointInLongLine(Point point) const;
    // Characters count from the start of the box.
    bool isLineStart(int character, bool* isAfterLineBreak = nullptr) const;

    std::size_t ownBytes() const override { return sizeof *this + breaks.capacity() * sizeof(BrokenLine); }
    Point pointFromChild(int, Point point) const override { return pointOnLines(point); }
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void resize(BoxSlot&, FixCoord, FixCoord, FixCoord, FormatPass*) override {}
    bool containsStretchableSpan() const override { return false; }
    void recomputeMarks() override;

    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    Box const* boxAtPoint(Point point) const override;
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    FixCoord longLineWidth() const { return child()->width; }
    CellStyle* lineStyle() const;
    void formatContent(FormatFrame& frame);
    bool findLines(FixCoord limit);
    bool changeForms(std::span<Box const* const> formulas);
    void placeLines(LineSettings const& settings);
    void takeLinesExtent();
    void alignLines(double alignment);
    void moveToLine(Rect& rect) const;
    void formatForUpdate(BoxSlot& slot, int left, CharacterRange& selected, EditReport& update);
    void showOnLines(Selection& selection, int position, FixCoord x, FixCoord y) const;

    std::vector<BrokenLine> breaks;
    FixCoord breakWidth = -1; // that they were found for; -1 when they must be found anew
    CellStyle const* breakStyle = nullptr;
    // How many characters at either end no edit has touched since.
    int knownBefore = 0, knownBehind = 0;
    bool alignsToContent = false;
    bool hasLinearForms = false; // see Layout/Lines/LinearForm.h
};

// What a parent does with a child that it has laid out: content that is too wide or holds a line break is put
// into a line-wrap box, where the extent allows lines to break, and one that is no longer needed goes.
// Without a FormatPass it only takes away what is not needed.
void LineWrapIfNeeded(BoxSlot& slot, FormatPass* info);

// What the box holds stands in its place when it is a line-wrap box.
void UnwrapLines(BoxSlot& slot);

// None for content that is not broken.
std::span<BrokenLine const> LinesIn(Box const& box);
bool StandsOnLinesOfText(Box const& box);
// Where the content may be cut between lines, from the top of the first one on.
std::vector<FixCoord> GetLineBreakPositions(Box const& box, FixCoord top);
void DiscardLineBreaks(Box& box);

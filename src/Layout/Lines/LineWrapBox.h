// Shows its one child broken into lines. The child is laid out as a single long line, and each LineBreak says
// where a part of that line stands. The box is invisible otherwise: no characters and no expression of its
// own.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Editing/Selection.h"
#include "Layout/Lines/LineBreak.h"

#include <vector>

class FormatFrame;
struct LineSettings;

class LineWrapBox final : public ConcreteBox<LineWrapBox, AdminBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);

    // At least one, once it has been laid out.
    std::span<LineBreak const> lines() const { return breaks; }
    // The next layout finds them anew.
    void discardLines();

    // From the long line to the lines.
    NPoint virtualPointToPhysicalPoint(NPoint point) const;
    // Back, with the line at the point. A point beside it belongs to one of its ends.
    struct PointInLine
    {
        NPoint point;
        int character = 0; // where the line begins or, at its end, ends
        LineBreak const* line = nullptr;
        SelectionState::SideOfLine side = SelectionState::eNoSide;
    };
    PointInLine physicalPointToVirtualPoint(NPoint point) const;
    // Characters count from the start of the box.
    bool isLineStart(int character, bool* isAfterLineBreak = nullptr) const;

    std::size_t ownBytes() const override { return sizeof *this + breaks.capacity() * sizeof(LineBreak); }
    NPoint pointFromChild(int, NPoint point) const override { return virtualPointToPhysicalPoint(point); }
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void resize(BoxSlot&, FixCoord, FixCoord, FixCoord, FormatInfo*) override {}
    bool containsStretchableSpan() const override { return false; }
    void recomputeFlags() override;

    bool traverseChildren(int x, int y, int position, TraverseData& data) override;
    Box const* boxAtPoint(NPoint point) const override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;

    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                         BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    FixCoord virtualWidth() const { return child()->width; }
    sCellStyle* lineStyle() const;
    void formatContent(FormatFrame& frame);
    bool findLines(FixCoord limit);
    bool changeForms(std::span<Box const* const> formulas);
    void placeLines(LineSettings const& settings);
    void alignLines(double alignment);
    void moveToLine(NRect& rect) const;
    void formatForUpdate(BoxSlot& slot, int left, CharacterRange& selected, UpdateInfo& update);
    void showOnLines(Selection& selection, int position, FixCoord x, FixCoord y) const;

    std::vector<LineBreak> breaks;
    FixCoord breakWidth = -1; // that they were found for; -1 when they must be found anew
    sCellStyle const* breakStyle = nullptr;
    // How many characters at either end no edit has touched since.
    int knownBefore = 0, knownBehind = 0;
    bool alignsToContent = false;
    bool hasLinearForms = false; // see Layout/Lines/LinearForm.h
};

// What a parent does with a child that it has laid out: content that is too wide or holds a line break is put
// into a line-wrap box, where the extent allows lines to break, and one that is no longer needed goes.
// Without a FormatInfo it only takes away what is not needed.
void LineWrapIfNeeded(BoxSlot& slot, FormatInfo* info);

// What the box holds stands in its place when it is a line-wrap box.
void UnwrapLines(BoxSlot& slot);

// None for content that is not broken.
std::span<LineBreak const> LinesIn(Box const& box);
// Where the content may be cut between lines, from the top of the first one on.
std::vector<FixCoord> GetLineBreakPositions(Box const& box, FixCoord top);
void DiscardLineBreaks(Box& box);

// Moves what it holds against its neighbours: margins around it and a shift of its baseline. Lengths across
// are counted in ems, lengths up and down in heights of an x. Nested adjustments become one, and one without
// options goes.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"

class AdjustmentBoxOptions final
    : public ConcreteBoxOptions<AdjustmentBoxOptions, OptionCountOf(BoxTypeNumber::AdjustmentBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    FloatRect margins;
    double baselineShift = 0; // down
    bool isStrippedOnInput = true;

    bool movesNothing() const { return margins == FloatRect() && baselineShift == 0; }
};

class AdjustmentBox final : public ConcreteBox<AdjustmentBox, PassThroughBox>
{
public:
    using OwnOptions = AdjustmentBoxOptions;
    using ConcreteBox::ConcreteBox;

    // What stands for the child: itself when nothing moves it; style boxes go around the adjustment.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    Point pointOffsetToChild(int index) const override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatPass* info) override;
    void recomputeMarks() override;
    bool sameExtentAsChild() const override { return options().movesNothing(); }

    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
    bool isStrippedOnInput() const override { return options().isStrippedOnInput; }

private:
    AdjustmentBoxOptions const& options() const
    {
        return static_cast<AdjustmentBoxOptions const&>(*optionValues());
    }
    void adjustMetrics();
};

// Moves the box right and down. Answers the whole adjustment there is now; when it has been
// cancelled, the bare box is left.
FloatPoint NudgeBox(BoxSlot& slot, FloatPoint shift);
// Adjustments that an edit has left inside one another become one again, here and in the wrappers below.
void JoinAdjustments(BoxSlot& slot);

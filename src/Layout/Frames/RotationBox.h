// Shows its content turned about a point of it that stands on the baseline.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"

class BoxArguments;
class Transform2D;

class RotationBoxOptions final
    : public ConcreteBoxOptions<RotationBoxOptions, OptionCountOf(BoxTypeNumber::RotationBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    double angle = 0; // in radians, counterclockwise
    FloatPoint
        baselinePoint; // -1 is the left and the lower edge of the content, 1 the right and the upper one
};

class RotationBox final : public ConcreteBox<RotationBox, IsolationBox>
{
public:
    using OwnOptions = RotationBoxOptions;
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void pushTransform(CoordinateFrames& frames, Point origin) const override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    Box const* boxAtPoint(Point point) const override;
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;

    std::vector<ExprRef> writtenArguments() const override;
    bool isStrippedOnInput() const override { return false; }

private:
    RotationBoxOptions const& options() const
    {
        return static_cast<RotationBoxOptions const&>(*optionValues());
    }
    // From the content, whose baseline begins at the origin too, to what is around the box.
    Transform2D contentTransform(Point origin) const;

    ExprRef angleArgument; // is only kept
};

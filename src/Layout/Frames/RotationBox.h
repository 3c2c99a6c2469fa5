// Shows its content turned about a point of it that stands on the baseline.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"

class BoxArguments;
class Transform2D;

class RotationBoxMetaclass final
    : public ConcreteBoxMetaclass<RotationBoxMetaclass, OptionCountOf(BoxTypeNumber::RotationBox)>
{
public:
    using ConcreteBoxMetaclass::ConcreteBoxMetaclass;

    void computeLocalValues() override;

    double angle = 0; // in radians, counterclockwise
    FloatPoint
        baselinePoint; // -1 is the left and the lower edge of the content, 1 the right and the upper one
};

class RotationBox final : public ConcreteBox<RotationBox, IsolationBox>
{
public:
    using Metaclass = RotationBoxMetaclass;
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void pushTransform(DrawingWorld& world, NPoint origin) const override;
    bool traverseChildren(int x, int y, int position, TraverseData& data) override;
    Box const* boxAtPoint(NPoint point) const override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;

    std::vector<ExprRef> writtenArguments() const override;
    bool isStrippedOnInput() const override { return false; }

private:
    RotationBoxMetaclass const& options() const
    {
        return static_cast<RotationBoxMetaclass const&>(*metaclass());
    }
    // From the content, whose baseline begins at the origin too, to what is around the box.
    Transform2D contentTransform(NPoint origin) const;

    ExprRef angleArgument; // is only kept
};

// Formulas and texts at places in space. They face the viewer, and nothing hides them.
#pragma once

#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditBox.h"

class BoxArguments;

class Text3DBox final : public ConcreteBox<Text3DBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatInfo& info) override;
    void addTo(SceneBuilder&) const override {}
    bool traverseChildren(int x, int y, int position, TraverseData& data) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    std::vector<ExprRef> writtenArguments() const override;

private:
    // In the plane of the picture; nothing without a place there.
    std::optional<FloatPoint> placeInPlane() const;
    // From the place to the baseline's left end, y down.
    NPoint toBaseline() const;

    GraphCoordArray point{3};
    ExprRef offset, direction; // null when they are not given
    NPoint baseline;           // in the graphic
    bool isShown = false;
};

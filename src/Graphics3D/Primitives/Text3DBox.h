// Formulas and texts at places in space. They face the viewer, and nothing hides them.
#pragma once

#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/PlacedContentBox.h"

#include <optional>

class BoxArguments;

class Text3DBox final : public ConcreteBox<Text3DBox, PlacedContentBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // How far it reaches above a height of the picture's plane, where so many points make a unit of that.
    double reachAbove(double height, double scale) const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatPass& info) override;
    void addTo(SceneBuilder&) const override {}
    std::vector<ExprRef> writtenArguments() const override;

private:
    // In the plane of the picture; nothing where it is not seen.
    std::optional<FloatPoint> placeInPlane() const;
    std::optional<FloatPoint> placeInFittingPicture() const;
    // The point of the content that stands there, as a part of its width and height from below.
    FloatPoint anchor() const;
    Transform2D turn() const;

    CoordinateArray point{3};
    EvaluatedArgument offset, direction;
};

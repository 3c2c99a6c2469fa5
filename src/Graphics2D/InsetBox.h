// Texts, formulas and other graphics at a place of a graphic. Texts keep the size of their letters, and are
// broken into lines where a width is given; graphics get the size.
#pragma once

#include "Graphics/EvaluatedArgument.h"
#include "Graphics/PlacedContentBox.h"
#include "Graphics2D/NamedPlace.h"

#include <array>

class BoxArguments;

class InsetBox final : public ConcreteBox<InsetBox, PlacedContentBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // It stands so many points beside the place where it is written, y up.
    void moveBy(FloatPoint const& points) { shift = points; }
    // How far it reaches from its place in the plot, in points, y up.
    FloatRect reach() const;
    double contentAscent() const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatPass& info) override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<CoordinateArray const*> places() const override;
    void setPlaces(std::span<ExprRef const> places) override;
    bool isWay(int place) const override { return place == 1; }
    bool isText() const override;
    // A picture without a size of its own gets the one that it shows, in the plot's units: what is drawn on
    // it stays there when the plot becomes smaller.
    void keepSizeInPlot();

private:
    enum Argument
    {
        Position,
        ObjectPosition,
        Size,
        Directions,
        ArgumentCount
    };
    // Its width and height, open where the content says them.
    CoordinateArray const& lengths() const;
    // Where its content has another width or height than it would have by itself, in points.
    using GivenSize = std::array<std::optional<double>, 2>;

    // The point of the content that stands at the position, as a part of its width and height from below.
    FloatPoint anchor() const;
    FloatPoint alignment() const;
    // With the room around it that its size gives.
    FloatRect frameRect() const override;
    bool isCut() const override { return shownSize[0] || shownSize[1]; }
    Transform2D turn(Transform2D const& around) const;
    FloatPoint placeIn(CoordinateFrames const& frames) const;
    GivenSize sizeIn(CoordinateFrames const& frames) const;
    std::optional<GivenSize> sizeInPoints() const;
    void formatContent(FormatFrame& frame, GivenSize const& size);
    // In the pass that finds the size, once the graphic around has its own.
    void changeSize(FormatPass& info, GivenSize const& wanted);

    std::array<ExprRef, ArgumentCount> arguments; // as they are written
    NamedPlace position, objectPosition;
    mutable CoordinateArray namedPoint, namedLengths; // where names lead to
    CoordinateArray size;
    std::array<bool, 2> isSizeGiven = {};
    EvaluatedArgument directions;
    FloatPoint shift;

    // From the last layout.
    int offset = 0; // of its characters
    GivenSize shownSize;
    double plotWidth = 0; // in points, where letters in it are a part of that
};

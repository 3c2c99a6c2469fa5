// A line with heads on it, as the style's Arrowheads say.
#pragma once

#include "Graphics/EvaluatedArgument.h"
#include "Graphics2D/Arrowheads.h"
#include "Graphics2D/PointsBox.h"

class ArrowBox final : public ConcreteBox<ArrowBox, PointsBox>
{
public:
    ArrowBox(BoxTypeNumber number, BoxOptionsRef optionValues) : ConcreteBox(number, std::move(optionValues))
    {}
    ArrowBox(ArrowBox const& other)
        : ConcreteBox(other), setback(other.setback), heads(other.heads), shownHeads(other.shownHeads)
    {}

    static BoxSlot read(BoxArguments& arguments);

    // In the graphic's coordinates.
    std::vector<Rect> headRects(CoordinateFrames const& frames) const;

    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatPass& info) override;
    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    std::vector<ExprRef> writtenArguments() const override;
    void markStylesInUse() const override;

private:
    struct Head
    {
        Head(Arrowhead look) : look(std::move(look)) {}
        Head(Head const& other) : look(other.look), graphic(other.graphic ? other.graphic->clone() : nullptr)
        {}

        Arrowhead look;
        BoxSlot graphic; // null for the usual one
    };

    void update(FormatFrame& frame) override;
    void makeHeads(FormatFrame& frame);
    StyleOption lengthAround() const override;
    // The line as far as it is drawn, and for each head the way from its own coordinates to the screen.
    void forEachPart(CoordinateFrames const& frames,
                     std::function<void(std::span<FloatPoint const>)> const& line,
                     std::function<void(Head const&, Transform2D const&)> const& head) const;

    EvaluatedArgument setback; // how far it stays off its ends, in units of the plot; a number or a pair
    std::vector<Head> heads;
    ExprRef shownHeads; // the option that they were made from
};

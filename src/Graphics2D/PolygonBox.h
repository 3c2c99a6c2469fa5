// One area between points, or several. What lies inside an even number of times is none of it.
#pragma once

#include "Graphics2D/PointsBox.h"

class PolygonBox final : public ConcreteBox<PolygonBox, PointsBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void addFeatures(GraphicFeatures& features) const override;

private:
    // The colours of its points: its own, or those of the complex around; null where there are none.
    struct PointColorLists
    {
        ExprObject const *own = nullptr, *shared = nullptr;
        explicit operator bool() const { return own || shared; }
    };
    PointColorLists pointColors() const;
    bool areTranslucent(PointColorLists const& colors) const;
    StyleOption lengthAround() const override;
    // The line back to the first point can be selected, too.
    int coordinateCharacters() const override { return coordinates().characterCount(); }

    // What they say of that point; null where they say nothing.
    ExprObject const* colorOf(int list, int point, PointColorLists const& colors) const;
    void shapeBlended(CoordinateFrames const& frames, ShapeVisitor& visitor,
                      PointColorLists const& colors) const;
};

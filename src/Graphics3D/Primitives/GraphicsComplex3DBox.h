// Points that the primitives in it share, and name by their numbers.
#pragma once

#include "Drawing/Space/SceneBuilder.h"
#include "Graphics/ComplexBox.h"

class GraphicsComplex3DBox final : public ConcreteBox<GraphicsComplex3DBox, ComplexBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // Numbers from 0.
    int pointCount() const { return sharedPoints().listCount() > 0 ? sharedPoints().pointCount(0) : 0; }
    Vector3 place(int number, PlotBox const& box) const;
    // For the scene that is being made: their name, and what the options say of them.
    int nameInScene() const { return sceneName; }
    ScenePoints const& pointsInScene() const { return scenePoints; }

    void addTo(SceneBuilder& builder) const override;

private:
    void updatePlaces() override;

    std::vector<GraphicCoordinate> places;
    mutable int sceneName = -1;
    mutable ScenePoints scenePoints;
};

// Grid lines on the faces of the box around a graphic in space.
#pragma once

#include "Graphics/GraphicDecoration.h"

class FaceGridsBox final : public ConcreteBox<FaceGridsBox, GraphicDecoration>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphicRoot const& graphic, FormatPass& info) override;

    // Those on faces that the content hides, which come before it.
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void drawInFront(DrawingWalk& data) { drawFaces(data, true); }

private:
    void drawFaces(DrawingWalk& data, bool areInFront);

    // On which each part of the content lies, as the axis and the end of it.
    struct Face
    {
        int axis;
        bool isAtMost;
    };
    std::vector<Face> faces;
};

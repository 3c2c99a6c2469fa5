// Grid lines on the faces of the box around a graphic in space.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class FaceGridsBox final : public ConcreteBox<FaceGridsBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) override;

    // Those on faces that the content hides, which come before it.
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    void drawInFront(DrawData& data) { drawFaces(data, true); }

private:
    void drawFaces(DrawData& data, bool areInFront);

    // On which each part of the content lies, as the axis and the end of it.
    struct Face
    {
        int axis;
        bool isAtMost;
    };
    std::vector<Face> faces;
};

// A graphic in space. Its content becomes a scene once; whatever changes the view alone draws that anew.
#pragma once

#include "Graphics/GraphEditRootBox.h"
#include "Graphics3D/GTCamera.h"
#include "Images/NBitmap.h"

// Its options behind those that all graphics have, by their places in the range.
enum class Graphic3DOption
{
    AxesEdge = int(GraphicOption::FirstOwn),
    Boxed,
    BoxRatios,
    BoxStyle,
    DefaultBoxStyle,
    ControllerLinking,
    ControllerMethod,
    ControllerPath,
    ClipPlanes,
    FaceGrids,
    FaceGridsStyle,
    DefaultFaceGridsStyle,
    Lighting,
    RotationAction,
    SphericalRegion,
    ViewAngle,
    ViewCenter,
    ViewMatrix,
    ViewPoint,
    ViewRange,
    ViewVector,
    ViewVertical
};

class Graphics3DBox final : public ConcreteBox<Graphics3DBox, GraphEditRootBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // The graphic that a box of its content stands in; null outside.
    static Graphics3DBox const* around(Box const& box);

    FullFormPlusCache const& option(Graphic3DOption which) const
    {
        return *metaclass()->indexedOption(int(which));
    }
    using GraphEditRootBox::option;

    // What the option Method says under that name; null when nothing.
    ExprObject const* methodValue(char const* name) const;

    GTCamera const& camera() const { return view; }
    // While the mouse moves the view, what takes long is drawn roughly.
    void setMoving(bool isOn) { isMoving = isOn; }
    bool isBeingMoved() const { return isMoving; }

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void markStylesInUse() const override;
    // What shows there in the last picture.
    Box const* boxAtPoint(NPoint point) const override;

private:
    std::span<BoxTypeNumber const> optionBoxTypes() const override;
    std::vector<int> drawingOrder() const override;
    PlotRange findRange() const override;
    void rangeFound(FormatInfo& info) override;
    PlotRange shownRange() const override;
    void drawContent(int position, DrawData& data) override;

    PlotBox findBox() const;
    GTViewRequest viewRequest(PlotBox const& box) const;
    void drawEdges(DrawData& data, bool areInFront) const;
    void drawScene(DrawData& data);
    SceneView viewInto(DrawingWorld const& world, NRect const& area) const;
    Scene const& currentScene();

    GTCamera view;
    SceneLighting lights;
    ExprRef reportedLights; // what is wrong with them was told
    sCellStyle* boxStyle = nullptr;

    // Kept until the content changes, or the box around it.
    std::shared_ptr<Scene const> scene;
    // The last picture, as long as it serves.
    struct Picture
    {
        SceneView view;
        NRect area;
        double density = 0;
        bool isCoarse = false;
        FERef<NBitmap> bitmap;
    };
    Picture picture;
    bool isMoving = false;
};

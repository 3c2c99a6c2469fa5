// A graphic in space. Its content becomes a scene once; whatever changes the view alone draws that anew.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics3D/Camera.h"
#include "Images/Bitmap.h"
#include "Options/EvaluationContext.h"

using Graphic3DOption = Graphics3DBoxOption::Place;

// What shows how the mouse turns a graphic. The points count from -1 to 1 in the square in the middle of the
// picture, y up.
struct BallMarks
{
    bool hasCircle = false, hasArc = false;
    FloatPoint from, to;
};

class Graphics3DBox final : public ConcreteBox<Graphics3DBox, GraphicRoot>
{
public:
    using ConcreteBox::ConcreteBox;

    // The graphic that a box of its content stands in; null outside.
    static Graphics3DBox const* around(Box const& box);

    OptionValue const& option(Graphic3DOption which) const
    {
        return *optionValues()->indexedOption(int(which));
    }
    using GraphicRoot::option;

    // What the option Method says under that name; null when nothing.
    ExprObject const* methodValue(char const* name) const;

    Camera const& camera() const { return view; }
    // While the mouse moves the view, what takes long is drawn roughly.
    void setMoving(bool isOn) { isMoving = isOn; }
    bool isBeingMoved() const { return isMoving; }
    // In the next layout the box is seen as large as it is, though it may stick out.
    void holdPicture(bool isOn);
    void setBallMarks(BallMarks const& marks) { ballMarks = marks; }

    // Asks what game controllers say, and for an update of that value when they say something else.
    static constexpr ObjectValueNumber SteeredByControllers = 0;
    ExprRef watchControllers(Place const& place);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void markStylesInUse() const override;
    // The element that shows there.
    Box const* boxAtPoint(Point point) const override;

private:
    std::span<BoxTypeNumber const> decorationTypes() const override;
    std::vector<int> drawingOrder() const override;
    PlotRange findRange() const override;
    void rangeFound(FormatPass& info) override;
    PlotRange shownRange() const override;
    bool isSeenAsBefore() const override;
    void drawBehind(DrawingWalk& data) override;
    void drawContent(int position, DrawingWalk& data) override;

    bool isSteered(Place const& place) const;
    PlotBox findBox() const;
    ViewRequest viewRequest(PlotBox const& box) const;
    void clipBelowTitle(DrawingWalk& data) const;
    void drawEdges(DrawingWalk& data, bool areInFront) const;
    void drawBallMarks(DrawingWalk& data) const;
    void drawScene(DrawingWalk& data);
    SceneView viewInto(CoordinateFrames const& frames, Rect const& area) const;
    Scene const& currentScene() const;

    Camera view;
    SceneLighting lights;
    CellStyle* boxStyle = nullptr;

    // Kept until the content changes, or the box around it.
    mutable std::shared_ptr<Scene const> scene;
    mutable ExprRef sceneClipPlanes, sceneMethod; // with which it was made
    // The last picture, as long as it serves.
    struct Picture
    {
        std::shared_ptr<Scene const> scene;
        SceneView view;
        Rect area;
        double density = 0;
        bool isCoarse = false;
        CountedRef<Bitmap> bitmap;
    };
    Picture picture;
    bool isMoving = false, hasMoved = false;
    struct HeldView
    {
        double angle;
        FloatRect imageRange;
    };
    std::optional<HeldView> held;
    BallMarks ballMarks;
};

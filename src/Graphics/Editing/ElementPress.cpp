#include "Graphics/Editing/ElementPress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Graphics/Coordinates/MovedCoordinates.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/GraphEditRootBox.h"

#include <cstdlib>

namespace {

DrawingWorldFrame frameAround(Box const& element)
{
    DrawingWorld world;
    BoxComputeRootOffset(&element, world);
    return world.frame();
}

class ElementPress final : public GraphicsPress
{
public:
    explicit ElementPress(GraphEditBox const& element)
        : element(element), graphic(*BoxFindEnclosingGraphic(const_cast<GraphEditBox*>(&element))),
          frame(frameAround(element)), before(element.places())
    {}

    bool canMove() const { return !before.empty() && !movedBy({}).empty(); }

    bool isAdjustment() const override { return false; }
    bool dragTo(Box& root, GraphicsDrag const& drag) override
    {
        auto* const box = static_cast<GraphEditBox*>(element.findIn(root));
        if (!box)
            return false;
        FloatPoint way = {FixCoordToPoints(drag.now.x - drag.start.x),
                          FixCoordToPoints(drag.now.y - drag.start.y)};
        if (drag.isConstrained)
            (std::abs(way.x) < std::abs(way.y) ? way.x : way.y) = 0;
        box->setPlaces(movedBy(way));
        box->invalidateFormat();
        holdStill(root, true);
        return true;
    }
    void end(Box& root) override { holdStill(root, false); }

private:
    std::vector<ExprRef> movedBy(FloatPoint const& way) const
    {
        std::vector<ExprRef> places;
        for (ExprRef const& place : before) {
            places.push_back(place ? MovedCoordinates(*place, frame, way) : nullptr);
            if (!places.back())
                return {};
        }
        return places;
    }
    // The plot would run away from the mouse.
    void holdStill(Box& root, bool isHeld) const
    {
        if (Box* const box = graphic.findIn(root))
            static_cast<GraphEditRootBox&>(*box).holdRange(isHeld);
    }

    BoxPlace const element, graphic;
    DrawingWorldFrame const frame; // at the click
    std::vector<ExprRef> const before;
};

}

std::unique_ptr<GraphicsPress> PressElement(GraphEditBox const& element)
{
    auto press = std::make_unique<ElementPress>(element);
    return press->canMove() ? std::move(press) : nullptr;
}

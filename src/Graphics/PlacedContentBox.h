// Texts, formulas or other graphics that stand at a place of a graphic, upright or turned. They are drawn,
// clicked and edited as anywhere else, and none of the graphic around.
#pragma once

#include "Foundation/Transform2D.h"
#include "Graphics/GraphicElement.h"
#include "Options/TypedColor.h"

class BoxArguments;
class GraphicRoot;

class PlacedContentBox : public ElementWithContent
{
public:
    using ElementWithContent::ElementWithContent;

    // Its background was chosen for light pages, whose lines it hides.
    bool hasLightGround() const;

    bool isElement() const override { return true; }
    void pushTransform(CoordinateFrames& frames, Point origin) const override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

protected:
    // The first argument: boxes, also those that stand in BoxData.
    static BoxSlot readContent(BoxArguments& arguments);

    FloatPoint contentSize() const;
    // The content with the room around it; its baseline begins at the origin.
    virtual FloatRect frameRect() const;
    // Whether what is larger than that is cut off.
    virtual bool isCut() const { return false; }
    // How far the frame reaches from a point of the content, given as a part of its width and height from
    // below: in printer's points, y up.
    FloatRect reachFrom(FloatPoint const& anchor, Transform2D const& turned) const;

    // Null unless the content is one.
    GraphicRoot* innerGraphic() const;
    // In the layout, before the content gets its own.
    void takePageColor(FormatPass const& info);
    // Then for the content: text goes by its ground, and graphics do not look like the lines around.
    void standOnGround(FormatPass& info) const;
    CellStyle* contentStyle(CellStyle* style) const;
    // The anchor stands at this place of the graphic, in points.
    void standAt(FloatPoint const& place, FloatPoint const& anchor, Transform2D const& turned);
    void standNowhere();

private:
    TypedColor const& ownBackground() const;
    TypedColor const& background() const;

    TypedColor pageColor;
    Transform2D toGraphic; // from the content to the graphic's own coordinates
    bool isShown = false;
};

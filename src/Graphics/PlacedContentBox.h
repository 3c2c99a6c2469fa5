// Texts, formulas or other graphics that stand at a place of a graphic, upright or turned. They are drawn,
// clicked and edited as anywhere else, and none of the graphic around.
#pragma once

#include "Foundation/Transform2D.h"
#include "Graphics/GraphEditBox.h"
#include "Options/TypedColor.h"

class BoxArguments;
class GraphEditRootBox;

class PlacedContentBox : public ChildedPrimitiveBox
{
public:
    using ChildedPrimitiveBox::ChildedPrimitiveBox;

    // Its background was chosen for light pages, whose lines it hides.
    bool hasLightGround() const;

    bool isElement() const override { return true; }
    void pushTransform(DrawingWorld& world, NPoint origin) const override;
    bool traverseChildren(int x, int y, int position, TraverseData& data) override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;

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
    GraphEditRootBox* innerGraphic() const;
    // In the layout, before the content gets its own.
    void takePageColor(FormatInfo const& info);
    // Then for the content: text goes by its ground, and graphics do not look like the lines around.
    void standOnGround(FormatInfo& info) const;
    sCellStyle* contentStyle(sCellStyle* style) const;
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

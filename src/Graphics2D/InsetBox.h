// Texts, formulas and other graphics at a place of a graphic. They keep their own size unless one is given.
#pragma once

#include "Foundation/Transform2D.h"
#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditBox.h"

#include <array>

class BoxArguments;

class InsetBox final : public ConcreteBox<InsetBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    void place(FormatInfo& info) override;
    void pushTransform(DrawingWorld& world, NPoint origin) const override;
    bool traverseChildren(int x, int y, int position, TraverseData& data) override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    // What stands in it is edited as anywhere else.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<GraphCoordArray const*> places() const override { return {&position}; }
    void setPlaces(std::span<ExprRef const> places) override;

private:
    enum Argument
    {
        Position,
        ObjectPosition,
        Size,
        Directions,
        ArgumentCount
    };

    bool holdsGraphic() const;
    // The point of the content that stands at the position, as a part of its width and height from below.
    FloatPoint anchor() const;
    // From the content, its baseline's start at the origin, to the anchor's surroundings.
    Transform2D fromContent(DrawingWorld const& world) const;
    double turn() const;

    std::array<ExprRef, ArgumentCount> arguments; // as they are written
    GraphCoordArray position, size;
    Transform2D toGraphic; // from the content to the graphic's own coordinates
    bool isShown = false;
};

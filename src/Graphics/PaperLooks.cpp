#include "Graphics/PaperLooks.h"

#include "Drawing/LegibleText.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/PlacedContentBox.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

using enum StyleOption;

// Goes by what directives say: what they leave open is that of the page's own styles.
class PaperSearch
{
public:
    // In space edges lie on surfaces, and not on the page.
    PaperSearch(RGBColor const& page, bool isInSpace) : page(page), isInSpace(isInSpace) {}

    void add(Box const& box, CellStyle* directives);
    void addStyle(CellStyle const* directives) { isUnseen |= isUnseenIn(directives, GraphicsColor); }
    void addLine(CellStyle const* directives)
    {
        addStyle(directives);
        hasLightMark |= !CellStyleSetsOption(directives, GraphicsColor);
    }
    // What has no colour of its own is as light as the page asks for, and cannot be seen on light areas.
    bool found() const { return isUnseen || (hasLightMark && hasLightArea); }

private:
    bool isUnseenIn(CellStyle const* directives, StyleOption color) const
    {
        return CellStyleSetsOption(directives, color) &&
               !IsSeenOn(TypedColorToRGBColor(GetCellStyleColor(directives, color)), page);
    }
    void addArea(CellStyle const* directives);

    RGBColor const page;
    bool const isInSpace;
    bool isUnseen = false, hasLightMark = false, hasLightArea = false;
};

bool isLine(Box const& primitive)
{
    using enum BoxTypeNumber;
    return std::ranges::any_of(std::array{LineBox, PointBox, CircleBox, ArrowBox, Line3DBox, Point3DBox},
                               [&](BoxTypeNumber type) { return primitive.is(type); });
}

void PaperSearch::addArea(CellStyle const* directives)
{
    constexpr RGBColor lightText = {0xFFFF, 0xFFFF, 0xFFFF};
    const bool hasFace =
        !CellStyleSetsOption(directives, DrawFrontFaces) || GetCellStyleBool(directives, DrawFrontFaces);
    const bool hasEdge =
        CellStyleSetsOption(directives, DrawEdges) && GetCellStyleBool(directives, DrawEdges);
    isUnseen |= (hasFace && isUnseenIn(directives, FrontFaceColor)) ||
                (hasEdge && (!isInSpace || !hasFace) && isUnseenIn(directives, EdgeColor));
    if (!hasFace || !CellStyleSetsOption(directives, FrontFaceColor))
        return;
    const double opacity = CellStyleSetsOption(directives, FrontFaceOpacity)
                               ? GetCellStyleDouble(directives, FrontFaceOpacity)
                               : 1;
    hasLightArea |= !IsSeenOn(
        lightText, TypedColorBlendToRGBColor(GetCellStyleColor(directives, FrontFaceColor), page, opacity));
}

void PaperSearch::add(Box const& box, CellStyle* directives)
{
    if (box.isGraphicsRoot()) {
        isUnseen |= IsMadeForPaper(static_cast<GraphicRoot const&>(box), page);
        return;
    }
    if (CellStyle* const own = box.ownOptions())
        directives = MergeCellStyleValues(directives, own);
    if (auto const* const placed = dynamic_cast<PlacedContentBox const*>(&box)) {
        hasLightMark |= placed->isText();
        isUnseen |= placed->hasLightGround();
    }
    if (dynamic_cast<PrimitiveBox const*>(&box) && !box.is(BoxTypeNumber::RasterBox)) {
        if (isLine(box))
            addLine(directives);
        else
            addArea(directives);
    }
    for (BoxSlot const& child : box.children())
        if (child && !found())
            add(*child, directives);
}

}

bool IsMadeForPaper(GraphicRoot const& graphic, RGBColor const& page)
{
    if (graphic.option(GraphicOption::Background).colorValue().isColor())
        return false;
    PaperSearch search(page, graphic.is(BoxFlag::Graphics3DRoot));
    search.add(*graphic.child(0), CellStyleWithNothingSet(GetBaseCellStyle()));
    std::vector<OptionValue const*> styles = {&graphic.option(GraphicOption::AxesStyle),
                                              &graphic.option(GraphicOption::TicksStyle)};
    if (graphic.is(BoxTypeNumber::GraphicsBox))
        for (const Graphic2DOption option : {Graphic2DOption::FrameStyle, Graphic2DOption::FrameTicksStyle})
            styles.push_back(&static_cast<GraphicsBox const&>(graphic).option(option));
    for (OptionValue const* const option : styles)
        if (CellStyle const* const directives = StyleFromOptionValue(option))
            search.addStyle(directives);
    return search.found();
}

#include "Controls/ControlWithContent.h"

#include "Boxes/BoxTree.h"
#include "Controls/ControlFrame.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/Values/CompoundValues.h"

#include <algorithm>

bool ControlWithContent::equal(Box const& other, BoxComparison how) const
{
    return ControlBox::equal(other, how) && IsolationBox::equal(other, how);
}

void ControlWithContent::measureContent(ControlFrame& frame)
{
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, &frame.info()), frame.contentExtent());
    placeContent(frame);
}

Rect ContentBounds(Box const& shown, double leastLines)
{
    Rect bounds = shown.boundingRect();
    Box const* const content = StripWrapperBoxes(&shown);
    if (content->is(BoxTypeNumber::InlineGraphicBox) || !content->resolvedStyle)
        return bounds;
    Font* const font = content->resolvedStyle->font;
    bounds.top = std::min(bounds.top, -FixCoord(leastLines * GetFontAscent(font)));
    bounds.bottom = std::max(bounds.bottom, FixCoord(leastLines * GetFontDescent(font)));
    return {FloorToPoint(bounds.left), FloorToPoint(bounds.top), CeilToPoint(bounds.right),
            CeilToPoint(bounds.bottom)};
}

void ControlWithContent::placeContent(ControlFrame const& frame, Rect const& bounds, Point needed)
{
    const FormatLimits room = frame.contentExtent();
    const Point least = frame.leastContent();
    const auto within = [](FixCoord length, FixCoord least, FixCoord most) {
        return std::clamp(length, std::min(least, most), most);
    };
    const FixCoord wide =
        frame.size().isWidthAutomatic ? bounds.width() : within(bounds.width(), least.x, room.width);
    const FixCoord high =
        frame.size().isHeightAutomatic ? bounds.height() : within(bounds.height(), least.y, room.height);
    const Point size = {std::max(wide, needed.x), std::max(high, needed.y)};
    alignContent(size);
    setMetrics(size.x, contentStart.y, size.y - contentStart.y);
}

void ControlWithContent::alignContent(Point size)
{
    const Rect bounds = contentBounds();
    const FloatPoint alignment =
        ResolveAlignment(option(ControlOption::Alignment).value(), automaticAlignment());
    contentStart = {FixCoord((size.x - bounds.width()) * (alignment.x + 1) / 2) - bounds.left,
                    FixCoord((size.y - bounds.height()) * (1 - alignment.y) / 2) - bounds.top};
}

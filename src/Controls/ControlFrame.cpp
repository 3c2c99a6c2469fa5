#include "Controls/ControlFrame.h"

#include "Boxes/BoxStyles.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"

#include <algorithm>

namespace {

Rect sum(Rect const& a, Rect const& b)
{
    return {a.left + b.left, a.top + b.top, a.right + b.right, a.bottom + b.bottom};
}

Rect widened(Rect const& rect, Rect const& by)
{
    return {rect.left - by.left, rect.top - by.top, rect.right + by.right, rect.bottom + by.bottom};
}

}

ControlFrame::ControlFrame(ControlBox& control, BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
    : FormatFrame(slot, style, offset, info), control(control)
{
    if (!needsFormat())
        return;
    {
        EvaluationContext context(info->place.at(control));
        control.refreshValues(context);
        control.initializeUnsetValue(context);
    }
    const double scale = GetFontMagnificationRatio(font());
    margins = ResolveMargins(control.option(ControlOption::ImageMargins).rectValue());
    for (FixCoord* const side : {&margins.left, &margins.top, &margins.right, &margins.bottom})
        *side = RoundedLength(*side * scale);
    asked = control.resolveSize(ExtentWithin(extent(), margins));
    border = sum(control.frameMargins(), control.frameBorder());
}

FormatLimits ControlFrame::contentExtent() const
{
    FormatLimits room = ExtentWithin(extent(), margins);
    // What has a width of its own breaks lines in it, also in a table, which gives way to everything else.
    if (!asked.isWidthAutomatic) {
        room.width = asked.width;
        room.breaksLines = true;
    }
    if (!asked.isHeightAutomatic)
        room.height = asked.height;
    return ExtentWithin(room, border);
}

Point ControlFrame::leastContent() const
{
    return {std::max(asked.leastWidth - border.left - border.right, 0),
            std::max(asked.leastHeight - border.top - border.bottom, 0)};
}

// Pixels are sharp where frames stand on whole points.
void ControlFrame::close()
{
    ControlBox& box = control;
    const bool isExact = IsOutlineFont(font());
    const auto whole = [=](FixCoord length) { return isExact ? length : CeilToPoint(length); };
    box.contentPlace = {0, -whole(box.ascent), whole(box.width), whole(box.descent)};
    box.frameRect = widened(box.contentPlace, border);
    const Rect outer = widened(box.frameRect, margins);
    for (Rect* const rect : {&box.contentPlace, &box.frameRect})
        OffsetRect(*rect, -outer.left, 0);
    box.setMetrics(outer.width(), -outer.top, outer.bottom);

    // The margins outside do not count when the frame is stood on the line.
    const FloatPoint place = control.linePosition();
    FixCoord ascent = -box.frameRect.top, descent = box.frameRect.bottom;
    ComputeBoxAlignment(style(), {place.x, place.y}, ascent, descent);
    const FixCoord down = ascent + box.frameRect.top;
    box.moveBaseline(isExact ? down : RoundToPoint(down));
    box.recomputeMarks();
}

#include "Layout/Formulas/FormulaParts.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Foundation/Temporarily.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"

FontMetrics const& FontMetricsOf(Box const& box)
{
    return GetFontMetrics(box.resolvedStyle ? box.resolvedStyle->font : GetDefaultFont());
}

FixCoord PointsFor(CellStyle const* style, double points)
{
    return RoundedLength(points * FixCoordsPerPoint * GetFontMagnificationRatio(style->font));
}

namespace {

// A part that is nothing but an operator is an error.
Temporarily<bool> markedAlone(FormatFrame& frame, Box const& part)
{
    return {frame.info().handed.code.inSyntaxError, BoxIsSingleOperatorCharacter(&part)};
}

}

void FormatPart(FormatFrame& frame, Box& owner, int index, CellStyle* style)
{
    FormatPart(frame, owner, index, style, owner.childFormatLimits(frame.extent()));
}

void FormatPart(FormatFrame& frame, Box& owner, int index, CellStyle* style, FormatLimits const& extent)
{
    BoxSlot& slot = owner.children()[std::size_t(index)];
    const auto mark = markedAlone(frame, *slot);
    frame.formatChild(index, style, extent);
    LineWrapIfNeeded(slot, &frame.info());
    slot->parent = &owner;
}

void FormatPartAlongLine(FormatFrame& frame, Box& owner, int index)
{
    BoxSlot& slot = owner.children()[std::size_t(index)];
    UnwrapLines(slot);
    slot->parent = &owner;
    const auto mark = markedAlone(frame, *slot);
    frame.formatChild(index, frame.style(), frame.extent());
}

void FormatParts(FormatFrame& frame, Box& owner)
{
    for (int part = 0; part < owner.childCount(); ++part)
        FormatPart(frame, owner, part, owner.childStyle(frame.style(), part, &frame.info()));
}

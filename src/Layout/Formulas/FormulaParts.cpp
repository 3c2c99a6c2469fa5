#include "Layout/Formulas/FormulaParts.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"

NoteFontMetrics const& FontMetricsOf(Box const& box)
{
    return GetNoteFontMetrics(box.cstyle ? box.cstyle->font : GetDefaultNoteFont());
}

FixCoord PointsFor(sCellStyle const* style, double points)
{
    return RoundedLength(points * FixCoordsPerPoint * GetNoteFontMagnificationRatio(style->font));
}

void FormatPart(FormatFrame& frame, Box& owner, int index, sCellStyle* style)
{
    FormatPart(frame, owner, index, style, owner.childFormatExtent(frame.extent()));
}

void FormatPart(FormatFrame& frame, Box& owner, int index, sCellStyle* style, FormatExtent const& extent)
{
    BoxSlot& slot = owner.children()[std::size_t(index)];
    bool& inSyntaxError = frame.info().handed.code.inSyntaxError;
    const bool outer = std::exchange(inSyntaxError, BoxIsSingleOperatorChar(slot.get()));
    frame.formatChild(index, style, extent);
    LineWrapIfNeeded(slot, &frame.info());
    slot->parent = &owner;
    inSyntaxError = outer;
}

void FormatParts(FormatFrame& frame, Box& owner)
{
    for (int part = 0; part < owner.childCount(); ++part)
        FormatPart(frame, owner, part, owner.childStyle(frame.style(), part, &frame.info()));
}

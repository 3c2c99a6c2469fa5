#include "Controls/ChildedControlBox.h"

#include "Boxes/BoxTree.h"
#include "Controls/ControlFrame.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/Values/CompoundValues.h"

#include <algorithm>

bool ChildedControlBox::equal(Box const& other, bool isStrict, bool ignoresCase) const
{
    return ControlBox::equal(other, isStrict, ignoresCase) &&
           IsolationBox::equal(other, isStrict, ignoresCase);
}

void ChildedControlBox::measureContent(ControlFrame& frame)
{
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, &frame.info()), frame.contentExtent());
    placeContent(frame);
}

NRect ChildedControlBox::contentBounds() const
{
    NRect bounds = child()->boundingRect();
    Box const* const content = StripWrapperBoxes(child());
    if (content->is(BoxTypeNumber::InlineGraphicBox) || !content->cstyle)
        return bounds;
    sNoteFont* const font = content->cstyle->font;
    bounds.top = std::min(bounds.top, -GetNoteFontAscent(font));
    bounds.bottom = std::max(bounds.bottom, GetNoteFontDescent(font));
    return {FloorToPoint(bounds.left), FloorToPoint(bounds.top), CeilToPoint(bounds.right),
            CeilToPoint(bounds.bottom)};
}

void ChildedControlBox::placeContent(ControlFrame const& frame)
{
    const NRect bounds = contentBounds();
    const FormatExtent room = frame.contentExtent();
    const FixCoord ownWidth = frame.size().isWidthAutomatic ? bounds.width() : room.width;
    const FixCoord ownHeight = frame.size().isHeightAutomatic ? bounds.height() : room.height;
    const FloatPoint alignment =
        ResolveAlignment(option(ControlOption::Alignment).value(), automaticAlignment());
    contentStart = {FixCoord((ownWidth - bounds.width()) * (alignment.x + 1) / 2) - bounds.left,
                    FixCoord((ownHeight - bounds.height()) * (1 - alignment.y) / 2) - bounds.top};
    setMetrics(ownWidth, contentStart.y, ownHeight - contentStart.y);
}

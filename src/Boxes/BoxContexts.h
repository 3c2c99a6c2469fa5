// Boxes belong to contexts: text and formulas, graphics, the place of a whole graphic. One that turns up in
// another context is put into the boxes that lead from its own to that one, or taken out of them.
#pragma once

#include "Boxes/FormatPass.h"

// The context of what the box holds, through neutral wrappers.
BoxContext OwnContext(Box const& box);

// Converts a box that is laid out for another context. Whether it was converted; with the target Any the
// box's context becomes the target.
bool ConvertBoxFromOtherContext(BoxSlot& slot, int offset, FormatPass& info);
inline bool ConvertBoxToFormatContext(BoxSlot& slot, int offset, FormatPass& info)
{
    return slot->type().ownContext != info.targetContext && ConvertBoxFromOtherContext(slot, offset, info);
}
// For edits that move boxes between contexts.
BoxSlot ConvertBoxToContext(BoxSlot box, BoxContext target);
// Elements of a graphic get one of their own; anything else stays as it is.
BoxSlot OutsideOfGraphics(BoxSlot box);
// Whether there is a graphic and nothing else then. Texts of a graphic are texts again.
bool IsGraphicOutside(Box const& box);

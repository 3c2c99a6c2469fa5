#include "Boxes/Wrappers/ItemBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Editing/BoxSplit.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CommandNumbers.h"

void ItemBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    FormatPart(frame, *this, 0, frame.style());
    recomputeFlags();
    takeMetrics(*child());
}

bool ItemBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      UpdateInfo* update)
{
    if (AdminBox::replace(slot, left, right, replacement, selected, update))
        return true;
    if (!BoxCheckEditableRange(cstyle, *child(), left, right, selected, update))
        return true;
    BoxSplit(slots[0], left, right, std::move(replacement), selected, update, child()->inheritedStyle);
    TakeOverChange(*this, 0, update);
    return true;
}

bool ItemBox::isStrippedOnInput() const
{
    return metaclass()->option(NMenuCommand::ItemBoxOptionsStripOnInput)->boolValue();
}

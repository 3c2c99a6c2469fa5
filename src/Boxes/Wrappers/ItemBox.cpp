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

bool ItemBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      UpdateInfo* update)
{
    const bool isWhole = left == 0 && right == nChars;
    if (isWhole && !BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    if (!child()->replace(slots[0], left, right, replacement, selected, update)) {
        if (!BoxCheckEditableRange(cstyle, *child(), left, right, selected, update))
            return true;
        BoxSplit(slots[0], left, right, std::move(replacement), selected, update, child()->inheritedStyle);
    }
    // Its lines may not be needed any more.
    TakeOverChange(*this, 0, update);
    return true;
}

BoxSlot ItemBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                      BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const bool isCut = left < nChars && right > 0 && (left > 0 || right < nChars);
    if (!isCut)
        return AdminBox::boxSplitLeftAndRight(std::move(self), left, right, line, std::move(replacement),
                                              shift, info);
    CharacterRange selected;
    BoxSplit(slots[0], left, right, std::move(replacement), selected, nullptr, nullptr);
    recomputeFlags();
    set(BoxMark::NeedsFormat);
    shift = nChars - left;
    line.pushLeft(std::move(self));
    return nullptr;
}

bool ItemBox::isStrippedOnInput() const
{
    return metaclass()->option(NMenuCommand::ItemBoxOptionsStripOnInput)->boolValue();
}

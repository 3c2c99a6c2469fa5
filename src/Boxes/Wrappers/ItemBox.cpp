#include "Boxes/Wrappers/ItemBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Editing/ReplaceCharacters.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CommandNumbers.h"

void ItemBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    FormatPart(frame, *this, 0, frame.style());
    recomputeMarks();
    takeMetrics(*child());
}

bool ItemBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update)
{
    const bool isWhole = left == 0 && right == characterCount;
    if (isWhole && !BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    if (!child()->replace(slots[0], left, right, replacement, selected, update)) {
        if (!BoxCheckEditableRange(resolvedStyle, *child(), left, right, selected, update))
            return true;
        ReplaceCharacters(slots[0], left, right, std::move(replacement), selected, update,
                          child()->inheritedStyle);
    }
    // Its lines may not be needed any more.
    TakeOverChange(*this, 0, update);
    return true;
}

BoxSlot ItemBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                             int& shift, SplitOptions const& info)
{
    const bool isCut = left < characterCount && right > 0 && (left > 0 || right < characterCount);
    if (!isCut)
        return PassThroughBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift,
                                           info);
    CharacterRange selected;
    ReplaceCharacters(slots[0], left, right, std::move(replacement), selected, nullptr, nullptr);
    recomputeMarks();
    set(BoxMark::NeedsFormat);
    shift = characterCount - left;
    line.pushLeft(std::move(self));
    return nullptr;
}

bool ItemBox::isStrippedOnInput() const
{
    return optionValues()->option(CommandOrOption::ItemBoxOptionsStripOnInput)->boolValue();
}

#include "Cells/Typeset/StyleReasons.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/FormatPass.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

// A copy is laid out, since notes of the reasons would give each token a style of its own.
std::vector<StyleReason> StyleReasonsIn(Cell& cell, ContentSelection const* part)
{
    const CellScope scope(cell);
    BoxDataBox const* const shown = scope.shown().boxTree();
    if (!shown || !shown->resolvedStyle)
        return {};
    BoxSlot copy = shown->clone();
    FormatPass info(cell);
    info.handed.code.recordsReasons = true;
    info.forceAll = true;
    info.defersDynamic = true;
    info.setFormatWidth(UnboundedWidth);
    copy->format(copy, shown->resolvedStyle, 0, &info);

    const ContentSelection::Range range =
        part ? part->range() : ContentSelection::Range{0, shown->characterCount};
    std::vector<StyleReason> reasons;
    FindInTree(copy.get(), [&](Box& token) {
        const int start = token.characterOffsetInAncestor();
        if (token.childCount() > 0 || !token.resolvedStyle || start >= range.end ||
            start + token.characterCount <= range.start)
            return false;
        const int number = GetCellStyleInteger(token.resolvedStyle, StyleOption::AutoStyleReason);
        const StyleReason reason{std::u16string(token.characters()), TextResource(number)};
        if (number > 0 && std::ranges::find(reasons, reason) == reasons.end())
            reasons.push_back(reason);
        return false;
    });
    return reasons;
}

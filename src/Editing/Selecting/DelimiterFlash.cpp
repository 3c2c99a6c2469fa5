#include "Editing/Selecting/DelimiterFlash.h"

#include "Editing/Selecting/Delimiters.h"
#include "Editing/SelectionDrawing.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>

void DelimiterFlash::start(Selection const& caret, sCellStyle const* style, std::function<void()> isOver)
{
    const double seconds = GetCellStyleDouble(style, CellStyleCommand::DelimiterFlashTime);
    const FoundBox found =
        caret.isCursor() && seconds > 0 ? FindMatchingDelimiterBefore(caret, caret.left()) : FoundBox();
    if (!found)
        return;
    partner.emplace(caret.root, caret.place);
    partner->activeHighlight = true;
    partner->setRange(found.left, found.right);
    partner->computeGeometry();
    SelectionShow(*partner);
    timer.emplace(seconds, false, [isOver = std::move(isOver)](NCallbackTimer&) { isOver(); });
}

void DelimiterFlash::end()
{
    if (!partner)
        return;
    SelectionHide(*partner);
    partner.reset();
}

void DelimiterFlash::draw(NGraphics& graphics) const
{
    if (partner)
        SelectionDrawInCell(graphics, *partner);
}

#include "Editing/Selecting/DelimiterFlash.h"

#include "Boxes/Box.h"
#include "Editing/Selecting/Delimiters.h"
#include "Editing/Selection.h"
#include "Editing/SelectionDrawing.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>

std::optional<Selection> DelimiterFlash::partnerOf(Bracket const& bracket)
{
    Selection partner(bracket.root, bracket.place);
    const bool isThere = bracket.end <= bracket.root->characterCount;
    const FoundBox found = isThere ? FindMatchingDelimiterBefore(partner, bracket.end) : FoundBox();
    if (!found)
        return std::nullopt;
    partner.activeHighlight = true;
    partner.setRange(found.left, found.right);
    partner.computeGeometry();
    return partner;
}

void DelimiterFlash::start(Selection const& caret, CellStyle const* style, std::function<void()> isOver)
{
    const double seconds = GetCellStyleDouble(style, StyleOption::DelimiterFlashTime);
    if (!caret.isCaret() || seconds <= 0)
        return;
    const Bracket typed{caret.root, caret.place, caret.left()};
    std::optional<Selection> partner = partnerOf(typed);
    if (!partner)
        return;
    bracket = typed;
    SetSelectionShown(*partner);
    timer.emplace(seconds, false, [isOver = std::move(isOver)](CallbackTimer&) { isOver(); });
}

void DelimiterFlash::end()
{
    if (!bracket)
        return;
    if (std::optional<Selection> partner = partnerOf(*std::exchange(bracket, std::nullopt)))
        HideSelection(*partner);
}

void DelimiterFlash::draw(Graphics& graphics) const
{
    if (const std::optional<Selection> partner = bracket ? partnerOf(*bracket) : std::nullopt)
        DrawSelectionInCell(graphics, *partner);
}

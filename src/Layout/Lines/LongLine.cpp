#include "Layout/Lines/LongLine.h"

#include "Boxes/RowBox.h"
#include "Editing/Syntax/Parse.h"
#include "Layout/Formulas/ScriptsBox.h"
#include "Layout/Lines/LinearForm.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int DeepestLevel = 1000;

int depthWithin(Box const& row, int depth)
{
    const int inner = row.is(BoxTypeNumber::TextBox) ? 2 * depth + 2 : RowIndentIncrement(depth, &row);
    return std::min(inner, DeepestLevel);
}

// Lines may end inside the base; the scripts stand behind its last one.
bool breaksInBase(Box const& box)
{
    return box.is(BoxFlag::Scripts) && (box.has(BoxMark::HoldsLineBreak) || ScriptsBoxBaseMayBreak(box));
}

// A number with a power of ten; null for other boxes.
Box const* numberParts(Box const& box)
{
    Box const* const parts = box.is(BoxTypeNumber::NumberBox) ? box.child(0) : nullptr;
    return parts && !parts->is(BoxTypeNumber::BasicBox) ? parts : nullptr;
}

}

void LongLineWalk::walk(Box const& content, int first, int last)
{
    from = first;
    to = last;
    openedAt = -1;
    isInText = false;
    visit(content, {0, 0, 0, 0});
}

bool LongLineWalk::enters(Box const& box) const
{
    return detail == Detail::Tokens || box.has(BoxMark::HoldsLineBreak);
}

void LongLineWalk::visit(Box const& box, Place place)
{
    if (place.position + box.characterCount <= from || place.position >= to)
        return;
    if (!enters(box) || !box.child(0) || box.is(BoxTypeNumber::LineWrapBox))
        takeWhole(box, place);
    else if (box.is(BoxFlag::Row))
        visitRow(box, place);
    else if (box.isWrapper())
        visitWrapper(box, place);
    else if (Box const* const parts = numberParts(box))
        visit(*parts, place);
    else if (LinearFormBox const* const formula = LinearFormBox::alongLine(box))
        visitAlongLine(*formula, place);
    else if (breaksInBase(box))
        visitBase(box, place);
    else
        takeWhole(box, place);
}

void LongLineWalk::visitRow(Box const& box, Place place)
{
    auto const& row = static_cast<RowBox const&>(box);
    const bool isText = row.is(BoxTypeNumber::TextBox);
    const bool wasInText = isInText;
    place.depth = depthWithin(row, place.depth);
    ReachedPlace at{.row = &row,
                    .position = place.position,
                    .x = place.x,
                    .isInText = isInText,
                    .spacing = LexicalSpacing(row.rowKind(), row.resolvedStyle)};
    const std::size_t level = rowsAround++;
    if (reached && reached->size() <= level)
        reached->resize(level + 1);
    if (reached && (*reached)[level].row == &row && (*reached)[level].position <= from)
        at = (*reached)[level];
    const std::span<BoxSlot const> children = row.children();
    for (; at.child < children.size() && at.position < to; ++at.child) {
        Box const& child = *children[at.child];
        std::optional<ReachedPlace> last; // the next walk may begin in this child
        if (reached && at.position + child.characterCount >= to)
            last = at;
        at.x += at.spacing->before(child);
        isInText = at.isInText;
        visit(child, {at.position, place.depth, at.x, place.y});
        at.isInText = at.isInText || isText;
        at.x += child.width;
        at.position += child.characterCount;
        if (last)
            (*reached)[level] = *last;
    }
    isInText = wasInText;
    --rowsAround;
}

void LongLineWalk::visitWrapper(Box const& wrapper, Place place)
{
    BoxType const& type = wrapper.type();
    if (type.charactersBefore > 0 && openedAt < 0)
        openedAt = place.position;
    const int end = place.position + wrapper.characterCount;
    const Point offset = wrapper.pointOffsetToChild(0);
    visit(*wrapper.child(0),
          {place.position + type.charactersBefore, place.depth, place.x + offset.x, place.y + offset.y});
    if (type.charactersAfter > 0 && end <= to)
        extend(end);
}

void LongLineWalk::visitBase(Box const& box, Place place)
{
    Box const& base = *box.child(0);
    const int baseStart = place.position + box.type().charactersBefore,
              baseEnd = baseStart + base.characterCount;
    const Point offset = box.pointOffsetToChild(0);
    place.depth = std::min(place.depth + 2, DeepestLevel);
    visit(base, {baseStart, place.depth, place.x + offset.x, place.y + offset.y});
    if (baseEnd < from || baseEnd >= to)
        return;
    const FixCoord end = offset.x + base.width;
    take({.box = box,
          .info = box.getLexicalClass(),
          .start = baseEnd,
          .end = place.position + box.characterCount,
          .position = baseEnd,
          .depth = place.depth,
          .x = place.x + end,
          .width = box.width - end,
          .ascent = box.ascent - place.y,
          .descent = box.descent + place.y,
          .isInText = isInText,
          .isTail = true});
}

void LongLineWalk::visitAlongLine(LinearFormBox const& formula, Place place)
{
    enter(formula, place.depth);
    place.depth = std::min(place.depth + 1, DeepestLevel);
    auto sign = formula.signs().begin();
    for (int gap = 0; gap <= formula.childCount(); ++gap) {
        CharacterRange characters = formula.gapCharacters(gap);
        characters.start += place.position;
        const int gapEnd = characters.end();
        const bool isWalked = characters.start < to && gapEnd > from;
        bool isTaken = false;
        for (; sign != formula.signs().end() && sign->gap == gap; ++sign) {
            if (!isWalked)
                continue;
            // The first one has the characters, and those behind it go with it.
            const bool isFirst = !isTaken && !sign->opensPart;
            takeSign(*sign, place, isFirst ? characters : CharacterRange{gapEnd, 0},
                     isTaken && !sign->opensPart);
            isTaken = true;
        }
        if (gap == formula.childCount()) {
            if (isWalked && !isTaken)
                extend(gapEnd);
            break;
        }
        if (isWalked && !isTaken && openedAt < 0)
            openedAt = characters.start;
        visit(*formula.child(gap),
              {gapEnd, place.depth, place.x + formula.pointOffsetToChild(gap).x, place.y});
    }
}

void LongLineWalk::takeSign(LinearSign const& sign, Place place, CharacterRange characters, bool isTail)
{
    const int opened = std::exchange(openedAt, -1);
    take({.box = *sign.box,
          .info = sign.box->getLexicalClass(),
          .start = opened < 0 ? characters.start : opened,
          .end = characters.end(),
          .position = characters.start,
          .depth = place.depth,
          .x = place.x + sign.x,
          .width = sign.box->width,
          .ascent = sign.box->ascent - place.y,
          .descent = sign.box->descent + place.y,
          .isInText = isInText,
          .isTail = isTail});
}

void LongLineWalk::takeWhole(Box const& box, Place const& place)
{
    const int opened = std::exchange(openedAt, -1);
    take({.box = box,
          .info = box.getLexicalClass(),
          .start = opened < 0 ? place.position : opened,
          .end = place.position + box.characterCount,
          .position = place.position,
          .depth = place.depth,
          .x = place.x,
          .width = box.width,
          .ascent = box.ascent - place.y,
          .descent = box.descent + place.y,
          .isInText = isInText});
}

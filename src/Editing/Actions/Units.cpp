#include "Editing/Actions/Units.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Editing/Actions/ActionSteps.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>

namespace {

bool isStructure(Box const& box)
{
    return &box == &StructureToken();
}

bool isInserted(Box const& box)
{
    return StripWrapperBoxes(&box)->getLexicalClass()->implicit;
}

bool isText(Box const& box)
{
    return !isStructure(box) && int(box.characters().size()) == box.characterCount;
}

// One character of a text, both halves of a pair.
FoundBox characterOf(FoundBox const& token, int place, bool isForward)
{
    const std::u16string_view text = token.box->characters();
    const std::size_t index = std::size_t(place - token.left);
    if (isForward) {
        const bool isPair = IsHighSurrogate(text[index]) && place + 1 < token.right;
        return {token.box, place, place + (isPair ? 2 : 1)};
    }
    const bool isPair = IsLowSurrogate(text[index - 1]) && place - 1 > token.left;
    return {token.box, place - (isPair ? 2 : 1), place};
}

// The next unit that counts, behind all that is passed over.
class UnitSearch
{
public:
    UnitSearch(Box const& root, int place, bool isForward, MotionUnit unit)
        : root(root), place(place), isForward(isForward), unit(unit)
    {}

    FoundBox run(bool deletes)
    {
        while (!isAtEdge()) {
            found = FindUnit(root, place, isForward, unit);
            if (!found && deletes)
                return {};
            if (!found) {
                found = {&root, place, place};
                place += isForward ? 1 : -1;
                isBehindStructure = true;
                continue;
            }
            place = isForward ? found.right : found.left;
            if (isStructure(*found.box)) {
                if (deletes)
                    return found;
                isBehindStructure = true;
                continue;
            }
            if ((isInserted(*found.box) || IsJoiner(*found.box)) && !isBehindStructure)
                continue;
            const bool isSpace = unit == MotionUnit::Word && BoxIsLexicalOperand(found.box);
            if (!isSpace)
                break;
            isBehindStructure = false;
        }
        // An empty formula has nothing to delete.
        const bool isNothing = deletes && found && isInserted(*found.box);
        return isNothing ? FoundBox() : found;
    }

    // What was not laid out yet counts fewer characters than are selected.
    bool isAtEdge() const { return isForward ? place >= root.characterCount : place <= 0; }
    // A caret that comes into another part of a structure stops where that begins.
    int caret() const
    {
        if (isAtEdge())
            return place;
        return isForward == isBehindStructure ? found.left : found.right;
    }

private:
    Box const& root;
    int place;
    bool const isForward;
    MotionUnit const unit;
    FoundBox found;
    bool isBehindStructure = false;
};

// The moving end goes back over a unit, which is a whole structure where that was selected as one.
FoundBox shrink(Selection& selection, SelectionEnds ends, bool isForward, MotionUnit unit)
{
    Box const& root = *selection.root;
    const auto isBetween = [&](FoundBox const& box) {
        return isForward ? box.right <= ends.fixed : box.left >= ends.fixed;
    };
    FoundBox passed = FindAdjacentBox(root, ends.moving, ends.moving, !isForward, [](Box const& box) {
        return box.is(BoxFlag::StructureUnit) && !box.isWrapper();
    });
    if (!passed || !isBetween(passed))
        passed = FindUnit(root, ends.moving, isForward, unit);
    if (!passed)
        return {};
    const int place = isForward ? passed.right : passed.left;
    ends.moving = isForward ? std::min(place, ends.fixed) : std::max(place, ends.fixed);
    ExtendSelection(selection, ends);
    return passed;
}

}

bool IsJoiner(Box const& box)
{
    constexpr Unicode wordJoiner = 0x2060;
    return box.characters() == std::u16string_view(&wordJoiner, 1);
}

bool IsWordMotionUnit(Box const& box)
{
    return !box.is(BoxFlag::Row) && !box.isWrapper() && !box.is(BoxFlag::SubSuperscript);
}

bool IsExpressionMotionUnit(Box const& box)
{
    return !box.isWrapper() && !isStructure(box);
}

FoundBox FindUnit(Box const& root, int place, bool isForward, MotionUnit unit)
{
    if (place == (isForward ? root.characterCount : 0))
        return {};
    const FoundBox beside =
        FindSpanningBox(root, isForward ? place : place - 1, isForward ? place + 1 : place);
    const bool isWithin = beside && beside.left < place && place < beside.right;
    if (beside && beside.box->is(BoxTypeNumber::NumberBox) && (isWithin || unit == MotionUnit::Character)) {
        // It shows other characters than it is written with.
        const FoundBox shown = FindUnit(*beside.box->child(0), place - beside.left, isForward, unit);
        return {shown.box, shown.left + beside.left, shown.right + beside.left};
    }
    if (beside && isText(*beside.box)) {
        if (unit == MotionUnit::Character)
            return characterOf(beside, place, isForward);
        if (isWithin)
            return {beside.box, isForward ? place : beside.left, isForward ? beside.right : place};
    } else if (unit == MotionUnit::Character) {
        return beside;
    }
    return FindAdjacentBox(root, place, place, !isForward,
                           unit == MotionUnit::Word ? IsWordMotionUnit : IsExpressionMotionUnit);
}

FoundBox PassUnit(Selection& selection, MotionUnit unit, bool isForward, UnitUse use)
{
    if (IsUsable(selection))
        selection.normalizeCaret(CursorRight, false);
    if (!IsUsable(selection))
        return {};
    Box& root = *selection.root;
    const SelectionEnds ends(selection, isForward);
    const bool isShrinking = use == UnitUse::Extend && selection.isRange() && ends.moving != ends.fixed &&
                             (ends.fixed < ends.moving) != isForward;
    if (isShrinking)
        return shrink(selection, ends, isForward, unit);
    UnitSearch search(root, isForward ? selection.last() : selection.left(), isForward, unit);
    if (search.isAtEdge()) {
        if (use != UnitUse::Move)
            return {};
        selection.setCaret(isForward ? root.characterCount : 0);
        selection.restructureAndCompute(RetryNearest);
        return {&root, 0, root.characterCount};
    }
    const FoundBox found = search.run(use == UnitUse::Delete);
    if (!found)
        return {};
    const bool isInlineCell = found.box->is(BoxTypeNumber::CellBox);
    if (use == UnitUse::Move && isInlineCell && unit == MotionUnit::Character) {
        selection.box = const_cast<Box*>(found.box);
        selection.type = InlineCell;
        selection.limit = isForward ? Selection::Limit::InlineCellAhead : Selection::Limit::InlineCellBehind;
        return found;
    }
    if (use == UnitUse::Move)
        selection.setCaret(search.caret());
    else if (use == UnitUse::Delete && isStructure(*found.box))
        selection.setRange(found.left, found.right); // the sign before it is not what was meant
    else
        selection.setRange(std::min(selection.left(), found.left), std::max(selection.last(), found.right));
    if (use != UnitUse::Delete || !isStructure(*found.box))
        selection.restructureAndCompute(use == UnitUse::Move ? RetryActionForMotion(isForward)
                                                             : RetryActionForExtending(isForward));
    if (use == UnitUse::Extend)
        selection.movingEnd = isForward ? Selection::MovingEnd::Right : Selection::MovingEnd::Left;
    return found;
}

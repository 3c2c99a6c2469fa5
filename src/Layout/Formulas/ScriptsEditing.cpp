// Scripts under edits. Beside a base that is edited they must be read again with it: a script belongs to what
// stands before it, however that came there.
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/CaretPlacement.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/Parse.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptsBox.h"

#include <algorithm>

namespace {

bool isEmptyBase(Box const* base)
{
    // Scripts that have no base themselves are of the same class.
    return !base || (base->getLexicalClass()->type() == ScriptBaseToken &&
                     StripPassThroughBoxes(base)->childCount() == 0);
}

// The type with only that script.
BoxTypeNumber typeWithOne(bool isLimits, bool isUpper)
{
    using enum BoxTypeNumber;
    if (isLimits)
        return isUpper ? OverscriptBox : UnderscriptBox;
    return isUpper ? SuperscriptBox : SubscriptBox;
}

}

bool ScriptsBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                         EditReport* update)
{
    const bool isInBase = !isLimits() && right > 0 && right <= base()->characterCount;
    // Between empty scripts a place to fill is left, which the next deletion takes away with them.
    const bool leavesPlace =
        !replacement && left == 0 && right == base()->characterCount &&
        std::ranges::all_of(children().subspan(1), [](BoxSlot const& part) { return IsPlaceholder(*part); });
    // One limit stands for itself when its base goes; two need the place between them.
    const bool keepsPlace = isLimits() && childCount() > 2 && !replacement &&
                            PartDeletedWith(*this, left, right) == 0 && !isEmpty();
    if (keepsPlace) {
        if (base()->getLexicalClass()->implicit)
            setChild(0, MakePlaceholderToken()); // it was not to be seen
        else if (update)
            update->valid = ContentUnchanged;
        selected = {characterOffsetToChild(0), base()->characterCount};
        TakeOverChange(*this, 0, update);
        return true;
    }
    return isInBase && !leavesPlace ? replaceInBase(left, right, replacement, selected, update)
                                    : ReplaceInParts(*this, left, right, replacement, selected, update);
}

bool ScriptsBox::replaceInBase(int left, int right, BoxSlot& replacement, CharacterRange& selected,
                               EditReport* update)
{
    BoxSlot& slot = children()[0];
    if (left > 0 || right < slot->characterCount || !replacement) {
        if (!slot->replace(slot, left, right, replacement, selected, update))
            return false;
    } else {
        if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
            return true;
        const int length = replacement->characterCount;
        KeepTogetherAsBase(replacement, typeNumber());
        if (replacement->characterCount == length)
            return false;
        slot = std::move(replacement);
        selected = {slot->characterCount - 1, 0};
    }
    slot->parent = this;
    TakeOverChange(*this, 0, update);
    return true;
}

bool ScriptsBox::isEmpty() const
{
    return std::ranges::all_of(children(), [](BoxSlot const& part) { return IsPlaceholder(*part); });
}

// Scripts that the range takes in go. What is left of them stands in the line behind the base, to be read
// with what comes before it then.
BoxSlot ScriptsBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                int& shift, SplitOptions const& info)
{
    const bool isPartial =
        right > 0 && right <= characterCount && left < characterCount && (left > 0 || right < characterCount);
    if (!isPartial)
        return TypesetBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift,
                                       info);
    if (!replacement && PartDeletedWith(*this, left, right) >= 0 && isEmpty()) {
        shift = -left;
        return MakeEmptyOperand();
    }
    if (isLimits() && PartDeletedWith(*this, left, right) == 0)
        if (BoxSlot remaining = TakeRemainingPart(self, left, right, replacement.get(), shift))
            return remaining;
    removeScripts(left, right, !replacement);
    const int before = type().charactersBefore;
    left = std::max(left - before, 0);
    right = std::max(right - before, left);
    shift -= before;

    const BoxTypeNumber scripts = typeNumber();
    ScriptsBoxPieces pieces = ScriptsBoxSplit(std::move(self));
    const int baseLength = pieces.base ? pieces.base->characterCount : 0;
    const bool keepsPlace = !pieces.scripts && !replacement && left >= baseLength;
    if (keepsPlace && pieces.base) {
        shift -= left;
        // A name before the brackets would run together with what is in them.
        LexicalClass const* const before =
            line.leftBox() ? LexicalClassOf(*line.leftBox()) : CommaLexicalClass;
        if (!before->implicit && !StandSideBySide(before->type(), OperandToken))
            DropBracketsOfBase(pieces.base, scripts);
        return std::move(pieces.base);
    }
    const bool losesBase = !replacement && left == 0 && right >= baseLength && baseLength > 0;
    if (losesBase && pieces.scripts) {
        ScriptsBoxKeepEmptyBase(*pieces.scripts);
        line.pushRight(std::move(pieces.scripts));
        return nullptr;
    }
    line.pushRight(std::move(pieces.scripts));
    if (left >= baseLength) {
        shift -= left > baseLength;
        line.pushLeft(std::move(pieces.base));
        return replacement;
    }
    Box& base = *pieces.base;
    return base.splitAround(std::move(pieces.base), left, std::min(right, baseLength), line,
                            std::move(replacement), shift, info);
}

// A line of its own takes the base apart where that is no call any more.
void ScriptsBox::reparse(BoxSlot& slot)
{
    if (!has(BoxMark::NeedsReparse) || !resolvedStyle || ParseSettings(resolvedStyle).traditionalCalls ||
        !HasCallAsBase(*this))
        return TypesetBox::reparse(slot);
    auto row = std::make_unique<RowBox>(BoxTypeNumber::RowBox, BoxOptionsRef());
    row->parent = parent;
    row->resolvedStyle = resolvedStyle;
    row->set(BoxMark::NeedsReparse);
    BoxSlot parts[] = {std::move(slot)};
    row->takeChildren(parts);
    row->recomputeMarks();
    slot = std::move(row);
    slot->reparse(slot);
}

void ScriptsBox::removeScripts(int left, int right, bool isDeletion)
{
    const int deleted = isDeletion ? PartDeletedWith(*this, left, right) : -1;
    int start = characterOffsetToChild(1);
    for (int i = 1; i < childCount(); ++i) {
        const int end = start + child(i)->characterCount;
        if (i == deleted || (left <= start && right >= end))
            setChild(i, nullptr);
        start = end + 1;
    }
    recomputeMarks();
}

ScriptsBoxPieces ScriptsBoxSplit(BoxSlot box)
{
    auto& whole = static_cast<ScriptsBox&>(*box);
    const bool hasLower = whole.lowerScript(), hasUpper = whole.upperScript();
    const auto takePart = [&whole](int index) {
        BoxSlot part = std::move(whole.children()[std::size_t(index)]);
        if (part)
            part->parent = nullptr;
        return part;
    };
    BoxSlot base = takePart(0);
    if (isEmptyBase(base.get()))
        base.reset();
    if (!hasLower && !hasUpper)
        return {std::move(base), nullptr};

    // Nothing is above or below an empty base: the one script stands for itself, two stay together.
    if (!base && whole.isLimits()) {
        if (hasLower != hasUpper)
            return {takePart(hasUpper ? whole.upperIndex() : whole.lowerIndex()), nullptr};
        base = MakeEmptyOperand();
        std::swap(base, whole.children()[0]);
        whole.recomputeMarks();
        whole.invalidateFormat();
        return {std::move(box), nullptr};
    }

    const bool hasLostOne = whole.childCount() == 3 && hasLower != hasUpper;
    if (hasLostOne) {
        const BoxTypeNumber type = typeWithOne(whole.isLimits(), hasUpper);
        BoxSlot parts[] = {MakeScriptBase(), std::move(whole.children()[hasUpper ? 2 : 1])};
        box = CreateBox(type, parts, OptionsForOtherType(*whole.optionValues(), type));
    } else {
        whole.setChild(0, MakeScriptBase());
        whole.recomputeMarks();
    }
    box->parent = nullptr;
    box->invalidateFormat();
    return {std::move(base), std::move(box)};
}

namespace {

void setBase(Box& scripts, BoxSlot base)
{
    Box& box = *StripPassThroughBoxes(&scripts);
    box.setChild(0, std::move(base));
    BoxChildrenChanged(&box);
}

}

void ScriptsBoxKeepEmptyBase(Box& scripts)
{
    setBase(scripts, MakeEmptyOperand());
}

bool ScriptsBoxHasEmptyBase(Box const& box)
{
    Box const& scripts = *StripPassThroughBoxes(&box);
    return scripts.is(BoxFlag::SubSuperscript) && scripts.child(0) &&
           scripts.child(0)->getLexicalClass() == ImplicitOperandLexicalClass;
}

void ScriptsBoxOpenEmptyBase(Box& scripts)
{
    setBase(scripts, MakeScriptBase());
}

bool ScriptsBoxAddScript(BoxSlot& slot, BoxSlot script, CharacterRange& selected)
{
    auto& box = static_cast<ScriptsBox&>(*slot);
    Box const* const lower = box.lowerScript();
    Box const* const upper = box.upperScript();
    if (lower && upper) {
        const int lowerEnd = box.characterCount - upper->characterCount - 2;
        const bool isInUpper = selected.start > lowerEnd;
        Box const* const other = isInUpper ? lower : upper;
        selected = {isInUpper ? lowerEnd : box.characterCount - 1, 0};
        if (IsPlaceholder(*other))
            selected = {selected.start - other->characterCount, other->characterCount};
        return false;
    }

    const BoxTypeNumber type =
        box.isLimits() ? BoxTypeNumber::UnderoverscriptBox : BoxTypeNumber::SubsuperscriptBox;
    selected = {box.characterCount - 1 - (lower ? 0 : upper->characterCount + 1), 0};
    BoxSlot parts[] = {std::move(box.children()[0]), std::move(box.children()[1]), std::move(script)};
    if (!lower)
        std::swap(parts[1], parts[2]);
    const BoxOptionsRef options = OptionsForOtherType(*box.optionValues(), type);
    Box* const outer = box.parent;
    slot = CreateBox(type, parts, options);
    slot->parent = outer;
    return true;
}

bool ScriptsBoxBaseMayBreak(Box const& box)
{
    constexpr int shortest = 3;
    if (!box.is(BoxFlag::Scripts))
        return false;
    auto const& scripts = static_cast<ScriptsBox const&>(box);
    return scripts.base()->characterCount >= shortest && scripts.breaksBase() && !scripts.isLimitsMode();
}

// A caret beside scripts is as high as one in the line, whatever their place.
void ScriptsBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const bool isBehind = first == last && first == position + characterCount;
    const bool isBefore = first == last && first == position && isLimits();
    if (isBehind || isBefore) {
        FontMetrics const& font = FontMetricsOf(*this);
        PlaceCaretBeside(selection, *this, position, x, y, std::max(ascent, font.digitHeight),
                         std::max(descent, font.descenderDepth / 2));
        return;
    }
    // A range that ends in the base selects there, as if the scripts were not.
    const SpanningChildren ends = childrenSpanningRange(first, last, position);
    if (ends.first < 0 && ends.last == 0)
        base()->computeSelectionParameters(selection, ends.lastRange.start, x + pointOffsetToChild(0).x, y);
    else
        TypesetBox::computeSelectionParameters(selection, position, x, y);
}

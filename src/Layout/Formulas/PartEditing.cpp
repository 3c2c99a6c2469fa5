#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/ReplaceCharacters.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"

namespace {

// Stands where a box is required and shows nothing.
bool isMissing(Box const& part)
{
    Box const* const token = StripWrapperBoxes(&part);
    return token->is(BoxTypeNumber::BasicBox) && token->getLexicalClass()->implicit;
}

void leaveUnchanged(EditReport* update)
{
    if (update)
        update->valid = ContentUnchanged;
}

// Nothing goes with a character that stands for structure. The caret steps over it, into the part behind it:
// a placeholder there is selected.
bool stepOver(int character, Box const* part, CharacterRange& selected, EditReport* update)
{
    selected = {character, 0};
    if (part && IsPlaceholder(*part))
        selected = {character - part->characterCount, part->characterCount};
    leaveUnchanged(update);
    return true;
}

// An insertion at either end of a placeholder fills it, too.
bool takesInAll(Box const& part, int left, int right)
{
    if (IsPlaceholder(part))
        return right == part.characterCount || right == 0;
    return left == 0 && right == part.characterCount;
}

// Puts other content in the place of all that is in the part. What an item box says stays.
void replacePart(BoxSlot& slot, BoxSlot& replacement, CharacterRange& selected, EditReport* update)
{
    if (slot->is(BoxTypeNumber::ItemBox) && slot->child(0)) {
        replacePart(slot->children()[0], replacement, selected, update);
        slot->recomputeMarks();
        slot->set(BoxMark::NeedsFormat);
        return;
    }
    if (!replacement) {
        slot = MakePlaceholderToken();
        selected = {0, slot->characterCount};
        if (update) {
            update->replacedStart = 0;
            update->replacedLength = slot->characterCount;
        }
        return;
    }
    ReplaceCharacters(slot, 0, slot->characterCount, std::move(replacement), selected, update,
                      slot->inheritedStyle);
}

}

bool IsPlaceholder(Box const& part)
{
    return part.isPlaceholder() || isMissing(part) ||
           (part.resolvedStyle && GetCellStyleBool(part.resolvedStyle, StyleOption::Placeholder));
}

int PartDeletedWith(Box const& owner, int left, int right)
{
    for (int index = 0; index < owner.childCount(); ++index) {
        Box const& part = *owner.child(index);
        const int start = owner.characterOffsetToChild(index);
        const bool isPart = left == start && right == start + part.characterCount && IsPlaceholder(part);
        if (isPart || (left == start - 1 && right == start && isMissing(part)))
            return index;
    }
    return -1;
}

void TakeOverChange(Box& owner, int index, EditReport* update)
{
    owner.recomputeMarks();
    if (update && update->valid == ContentUnchanged)
        return;
    if (update && update->valid == LineSizeKept) {
        const Point place = owner.pointOffsetToChild(index);
        OffsetRect(update->rect, place.x, place.y);
        return;
    }
    owner.invalidateFormat();
    if (update)
        update->valid = NothingReported;
}

void ReplaceInPart(Box& owner, int index, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                   EditReport* update)
{
    BoxSlot& slot = owner.children()[std::size_t(index)];
    // What the part holds may be edited where the box around it may not.
    CellStyle* const style = slot->inheritedStyle ? slot->inheritedStyle : owner.resolvedStyle;
    if (takesInAll(*slot, left, right))
        replacePart(slot, replacement, selected, update);
    else if (!slot->replace(slot, left, right, replacement, selected, update) &&
             BoxCheckEditableRange(style, *slot, left, right, selected, update))
        ReplaceCharacters(slot, left, right, std::move(replacement), selected, update, style);
    if (isMissing(*slot))
        slot = MakePlaceholderToken();
    slot->parent = &owner;
    if (IsPlaceholder(*slot))
        selected = {0, slot->characterCount};
}

bool ReplaceInParts(Box& owner, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                    EditReport* update)
{
    const bool isOutside = left >= owner.characterCount || right <= 0;
    if (isOutside || (!replacement && PartDeletedWith(owner, left, right) >= 0))
        return false;

    int index = 0;
    while (index < owner.childCount() &&
           owner.characterOffsetToChild(index) + owner.child(index)->characterCount < right)
        ++index;
    if (right == left + 1) {
        const bool isBehindParts = index == owner.childCount();
        if (isBehindParts || right == owner.characterOffsetToChild(index))
            return stepOver(left, owner.child(index - 1), selected, update);
    }
    const int start = index < owner.childCount() ? owner.characterOffsetToChild(index) : owner.characterCount;
    if (left < start)
        return !BoxCheckEditableRange(nullptr, owner, left, right, selected, update);

    Box const& part = *owner.child(index);
    const bool isEditable =
        !takesInAll(part, left - start, right - start) ||
        BoxCheckEditableRange(nullptr, part, left - start, right - start, selected, update);
    if (isEditable)
        ReplaceInPart(owner, index, left - start, right - start, replacement, selected, update);
    selected.start += start;
    if (update)
        update->replacedStart += start;
    TakeOverChange(owner, index, update);
    return true;
}

BoxSlot TakeRemainingPart(BoxSlot& owner, int left, int right, Box const* replacement, int& shift)
{
    const int deleted = replacement ? -1 : PartDeletedWith(*owner, left, right);
    if (deleted < 0 || owner->childCount() != 2)
        return nullptr;
    BoxSlot remaining = std::move(owner->children()[deleted == 0 ? 1 : 0]);
    UnwrapLines(remaining);
    // The caret stays on the side on which the other part was, but before a placeholder.
    const bool isCaretBefore = deleted == 0 || IsPlaceholder(*remaining);
    shift = -left - (isCaretBefore ? remaining->characterCount : 0);
    if (IsPlaceholder(*remaining)) {
        remaining = MakeEmptyOperand();
        ++shift;
    }
    remaining->parent = nullptr;
    return remaining;
}

BoxOptionsRef OptionsForOtherType(BoxOptions const& options, BoxTypeNumber type)
{
    BoxOptions const* const defaults = DefaultOptionsOf(type);
    OptionRuleArray rules, known;
    options.shared()->appendRules(&options, CommandOrOption::None, rules, nullptr);
    for (OptionRule rule : rules) {
        rule.command = OptionNumberFromName(CommandOwnName(rule.command), defaults->shared()->groupCommand());
        if (rule.command != CommandOrOption::None)
            known.add(rule);
    }
    EvaluationContext context;
    return defaults->shared()
        ->optionsFromRules(context, defaults, {known.begin(), known.end()})
        ->withExtraOptions(options.extraOptions());
}

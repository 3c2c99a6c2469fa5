#include "Boxes/Wrappers/WrapperSpreading.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/TextBox.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Editing/ReplaceCharacters.h"
#include "Expressions/BuiltinSymbols.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <vector>

namespace {

StyleBox& asStyleBox(BoxSlot const& box)
{
    return static_cast<StyleBox&>(*box);
}

bool hasSameValue(CellStyle const* a, CellStyle const* b, CommandOrOption option)
{
    OptionValue const* const first = CellStyleOptionValue(a, option);
    OptionValue const* const second = CellStyleOptionValue(b, option);
    return first->written() == second->written() && first->isDelayed() == second->isDelayed();
}

// What the style boxes in a row have in common, and the row with one style box around it that carries this.
class CommonStyle
{
public:
    explicit CommonStyle(std::span<BoxSlot* const> parts) : parts(parts)
    {
        StyleBox const& first = asStyleBox(*parts.front());
        const auto isSame = [&](auto getter) {
            return std::ranges::all_of(parts, [&](BoxSlot const* part) {
                return (asStyleBox(*part).*getter)() == (first.*getter)();
            });
        };
        if (isSame(&StyleBox::styleName))
            name = first.styleName();
        if (isSame(&StyleBox::ownOptions))
            options = first.ownOptions();
        else if (std::ranges::all_of(parts,
                                     [](BoxSlot const* part) { return asStyleBox(*part).hasOwnStyle(); }))
            collectOptions(first.ownOptions());
        // The names would override them.
        const bool keepsNames = std::ranges::any_of(
            parts, [&](BoxSlot const* part) { return asStyleBox(*part).styleName() != name; });
        if (keepsNames)
            options = nullptr;
    }

    bool isEmpty() const { return !options && !name; }

    // Leaves each part what is its own.
    void takeFromParts() const
    {
        for (BoxSlot* const part : parts) {
            StyleBox& box = asStyleBox(*part);
            if (name)
                box.setStyleName(nullptr);
            if (options == box.ownOptions())
                box.setOwnOptions(nullptr);
            else if (options)
                takeOptions(box);
            box.child()->set(BoxMark::NeedsFormat);
            if (box.carriesNothing())
                *part = TakeOnlyChild(std::move(*part));
        }
    }

    BoxSlot putAround(BoxSlot row) const
    {
        return MakeStyleBox(std::move(row), options, OptionsWithStyleName(name));
    }

private:
    static bool isPermission(CommandOrOption option)
    {
        return option == CommandOrOption::Editable || option == CommandOrOption::Selectable;
    }

    // An option that all have with the same value. What only some parts permit is denied around them.
    void collectOptions(CellStyle* first)
    {
        OptionRuleArray set;
        GetCellStyleRules(first, EverySetOption, set);
        CellStyle* common = first;
        for (OptionRule const& rule : set) {
            const auto hasOption = [&](BoxSlot const* part) {
                return CellStyleSetsOption(asStyleBox(*part).ownOptions(), rule.command);
            };
            const auto agrees = [&](BoxSlot const* part) {
                return hasSameValue(first, asStyleBox(*part).ownOptions(), rule.command);
            };
            const bool isSetInAll = std::ranges::all_of(parts, hasOption);
            if (isSetInAll && std::ranges::all_of(parts, agrees))
                continue;
            const OptionRule denied{rule.command, false, Symbol::False};
            common = isSetInAll && isPermission(rule.command)
                         ? AddToCellStyle(common, {&denied, 1})
                         : MarkCellStyleOption(common, rule.command, false);
        }
        options = CellStyleSetsAny(common) ? common : nullptr;
    }

    void takeOptions(StyleBox& box) const
    {
        OptionRuleArray common;
        GetCellStyleRules(options, EverySetOption, common);
        CellStyle* left = box.ownOptions();
        for (OptionRule const& rule : common)
            if (hasSameValue(options, left, rule.command))
                left = MarkCellStyleOption(left, rule.command, false);
        box.setOwnOptions(left);
    }

    std::span<BoxSlot* const> parts;
    CellStyle* options = nullptr;
    char const* name = nullptr;
};

// Without the tokens that the parser has put in, which nobody wraps or writes.
std::vector<BoxSlot*> writtenParts(Box& row)
{
    std::vector<BoxSlot*> parts;
    for (BoxSlot& part : row.children())
        if (!part->is(BoxTypeNumber::BasicBox) || !LexicalClassOf(*part)->implicit)
            parts.push_back(&part);
    return parts;
}

// Nothing when a part has another wrapper, or none.
bool haveSameWrapper(std::span<BoxSlot* const> parts)
{
    Box const& first = **parts.front();
    const bool isStyle = first.is(BoxTypeNumber::StyleBox);
    return std::ranges::all_of(parts, [&](BoxSlot const* part) {
        return (*part)->is(first.typeNumber()) &&
               (isStyle || (*part)->optionValues() == first.optionValues());
    });
}

// Puts the wrapper around everything that the line got from the content.
class WrappedPieces
{
public:
    WrappedPieces(SplitLine& line, Box const& wrapper)
        : line(line), wrapper(wrapper), left(line.leftCount()), right(line.rightCount())
    {}

    void wrap()
    {
        std::vector<BoxSlot> pieces;
        while (line.leftCount() > left)
            pieces.push_back(RewrapInStyleBox(line.popLeft(), &wrapper));
        std::ranges::reverse(pieces);
        line.pushLeft(pieces);
        pieces.clear();
        while (line.rightCount() > right)
            pieces.push_back(RewrapInStyleBox(line.popRight(), &wrapper));
        line.pushRight(pieces);
    }

private:
    SplitLine& line;
    Box const& wrapper;
    int const left, right;
};

BoxSlot splitStructure(Box& wrapper, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                       SplitOptions info)
{
    const bool isBare = replacement && !info.wrapsWhereCut();
    info.reflattenMark = -1;
    WrappedPieces pieces(line, wrapper);
    BoxSlot content = std::move(wrapper.children()[0]);
    Box& split = *content;
    replacement =
        split.splitAround(std::move(content), left, right, line, std::move(replacement), shift, info);
    pieces.wrap();
    return replacement && !isBare ? RewrapInStyleBox(std::move(replacement), &wrapper)
                                  : std::move(replacement);
}

BoxSlot splitRow(BoxSlot wrapper, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                 SplitOptions info)
{
    if (replacement && info.wrapsWhereCut()) {
        const bool isRow = replacement->is(BoxTypeNumber::RowBox);
        replacement = RewrapInStyleBox(std::move(replacement), wrapper.get());
        if (isRow)
            SpreadWrapper(replacement);
        if (info.keepBare == 0)
            info.keepBare = 1;
    }
    SpreadWrapper(wrapper);
    Box& row = *wrapper;
    return row.splitAround(std::move(wrapper), left, right, line, std::move(replacement), shift, info);
}

}

Box const* ThroughSpreadableWrappers(Box const* box)
{
    while (box->is(BoxFlag::Spreadable) && box->child(0))
        box = box->child(0);
    return box;
}

BoxSlot RewrapInStyleBox(BoxSlot box, Box const* model, CellStyle* style)
{
    if (!model)
        return box;
    // A token's automatic styles give way to the style box right around it.
    box->set(BoxMark::NeedsFormat);
    if (model->is(BoxTypeNumber::StyleBox))
        return MakeStyleBox(std::move(box), model->ownOptions(), BoxOptionsRef(model->optionValues()), style);
    return CreateBox(model->typeNumber(), {&box, 1}, BoxOptionsRef(model->optionValues()), style);
}

void RewrapLike(BoxSlot& content, Box const& model)
{
    if (!model.is(BoxFlag::PassThrough))
        return;
    if (model.child(0))
        RewrapLike(content, *model.child(0));
    const bool isStyling = model.is(BoxTypeNumber::StyleBox) || model.is(BoxTypeNumber::AdjustmentBox);
    CellStyle const* const own = model.ownOptions();
    const bool goesToo = own && CellStyleSetsOption(own, StyleOption::StyleBoxAutoDelete) &&
                         GetCellStyleBool(own, StyleOption::StyleBoxAutoDelete);
    if (isStyling && !goesToo)
        content = RewrapInStyleBox(std::move(content), &model);
}

void SpreadWrapper(BoxSlot& slot)
{
    Box const* const content = slot && slot->is(BoxFlag::PassThrough) ? slot->child(0) : nullptr;
    if (!content || content->is(BoxFlag::Leaf))
        return;
    const BoxSlot wrapper = SwitchOutBox(slot, std::move(slot->children()[0]));
    if (slot->is(BoxFlag::Spreadable))
        SpreadWrapper(slot);
    if (slot->is(BoxTypeNumber::TextBox))
        static_cast<TextBox&>(*slot).forgetSource();
    for (BoxSlot& part : slot->children())
        if (part)
            part = RewrapInStyleBox(std::move(part), wrapper.get());
    slot->recomputeMarks();
    slot->invalidateFormat();
}

void GatherWrappers(BoxSlot& row)
{
    const auto isWrapped = [](BoxSlot const& part) { return part->is(BoxFlag::Spreadable); };
    if (std::ranges::none_of(row->children(), isWrapped))
        return;
    const std::vector<BoxSlot*> parts = writtenParts(*row);
    if (parts.size() < 2 || !isWrapped(*parts.front()) || !haveSameWrapper(parts))
        return;
    Box* const parent = row->parent;
    if ((*parts.front())->is(BoxTypeNumber::StyleBox)) {
        const CommonStyle common(parts);
        if (common.isEmpty())
            return;
        common.takeFromParts();
        row->recomputeMarks();
        if (!(*parts.front())->is(BoxTypeNumber::StyleBox))
            GatherWrappers(row);
        row = common.putAround(std::move(row));
    } else {
        BoxSlot wrapper = (*parts.front())->cloneWithoutChildren();
        for (BoxSlot* const part : parts)
            *part = TakeOnlyChild(std::move(*part));
        row->recomputeMarks();
        GatherWrappers(row);
        row = RewrapInStyleBox(std::move(row), wrapper.get());
    }
    row->parent = parent;
}

void StripEmptyStyleBoxes(BoxSlot& slot)
{
    while (slot->is(BoxTypeNumber::StyleBox) && asStyleBox(slot).carriesNothing())
        SwitchOutBox(slot, std::move(slot->children()[0]));
    if (slot->is(BoxFlag::PassThrough) && slot->child(0))
        StripEmptyStyleBoxes(slot->children()[0]);
}

BoxSlot SplitSpreadableWrapper(BoxSlot wrapper, int left, int right, SplitLine& line, BoxSlot replacement,
                               int& shift, SplitOptions const& info)
{
    const int length = wrapper->characterCount;
    const bool isCut = left < length && right > 0 && (left > 0 || right < length);
    Box const& content = *ThroughSpreadableWrappers(wrapper.get());
    const bool isToken = content.is(BoxFlag::Leaf) && !content.is(BoxFlag::Value);
    if (isCut && content.is(BoxFlag::Row))
        return splitRow(std::move(wrapper), left, right, line, std::move(replacement), shift, info);
    if (isCut && !isToken)
        return splitStructure(*wrapper, left, right, line, std::move(replacement), shift, info);
    SplitOptions whole = info;
    if (isCut && isToken)
        whole.keepBare = 0;
    return SplitFinisher(std::move(wrapper), left, right, line, std::move(replacement), whole);
}

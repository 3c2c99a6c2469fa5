#include "Boxes/Box.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <vector>

static_assert(sizeof(Box) <= 64);

namespace {

// Scripts and roots are as high as what they stand at.
bool isHighByItself(Box const& box)
{
    using enum BoxTypeNumber;
    const BoxTypeNumber type = box.typeNumber();
    return box.is(BoxFlag::StructureUnit) && !box.is(BoxFlag::Wrapper) && !box.is(BoxFlag::Scripts) &&
           type != MultiscriptBox && type != RadicalBox && type != SqrtBox;
}

// The summaries that say nothing of what was there before; the others stay until somebody has heard them.
constexpr std::uint32_t GatheredAnew =
    std::uint32_t(BoxMark::HoldsLineBreak) | std::uint32_t(BoxMark::HoldsErrors) |
    std::uint32_t(BoxMark::HoldsInlineCell) | std::uint32_t(BoxMark::DependsOnViewPoint) |
    std::uint32_t(BoxMark::Overhangs) | std::uint32_t(GrowsBrackets);

}

void DestroyBoxTree::operator()(Box* box) const
{
    // What is still to go forms a list through `parent`.
    box->parent = nullptr;
    for (Box* next = box; next;) {
        Box* const current = next;
        next = current->parent;
        for (BoxSlot& slot : current->children()) {
            if (Box* const child = slot.release()) {
                child->parent = next;
                next = child;
            }
        }
        delete current;
    }
}

Box::Box(BoxTypeNumber number, BoxOptionsRef optionValues)
    : holder(optionValues ? std::move(optionValues) : BoxOptionsRef(DefaultOptionsOf(number))),
      number(std::uint32_t(number))
{
    set(GrowsBrackets, isHighByItself(*this));
}

Box::Box(Box const& other)
    : PooledObject(), resolvedStyle(other.resolvedStyle), inheritedStyle(other.inheritedStyle),
      holder(other.holder), characterCount(other.characterCount), formatWidth(other.formatWidth),
      width(other.width), ascent(other.ascent), descent(other.descent), marks(other.marks),
      number(other.number)
{
    for (const BoxMark mark : {BoxMark::HasReadErrors, BoxMark::HasFormatErrors, BoxMark::HasObjectNumber})
        set(mark, false);
    CopyBoxErrors(other, *this);
}

Box::~Box()
{
    constexpr std::uint32_t rememberedElsewhere = std::uint32_t(BoxMark::HasReadErrors) |
                                                  std::uint32_t(BoxMark::HasFormatErrors) |
                                                  std::uint32_t(BoxMark::HasObjectNumber);
    if (!(marks & rememberedElsewhere))
        return;
    if (has(BoxMark::HasReadErrors))
        RemoveBoxErrors(*this, BoxErrorKind::Reading);
    if (has(BoxMark::HasFormatErrors))
        RemoveBoxErrors(*this, BoxErrorKind::Layout);
    if (has(BoxMark::HasObjectNumber))
        GetEvaluationServices().forgetBox(*this);
}

int Box::childIndex(Box const* box) const
{
    const std::span<BoxSlot const> slots = children();
    const auto found = std::ranges::find(slots, box, &BoxSlot::get);
    return found == slots.end() ? -1 : int(found - slots.begin());
}

BoxSlot* Box::slot() const
{
    if (!parent)
        return nullptr;
    const int index = parent->childIndex(this);
    return index < 0 ? nullptr : &parent->children()[std::size_t(index)];
}

void Box::setChild(int index, BoxSlot box)
{
    if (!CheckThat(index >= 0 && index < childCount()))
        return;
    if (box)
        box->parent = this;
    children()[std::size_t(index)] = std::move(box);
}

void Box::takeChildren(std::span<BoxSlot> boxes)
{
    const std::size_t count = std::min(boxes.size(), children().size());
    for (std::size_t i = 0; i < count; ++i)
        setChild(int(i), std::move(boxes[i]));
}

int Box::characterOffsetToChild(int index) const
{
    int offset = type().charactersBefore;
    for (BoxSlot const& child : children().first(std::size_t(std::clamp(index, 0, childCount()))))
        if (child)
            offset += child->characterCount + type().charactersBetween;
    return offset;
}

void Box::childOffsets(std::span<ChildOffsets> offsets) const
{
    int characters = type().charactersBefore;
    const std::span<BoxSlot const> slots = children();
    for (std::size_t i = 0; i < std::min(offsets.size(), slots.size()); ++i) {
        offsets[i] = {pointOffsetToChild(int(i)), characters};
        if (slots[i])
            characters += slots[i]->characterCount + type().charactersBetween;
    }
}

// Whoever tells of changes knows the original alone, so the copy asks for what it shows.
static void layOutAnewIfLive(Box& copy)
{
    const bool isLive =
        copy.is(BoxFlag::Control) || (copy.optionValues() && copy.optionValues()->hasDynamicOptions());
    for (Box* box = isLive ? &copy : nullptr; box && !box->has(BoxMark::NeedsFormat); box = box->parent)
        box->set(BoxMark::NeedsFormat);
}

BoxSlot Box::clone() const
{
    BoxSlot copy = cloneWithoutChildren();
    layOutAnewIfLive(*copy);
    std::vector<std::pair<Box const*, Box*>> pending;
    if (!children().empty())
        pending.emplace_back(this, copy.get());
    while (!pending.empty()) {
        const auto [from, to] = pending.back();
        pending.pop_back();
        const std::span<BoxSlot> target = to->children();
        for (std::size_t i = 0; i < target.size(); ++i) {
            Box const* const child = from->children()[i].get();
            if (!child)
                continue;
            target[i] = child->cloneWithoutChildren();
            target[i]->parent = to;
            layOutAnewIfLive(*target[i]);
            if (!child->children().empty())
                pending.emplace_back(child, target[i].get());
        }
    }
    return copy;
}

std::size_t Box::bytes() const
{
    std::size_t sum = 0;
    std::vector<Box const*> pending = {this};
    while (!pending.empty()) {
        Box const* const box = pending.back();
        pending.pop_back();
        sum += box->ownBytes();
        for (BoxSlot const& child : box->children())
            if (child)
                pending.push_back(child.get());
    }
    return sum;
}

void Box::reparse(BoxSlot&)
{
    if (!has(BoxMark::NeedsReparse))
        return;
    for (BoxSlot& child : children()) {
        if (!child)
            continue;
        child->reparse(child);
        child->parent = this;
    }
    recomputeMarks();
    set(BoxMark::NeedsReparse, false);
    set(BoxMark::NeedsFormat);
}

bool Box::needsFormat(CellStyle const* style, FormatPass const* info) const
{
    if (style != resolvedStyle)
        return true;
    if (!info)
        return false;
    return info->forceAll || formatWidth != info->handed.extent.width ||
           has(BoxMark::BreaksLines) != info->handed.extent.breaksLines ||
           (has(BoxMark::NeedsFormat) && info->honoursMarks) || dependsOnCode(*info);
}

bool Box::dependsOnCode(FormatPass const& info) const
{
    return info.handed.code.concernsStyles() || has(BoxMark::IsHinted);
}

void Box::recomputeMarks()
{
    BoxType const& row = type();
    const std::span<BoxSlot> slots = children();
    int characters = row.charactersBefore + row.charactersAfter;
    if (!slots.empty())
        characters += row.charactersBetween * (int(slots.size()) - 1);
    std::uint32_t gathered = 0;
    for (BoxSlot const& child : slots) {
        if (!child)
            continue;
        child->parent = this;
        gathered |= child->marks;
        characters += child->characterCount;
    }
    characterCount = characters;
    marks = (marks & ~GatheredAnew) | (gathered & BoxSummaryMarks);
    if (isHighByItself(*this))
        set(GrowsBrackets);
    if (hasErrors())
        set(BoxMark::HoldsErrors);
}

void Box::invalidateFormat()
{
    for (Box* box = this; box;) {
        box->set(BoxMark::NeedsFormat);
        Box* next = box->parent;
        if (!next && box->is(BoxTypeNumber::BoxDataBox)) {
            auto const& content = static_cast<BoxDataBox const&>(*box);
            content.markCellsForLayout();
            next = content.enclosingCellBox();
        }
        box = next;
    }
}

TypedColor Box::backgroundOption() const
{
    if (!holder || !holder->shared()->hasOptions())
        return {};
    const CommandOrOption option = OptionNumberFromName("Background", holder->shared()->groupCommand());
    OptionValue const* const value = holder->option(option);
    return value ? value->colorValue() : TypedColor();
}

bool Box::equal(Box const& other, BoxComparison how) const
{
    const std::span<BoxSlot const> own = children(), others = other.children();
    return std::ranges::equal(own, others, [=](BoxSlot const& a, BoxSlot const& b) {
        return a && b ? BoxesEqual(a.get(), b.get(), how) : a == b;
    });
}

std::u16string_view Box::characters() const
{
    Box const* const content = isWrapper() ? child(0) : nullptr;
    return content ? content->characters() : std::u16string_view();
}

std::vector<ExprRef> Box::writtenArguments() const
{
    OptionValue const* const argument = holder && type().argumentOption != CommandOrOption::None
                                            ? holder->option(type().argumentOption)
                                            : nullptr;
    return argument ? std::vector{ExprRef(argument->written())} : std::vector<ExprRef>();
}

void Box::markStylesInUse() const
{
    MarkCellStyleInUse(resolvedStyle);
    MarkCellStyleInUse(inheritedStyle);
}

void Box::writeToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const bool isNumbered = info.withObjectNumbers && has(BoxMark::HasObjectNumber);
    if (isNumbered)
        SYPutFunction(link, "TagBox", 2);
    writeUnnumberedToLink(link, info);
    if (isNumbered) {
        SYPutFunction(link, "DebugTag", 1);
        SYPutInteger(link, GetEvaluationServices().objectNumber(Place().at(*this)));
    }
}

bool Box::hasErrors() const
{
    return has(BoxMark::HasReadErrors) || has(BoxMark::HasFormatErrors) || HasOptionErrors(*this) ||
           hasOwnErrors();
}

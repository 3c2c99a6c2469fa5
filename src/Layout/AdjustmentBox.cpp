#include "Layout/AdjustmentBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

using Holder = std::unique_ptr<BoxOptions>;

AdjustmentBoxOptions const& adjustmentOf(BoxOptionsRef const& optionValues)
{
    return static_cast<AdjustmentBoxOptions const&>(*optionValues);
}

// What is cancelled is no option any more.
void setMoves(BoxOptions& holder, FloatRect const& margins, double shift)
{
    using enum CommandOrOption;
    constexpr double least = 0.00001;
    const bool hasMargins = std::abs(margins.left) > least || std::abs(margins.right) > least ||
                            std::abs(margins.bottom) > least || std::abs(margins.top) > least;
    const bool isShifted = std::abs(shift) > least;
    const FloatRect kept = hasMargins ? margins : FloatRect();
    holder.setOptionFromExpr(
        AdjustmentBoxOptionsBoxMargins,
        MakeListExpr(MakeListExpr({kept.left, kept.right}), MakeListExpr({kept.bottom, kept.top})).get());
    holder.setOptionFromExpr(AdjustmentBoxOptionsBoxBaselineShift, MakeRealExpr(isShifted ? shift : 0).get());
    holder.setPresent(AdjustmentBoxOptionsBoxMargins, hasMargins);
    holder.setPresent(AdjustmentBoxOptionsBoxBaselineShift, isShifted);
}

// One that moves as far as both. Of the other options those of the inner box count first.
BoxOptionsRef MergeAdjustments(BoxOptionsRef const& outerOptions, BoxOptionsRef const& innerOptions)
{
    AdjustmentBoxOptions const& outer = adjustmentOf(outerOptions);
    AdjustmentBoxOptions const& inner = adjustmentOf(innerOptions);
    Holder merged =
        MergeBoxOptions(nullptr, &outer, &inner, nullptr, int(StyleCombination::BothValues), false)->clone();
    setMoves(*merged,
             {outer.margins.left + inner.margins.left, outer.margins.right + inner.margins.right,
              outer.margins.bottom + inner.margins.bottom, outer.margins.top + inner.margins.top},
             outer.baselineShift + inner.baselineShift);
    return BoxOptions::intern(std::move(merged));
}

bool hasNoOptions(BoxOptions const& optionValues)
{
    return optionValues.optionsPresent() == 0 && !optionValues.extraOptions();
}

FixCoord inEms(Box const& box, double ems)
{
    return RoundedLength(ems * FontMetricsOf(box).emWidth);
}

FixCoord inXHeights(Box const& box, double heights)
{
    return RoundedLength(heights * FontMetricsOf(box).xHeight);
}

}

void AdjustmentBoxOptions::computeLocalValues()
{
    using enum CommandOrOption;
    margins = option(AdjustmentBoxOptionsBoxMargins)->doubleRectValue();
    baselineShift = option(AdjustmentBoxOptionsBoxBaselineShift)->doubleValue();
    isStrippedOnInput = option(AdjustmentBoxOptionsStripOnInput)->boolValue();
}

BoxSlot AdjustmentBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    // Styles go around adjustments, so that these meet.
    BoxSlot content = std::move(children.front());
    BoxSlot* place = &content;
    Box* innermostStyle = nullptr;
    while ((*place)->is(BoxTypeNumber::StyleBox) && (*place)->child(0)) {
        innermostStyle = place->get();
        place = &innermostStyle->children()[0];
    }
    if ((*place)->is(BoxTypeNumber::AdjustmentBox)) {
        const BoxSlot inner = std::move(*place);
        optionValues = MergeAdjustments(optionValues, BoxOptionsRef(inner->optionValues()));
        *place = std::move(inner->children()[0]);
    }
    if (!hasNoOptions(*optionValues)) {
        BoxSlot box = std::make_unique<AdjustmentBox>(BoxTypeNumber::AdjustmentBox, std::move(optionValues));
        box->setChild(0, std::move(*place));
        box->recomputeMarks();
        *place = std::move(box);
    }
    content->parent = nullptr;
    for (Box* style = innermostStyle; style; style = style->parent)
        style->recomputeMarks();
    return content;
}

Point AdjustmentBox::pointOffsetToChild(int) const
{
    return {inEms(*this, options().margins.left), inXHeights(*this, options().baselineShift)};
}

void AdjustmentBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    frame.formatChildren();
    adjustMetrics();
}

void AdjustmentBox::recomputeMarks()
{
    PassThroughBox::recomputeMarks();
    FloatRect const& margins = options().margins;
    if (std::min({margins.left, margins.right, margins.top, margins.bottom}) < 0)
        set(BoxMark::Overhangs);
}

void AdjustmentBox::adjustMetrics()
{
    FloatRect const& margins = options().margins;
    const FixCoord shift = inXHeights(*this, options().baselineShift);
    setMetrics(child()->width + inEms(*this, margins.left) + inEms(*this, margins.right),
               child()->ascent + inXHeights(*this, margins.top) - shift,
               child()->descent + inXHeights(*this, margins.bottom) + shift);
}

void AdjustmentBox::resize(BoxSlot& slot, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent,
                           FormatPass* info)
{
    PassThroughBox::resize(slot, newWidth, newAscent, newDescent, info);
    adjustMetrics();
}

bool AdjustmentBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                            CharacterRange& selected, EditReport* update)
{
    if (!PassThroughBox::replace(slot, left, right, replacement, selected, update))
        return false;
    adjustMetrics();
    if (update)
        update->redrawAll = true;
    return true;
}

BoxSlot AdjustmentBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                   int& shift, SplitOptions const& info)
{
    return SplitSpreadableWrapper(std::move(self), left, right, line, std::move(replacement), shift, info);
}

void AdjustmentBox::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                               FixCoord y) const
{
    if (selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    selection.pushStyleWrapper(*this);
    PassThroughBox::computeSelectionParameters(selection, position, x, y);
}

FloatPoint NudgeBox(BoxSlot& slot, FloatPoint shift)
{
    Box* const parent = slot->parent;
    Holder holder = DefaultOptionsOf(BoxTypeNumber::AdjustmentBox)->clone();
    setMoves(*holder, {.left = shift.x, .right = -shift.x, .bottom = -shift.y, .top = shift.y}, shift.y);
    BoxSlot content[] = {std::move(slot)};
    slot = AdjustmentBox::create(content, BoxOptions::intern(std::move(holder)));
    slot->parent = parent;

    Box const* adjustment = slot.get();
    while (adjustment->is(BoxTypeNumber::StyleBox) && adjustment->child(0))
        adjustment = adjustment->child(0);
    if (!adjustment->is(BoxTypeNumber::AdjustmentBox))
        return {};
    FloatRect const& margins = adjustmentOf(BoxOptionsRef(adjustment->optionValues())).margins;
    return {margins.left, margins.top};
}

void JoinAdjustments(BoxSlot& slot)
{
    if (!slot->is(BoxFlag::PassThrough) || !slot->child(0))
        return;
    JoinAdjustments(slot->children()[0]);
    Box const* inner = slot->child(0);
    while (inner->is(BoxTypeNumber::StyleBox) && inner->child(0))
        inner = inner->child(0);
    if (!slot->is(BoxTypeNumber::AdjustmentBox) || !inner->is(BoxTypeNumber::AdjustmentBox))
        return;
    Box* const parent = slot->parent;
    BoxOptionsRef const outer(slot->optionValues());
    BoxSlot content[] = {std::move(slot->children()[0])};
    slot = AdjustmentBox::create(content, outer);
    slot->parent = parent;
    slot->setNeedsFormatRecursive();
}

#include "Layout/AdjustmentBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

using Holder = std::unique_ptr<BoxMetaclass>;

AdjustmentBoxMetaclass const& adjustmentOf(BoxMetaclassRef const& metaclass)
{
    return static_cast<AdjustmentBoxMetaclass const&>(*metaclass);
}

// What is cancelled is no option any more.
void setMoves(BoxMetaclass& holder, FloatRect const& margins, double shift)
{
    using enum NMenuCommand;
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
BoxMetaclassRef MergeAdjustments(BoxMetaclassRef const& outerOptions, BoxMetaclassRef const& innerOptions)
{
    AdjustmentBoxMetaclass const& outer = adjustmentOf(outerOptions);
    AdjustmentBoxMetaclass const& inner = adjustmentOf(innerOptions);
    Holder merged =
        MergeBoxMetaclasses(nullptr, &outer, &inner, nullptr, int(StyleCombination::BothValues), false)
            ->clone();
    setMoves(*merged,
             {outer.margins.left + inner.margins.left, outer.margins.right + inner.margins.right,
              outer.margins.bottom + inner.margins.bottom, outer.margins.top + inner.margins.top},
             outer.baselineShift + inner.baselineShift);
    return BoxMetaclass::intern(std::move(merged));
}

bool hasNoOptions(BoxMetaclass const& metaclass)
{
    return metaclass.optionsPresent() == 0 && !metaclass.extraOptions();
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

void AdjustmentBoxMetaclass::computeLocalValues()
{
    using enum NMenuCommand;
    margins = option(AdjustmentBoxOptionsBoxMargins)->doubleRectValue();
    baselineShift = option(AdjustmentBoxOptionsBoxBaselineShift)->doubleValue();
    isStrippedOnInput = option(AdjustmentBoxOptionsStripOnInput)->boolValue();
}

BoxSlot AdjustmentBox::create(std::span<BoxSlot> children, BoxMetaclassRef metaclass)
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
        metaclass = MergeAdjustments(metaclass, BoxMetaclassRef(inner->metaclass()));
        *place = std::move(inner->children()[0]);
    }
    if (!hasNoOptions(*metaclass)) {
        BoxSlot box = std::make_unique<AdjustmentBox>(BoxTypeNumber::AdjustmentBox, std::move(metaclass));
        box->setChild(0, std::move(*place));
        box->recomputeFlags();
        *place = std::move(box);
    }
    content->parent = nullptr;
    for (Box* style = innermostStyle; style; style = style->parent)
        style->recomputeFlags();
    return content;
}

NPoint AdjustmentBox::xyOffsetToChild(int) const
{
    return {inEms(*this, options().margins.left), inXHeights(*this, options().baselineShift)};
}

void AdjustmentBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    frame.formatChildren();
    adjustMetrics();
}

void AdjustmentBox::recomputeFlags()
{
    AdminBox::recomputeFlags();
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
                           FormatInfo* info)
{
    AdminBox::resize(slot, newWidth, newAscent, newDescent, info);
    adjustMetrics();
}

bool AdjustmentBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                            CharacterRange& selected, UpdateInfo* update)
{
    if (!AdminBox::replace(slot, left, right, replacement, selected, update))
        return false;
    adjustMetrics();
    if (update)
        update->redrawAll = true;
    return true;
}

BoxSlot AdjustmentBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                            BoxSlot replacement, int& shift, SplitInfo const& info)
{
    return SplitSpreadableWrapper(std::move(self), left, right, line, std::move(replacement), shift, info);
}

void AdjustmentBox::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                               FixCoord y) const
{
    if (selection.addBoxToVirRectIfSelected(*this, position, x, y))
        return;
    selection.pushStyleWrapper(*this);
    AdminBox::computeSelectionParameters(selection, position, x, y);
}

FloatPoint NudgeBox(BoxSlot& slot, FloatPoint shift)
{
    Box* const parent = slot->parent;
    Holder holder = DefaultMetaclass(BoxTypeNumber::AdjustmentBox)->clone();
    setMoves(*holder, {.left = shift.x, .right = -shift.x, .bottom = -shift.y, .top = shift.y}, shift.y);
    BoxSlot content[] = {std::move(slot)};
    slot = AdjustmentBox::create(content, BoxMetaclass::intern(std::move(holder)));
    slot->parent = parent;

    Box const* adjustment = slot.get();
    while (adjustment->is(BoxTypeNumber::StyleBox) && adjustment->child(0))
        adjustment = adjustment->child(0);
    if (!adjustment->is(BoxTypeNumber::AdjustmentBox))
        return {};
    FloatRect const& margins = adjustmentOf(BoxMetaclassRef(adjustment->metaclass())).margins;
    return {margins.left, margins.top};
}

void JoinAdjustments(BoxSlot& slot)
{
    if (!slot->is(BoxFlag::Admin) || !slot->child(0))
        return;
    JoinAdjustments(slot->children()[0]);
    Box const* inner = slot->child(0);
    while (inner->is(BoxTypeNumber::StyleBox) && inner->child(0))
        inner = inner->child(0);
    if (!slot->is(BoxTypeNumber::AdjustmentBox) || !inner->is(BoxTypeNumber::AdjustmentBox))
        return;
    Box* const parent = slot->parent;
    BoxMetaclassRef const outer(slot->metaclass());
    BoxSlot content[] = {std::move(slot->children()[0])};
    slot = AdjustmentBox::create(content, outer);
    slot->parent = parent;
    slot->setNeedsFormatRecursive();
}

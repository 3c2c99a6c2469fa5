#include "Boxes/FormatFrame.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/CellServices.h"
#include "Boxes/ErrorBox.h"
#include "Boxes/EvaluationServices.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

FormatFrame::FormatFrame(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
    : box(*slot), formatPass(info), boxOffset(offset), handedIn(info->handed),
      errors(*slot, BoxErrorKind::Layout), state(begin(slot, style))
{}

FormatFrame::~FormatFrame()
{
    formatPass->handed = handedIn;
}

FormatFrame::State FormatFrame::begin(BoxSlot& slot, CellStyle* style)
{
    FormatPass& info = *formatPass;
    if (!CheckThat(style != nullptr))
        return State::Done;
    if (FormatDepth::isExceeded()) {
        ReplaceWithTooDeepBox(slot, style);
        return State::Done;
    }
    if (ConvertBoxToFormatContext(slot, boxOffset, info)) {
        slot->format(slot, style, boxOffset, &info);
        return State::Done;
    }
    const bool hasSameStyle = style == std::exchange(box.inheritedStyle, style) && box.resolvedStyle;
    if (info.defersDynamic && box.optionValues() && box.optionValues()->hasDynamicOptions()) {
        box.set(BoxMark::NeedsFormat);
        GetCellServices().markForLayout(info.place.cell);
        return State::Done;
    }

    // Nothing that the style is worked out from has changed.
    const bool isDebugging = IsDebuggerEnabled();
    if (hasSameStyle && !info.reresolvesOptions && !isDebugging && !box.needsFormat(box.resolvedStyle, &info))
        return State::Unchanged;

    const ErrorList errorsBefore = RemoveBoxErrors(box, BoxErrorKind::Layout);
    CellStyle* const outerStyle = style;
    if (isDebugging)
        if (CellStyle* const highlight = GetEvaluationServices().debuggerState(info.place.at(box)).highlight)
            style = highlight;
    style = resolveStyle(style);
    ComputeBackgroundMark(box, style, outerStyle, info);
    if (!box.needsFormat(style, &info)) {
        AddBoxErrors(box, BoxErrorKind::Layout, errorsBefore);
        return State::Unchanged;
    }

    box.resolvedStyle = style;
    box.set(BoxMark::NeedsFormat, false);
    box.set(BoxMark::IsNew);
    box.set(BoxMark::IsHinted, info.handed.code.concernsStyles());
    box.formatWidth = info.handed.extent.width;
    box.set(BoxMark::BreaksLines, info.handed.extent.breaksLines);
    return State::NeedsFormat;
}

CellStyle* FormatFrame::resolveStyle(CellStyle* style)
{
    if (box.type().firstOption != CommandOrOption::None) {
        EvaluationContext context(formatPass->place.at(box));
        style = CombineNamedStyle(context, ResolveBaseStyle(box, style, context), box.tagName());
        ResolveOptionsForStyle(box, style, *formatPass);
    }
    return box.ownStyle(style, formatPass);
}

Font* FormatFrame::font() const
{
    return box.resolvedStyle->font;
}

void FormatFrame::formatChild(int index)
{
    formatChild(index, box.childStyle(box.resolvedStyle, index, formatPass));
}

void FormatFrame::formatChild(int index, CellStyle* style)
{
    formatChild(index, style, box.childFormatLimits(handedIn.extent));
}

void FormatFrame::formatChild(int index, CellStyle* style, FormatLimits const& extent)
{
    BoxSlot& slot = box.children()[std::size_t(index)];
    if (!slot)
        return;
    formatPass->handed.extent = extent;
    slot->parent = &box;
    slot->format(slot, style, boxOffset + offsetOfChild(index, slot), formatPass);
    slot->parent = &box;
}

int FormatFrame::offsetOfChild(int index, BoxSlot const& slot)
{
    Box const* const last = lastChild >= 0 && index == lastChild + 1 ? (&slot)[-1].get() : nullptr;
    lastChildOffset = last ? lastChildOffset + last->characterCount + box.type().charactersBetween
                           : box.characterOffsetToChild(index);
    lastChild = index;
    return lastChildOffset;
}

void FormatFrame::formatChildren()
{
    for (int i = 0; i < box.childCount(); ++i)
        formatChild(i);
    box.recomputeMarks();
}

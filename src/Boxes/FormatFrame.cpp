#include "Boxes/FormatFrame.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/CellServices.h"
#include "Boxes/ErrorBox.h"
#include "Boxes/EvaluationServices.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

FormatFrame::FormatFrame(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
    : box(*slot), formatInfo(info), boxOffset(offset), handedIn(info->handed),
      errors(*slot, BoxErrorKind::Layout), state(begin(slot, style))
{}

FormatFrame::~FormatFrame()
{
    formatInfo->handed = handedIn;
}

FormatFrame::State FormatFrame::begin(BoxSlot& slot, sCellStyle* style)
{
    FormatInfo& info = *formatInfo;
    if (!FEAssert(style != nullptr))
        return State::Done;
    if (FormatDepth::isExceeded()) {
        ReplaceWithMaxFormatDepthErrorBox(slot, style);
        return State::Done;
    }
    if (BoxConvertToFormatContext(slot, boxOffset, info)) {
        slot->format(slot, style, boxOffset, &info);
        return State::Done;
    }
    const bool hasSameStyle = style == std::exchange(box.inheritedStyle, style) && box.cstyle;
    if (info.defersDynamic && box.metaclass() && box.metaclass()->hasDynamicOptions()) {
        box.set(BoxMark::NeedsFormat);
        GetCellServices().markForLayout(info.place.cell);
        return State::Done;
    }

    // Nothing that the style is worked out from has changed.
    const bool isDebugging = IsDebuggerEnabled();
    if (hasSameStyle && !info.reresolvesMetaclasses && !isDebugging && !box.needsFormat(box.cstyle, &info))
        return State::Unchanged;

    const ErrorList errorsBefore = RemoveBoxErrors(box, BoxErrorKind::Layout);
    sCellStyle* const outerStyle = style;
    if (isDebugging)
        if (sCellStyle* const highlight = GetEvaluationServices().debuggerState(info.place.at(box)).highlight)
            style = highlight;
    style = resolveStyle(style);
    BoxComputeBackgroundFlag(box, style, outerStyle, info);
    if (!box.needsFormat(style, &info)) {
        AddBoxErrors(box, BoxErrorKind::Layout, errorsBefore);
        return State::Unchanged;
    }

    box.cstyle = style;
    box.set(BoxMark::NeedsFormat, false);
    box.set(BoxMark::IsNew);
    box.set(BoxMark::IsHinted, info.handed.code.concernsStyles());
    box.formatWidth = info.handed.extent.width;
    box.set(BoxMark::BreaksLines, info.handed.extent.breaksLines);
    return State::NeedsFormat;
}

sCellStyle* FormatFrame::resolveStyle(sCellStyle* style)
{
    if (box.type().firstOption != NMenuCommand::None) {
        EvaluationContext context(formatInfo->place.at(box));
        style = CombineNamedStyle(context, BoxResolveStyleOption(box, style, context), box.tagName());
        ResolveMetaclassForStyle(box, style, *formatInfo);
    }
    return box.ownStyle(style, formatInfo);
}

sNoteFont* FormatFrame::font() const
{
    return box.cstyle->font;
}

void FormatFrame::formatChild(int index)
{
    formatChild(index, box.childStyle(box.cstyle, index, formatInfo));
}

void FormatFrame::formatChild(int index, sCellStyle* style)
{
    formatChild(index, style, box.childFormatExtent(handedIn.extent));
}

void FormatFrame::formatChild(int index, sCellStyle* style, FormatExtent const& extent)
{
    BoxSlot& slot = box.children()[std::size_t(index)];
    if (!slot)
        return;
    formatInfo->handed.extent = extent;
    slot->parent = &box;
    slot->format(slot, style, boxOffset + offsetOfChild(index, slot), formatInfo);
    slot->parent = &box;
}

int FormatFrame::offsetOfChild(int index, BoxSlot const& slot)
{
    Box const* const last = lastChild >= 0 && index == lastChild + 1 ? (&slot)[-1].get() : nullptr;
    lastChildOffset =
        last ? lastChildOffset + last->nChars + box.type().charactersBetween : box.ncharOffsetToChild(index);
    lastChild = index;
    return lastChildOffset;
}

void FormatFrame::formatChildren()
{
    for (int i = 0; i < box.childCount(); ++i)
        formatChild(i);
    box.recomputeFlags();
}

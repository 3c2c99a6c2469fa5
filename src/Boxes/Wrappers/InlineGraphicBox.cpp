#include "Boxes/Wrappers/InlineGraphicBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Foundation/Temporarily.h"
#include "Layout/Formulas/FormulaParts.h"

namespace {

// The slot of the first box that belongs to a context.
BoxSlot& throughNeutralWrappers(BoxSlot& slot)
{
    BoxSlot* place = &slot;
    while ((*place)->type().ownContext == BoxContext::Any && !(*place)->is(BoxFlag::Dynamic) &&
           (*place)->child(0))
        place = &(*place)->children()[0];
    return *place;
}

}

BoxSlot InlineGraphicBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    BoxSlot content = std::move(children[0]);
    content->parent = nullptr;
    BoxSlot& graphic = throughNeutralWrappers(content);
    if (!graphic->isGraphicsRoot())
        return content;
    Box* const wrapper = graphic->parent;
    BoxSlot box =
        std::make_unique<InlineGraphicBox>(BoxTypeNumber::InlineGraphicBox, std::move(optionValues));
    box->setChild(0, std::move(graphic));
    box->recomputeMarks();
    graphic = std::move(box);
    graphic->parent = wrapper;
    BoxChildrenChanged(wrapper);
    return content;
}

void InlineGraphicBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const Temporarily inGraphic(info->targetContext, BoxContext::GraphicsRoot);
    frame.formatChildren();
    takeMetrics(*child());
}

bool InlineGraphicBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return traverseChildren(x, y, position, data);
}

bool InlineGraphicBox::adjustSelection(Selection& selection, int position) const
{
    const int start = position + type().charactersBefore, end = position + characterCount;
    const int behind = end - type().charactersAfter;
    const int first = selection.segments.first(), last = selection.segments.last();
    const bool isCaret = first == last;
    if (isCaret && (first == start || first == behind)) {
        const bool goesForward = selection.retryAction == RetryCaretForward ||
                                 (selection.retryAction != RetryCaretBack && first == behind);
        selection.setCaret(goesForward ? end : position);
        selection.isChanged = true;
        return true;
    }
    if (first == start && last == behind && parent && parent->selectsWithContents()) {
        selection.setRange(position, end);
        selection.isChanged = true;
        return true;
    }
    if (selection.segments.isWithin(start, behind))
        child()->adjustSelection(selection, start);
    return Box::adjustSelection(selection, position);
}

bool InlineGraphicBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                               CharacterRange& selected, EditReport* update)
{
    const int before = type().charactersBefore, behind = characterCount - type().charactersAfter;
    if (right <= 0 || left >= characterCount)
        return false;
    const bool isGraphicAlone = left == before && right == behind;
    if (isGraphicAlone && replacement)
        return !BoxCheckEditableRange(nullptr, *child(), 0, child()->characterCount, selected, update);
    if (right == left + 1 && (right == before || right == characterCount)) {
        selected = {before, child()->characterCount};
        if (update)
            update->setRange(left, right);
        return true;
    }
    if (!ReplaceInParts(*this, left, right, replacement, selected, update))
        return false;
    // What is no graphic any more needs no place of its own.
    if (!child()->isGraphicsRoot()) {
        const BoxSlot self = std::move(slot);
        slot = create(slots, BoxOptionsRef(self->optionValues()));
        slot->parent = self->parent;
    }
    return true;
}

BoxSlot InlineGraphicBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                      int& shift, SplitOptions const& info)
{
    const int before = type().charactersBefore, behind = characterCount - type().charactersAfter;
    const bool isEdge = right == left + 1 && (right == before || right == characterCount);
    const bool isGraphicAlone = left == before && right == behind;
    if (!isEdge && !isGraphicAlone)
        return IsolationBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift,
                                         info);
    shift = isGraphicAlone ? -1 : right == characterCount ? type().charactersAfter - right : 0;
    if (replacement)
        replacement->setNeedsFormatRecursive();
    return replacement;
}

void InlineGraphicBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    child()->writeToLink(link, info);
}

void InlineGraphicBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    const int before = type().charactersBefore;
    child()->writeFragmentToLink(link, std::max(start - before, 0),
                                 std::min(end - before, child()->characterCount), info);
}

bool InlineGraphicBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return child()->writeToTextStream(stream, info);
}

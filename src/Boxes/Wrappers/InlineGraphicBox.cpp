#include "Boxes/Wrappers/InlineGraphicBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Traversal.h"
#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"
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

BoxSlot InlineGraphicBox::create(std::span<BoxSlot> children, BoxMetaclassRef metaclass)
{
    BoxSlot content = std::move(children[0]);
    content->parent = nullptr;
    BoxSlot& graphic = throughNeutralWrappers(content);
    if (!graphic->isGraphicsRoot())
        return content;
    Box* const wrapper = graphic->parent;
    BoxSlot box = std::make_unique<InlineGraphicBox>(BoxTypeNumber::InlineGraphicBox, std::move(metaclass));
    box->setChild(0, std::move(graphic));
    box->recomputeFlags();
    graphic = std::move(box);
    graphic->parent = wrapper;
    BoxChildrenChanged(wrapper);
    return content;
}

void InlineGraphicBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const BoxContext outer = std::exchange(info->targetContext, BoxContext::GraphicsRoot);
    frame.formatChildren();
    info->targetContext = outer;
    takeMetrics(*child());
}

bool InlineGraphicBox::drawFunc(int x, int y, int position, DrawData& data)
{
    return traverseChildren(x, y, position, data);
}

bool InlineGraphicBox::adjustSelection(Selection& selection, int position) const
{
    const int start = position + type().charactersBefore, end = position + nChars;
    const int behind = end - type().charactersAfter;
    const int first = selection.segments.first(), last = selection.segments.last();
    const bool isCaret = first == last;
    if (isCaret && (first == start || first == behind)) {
        const bool goesForward = selection.retryAction == eRetryCursorForward ||
                                 (selection.retryAction != eRetryCursorBack && first == behind);
        selection.setCursor(goesForward ? end : position);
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
                               CharacterRange& selected, UpdateInfo* update)
{
    const int before = type().charactersBefore, behind = nChars - type().charactersAfter;
    if (right <= 0 || left >= nChars)
        return false;
    const bool isGraphicAlone = left == before && right == behind;
    if (isGraphicAlone && replacement)
        return !BoxCheckEditableRange(nullptr, *child(), 0, child()->nChars, selected, update);
    if (right == left + 1 && (right == before || right == nChars)) {
        selected = {before, child()->nChars};
        if (update)
            update->setRange(left, right);
        return true;
    }
    if (!ReplaceInParts(*this, left, right, replacement, selected, update))
        return false;
    // What is no graphic any more needs no place of its own.
    if (!child()->isGraphicsRoot()) {
        const BoxSlot self = std::move(slot);
        slot = create(slots, BoxMetaclassRef(self->metaclass()));
        slot->parent = self->parent;
    }
    return true;
}

BoxSlot InlineGraphicBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                               BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const int before = type().charactersBefore, behind = nChars - type().charactersAfter;
    const bool isEdge = right == left + 1 && (right == before || right == nChars);
    const bool isGraphicAlone = left == before && right == behind;
    if (!isEdge && !isGraphicAlone)
        return IsolationBox::boxSplitLeftAndRight(std::move(self), left, right, line, std::move(replacement),
                                                  shift, info);
    shift = isGraphicAlone ? -1 : right == nChars ? type().charactersAfter - right : 0;
    if (replacement)
        replacement->setNeedsFormatRecursive();
    return replacement;
}

void InlineGraphicBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    child()->writeToSynaptor(link, info);
}

void InlineGraphicBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                                       BoxToSynaptorInfo const& info) const
{
    const int before = type().charactersBefore;
    child()->writeMarkedUpFragmentToSynaptor(link, std::max(start - before, 0),
                                             std::min(end - before, child()->nChars), info);
}

bool InlineGraphicBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    return child()->writeToNoteStream(stream, info);
}

#include "Boxes/BoxKinds.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Boxes/Writing/Fragments.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Assertions.h"
#include "Foundation/Streams/NoteStream.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>

// Every typeset box.

bool QuorEditBox::replace(BoxSlot&, int left, int right, BoxSlot&, CharacterRange& selected,
                          UpdateInfo* update)
{
    return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
}

LexicalInfo const* QuorEditBox::getLexInfo() const
{
    return SymbolLexInfo;
}

void QuorEditBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    const std::span<BoxSlot const> boxes = writtenChildren();
    const std::vector<ExprRef> arguments = writtenArguments();
    const auto count = std::ranges::count_if(boxes, [](BoxSlot const& child) { return bool(child); });
    SYPutFunction(link, type().name, int(count) + int(arguments.size()) + CountOptionsToWrite(*this));
    for (BoxSlot const& child : boxes)
        if (child)
            child->writeToSynaptor(link, info);
    for (ExprRef const& argument : arguments)
        argument->putToLink(link);
    PutBoxOptions(*this, link);
}

void QuorEditBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                                  BoxToSynaptorInfo const& info) const
{
    const std::vector<ChildFragment> fragments = FragmentsOfChildren(*this, start, end);
    const std::vector<ExprRef> arguments = writtenArguments();
    SYPutFunction(link, type().name,
                  int(fragments.size()) + int(arguments.size()) + CountOptionsToWrite(*this));
    for (ChildFragment const& fragment : fragments)
        fragment.box->writeMarkedUpFragmentToSynaptor(link, fragment.start, fragment.end, info);
    for (ExprRef const& argument : arguments)
        argument->putToLink(link);
    PutBoxOptions(*this, link);
}

bool QuorEditBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    return WriteBoxExpressionToNoteStream(*this, stream, info);
}

// With one child.

NRect ChildedBox::boundingRect(FixCoord x, FixCoord y) const
{
    return type().ownContext == BoxContext::Any && child() ? child()->boundingRect(x, y)
                                                           : QuorEditBox::boundingRect(x, y);
}

void ChildedBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent,
                        FormatInfo* info)
{
    if (!child())
        return;
    child()->resize(slots[0], newWidth, newAscent, newDescent, info);
    child()->parent = this;
    takeMetrics(*child());
}

LexicalInfo const* ChildedBox::getLexInfo() const
{
    return child() ? child()->getLexInfo() : ImplicitOperandLexInfo;
}

bool ChildedBox::equal(Box const& other, bool isStrict, bool ignoresCase) const
{
    if (!isStrict && typeNumber() != other.typeNumber())
        return BoxesEqual(child(), &other, false, ignoresCase);
    if (isStrict && is(BoxTypeNumber::StyleBox) && cstyle != other.cstyle)
        return false;
    return BoxesEqual(child(), other.child(0), isStrict, ignoresCase);
}

void ChildedBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    if (info.isInput && isStrippedOnInput() && child())
        child()->writeToSynaptor(link, info);
    else
        QuorEditBox::rawWriteToSynaptor(link, info);
}

bool ChildedBox::isEmpty() const
{
    return !child() || BoxIsEmptyPlaceholderToken(child());
}

bool ChildedBox::sameExtentAsChild() const
{
    return child() && width == child()->width && ascent + descent == child()->ascent + child()->descent;
}

// Without characters of its own.

bool AdminBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                       UpdateInfo* update)
{
    const bool isWhole = left == 0 && right == nChars;
    if (isWhole && !BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    if (!child() || !child()->replace(slots[0], left, right, replacement, selected, update))
        return false;
    child()->parent = this;
    if (!update || update->valid == eRectInvalid)
        invalidateFormat();
    takeMetrics(*child());
    recomputeFlags();
    return true;
}

// Apart from the row around it.

bool IsolationBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                           UpdateInfo* update)
{
    const bool isBeginning = left == 0 && right == type().charactersBefore;
    return !isBeginning && ReplaceInParts(*this, left, right, replacement, selected, update);
}

BoxSlot IsolationBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                           BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const bool isOpening = left == 0 && right == type().charactersBefore && right > 0;
    if (isOpening && child()) {
        // Without its beginning the wrapper goes, and what it held stays.
        BoxSlot content = std::move(slots[0]);
        UnwrapLines(content);
        shift = -content->nChars;
        return content;
    }
    const bool isContent = child() && !replacement && left == type().charactersBefore &&
                           right == nChars - type().charactersAfter && IsPlaceholder(*child());
    if (isContent) {
        shift = -1;
        return MakePlaceholder();
    }
    return ChildedBox::boxSplitLeftAndRight(std::move(self), left, right, line, std::move(replacement), shift,
                                            info);
}

bool IsolationBox::equal(Box const& other, bool isStrict, bool ignoresCase) const
{
    return typeNumber() == other.typeNumber() ? BoxesEqual(child(), other.child(0), isStrict, ignoresCase)
                                              : !isStrict && BoxesEqual(child(), &other, false, ignoresCase);
}

void IsolationBox::recomputeFlags()
{
    ChildedBox::recomputeFlags();
    set(BoxMark::HoldsLineBreak, false);
}

// With any number of children.

NaryBox::NaryBox(NaryBox const& other)
    : QuorEditBox(other), slots(BoxSlotArray::empty(std::uint32_t(other.slots.all().size())))
{}

void NaryBox::takeChildren(std::span<BoxSlot> boxes)
{
    slots = BoxSlotArray(boxes);
    for (BoxSlot const& child : children())
        if (child)
            child->parent = this;
}

// Without children.

bool LeafBox::flattenTreeFunc(int position, FlattenTreeData& data)
{
    data.padTo(position);
    data.append(characters());
    return false;
}

bool LeafBox::fastFlattenTreeFunc(int position, FastFlattenTreeData& data)
{
    if (getLexInfo() == LineStartLexInfo) {
        data.isStopped = true;
        return true;
    }
    return flattenTreeFunc(position, data);
}

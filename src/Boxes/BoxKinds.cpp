#include "Boxes/BoxKinds.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Boxes/Writing/Fragments.h"
#include "Editing/EditReport.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Foundation/Streams/TextStream.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>

// Every typeset box.

bool TypesetBox::replace(BoxSlot&, int left, int right, BoxSlot&, CharacterRange& selected,
                         EditReport* update)
{
    return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
}

LexicalClass const* TypesetBox::getLexicalClass() const
{
    return SymbolLexicalClass;
}

void TypesetBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const std::span<BoxSlot const> boxes = writtenChildren();
    const std::vector<ExprRef> arguments = writtenArguments();
    const auto count = std::ranges::count_if(boxes, [](BoxSlot const& child) { return bool(child); });
    SYPutFunction(link, type().name, int(count) + int(arguments.size()) + CountOptionsToWrite(*this));
    for (BoxSlot const& child : boxes)
        if (child)
            child->writeToLink(link, info);
    for (ExprRef const& argument : arguments)
        argument->putToLink(link);
    PutBoxOptions(*this, link);
}

void TypesetBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    const std::vector<ChildFragment> fragments = FragmentsOfChildren(*this, start, end);
    const std::vector<ExprRef> arguments = writtenArguments();
    SYPutFunction(link, type().name,
                  int(fragments.size()) + int(arguments.size()) + CountOptionsToWrite(*this));
    for (ChildFragment const& fragment : fragments)
        fragment.box->writeFragmentToLink(link, fragment.start, fragment.end, info);
    for (ExprRef const& argument : arguments)
        argument->putToLink(link);
    PutBoxOptions(*this, link);
}

bool TypesetBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return WriteBoxExpressionToTextStream(*this, stream, info);
}

// With one child.

Rect SingleChildBox::boundingRect(FixCoord x, FixCoord y) const
{
    return type().ownContext == BoxContext::Any && child() ? child()->boundingRect(x, y)
                                                           : TypesetBox::boundingRect(x, y);
}

void SingleChildBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent,
                            FormatPass* info)
{
    if (!child())
        return;
    child()->resize(slots[0], newWidth, newAscent, newDescent, info);
    child()->parent = this;
    takeMetrics(*child());
}

LexicalClass const* SingleChildBox::getLexicalClass() const
{
    return child() ? child()->getLexicalClass() : ImplicitOperandLexicalClass;
}

bool SingleChildBox::equal(Box const& other, BoxComparison how) const
{
    if (!how.isStrict && typeNumber() != other.typeNumber())
        return BoxesEqual(child(), &other, how);
    if (how.isStrict && is(BoxTypeNumber::StyleBox) && resolvedStyle != other.resolvedStyle)
        return false;
    return BoxesEqual(child(), other.child(0), how);
}

void SingleChildBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    if (info.isInput && isStrippedOnInput() && child())
        child()->writeToLink(link, info);
    else
        TypesetBox::writeUnnumberedToLink(link, info);
}

bool SingleChildBox::isEmpty() const
{
    return !child() || BoxIsEmptyPlaceholderToken(child());
}

bool SingleChildBox::sameExtentAsChild() const
{
    return child() && width == child()->width && ascent + descent == child()->ascent + child()->descent;
}

// Without characters of its own.

bool PassThroughBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                             EditReport* update)
{
    const bool isWhole = left == 0 && right == characterCount;
    if (isWhole && !BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    if (!child() || !child()->replace(slots[0], left, right, replacement, selected, update))
        return false;
    child()->parent = this;
    if (!update || update->valid == NothingReported)
        invalidateFormat();
    takeMetrics(*child());
    recomputeMarks();
    return true;
}

// Apart from the row around it.

bool IsolationBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                           EditReport* update)
{
    const bool isBeginning = left == 0 && right == type().charactersBefore;
    return !isBeginning && ReplaceInParts(*this, left, right, replacement, selected, update);
}

BoxSlot IsolationBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                  int& shift, SplitOptions const& info)
{
    const bool isOpening = left == 0 && right == type().charactersBefore && right > 0;
    if (isOpening && child()) {
        // Without its beginning the wrapper goes, and what it held stays.
        BoxSlot content = std::move(slots[0]);
        UnwrapLines(content);
        shift = -content->characterCount;
        return content;
    }
    const bool isContent = child() && !replacement && left == type().charactersBefore &&
                           right == characterCount - type().charactersAfter && IsPlaceholder(*child());
    if (isContent) {
        shift = -1;
        return MakePlaceholder();
    }
    return SingleChildBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift,
                                       info);
}

bool IsolationBox::equal(Box const& other, BoxComparison how) const
{
    return typeNumber() == other.typeNumber() ? BoxesEqual(child(), other.child(0), how)
                                              : !how.isStrict && BoxesEqual(child(), &other, how);
}

void IsolationBox::recomputeMarks()
{
    SingleChildBox::recomputeMarks();
    set(BoxMark::HoldsLineBreak, false);
}

// With any number of children.

NaryBox::NaryBox(NaryBox const& other)
    : TypesetBox(other), slots(BoxSlotArray::empty(std::uint32_t(other.slots.all().size())))
{}

void NaryBox::takeChildren(std::span<BoxSlot> boxes)
{
    slots = BoxSlotArray(boxes);
    for (BoxSlot const& child : children())
        if (child)
            child->parent = this;
}

// Without children.

bool LeafBox::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position);
    data.append(characters());
    return false;
}

bool LeafBox::flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data)
{
    if (getLexicalClass() == LineStartLexicalClass) {
        data.isStopped = true;
        return true;
    }
    return flatten(position, data);
}

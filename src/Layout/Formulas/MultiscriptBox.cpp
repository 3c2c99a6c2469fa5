#include "Layout/Formulas/MultiscriptBox.h"

#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Assertions.h"
#include "Foundation/Streams/NoteStream.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>

namespace {

// {{raised, lowered}, …}, read into a list of the raised and one of the lowered scripts.
void readColumns(BoxArguments& arguments, std::vector<BoxSlot>& raised, std::vector<BoxSlot>& lowered)
{
    BoxArguments columns = arguments.openList(TextResource::MEMultiscriptNotList);
    while (columns.count() > 0) {
        BoxArguments column = columns.openList(TextResource::MEMultiscriptNotPair);
        if (column.count() != 2)
            BoxArguments::fail(TextResource::MEMultiscriptNotPair);
        raised.push_back(column.readBox());
        lowered.push_back(column.readBox());
    }
}

}

BoxSlot MultiscriptBox::create(std::span<BoxSlot> children, BoxMetaclassRef metaclass)
{
    if (!FEAssert(children.size() > 1))
        return MakePlaceholderToken();
    if (!FEAssert(children.size() % 2 == 1))
        children = children.first(children.size() - 1);
    auto box = std::make_unique<MultiscriptBox>(BoxTypeNumber::MultiscriptBox, std::move(metaclass));
    box->takeChildren(children);
    box->recomputeFlags();
    return box;
}

BoxSlot MultiscriptBox::read(BoxArguments& arguments)
{
    arguments.require(3);
    BoxSlot base = arguments.readBox();
    std::vector<BoxSlot> children, lowered, raisedBehind, loweredBehind;
    readColumns(arguments, children, lowered);
    readColumns(arguments, raisedBehind, loweredBehind);
    const int columnsBefore = int(lowered.size());
    const auto append = [&children](std::vector<BoxSlot>& boxes) {
        std::ranges::move(boxes, std::back_inserter(children));
    };
    append(lowered);
    children.push_back(std::move(base));
    append(raisedBehind);
    append(loweredBehind);

    auto box = std::make_unique<MultiscriptBox>(BoxTypeNumber::MultiscriptBox, arguments.readOptions());
    box->columnsBefore = columnsBefore;
    box->takeChildren(children);
    box->recomputeFlags();
    return box;
}

std::size_t MultiscriptBox::ownBytes() const
{
    return sizeof *this + ownSlotBytes() + places.capacity() * sizeof(NPoint);
}

int MultiscriptBox::columnsBehind() const
{
    return (childCount() - 1) / 2 - columnsBefore;
}

void MultiscriptBox::recomputeFlags()
{
    NaryBox::recomputeFlags();
    set(BoxMark::HoldsLineBreak, false);
}

FormatExtent MultiscriptBox::childFormatExtent(FormatExtent const& own) const
{
    return {false, own.width, own.height};
}

sCellStyle* MultiscriptBox::childStyle(sCellStyle* style, int index, FormatInfo*) const
{
    return index == baseIndex() ? style : StyleAtScriptLevel(style, ScriptLevelWithin(ScriptLevelOf(style)));
}

void MultiscriptBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    for (int part = 0; part < childCount(); ++part)
        FormatPart(frame, *this, part, childStyle(frame.style(), part, info));
    recomputeFlags();
    placeAcross();
    placeUpAndDown(frame.metrics());
}

void MultiscriptBox::placeAcross()
{
    constexpr FixCoord gap = 2 * FixCoordsPerPoint;
    places.resize(std::size_t(childCount()));
    width = 0;
    const auto placeColumns = [this](int firstRaised, int columns) {
        for (int raised = firstRaised; raised < firstRaised + columns; ++raised) {
            const int lowered = raised + columns;
            places[std::size_t(raised)].x = places[std::size_t(lowered)].x = width;
            const FixCoord widest = std::max(child(raised)->width, child(lowered)->width);
            width += FloorToPoint(widest + FixCoordsPerPoint / 2 - 1) + gap;
        }
    };
    placeColumns(0, columnsBefore);
    places[std::size_t(baseIndex())] = {width, 0};
    width += base()->width + gap;
    placeColumns(baseIndex() + 1, columnsBehind());
}

// All raised scripts stand on one line and all lowered ones on another.
void MultiscriptBox::placeUpAndDown(NoteFontMetrics const& font)
{
    FixCoord raisedAscent = 0, raisedDescent = 0, loweredAscent = 0, loweredDescent = 0;
    for (int i = 0; i < childCount(); ++i) {
        if (i == baseIndex())
            continue;
        Box const& script = *child(i);
        FixCoord& ascentThere = isRaised(i) ? raisedAscent : loweredAscent;
        FixCoord& descentThere = isRaised(i) ? raisedDescent : loweredDescent;
        ascentThere = std::max(ascentThere, script.ascent);
        descentThere = std::max(descentThere, script.descent);
    }

    FixCoord rise = font.digitHeight, drop = font.xHeight / 2;
    const FixCoord tallest = std::max(raisedAscent + raisedDescent, loweredAscent + loweredDescent);
    const FixCoord missing = font.xHeight / 4 + tallest / 8 - (rise - raisedDescent + drop - loweredAscent);
    if (missing > 0) {
        rise += missing / 2;
        drop += missing / 2;
    }
    // Beside a tall base they keep to its upper and lower third.
    rise = std::max(rise, base()->ascent / 3 + raisedDescent);
    drop = std::max(drop, loweredAscent - 2 * base()->ascent / 3);

    for (int i = 0; i < childCount(); ++i)
        if (i != baseIndex())
            places[std::size_t(i)].y = isRaised(i) ? -rise : drop;
    ascent = std::max(base()->ascent, raisedAscent + rise);
    descent = std::max(base()->descent, loweredDescent + drop);
}

bool MultiscriptBox::isRaised(int index) const
{
    return index < columnsBefore || (index > baseIndex() && index <= baseIndex() + columnsBehind());
}

bool MultiscriptBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                             UpdateInfo* update)
{
    return ReplaceInParts(*this, left, right, replacement, selected, update);
}

LexicalInfo const* MultiscriptBox::getLexInfo() const
{
    static constexpr LexicalInfo operand = {
        .lexicalType = eOperand, .precedence = 820, .breakBefore = true, .breakAfter = true};
    return &operand;
}

void MultiscriptBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    const auto writeColumns = [&](int firstRaised, int columns) {
        SYPutFunction(link, "List", columns);
        for (int raised = firstRaised; raised < firstRaised + columns; ++raised) {
            SYPutFunction(link, "List", 2);
            child(raised)->writeToSynaptor(link, info);
            child(raised + columns)->writeToSynaptor(link, info);
        }
    };
    SYPutFunction(link, type().name, 3 + CountOptionsToWrite(*this));
    base()->writeToSynaptor(link, info);
    writeColumns(0, columnsBefore);
    writeColumns(baseIndex() + 1, columnsBehind());
    PutBoxOptions(*this, link);
}

void MultiscriptBox::writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    const auto writeColumns = [&](int firstRaised, int columns) {
        WriteStringToNoteStream(stream, ",\n{");
        for (int raised = firstRaised; raised < firstRaised + columns; ++raised) {
            WriteStringToNoteStream(stream, raised > firstRaised ? ", {" : "{");
            child(raised)->writeToNoteStream(stream, info);
            WriteStringToNoteStream(stream, ", ");
            child(raised + columns)->writeToNoteStream(stream, info);
            WriteStringToNoteStream(stream, "}");
        }
        WriteStringToNoteStream(stream, "}");
    };
    base()->writeToNoteStream(stream, info);
    writeColumns(0, columnsBefore);
    writeColumns(baseIndex() + 1, columnsBehind());
}

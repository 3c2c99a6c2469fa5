#include "Layout/Formulas/MultiscriptBox.h"

#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptHeights.h"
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

BoxSlot MultiscriptBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    if (!CheckThat(children.size() > 1))
        return MakePlaceholderToken();
    if (!CheckThat(children.size() % 2 == 1))
        children = children.first(children.size() - 1);
    auto box = std::make_unique<MultiscriptBox>(BoxTypeNumber::MultiscriptBox, std::move(optionValues));
    box->takeChildren(children);
    box->recomputeMarks();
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
    box->recomputeMarks();
    return box;
}

std::size_t MultiscriptBox::ownBytes() const
{
    return sizeof *this + ownSlotBytes() + places.capacity() * sizeof(Point);
}

int MultiscriptBox::columnsBehind() const
{
    return (childCount() - 1) / 2 - columnsBefore;
}

void MultiscriptBox::recomputeMarks()
{
    NaryBox::recomputeMarks();
    set(BoxMark::HoldsLineBreak, false);
    Box const* const base = child(baseIndex());
    set(GrowsBrackets, base && base->has(GrowsBrackets));
}

FormatLimits MultiscriptBox::childFormatLimits(FormatLimits const& own) const
{
    return {false, own.width, own.height};
}

CellStyle* MultiscriptBox::childStyle(CellStyle* style, int index, FormatPass*) const
{
    return index == baseIndex() ? style : StyleAtScriptLevel(style, ScriptLevelWithin(ScriptLevelOf(style)));
}

void MultiscriptBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    FormatParts(frame, *this);
    recomputeMarks();
    places.resize(std::size_t(childCount()));
    placeAcross();
    placeUpAndDown();
}

// The two scripts of a column end together before the base, and begin together behind it.
void MultiscriptBox::placeAcross()
{
    constexpr FixCoord gap = 2 * FixCoordsPerPoint;
    width = 0;
    const auto placeColumns = [this](int firstRaised, int columns) {
        for (int raised = firstRaised; raised < firstRaised + columns; ++raised) {
            const FixCoord widest = std::max(child(raised)->width, child(raised + columns)->width);
            for (const int script : {raised, raised + columns})
                places[std::size_t(script)].x =
                    script < baseIndex() ? width + widest - child(script)->width : width;
            width += FloorToPoint(widest + FixCoordsPerPoint / 2 - 1) + gap;
        }
    };
    placeColumns(0, columnsBefore);
    places[std::size_t(baseIndex())] = {width, 0};
    width += base()->width + gap;
    placeColumns(baseIndex() + 1, columnsBehind());
}

// All raised scripts stand on one line and all lowered ones on another, at the usual heights.
void MultiscriptBox::placeUpAndDown()
{
    ScriptLine upper, lower;
    for (int i = 0; i < childCount(); ++i) {
        const bool isNothing = child(i)->ascent + child(i)->descent == 0;
        if (i != baseIndex() && !isNothing)
            (isRaised(i) ? upper : lower).add(*child(i));
    }
    const ScriptHeights heights(resolvedStyle, *base(), upper, lower);
    for (int i = 0; i < childCount(); ++i)
        if (i != baseIndex())
            places[std::size_t(i)].y = isRaised(i) ? -heights.rise : heights.drop;
    ascent = std::max(base()->ascent, upper.ascent + heights.rise);
    descent = std::max(base()->descent, lower.descent + heights.drop);
}

bool MultiscriptBox::isRaised(int index) const
{
    return index < columnsBefore || (index > baseIndex() && index <= baseIndex() + columnsBehind());
}

bool MultiscriptBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                             EditReport* update)
{
    return ReplaceInParts(*this, left, right, replacement, selected, update);
}

LexicalClass const* MultiscriptBox::getLexicalClass() const
{
    static constexpr LexicalClass operand = {
        .lexicalType = OperandToken, .precedence = 820, .breakBefore = true, .breakAfter = true};
    return &operand;
}

void MultiscriptBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const auto writeColumns = [&](int firstRaised, int columns) {
        SYPutFunction(link, "List", columns);
        for (int raised = firstRaised; raised < firstRaised + columns; ++raised) {
            SYPutFunction(link, "List", 2);
            child(raised)->writeToLink(link, info);
            child(raised + columns)->writeToLink(link, info);
        }
    };
    SYPutFunction(link, type().name, 3 + CountOptionsToWrite(*this));
    base()->writeToLink(link, info);
    writeColumns(0, columnsBefore);
    writeColumns(baseIndex() + 1, columnsBehind());
    PutBoxOptions(*this, link);
}

void MultiscriptBox::writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    const auto writeColumns = [&](int firstRaised, int columns) {
        WriteStringToTextStream(stream, ",\n{");
        for (int raised = firstRaised; raised < firstRaised + columns; ++raised) {
            WriteStringToTextStream(stream, raised > firstRaised ? ", {" : "{");
            child(raised)->writeToTextStream(stream, info);
            WriteMarkToTextStream(stream, ", ");
            child(raised + columns)->writeToTextStream(stream, info);
            WriteMarkToTextStream(stream, "}");
        }
        WriteMarkToTextStream(stream, "}");
    };
    base()->writeToTextStream(stream, info);
    writeColumns(0, columnsBefore);
    writeColumns(baseIndex() + 1, columnsBehind());
}

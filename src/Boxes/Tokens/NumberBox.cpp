#include "Boxes/Tokens/NumberBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/ShownNumber.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Assertions.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/LinkText.h"

#include <string>

namespace {

// The sign between the digits and the power; most numbers have the same.
BoxSlot makeMultiplier(ExprObject const* value)
{
    struct Made
    {
        ExprRef value;
        BoxSlot box;
    };
    static Everlasting<Made> only;
    Made& last = *only;
    if (last.value != value || !last.box) {
        const std::u16string text = value && value->isString() ? DecodeLinkText(value->text()) : u"\u00D7";
        last = {value,
                TokenizeAndCreate(WithResolvedCharacterEscapes(text), nullptr, {}, DefaultLexicalClass)};
    }
    return last.box->clone();
}

BoxSlot makePower(int exponent)
{
    return CreateBoxAround(BoxTypeNumber::SuperscriptBox, BasicBox::create(u"10", NumberLexicalClass),
                           CreateBoxFromText(std::to_string(exponent)));
}

}

NumberBox::Display::Display(CellStyle const* style)
    : precision(GetCellStyleInteger(style, StyleOption::PrintPrecision)),
      multiplier(GetCellStyleExpr(style, StyleOption::NumberMultiplier))
{}

NumberBox::NumberBox(std::u16string_view characters, CellStyle const* style)
    : ConcreteBox(BoxTypeNumber::NumberBox, nullptr), source(characters)
{
    makeDisplay(Display(style));
}

BoxSlot NumberBox::create(std::span<BoxSlot> children, BoxOptionsRef)
{
    return children.empty() ? MakeEmptyOperand() : std::move(children.front());
}

void NumberBox::makeDisplay(Display const& wanted)
{
    display = wanted;
    ShownNumber const shown = ShowNumber(source, wanted.precision);
    BoxSlot digits = BasicBox::create(shown.digits, NumberLexicalClass);
    if (shown.exponent != 0) {
        BoxSlot parts[] = {std::move(digits), makeMultiplier(wanted.multiplier.get()),
                           makePower(shown.exponent)};
        digits = RowBox::create(parts, {});
    }
    setChild(0, std::move(digits));
    recomputeMarks();
}

LexicalClass const* NumberBox::getLexicalClass() const
{
    return MarkedNumberLexicalClass;
}

bool NumberBox::isPlainToken() const
{
    return StripPassThroughBoxes(child())->is(BoxTypeNumber::BasicBox);
}

Box const* NumberBox::mantissa() const
{
    Box const* const shown = StripPassThroughBoxes(child());
    return isPlainToken() ? shown : StripPassThroughBoxes(shown->child(0));
}

// The display is digits, a sign, "10", a character of structure and the exponent; the source has "*^" between
// its digits and the exponent.
int NumberBox::sourcePlace(int shown) const
{
    const int length = int(source.size());
    const std::size_t star = source.rfind(u"*^");
    if (shown >= characterCount)
        return length;
    if (isPlainToken() || star == source.npos)
        return std::min(shown, length);
    Box const& row = *StripPassThroughBoxes(child());
    const int digits = row.child(0)->characterCount, power = digits + row.child(1)->characterCount;
    const int exponentStart = power + row.child(2)->characterOffsetToChild(1);
    if (shown <= digits)
        return std::min(shown, int(star));
    if (shown < exponentStart)
        return int(star) + (shown > power);
    return std::min(int(star) + 2 + shown - exponentStart, length);
}

int NumberBox::shownPlace(int written) const
{
    if (written >= int(source.size()))
        return characterCount;
    int shown = 0;
    while (shown < characterCount && sourcePlace(shown) < written)
        ++shown;
    return shown;
}

void NumberBox::replaceToken(BoxSlot& slot, CellStyle* style, int offset, FormatPass& info)
{
    auto box = std::make_unique<NumberBox>(slot->characters(), style);
    if (info.selection)
        info.selection->segments.mapEnds([&](int place) {
            const int end = offset + int(box->source.size());
            return place <= offset ? place
                   : place >= end  ? place - end + offset + box->characterCount
                                   : offset + box->shownPlace(place - offset);
        });
    ReplaceFormattedBox(slot, std::move(box), info);
    slot->format(slot, style, offset, &info);
}

void NumberBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    if (style && GetCellStyleBool(style, StyleOption::NumberMarks)) {
        if (info->selection)
            info->selection->segments.mapEnds([&](int place) {
                const int end = offset + characterCount;
                return place <= offset ? place
                       : place >= end  ? place - end + offset + int(source.size())
                                       : offset + sourcePlace(place - offset);
            });
        ReplaceFormattedBox(slot, std::make_unique<BasicBox>(source, MarkedNumberLexicalClass), *info);
        slot->format(slot, style, offset, info);
        return;
    }
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    if (const Display wanted(frame.style()); wanted != display) {
        const int before = characterCount;
        makeDisplay(wanted);
        if (info->selection)
            info->selection->segments.moveBehind(offset + before - 1, characterCount - before);
    }
    frame.formatChildren();
    takeMetrics(*child());
}

bool NumberBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                        EditReport* update)
{
    const bool isAtEnd = left == right && (left == 0 || left == characterCount);
    if (isAtEnd)
        return false;
    if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    if (left == 0 && right == characterCount)
        return false;
    // From now on it is what it shows.
    Box* const outer = parent;
    CellStyle* const style = resolvedStyle;
    BoxSlot shown = std::move(slots[0]);
    shown->parent = nullptr;
    slot = std::move(shown);
    if (!slot->replace(slot, left, right, replacement, selected, update))
        ReplaceCharacters(slot, left, right, std::move(replacement), selected, update, style);
    if (IsParsedRow(*slot))
        slot->set(BoxMark::NeedsReparse); // together with what is around it
    slot->parent = outer;
    return true;
}

bool NumberBox::equal(Box const& other, BoxComparison how) const
{
    return how.isStrict ? BoxesEqual(child(), other.child(0), how) : characters() == other.characters();
}

void NumberBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const&) const
{
    PutTokenRange(source, MarkedNumberLexicalClass, 0, int(source.size()), link);
}

void NumberBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    child()->writeFragmentToLink(link, start, end, info);
}

bool NumberBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return info.isReadable() ? child()->writeToTextStream(stream, info)
                             : WriteTokenToTextStream(source, MarkedNumberLexicalClass, stream, info);
}

#include "Boxes/Tokens/BasicBox.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/LargeOperatorBox.h"
#include "Boxes/Tokens/NumberBox.h"
#include "Boxes/Tokens/SpecialCharacters.h"
#include "Boxes/Tokens/TokenDisplay.h"
#include "Boxes/Tokens/TokenStyles.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Assertions.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Layout/Spans/SpanBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// What stands for nothing to see, such as a line break, keeps this room.
constexpr FixCoord EmptyWidth = 4 * FixCoordsPerPoint;

constexpr bool isLineEnd(Unicode c)
{
    return c == '\n' || c == '\r' || c == IndentingNewlineCharacter || c == 0x2028 || c == 0x2029;
}

// Numbers, signs and spaces may look like something else; TokenDisplay says how.
constexpr bool isShownAsTyped(Unicode c)
{
    return IsASCIILetter(c) || c == '+' || c == '=' || c == ',' || c == ';';
}

bool showsMarks(CellStyle const* style)
{
    return GetCellStyleBool(style, StyleOption::NumberMarks);
}

}

inline void BasicBox::noteLineBreak()
{
    set(BoxMark::HoldsLineBreak, lexicalClass == LineContinuationLexicalClass ||
                                     (characterCount == 1 && isLineEnd(text.view().front())));
}

BoxSlot BasicBox::create(std::u16string_view characters, LexicalClass const* lexicalClass, CellStyle* style)
{
    if (characters.size() == 1 && IsShownStretched(characters.front(), lexicalClass, style))
        return CreateSpanBoxForCharacter(characters.front(), lexicalClass, style);
    if (!style)
        return createPlain(characters, lexicalClass);
    BoxSlot box = createPlain(characters, lexicalClass);
    FormatBox(box, style);
    return box;
}

BoxSlot BasicBox::createPlain(std::u16string_view characters, LexicalClass const* lexicalClass)
{
    if (!CheckThat(!characters.empty()))
        return MakeEmptyOperand();
    if (lexicalClass->marked && characters.size() == 1)
        return std::make_unique<LargeOperatorBox>(characters, lexicalClass);
    return std::make_unique<BasicBox>(characters == u"\r" ? u"\n" : characters, lexicalClass);
}

BoxSlot BasicBox::create(std::span<BoxSlot> children, BoxOptionsRef)
{
    return children.empty() ? MakeEmptyOperand() : std::move(children.front());
}

BasicBox::BasicBox(std::u16string_view characters, LexicalClass const* lexicalClass)
    : ConcreteBox(BoxTypeNumber::BasicBox, nullptr), lexicalClass(lexicalClass), text(characters)
{
    characterCount = int(characters.size());
    noteLineBreak();
}

void BasicBox::setCharacters(std::u16string_view characters)
{
    if (!CheckThat(!characters.empty()) || characters == text.view())
        return;
    text = TokenText(characters);
    characterCount = int(characters.size());
    spelling = {};
    noteLineBreak();
    set(BoxMark::NeedsFormat);
    if (resolvedStyle)
        measure();
}

void BasicBox::setLexicalClass(LexicalClass const* info)
{
    if (info == lexicalClass)
        return;
    lexicalClass = info;
    noteLineBreak();
    set(BoxMark::NeedsFormat);
}

void BasicBox::recomputeMarks()
{
    characterCount = int(text.view().size());
    spelling = {};
    noteLineBreak();
    set(BoxMark::HoldsErrors, hasErrors());
}

bool BasicBox::needsFormat(CellStyle const* style, FormatPass const* info) const
{
    // What it is drawn in follows from the style that it was given.
    if (style != inheritedStyle || !resolvedStyle)
        return true;
    return info &&
           (info->forceAll || (has(BoxMark::NeedsFormat) && info->honoursMarks) || dependsOnCode(*info));
}

void BasicBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    if (ConvertBoxToFormatContext(slot, offset, *info)) {
        slot->format(slot, style, offset, info);
        return;
    }
    if (!needsFormat(style, info))
        return;
    if (giveWay(slot, style, offset, *info))
        return;
    inheritedStyle = style;
    formatWidth = info->handed.extent.width;
    set(BoxMark::NeedsFormat, false);
    set(BoxMark::BreaksLines, info->handed.extent.breaksLines);
    set(BoxMark::IsHinted, info->handed.code.concernsStyles());

    CellStyle* const resolved = ResolveTokenStyle(*this, style, *info);
    const bool looksLikeItsPlace = text.view().front() == '.'; // TokenDisplay says how
    if (resolved == resolvedStyle && !info->forceAll && !looksLikeItsPlace)
        return;
    resolvedStyle = resolved;
    measure();
    info->noteChange(offset, offset + characterCount);
}

// Text that nobody has tokenized yet.
BoxSlot BasicBox::tokenized(CellStyle* style) const
{
    const std::u16string_view characters = text.view();
    const bool isGroup =
        characters.size() > 1 && characters.front() == RawOpen && characters.back() == RawClose;
    BoxSlot box = TokenizeAndCreate(characters, style,
                                    {.resolvesEscapes = true, .isGroup = isGroup, .keepsRows = isGroup});
    // What is no token at all stays as it is.
    if (LexicalClassOf(*box) == DefaultLexicalClass && box->characters() == characters)
        SetLexicalClass(box, SymbolLexicalClass);
    return box;
}

// Whether another box stands here from now on, laid out.
bool BasicBox::giveWay(BoxSlot& slot, CellStyle* style, int offset, FormatPass& info)
{
    const bool isOrdinary = lexicalClass != DefaultLexicalClass && lexicalClass != MarkedNumberLexicalClass;
    if (isOrdinary && !resolvedStyle && !ShowsSpecialCharactersAnew(nullptr, style))
        return false;
    BoxSlot other;
    const int length = characterCount;
    if (lexicalClass == DefaultLexicalClass) {
        other = tokenized(style);
    } else if (lexicalClass == MarkedNumberLexicalClass && !showsMarks(style)) {
        NumberBox::replaceToken(slot, style, offset, info);
        return true;
    } else if (ShowsSpecialCharactersAnew(resolvedStyle, style)) {
        other = ConvertSpecialCharacters(*this, style, offset, info);
    }
    // A sign that was plain in the style before.
    if (!other && resolvedStyle && length == 1 && IsShownStretched(text.view().front(), lexicalClass, style))
        other = CreateSpanBoxForCharacter(text.view().front(), lexicalClass);
    if (!other)
        return false;
    if (info.selection && lexicalClass == DefaultLexicalClass)
        info.selection->segments.moveBehind(offset + length - 1, other->characterCount - length);
    ReplaceFormattedBox(slot, std::move(other), info);
    slot->format(slot, style, offset, &info);
    return true;
}

bool BasicBox::isEmptySpace() const
{
    return lexicalClass == ImplicitOperandLexicalClass ||
           (isLineBreak() && lexicalClass != LineContinuationLexicalClass);
}

void BasicBox::measure()
{
    set(BoxMark::IsNew);
    inkOffset = 0;
    if (!resolvedStyle || (isEmptySpace() && !IsEmptyEntry(*this))) {
        setMetrics(resolvedStyle && !IsMissingBase(*this) ? EmptyWidth : 0, 0, 0);
        return;
    }
    const Unicode first = text.view().front();
    const TextExtent extent = characterCount == 1 && isShownAsTyped(first)
                                  ? ExtentOfCharacter(resolvedStyle, first)
                                  : TokenDisplay(*this).extent();
    setMetrics(extent.width(), extent.ascent, extent.descent);
    if (lexicalClass->type() != WhitespaceToken)
        inkOffset = extent.left;
}

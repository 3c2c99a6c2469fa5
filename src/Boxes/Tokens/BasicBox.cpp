#include "Boxes/Tokens/BasicBox.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/LargeOpBox.h"
#include "Boxes/Tokens/NumberBox.h"
#include "Boxes/Tokens/SpecialCharacters.h"
#include "Boxes/Tokens/TokenDisplay.h"
#include "Boxes/Tokens/TokenStyles.h"
#include "Boxes/Traversal.h"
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

bool showsMarks(sCellStyle const* style)
{
    return GetCellStyleBool(style, CellStyleCommand::NumberMarks);
}

}

inline void BasicBox::noteLineBreak()
{
    set(BoxMark::HoldsLineBreak,
        lexInfo == LineContinuationLexInfo || (nChars == 1 && isLineEnd(text.view().front())));
}

BoxSlot BasicBox::create(std::u16string_view characters, LexicalInfo const* lexInfo, sCellStyle* style)
{
    if (characters.size() == 1 && IsShownStretched(characters.front(), lexInfo, style))
        return CreateSpanBoxForCharacter(characters.front(), lexInfo, style);
    if (!style)
        return createPlain(characters, lexInfo);
    BoxSlot box = createPlain(characters, lexInfo);
    FormatBox(box, style);
    return box;
}

BoxSlot BasicBox::createPlain(std::u16string_view characters, LexicalInfo const* lexInfo)
{
    if (!FEAssert(!characters.empty()))
        return MakeEmptyOperand();
    if (lexInfo->marked && characters.size() == 1)
        return std::make_unique<LargeOpBox>(characters, lexInfo);
    return std::make_unique<BasicBox>(characters == u"\r" ? u"\n" : characters, lexInfo);
}

BoxSlot BasicBox::create(std::span<BoxSlot> children, BoxMetaclassRef)
{
    return children.empty() ? MakeEmptyOperand() : std::move(children.front());
}

BasicBox::BasicBox(std::u16string_view characters, LexicalInfo const* lexInfo)
    : ConcreteBox(BoxTypeNumber::BasicBox, nullptr), lexInfo(lexInfo), text(characters)
{
    nChars = int(characters.size());
    noteLineBreak();
}

void BasicBox::setCharacters(std::u16string_view characters)
{
    if (!FEAssert(!characters.empty()) || characters == text.view())
        return;
    text = TokenText(characters);
    nChars = int(characters.size());
    spelling = {};
    noteLineBreak();
    set(BoxMark::NeedsFormat);
    if (cstyle)
        measure();
}

void BasicBox::setLexInfo(LexicalInfo const* info)
{
    if (info == lexInfo)
        return;
    lexInfo = info;
    noteLineBreak();
    set(BoxMark::NeedsFormat);
}

void BasicBox::recomputeFlags()
{
    nChars = int(text.view().size());
    spelling = {};
    noteLineBreak();
    set(BoxMark::HoldsErrors, hasErrors());
}

bool BasicBox::needsFormat(sCellStyle const* style, FormatInfo const* info) const
{
    // What it is drawn in follows from the style that it was given.
    if (style != inheritedStyle || !cstyle)
        return true;
    return info &&
           (info->forceAll || (has(BoxMark::NeedsFormat) && info->honoursMarks) || dependsOnCode(*info));
}

void BasicBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    if (BoxConvertToFormatContext(slot, offset, *info)) {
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

    sCellStyle* const resolved = ResolveTokenStyle(*this, style, *info);
    const bool looksLikeItsPlace = text.view().front() == '.'; // TokenDisplay says how
    if (resolved == cstyle && !info->forceAll && !looksLikeItsPlace)
        return;
    cstyle = resolved;
    measure();
    info->noteChange(offset, offset + nChars);
}

// Text that nobody has tokenized yet.
BoxSlot BasicBox::tokenized(sCellStyle* style) const
{
    const std::u16string_view characters = text.view();
    const bool isGroup =
        characters.size() > 1 && characters.front() == RawOpen && characters.back() == RawClose;
    BoxSlot box = TokenizeAndCreate(characters, style,
                                    {.resolvesEscapes = true, .isGroup = isGroup, .keepsRows = isGroup});
    // What is no token at all stays as it is.
    if (LexInfoOf(*box) == DefaultLexInfo && box->characters() == characters)
        SetLexicalClass(box, SymbolLexInfo);
    return box;
}

// Whether another box stands here from now on, laid out.
bool BasicBox::giveWay(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo& info)
{
    const bool isOrdinary = lexInfo != DefaultLexInfo && lexInfo != MarkedNumberLexInfo;
    if (isOrdinary && !cstyle && !ShowsSpecialCharactersAnew(nullptr, style))
        return false;
    BoxSlot other;
    const int length = nChars;
    if (lexInfo == DefaultLexInfo) {
        other = tokenized(style);
    } else if (lexInfo == MarkedNumberLexInfo && !showsMarks(style)) {
        NumberBox::replaceToken(slot, style, offset, info);
        return true;
    } else if (ShowsSpecialCharactersAnew(cstyle, style)) {
        other = ConvertSpecialCharacters(*this, style, offset, info);
    }
    // A sign that was plain in the style before.
    if (!other && cstyle && length == 1 && IsShownStretched(text.view().front(), lexInfo, style))
        other = CreateSpanBoxForCharacter(text.view().front(), lexInfo);
    if (!other)
        return false;
    if (info.selection && lexInfo == DefaultLexInfo)
        info.selection->segments.moveBehind(offset + length - 1, other->nChars - length);
    ReplaceFormattedBox(slot, std::move(other), info);
    slot->format(slot, style, offset, &info);
    return true;
}

bool BasicBox::isEmptySpace() const
{
    return lexInfo == ImplicitOperandLexInfo || (isLineBreak() && lexInfo != LineContinuationLexInfo);
}

void BasicBox::measure()
{
    set(BoxMark::IsNew);
    inkOffset = 0;
    if (!cstyle || isEmptySpace()) {
        setMetrics(cstyle && !IsMissingBase(*this) ? EmptyWidth : 0, 0, 0);
        return;
    }
    const Unicode first = text.view().front();
    const TextExtent extent = nChars == 1 && isShownAsTyped(first) ? ExtentOfCharacter(cstyle, first)
                                                                   : TokenDisplay(*this).extent();
    setMetrics(extent.width(), extent.ascent, extent.descent);
    if (lexInfo->type() != eWhitespace)
        inkOffset = extent.left;
}

#include "Layout/Spans/SpanBox.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/SyntaxStyles.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalClass.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

namespace {

constexpr Unicode HorizontalRule = 0x2500, VerticalRule = 0x2502;

BoxTypeNumber typeOf(StretchyCharacter const* character)
{
    if (!character)
        return BoxTypeNumber::VerticalLineBox;
    return character->kind == StretchKind::Script ? BoxTypeNumber::HorizontalSpanBox
                                                  : BoxTypeNumber(character->kind);
}

// Signs that are plain text too, and the program's own, which have no names.
constexpr bool isAlwaysShown(Unicode character)
{
    return character < 0x80 || (character >= 0xF3A5 && character <= 0xF3A7);
}

bool showsStretched(CellStyle const* style, Unicode character)
{
    const bool showsSpecialCharacters = GetCellStyleBool(style, StyleOption::ShowSpecialCharacters);
    return FontSubstitutesOperators(style->font) && (showsSpecialCharacters || isAlwaysShown(character));
}

BoxSlot makeSpanBox(StretchyCharacter const* character, LexicalClass const* lexicalClass, CellStyle* style)
{
    BoxSlot box = std::make_unique<SpanBox>(character, lexicalClass);
    FormatBox(box, style);
    return box;
}

}

bool IsShownStretched(Unicode character, LexicalClass const* lexicalClass, CellStyle const* style)
{
    // Brackets in a text are letters like others.
    const LexicalType type = lexicalClass->type();
    const bool isText = lexicalClass == DefaultLexicalClass || type == WhitespaceToken ||
                        (type == OperandToken && character < 0x80);
    return !isText && IsStretchyCharacter(character) && (!style || showsStretched(style, character));
}

BoxSlot CreateSpanBoxForCharacter(Unicode character, LexicalClass const* lexicalClass, CellStyle* style)
{
    return makeSpanBox(FindStretchyCharacter(character), lexicalClass, style);
}

BoxSlot CreateScriptSpanBox(Unicode character, LexicalClass const* lexicalClass, CellStyle* style)
{
    return makeSpanBox(FindStretchyScriptCharacter(character), lexicalClass, style);
}

void SetScriptSpanForm(BoxSlot& slot, bool isScript)
{
    BoxSlot* place = &slot;
    while ((*place)->isWrapper() && (*place)->child(0))
        place = &(*place)->children()[0];
    Box const& token = **place;
    if (!token.is(BoxFlag::Leaf) || token.characters().size() != 1)
        return;
    const Unicode character = token.characters().front();
    const bool isScriptNow =
        token.is(BoxFlag::Span) &&
        static_cast<SpanBox const&>(token).sign().character().kind == StretchKind::Script;
    if (isScript == isScriptNow || !IsStretchyScriptCharacter(character))
        return;
    Box* const parent = token.parent;
    *place = isScript ? CreateScriptSpanBox(character, token.getLexicalClass())
                      : BasicBox::create(character, token.getLexicalClass());
    (*place)->parent = parent;
}

SpanBox::SpanBox(StretchyCharacter const* character, LexicalClass const* lexicalClass)
    : ConcreteBox(typeOf(character), nullptr), lexicalClass(lexicalClass), stretched(character)
{
    characterCount = 1;
}

SpanBox::SpanBox(SpanBox const& other)
    : ConcreteBox(other), lexicalClass(other.lexicalClass), stretched(other.stretched),
      missing(other.missing ? std::make_unique<MissingArgumentsMark const>(*other.missing) : nullptr)
{}

BoxSlot SpanBox::create(std::span<BoxSlot>, BoxOptionsRef optionValues)
{
    const bool isHorizontal = optionValues->shared()->typeNumber == int(BoxTypeNumber::HorizontalLineBox);
    return CreateSpanBoxForCharacter(isHorizontal ? HorizontalRule : VerticalRule, SymbolLexicalClass);
}

FixCoord SpanBox::italicCorrection() const
{
    return resolvedStyle ? stretched.italicCorrection(resolvedStyle->font) : 0;
}

void SpanBox::setLexicalClass(LexicalClass const* info)
{
    if (info == lexicalClass)
        return;
    lexicalClass = info;
    set(BoxMark::NeedsFormat);
}

void SpanBox::recomputeMarks()
{
    characterCount = 1;
    set(BoxMark::HoldsErrors, hasErrors());
}

void SpanBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    if (ConvertBoxToFormatContext(slot, offset, *info)) {
        slot->format(slot, style, offset, info);
        return;
    }
    if (!showsStretched(style, characters().front())) {
        ReplaceFormattedBox(slot, BasicBox::createPlain(characters(), lexicalClass), *info);
        slot->format(slot, style, offset, info);
        return;
    }
    inheritedStyle = style;
    formatWidth = info->handed.extent.width;
    set(BoxMark::NeedsFormat, false);
    set(BoxMark::BreaksLines, info->handed.extent.breaksLines);
    resolveStyle(style, offset, *info);
    MissingArguments const* const missingHere = info->handed.code.missing;
    missing = missingHere ? std::make_unique<MissingArgumentsMark const>(*this, *missingHere) : nullptr;

    const SpanOptions options = signOptions();
    stretched.takePlainSize(resolvedStyle->font, options);
    takeSignMetrics();
    set(GrowsBrackets, options.isDisplayed);
    if (options.minSize != OptionCode::Automatic)
        resize(slot, width, ascent, descent, info);
}

void SpanBox::resolveStyle(CellStyle* style, int offset, FormatPass& info)
{
    bool drawsBackground = false;
    if (info.handed.code.inSyntaxError) {
        AutoStyle layers(*this, style, info);
        StyleSyntaxError(layers);
        style = layers.style();
        drawsBackground = layers.drawsBackground();
    }
    set(BoxMark::DrawsBackground, drawsBackground);
    if (style == resolvedStyle)
        return;
    resolvedStyle = style;
    info.noteChange(offset, offset + characterCount);
}

SpanOptions SpanBox::signOptions() const
{
    return SpanOptions::of(resolvedStyle, lexicalClass->marked);
}

void SpanBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent, FormatPass* info)
{
    if (!resolvedStyle)
        return;
    SpanOptions options = signOptions();
    options.coversLetters = info->handed.coversLetters;
    if (stretched.character().isVertical())
        stretched.stretchToHeight(resolvedStyle->font, options, newAscent, newDescent);
    else
        stretched.stretchToWidth(resolvedStyle->font, options, newWidth);
    takeSignMetrics();
}

void SpanBox::takeSignMetrics()
{
    setMetrics(stretched.width + (missing ? missing->width() : 0), stretched.ascent, stretched.descent);
}

void SpanBox::drawSigns(int x, int y, DrawingWalk& data) const
{
    if (missing)
        missing->draw(data.graphics, *this, x, y);
    const bool knowsClip = data.clip && (!data.frames || data.frames->keepsPlaces());
    stretched.draw(data.graphics, resolvedStyle, x + width - stretched.width, y,
                   knowsClip ? data.clip : nullptr);
}

bool SpanBox::equal(Box const& other, BoxComparison how) const
{
    if (characters() != other.characters())
        return false;
    const auto fontOf = [](Box const& box) {
        return box.resolvedStyle ? box.resolvedStyle->font : GetDefaultFont();
    };
    return !how.isStrict || fontOf(*this) == fontOf(other);
}

// With its size, as the other part of it is not there to give it.
void SpanBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    FontMetrics const& font = GetFontMetrics(resolvedStyle ? resolvedStyle->font : GetDefaultFont());
    const auto putPair = [link](double first, double second) {
        SYPutFunction(link, "List", 2);
        SYPutDouble(link, first);
        SYPutDouble(link, second);
    };
    SYPutFunction(link, "AdjustmentBox", 2);
    ConcreteBox::writeFragmentToLink(link, start, end, info);
    SYPutFunction(link, "Rule", 2);
    SYPutSymbol(link, "BoxDimensions");
    SYPutFunction(link, "List", 2);
    putPair(0, double(width) / std::max(font.emWidth, 1));
    putPair(-double(descent) / std::max(font.xHeight, 1), double(ascent) / std::max(font.xHeight, 1));
}

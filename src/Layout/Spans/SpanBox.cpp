#include "Layout/Spans/SpanBox.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/SyntaxStyles.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalInfo.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

namespace {

constexpr Unicode HorizontalRule = 0x2500, VerticalRule = 0x2502;

BoxTypeNumber typeOf(SpanChar const* character)
{
    if (!character)
        return BoxTypeNumber::VerticalLineBox;
    return character->kind == SpanKind::Script ? BoxTypeNumber::HorizontalSpanBox
                                               : BoxTypeNumber(character->kind);
}

// Signs that are plain text too, and the program's own, which have no names.
constexpr bool isAlwaysShown(Unicode character)
{
    return character < 0x80 || (character >= 0xF3A5 && character <= 0xF3A7);
}

bool showsStretched(sCellStyle const* style, Unicode character)
{
    const bool showsSpecialCharacters =
        GetCellStyleInt(style, CellStyleCommand::ShowSpecialCharacters) != OptionCode::False;
    return NoteFontAttributeFlag(style->font) && (showsSpecialCharacters || isAlwaysShown(character));
}

BoxSlot makeSpanBox(SpanChar const* character, LexicalInfo const* lexInfo, sCellStyle* style)
{
    BoxSlot box = std::make_unique<SpanBox>(character, lexInfo);
    FormatBox(box, style);
    return box;
}

}

bool IsShownStretched(Unicode character, LexicalInfo const* lexInfo, sCellStyle const* style)
{
    // Brackets in a text are letters like others.
    const LexicalType type = lexInfo->type();
    const bool isText =
        lexInfo == DefaultLexInfo || type == eWhitespace || (type == eOperand && character < 0x80);
    return !isText && IsSpanCharacter(character) && (!style || showsStretched(style, character));
}

BoxSlot CreateSpanBoxForCharacter(Unicode character, LexicalInfo const* lexInfo, sCellStyle* style)
{
    return makeSpanBox(LookupSpanChar(character), lexInfo, style);
}

BoxSlot CreateScriptSpanBox(Unicode character, LexicalInfo const* lexInfo, sCellStyle* style)
{
    return makeSpanBox(LookupScriptSpanChar(character), lexInfo, style);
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
    const bool isScriptNow = token.is(BoxFlag::Span) &&
                             static_cast<SpanBox const&>(token).sign().character().kind == SpanKind::Script;
    if (isScript == isScriptNow || !IsScriptSpanCharacter(character))
        return;
    Box* const parent = token.parent;
    *place = isScript ? CreateScriptSpanBox(character, token.getLexInfo())
                      : BasicBox::create(character, token.getLexInfo());
    (*place)->parent = parent;
}

SpanBox::SpanBox(SpanChar const* character, LexicalInfo const* lexInfo)
    : ConcreteBox(typeOf(character), nullptr), lexInfo(lexInfo), stretched(character)
{
    nChars = 1;
}

SpanBox::SpanBox(SpanBox const& other)
    : ConcreteBox(other), lexInfo(other.lexInfo), stretched(other.stretched),
      missing(other.missing ? std::make_unique<MissingArgumentsMark const>(*other.missing) : nullptr)
{}

BoxSlot SpanBox::create(std::span<BoxSlot>, BoxMetaclassRef metaclass)
{
    const bool isHorizontal = metaclass->shared()->typeNumber == int(BoxTypeNumber::HorizontalLineBox);
    return CreateSpanBoxForCharacter(isHorizontal ? HorizontalRule : VerticalRule, SymbolLexInfo);
}

FixCoord SpanBox::italicCorrection() const
{
    return cstyle ? stretched.italicCorrection(cstyle->font) : 0;
}

void SpanBox::setLexInfo(LexicalInfo const* info)
{
    if (info == lexInfo)
        return;
    lexInfo = info;
    set(BoxMark::NeedsFormat);
}

void SpanBox::recomputeFlags()
{
    nChars = 1;
    set(BoxMark::HoldsErrors, hasErrors());
}

void SpanBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    if (BoxConvertToFormatContext(slot, offset, *info)) {
        slot->format(slot, style, offset, info);
        return;
    }
    if (!showsStretched(style, characters().front())) {
        ReplaceFormattedBox(slot, BasicBox::createPlain(characters(), lexInfo), *info);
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
    stretched.takePlainSize(cstyle->font, options);
    takeSignMetrics();
    set(GrowsBrackets, options.isDisplayed);
    if (options.minSize != OptionCode::Automatic)
        resize(slot, width, ascent, descent, info);
}

void SpanBox::resolveStyle(sCellStyle* style, int offset, FormatInfo& info)
{
    bool drawsBackground = false;
    if (info.handed.code.inSyntaxError) {
        AutoStyle layers(*this, style, info);
        StyleSyntaxError(layers);
        style = layers.style();
        drawsBackground = layers.drawsBackground();
    }
    set(BoxMark::DrawsBackground, drawsBackground);
    if (style == cstyle)
        return;
    cstyle = style;
    info.noteChange(offset, offset + nChars);
}

SpanOptions SpanBox::signOptions() const
{
    return SpanOptions::of(cstyle, lexInfo->marked);
}

void SpanBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent, FormatInfo* info)
{
    if (!cstyle)
        return;
    SpanOptions options = signOptions();
    options.coversLetters = info->handed.coversLetters;
    if (stretched.character().isVertical())
        stretched.stretchToHeight(cstyle->font, options, newAscent, newDescent);
    else
        stretched.stretchToWidth(cstyle->font, options, newWidth);
    takeSignMetrics();
}

void SpanBox::takeSignMetrics()
{
    setMetrics(stretched.width + (missing ? missing->width() : 0), stretched.ascent, stretched.descent);
}

void SpanBox::drawSigns(int x, int y, DrawData& data) const
{
    if (missing)
        missing->draw(data.graphics, *this, x, y);
    const bool knowsClip = data.clip && (!data.world || data.world->keepsPlaces());
    stretched.draw(data.graphics, cstyle, x + width - stretched.width, y, knowsClip ? data.clip : nullptr);
}

bool SpanBox::equal(Box const& other, bool isStrict, bool) const
{
    if (characters() != other.characters())
        return false;
    const auto fontOf = [](Box const& box) { return box.cstyle ? box.cstyle->font : GetDefaultNoteFont(); };
    return !isStrict || fontOf(*this) == fontOf(other);
}

// With its size, as the other part of it is not there to give it.
void SpanBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                              BoxToSynaptorInfo const& info) const
{
    NoteFontMetrics const& font = GetNoteFontMetrics(cstyle ? cstyle->font : GetDefaultNoteFont());
    const auto putPair = [link](double first, double second) {
        SYPutFunction(link, "List", 2);
        SYPutDouble(link, first);
        SYPutDouble(link, second);
    };
    SYPutFunction(link, "AdjustmentBox", 2);
    ConcreteBox::writeMarkedUpFragmentToSynaptor(link, start, end, info);
    SYPutFunction(link, "Rule", 2);
    SYPutSymbol(link, "BoxDimensions");
    SYPutFunction(link, "List", 2);
    putPair(0, double(width) / std::max(font.emWidth, 1));
    putPair(-double(descent) / std::max(font.xHeight, 1), double(ascent) / std::max(font.xHeight, 1));
}

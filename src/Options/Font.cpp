#include "Options/Font.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/Hash.h"
#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Styles/FontTable.h"
#include "Options/Values/OptionConversion.h"
#include "Options/Values/OptionValueTable.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

namespace {

struct FontTable
{
    InternTable<Font> table;
    std::vector<std::unique_ptr<Font>> fonts;
};

FontTable& fontTable()
{
    static Everlasting<FontTable> only;
    return *only;
}

std::uint32_t hashOf(FontDescription const& description)
{
    std::uint64_t hash = std::uint64_t(description.operators) << 2 |
                         std::uint64_t(description.isKerned) << 1 | std::uint64_t(description.isComposite);
    hash = MixHash(hash, description.setBits);
    for (OptionValueRef const& value : description.values)
        hash = MixHash(hash, reinterpret_cast<std::uintptr_t>(value.get()));
    return HashWord(hash);
}

// Null where the font's description lacks the option.
OptionValue const* valueIn(FontDescription const& description, CommandOrOption option)
{
    return description.values[std::size_t(FontOptionIndex(option))].get();
}

// What relative values came to may lie outside of what layout can work with.
double magnificationInForce(double magnification)
{
    return magnification >= SmallestMagnification ? std::min(magnification, LargestMagnification)
                                                  : SmallestMagnification;
}
FixCoord sizeInForce(int sixteenthsOrCode)
{
    return std::clamp(FontSizeInForce(sixteenthsOrCode), 0, LargestFontSize * FixCoordsPerPoint);
}

void decode(Font& font)
{
    const auto value = [&font](CommandOrOption option) -> OptionValue const& {
        OptionValue const* const own = valueIn(font.description, option);
        return own ? *own : *DefaultOptionValue(option);
    };
    using enum CommandOrOption;
    char const* const family = value(FontFamily).textValue();
    font.family = family ? family : DefaultOptionValue(FontFamily)->textValue();
    font.postScriptName = value(PrivateFontOptionsFontPostScriptName).textValue();
    font.encoding = ResolveCharacterEncoding(&value(CharacterEncoding));
    font.size = sizeInForce(value(FontSize).intValue());
    font.weight = value(FontWeight).intValue();
    font.slant = value(FontSlant).intValue();
    font.tracking = value(FontTracking).intValue();
    TypedColor const& color = value(FontColor).colorValue();
    font.color = TypedColorToRGBColor(color);
    const double opacity = value(FontOpacity).doubleValue();
    font.opacity = opacity == OptionCode::Automatic ? color.opacity / double(OpaqueColor) : opacity;
    font.background = value(Background).colorValue();
    font.magnification = magnificationInForce(value(Magnification).doubleValue());
    font.exactMagnification = magnificationInForce(value(ExactMagnification).doubleValue());
    font.rotationAngle = value(FontVariationsRotationAngle).intValue();
    font.type = value(PrivateFontOptionsFontType).keywordValue<::FontType>();
    font.compatibility = value(FontVariationsCompatibilityType).keywordValue<CompatibilityType>();
    font.isUnderlined = value(FontVariationsUnderline).boolValue();
    font.isOutlined = value(FontVariationsOutline).boolValue();
    font.isShadowed = value(FontVariationsShadow).boolValue();
    font.isStruckThrough = value(FontVariationsStrikeThrough).boolValue();
    const auto lineHeights = value(PrivateFontOptionsIntegerLineheights).keywordValue<Decision>();
    font.hasIntegerLineHeights = lineHeights == Decision::Automatic ? font.type != ::FontType::Outline
                                                                    : lineHeights != Decision::False;
    font.substitutesOperators = value(PrivateFontOptionsOperatorSubstitution).boolValue();
    font.isConstant = std::ranges::all_of(font.description.values, [](OptionValueRef const& option) {
        return !option || option->isConstant();
    });
}

FontDescription defaultDescription()
{
    FontDescription description;
    for (int index = 0; index < FontOptionCount; ++index)
        description.values[std::size_t(index)] = OptionValueRef(DefaultOptionValue(FirstFontOption + index));
    return description;
}

Font* defaultFont = nullptr;
Font* defaultStreamFont = nullptr;

}

void InitFonts()
{
    defaultFont = FontFromDescription(defaultDescription());
    defaultStreamFont = SetFontCharacterEncoding(defaultFont, "UTF8");
}

Font* GetDefaultFont()
{
    return defaultFont;
}

Font* FontFromDescription(FontDescription const& description)
{
    const std::uint32_t hash = hashOf(description);
    FontTable& known = fontTable();
    if (Font* const font =
            known.table.find(hash, [&](Font const& other) { return other.description == description; }))
        return font;
    known.fonts.push_back(std::make_unique<Font>());
    Font& font = *known.fonts.back();
    font.description = description;
    decode(font);
    known.table.add(font, hash);
    return &font;
}

void CopyFontDescription(FontDescription const& source, FontDescription& target, std::uint32_t bits)
{
    for (std::size_t index = 0; index < FontOptionCount; ++index)
        if (bits >> index & 1)
            target.values[index] = source.values[index];
    target.setBits = (target.setBits & ~bits) | (source.setBits & bits);
}

Font* CombineFonts(EvaluationContext* context, Font* base, Font* overlay, bool resolve, bool areSameLevel)
{
    if (!base || !overlay)
        return base ? base : overlay;
    if (overlay->description.setBits == 0 && (!resolve || base->isConstant))
        return base;
    EvaluationContext* const place = resolve ? context : nullptr;
    FontDescription combined = base->description;
    for (std::size_t index = 0; index < FontOptionCount; ++index) {
        OptionValueRef& value = combined.values[index];
        if (overlay->description.setBits >> index & 1)
            value = LayOptionValue(place, value.get(), overlay->description.values[index].get(),
                                   areSameLevel && base->description.setBits >> index & 1);
        else if (place && value && !value->isConstant())
            value = LayOptionValue(place, nullptr, value.get());
    }
    combined.setBits |= overlay->description.setBits;
    return FontFromDescription(combined);
}

namespace {

Font* withOption(Font* font, CommandOrOption option, OptionValueRef value)
{
    if (!value || valueIn(font->description, option) == value.get())
        return font;
    FontDescription description = font->description;
    description.values[std::size_t(FontOptionIndex(option))] = std::move(value);
    description.setBits |= FontOptionBit(option);
    return FontFromDescription(description);
}

// What a setter made of a font is found again by comparing two words.
template <class MakeExpression>
Font* derive(Font* font, CommandOrOption option, std::int64_t key, MakeExpression makeExpression)
{
    for (Font::Derived const& known : font->derived)
        if (known.option == option && known.value == key)
            return known.font;
    EvaluationContext context;
    OptionValueRequest request;
    request.option = option;
    request.kernelAllowed = false;
    const ExprRef expression = makeExpression();
    Font* const result = withOption(font, option, MakeOptionValue(context, expression.get(), request));
    font->derived[font->nextDerived++ % font->derived.size()] = {option, key, result};
    return result;
}

Font* setText(Font* font, CommandOrOption option, char const* text)
{
    char const* const interned = InternText(text);
    return derive(font, option, std::int64_t(reinterpret_cast<std::intptr_t>(interned)),
                  [&] { return text ? MakeStringExpr(text) : ExprRef(Symbol::None); });
}

Font* setNumber(Font* font, CommandOrOption option, int sixteenthsOrCode)
{
    return derive(font, option, sixteenthsOrCode,
                  [&] { return SixteenthsOrKeywordExpr(option, sixteenthsOrCode); });
}

Font* setKeyword(Font* font, CommandOrOption option, int code)
{
    return derive(font, option, code, [&] { return NumberOrKeywordExpr(option, code); });
}

Font* setReal(Font* font, CommandOrOption option, double value)
{
    return derive(font, option, std::bit_cast<std::int64_t>(value), [&] { return MakeRealExpr(value); });
}

Font* setFlag(Font* font, CommandOrOption option, bool isOn)
{
    return derive(font, option, isOn, [&] { return ExprRef(isOn ? Symbol::True : Symbol::False); });
}

}

Font* SetFontFamily(Font* font, char const* family)
{
    return setText(font, CommandOrOption::FontFamily, family);
}

Font* SetFontSize(Font* font, FixCoord size)
{
    return setNumber(font, CommandOrOption::FontSize, size);
}

Font* SetFontWeight(Font* font, int code)
{
    return setKeyword(font, CommandOrOption::FontWeight, code);
}

Font* SetFontSlant(Font* font, int code)
{
    return setKeyword(font, CommandOrOption::FontSlant, code);
}

Font* SetFontTracking(Font* font, int codeOrSixteenths)
{
    return setNumber(font, CommandOrOption::FontTracking, codeOrSixteenths);
}

Font* SetFontColor(Font* font, RGBColor const& color)
{
    const std::int64_t key = std::int64_t(color.red) << 32 | std::int64_t(color.green) << 16 | color.blue;
    return derive(font, CommandOrOption::FontColor, key, [&] { return TypedColorToExpr(TypedColor(color)); });
}

Font* SetFontBackground(Font* font, TypedColor const& color)
{
    if (font->background == color)
        return font;
    EvaluationContext context;
    OptionValueRequest request;
    request.option = CommandOrOption::Background;
    const ExprRef expression = TypedColorToExpr(color);
    return withOption(font, CommandOrOption::Background, MakeOptionValue(context, expression.get(), request));
}

Font* SetFontMagnification(Font* font, double magnification)
{
    return setReal(font, CommandOrOption::Magnification, magnification);
}

Font* SetFontCharacterEncoding(Font* font, char const* encoding)
{
    return setText(font, CommandOrOption::CharacterEncoding, encoding);
}

Font* SetFontUnderline(Font* font, bool isOn)
{
    return setFlag(font, CommandOrOption::FontVariationsUnderline, isOn);
}

Font* SetFontOutline(Font* font, bool isOn)
{
    return setFlag(font, CommandOrOption::FontVariationsOutline, isOn);
}

Font* SetFontShadow(Font* font, bool isOn)
{
    return setFlag(font, CommandOrOption::FontVariationsShadow, isOn);
}

Font* SetFontStrikeThrough(Font* font, bool isOn)
{
    return setFlag(font, CommandOrOption::FontVariationsStrikeThrough, isOn);
}

Font* SetFontCompatibilityType(Font* font, CompatibilityType type)
{
    return setKeyword(font, CommandOrOption::FontVariationsCompatibilityType, int(type));
}

Font* SetFontRotation(Font* font, int sixteenthsOfDegree)
{
    return setNumber(font, CommandOrOption::FontVariationsRotationAngle, sixteenthsOfDegree);
}

Font* SetFontIntegerLineHeights(Font* font, bool isOn)
{
    return setFlag(font, CommandOrOption::PrivateFontOptionsIntegerLineheights, isOn);
}

Font* SetFontPostScriptName(Font* font, char const* name)
{
    return setText(font, CommandOrOption::PrivateFontOptionsFontPostScriptName, name);
}

Font* SetFontOperatorSource(Font* font, OperatorSource operators)
{
    if (font->description.operators == operators)
        return font;
    FontDescription description = font->description;
    description.operators = operators;
    return FontFromDescription(description);
}

Font* MarkFontOption(Font* font, CommandOrOption option, bool isSet)
{
    if (!CheckThat(IsFontOption(option)) || FontHasOption(font, option) == isSet)
        return font;
    FontDescription description = font->description;
    description.setBits ^= FontOptionBit(option);
    return FontFromDescription(description);
}

Font* PlainFontOf(Font* font)
{
    font = SetFontWeight(font, PlainFontWeight);
    font = SetFontSlant(font, PlainFontSlant);
    font = SetFontTracking(font, PlainFontTracking);
    font = SetFontUnderline(font, false);
    font = SetFontOutline(font, false);
    font = SetFontShadow(font, false);
    font = SetFontStrikeThrough(font, false);
    font = SetFontCompatibilityType(font, CompatibilityType::Normal);
    return SetFontRotation(font, 0);
}

Font* FontWithNothingSet(Font* font)
{
    return FontWithSetBits(font, 0);
}

Font* FontWithSetBits(Font* font, std::uint32_t setBits)
{
    if (font->description.setBits == setBits)
        return font;
    FontDescription description = font->description;
    description.setBits = setBits;
    return FontFromDescription(description);
}

OptionValue const* GetFontOption(Font const* font, CommandOrOption option)
{
    return CheckThat(IsFontOption(option)) ? valueIn(font->description, option) : nullptr;
}

FixCoord GetFontTracking(Font const* font)
{
    // By the places of the keywords: Narrow, Compressed, Condensed, SemiCondensed, Plain, Extended, Wide,
    // Looser, Tighter.
    static constexpr double factors[] = {-0.09, -0.09, -0.06, -0.03, 0, 0.03, 0.06, 0.03, -0.03};
    const int place = font->tracking - FirstKeywordCode(CommandOrOption::FontTracking);
    if (place < 0 || place >= int(std::size(factors)))
        return font->tracking;
    return FixCoord(factors[place] * font->size * GetFontMagnificationRatio(font));
}

bool GetFontBackground(Font const* font, RGBColor& out)
{
    const bool isSet = font->background.isColor();
    out = isSet ? TypedColorToRGBColor(font->background) : RGBColor{65535, 65535, 65535};
    return isSet;
}

bool GetFontTypedBackground(Font const* font, TypedColor& out)
{
    const bool isSet = font->background.isColor();
    out = isSet ? font->background : TypedColor();
    return isSet;
}

FixCoord GetFontVerticalShift(Font const* font)
{
    const double third = font->size * GetFontMagnificationRatio(font) / 3;
    switch (font->compatibility) {
    case CompatibilityType::Superscript:
        return FixCoord(-third);
    case CompatibilityType::Subscript:
        return FixCoord(third);
    default:
        return 0;
    }
}

char const* FontCharacterEncodingName(Font const* font)
{
    return font->encoding ? font->encoding : "Automatic";
}

char const* ResolveCharacterEncoding(OptionValue const* value)
{
    char const* const name = value ? value->textValue() : nullptr;
    // "Automatic", and the same for each platform that notebooks came from.
    return name && !std::strstr(name, "Automatic") ? name : nullptr;
}

Font* GetUnrotatedFont(Font* font)
{
    return font->rotationAngle == 0 ? font : SetFontRotation(font, 0);
}

void MarkFontInUse(Font const* font)
{
    if (!font || font->isInUse)
        return;
    font->isInUse = true;
    if (font->attachment)
        font->attachment->markFontsInUse();
}

void ClearFontMarks()
{
    for (auto const& font : fontTable().fonts) {
        font->isInUse = false;
        font->derived = {};
    }
}

void SweepFonts()
{
    MarkFontInUse(defaultFont);
    MarkFontInUse(defaultStreamFont);
    FontTable& known = fontTable();
    std::erase_if(known.fonts, [&known](std::unique_ptr<Font> const& font) {
        if (font->isInUse)
            return false;
        known.table.remove(*font);
        return true;
    });
}

std::size_t FontTablesMemory()
{
    return fontTable().fonts.size() * (sizeof(Font) + sizeof(void*));
}

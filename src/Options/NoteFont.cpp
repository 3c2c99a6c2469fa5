#include "Options/NoteFont.h"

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
    InternTable<sNoteFont> table;
    std::vector<std::unique_ptr<sNoteFont>> fonts;
};

FontTable& fontTable()
{
    static Everlasting<FontTable> only;
    return *only;
}

std::uint32_t hashOf(NoteFontDescription const& description)
{
    std::uint64_t hash = std::uint64_t(description.operators) << 2 |
                         std::uint64_t(description.isKerned) << 1 | std::uint64_t(description.isComposite);
    hash = MixHash(hash, description.setBits);
    for (OptionValueRef const& value : description.values)
        hash = MixHash(hash, reinterpret_cast<std::uintptr_t>(value.get()));
    return HashWord(hash);
}

// Null where the font's description lacks the option.
FullFormPlusCache const* valueIn(NoteFontDescription const& description, NMenuCommand option)
{
    return description.values[std::size_t(FontOptionIndex(option))].get();
}

constexpr int AutomaticCode = OptionCode::AutomaticState;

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

void decode(sNoteFont& font)
{
    const auto value = [&font](NMenuCommand option) -> FullFormPlusCache const& {
        FullFormPlusCache const* const own = valueIn(font.description, option);
        return own ? *own : *DefaultOptionValue(option);
    };
    using enum NMenuCommand;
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
    font.type = ::FontType(value(PrivateFontOptionsFontType).intValue());
    font.compatibility = ::CompatibilityType(value(FontVariationsCompatibilityType).intValue());
    font.isUnderlined = value(FontVariationsUnderline).boolValue();
    font.isOutlined = value(FontVariationsOutline).boolValue();
    font.isShadowed = value(FontVariationsShadow).boolValue();
    font.isStruckThrough = value(FontVariationsStrikeThrough).boolValue();
    const int lineHeights = value(PrivateFontOptionsIntegerLineheights).intValue();
    font.hasIntegerLineHeights =
        lineHeights == AutomaticCode ? font.type != ::FontType::Outline : lineHeights != 0;
    font.substitutesOperators = value(PrivateFontOptionsOperatorSubstitution).boolValue();
    font.isConstant = std::ranges::all_of(font.description.values, [](OptionValueRef const& option) {
        return !option || option->isConstant();
    });
}

NoteFontDescription defaultDescription()
{
    NoteFontDescription description;
    for (int index = 0; index < FontOptionCount; ++index)
        description.values[std::size_t(index)] = OptionValueRef(DefaultOptionValue(FirstFontOption + index));
    return description;
}

sNoteFont* defaultFont = nullptr;
sNoteFont* defaultStreamFont = nullptr;

}

void InitNoteFonts()
{
    defaultFont = NoteFontFromDescription(defaultDescription());
    defaultStreamFont = SetNoteFontCharacterEncoding(defaultFont, "UTF8");
}

sNoteFont* GetDefaultNoteFont()
{
    return defaultFont;
}

sNoteFont* NoteFontFromDescription(NoteFontDescription const& description)
{
    const std::uint32_t hash = hashOf(description);
    FontTable& known = fontTable();
    if (sNoteFont* const font =
            known.table.find(hash, [&](sNoteFont const& other) { return other.description == description; }))
        return font;
    known.fonts.push_back(std::make_unique<sNoteFont>());
    sNoteFont& font = *known.fonts.back();
    font.description = description;
    decode(font);
    known.table.add(font, hash);
    return &font;
}

void CopyFontDescription(NoteFontDescription const& source, NoteFontDescription& target, std::uint32_t bits)
{
    for (std::size_t index = 0; index < FontOptionCount; ++index)
        if (bits >> index & 1)
            target.values[index] = source.values[index];
    target.setBits = (target.setBits & ~bits) | (source.setBits & bits);
}

sNoteFont* CombineNoteFonts(EvaluationContext* context, sNoteFont* base, sNoteFont* overlay, bool resolve,
                            bool areSameLevel)
{
    if (!base || !overlay)
        return base ? base : overlay;
    if (overlay->description.setBits == 0 && (!resolve || base->isConstant))
        return base;
    EvaluationContext* const place = resolve ? context : nullptr;
    NoteFontDescription combined = base->description;
    for (std::size_t index = 0; index < FontOptionCount; ++index) {
        OptionValueRef& value = combined.values[index];
        if (overlay->description.setBits >> index & 1)
            value = LayOptionValue(place, value.get(), overlay->description.values[index].get(),
                                   areSameLevel && base->description.setBits >> index & 1);
        else if (place && value && !value->isConstant())
            value = LayOptionValue(place, nullptr, value.get());
    }
    combined.setBits |= overlay->description.setBits;
    return NoteFontFromDescription(combined);
}

namespace {

sNoteFont* withOption(sNoteFont* font, NMenuCommand option, OptionValueRef value)
{
    if (!value || valueIn(font->description, option) == value.get())
        return font;
    NoteFontDescription description = font->description;
    description.values[std::size_t(FontOptionIndex(option))] = std::move(value);
    description.setBits |= FontOptionBit(option);
    return NoteFontFromDescription(description);
}

// What a setter made of a font is found again by comparing two words.
template <class MakeExpression>
sNoteFont* derive(sNoteFont* font, NMenuCommand option, std::int64_t key, MakeExpression makeExpression)
{
    for (sNoteFont::Derived const& known : font->derived)
        if (known.option == option && known.value == key)
            return known.font;
    EvaluationContext context;
    OptionValueRequest request;
    request.option = option;
    request.kernelAllowed = false;
    const ExprRef expression = makeExpression();
    sNoteFont* const result = withOption(font, option, CreateOptionCache(context, expression.get(), request));
    font->derived[font->nextDerived++ % font->derived.size()] = {option, key, result};
    return result;
}

sNoteFont* setText(sNoteFont* font, NMenuCommand option, char const* text)
{
    char const* const interned = InternCString(text);
    return derive(font, option, std::int64_t(reinterpret_cast<std::intptr_t>(interned)),
                  [&] { return text ? MakeStringExpr(text) : ExprRef(Symbol::None); });
}

sNoteFont* setNumber(sNoteFont* font, NMenuCommand option, int sixteenthsOrCode)
{
    return derive(font, option, sixteenthsOrCode,
                  [&] { return SixteenthsOrKeywordExpr(option, sixteenthsOrCode); });
}

sNoteFont* setKeyword(sNoteFont* font, NMenuCommand option, int code)
{
    return derive(font, option, code, [&] { return NumberOrKeywordExpr(option, code); });
}

sNoteFont* setReal(sNoteFont* font, NMenuCommand option, double value)
{
    return derive(font, option, std::bit_cast<std::int64_t>(value), [&] { return MakeRealExpr(value); });
}

sNoteFont* setFlag(sNoteFont* font, NMenuCommand option, bool isOn)
{
    return derive(font, option, isOn, [&] { return ExprRef(isOn ? Symbol::True : Symbol::False); });
}

}

sNoteFont* SetNoteFontFamily(sNoteFont* font, char const* family)
{
    return setText(font, NMenuCommand::FontFamily, family);
}

sNoteFont* SetNoteFontSize(sNoteFont* font, FixCoord size)
{
    return setNumber(font, NMenuCommand::FontSize, size);
}

sNoteFont* SetNoteFontWeight(sNoteFont* font, int code)
{
    return setKeyword(font, NMenuCommand::FontWeight, code);
}

sNoteFont* SetNoteFontSlant(sNoteFont* font, int code)
{
    return setKeyword(font, NMenuCommand::FontSlant, code);
}

sNoteFont* SetNoteFontTracking(sNoteFont* font, int codeOrSixteenths)
{
    return setNumber(font, NMenuCommand::FontTracking, codeOrSixteenths);
}

sNoteFont* SetNoteFontColor(sNoteFont* font, RGBColor const& color)
{
    const std::int64_t key = std::int64_t(color.red) << 32 | std::int64_t(color.green) << 16 | color.blue;
    return derive(font, NMenuCommand::FontColor, key,
                  [&] { return TypedColorToFullForm(TypedColor(color)); });
}

sNoteFont* SetNoteFontBackground(sNoteFont* font, TypedColor const& color)
{
    if (font->background == color)
        return font;
    EvaluationContext context;
    OptionValueRequest request;
    request.option = NMenuCommand::Background;
    const ExprRef expression = TypedColorToFullForm(color);
    return withOption(font, NMenuCommand::Background, CreateOptionCache(context, expression.get(), request));
}

sNoteFont* SetNoteFontMagnification(sNoteFont* font, double magnification)
{
    return setReal(font, NMenuCommand::Magnification, magnification);
}

sNoteFont* SetNoteFontCharacterEncoding(sNoteFont* font, char const* encoding)
{
    return setText(font, NMenuCommand::CharacterEncoding, encoding);
}

sNoteFont* SetNoteFontUnderline(sNoteFont* font, bool isOn)
{
    return setFlag(font, NMenuCommand::FontVariationsUnderline, isOn);
}

sNoteFont* SetNoteFontOutline(sNoteFont* font, bool isOn)
{
    return setFlag(font, NMenuCommand::FontVariationsOutline, isOn);
}

sNoteFont* SetNoteFontShadow(sNoteFont* font, bool isOn)
{
    return setFlag(font, NMenuCommand::FontVariationsShadow, isOn);
}

sNoteFont* SetNoteFontStrikeThrough(sNoteFont* font, bool isOn)
{
    return setFlag(font, NMenuCommand::FontVariationsStrikeThrough, isOn);
}

sNoteFont* SetNoteFontCompatibilityType(sNoteFont* font, CompatibilityType type)
{
    return setKeyword(font, NMenuCommand::FontVariationsCompatibilityType, int(type));
}

sNoteFont* SetNoteFontRotation(sNoteFont* font, int sixteenthsOfDegree)
{
    return setNumber(font, NMenuCommand::FontVariationsRotationAngle, sixteenthsOfDegree);
}

sNoteFont* SetNoteFontIntegerLineheights(sNoteFont* font, bool isOn)
{
    return setFlag(font, NMenuCommand::PrivateFontOptionsIntegerLineheights, isOn);
}

sNoteFont* SetNoteFontPostScriptName(sNoteFont* font, char const* name)
{
    return setText(font, NMenuCommand::PrivateFontOptionsFontPostScriptName, name);
}

sNoteFont* SetNoteFontFirstKey(sNoteFont* font, OperatorSource operators)
{
    if (font->description.operators == operators)
        return font;
    NoteFontDescription description = font->description;
    description.operators = operators;
    return NoteFontFromDescription(description);
}

sNoteFont* SetNoteFontOptionFlag(sNoteFont* font, NMenuCommand option, bool isSet)
{
    if (!FEAssert(IsFontOption(option)) || NoteFontHasOption(font, option) == isSet)
        return font;
    NoteFontDescription description = font->description;
    description.setBits ^= FontOptionBit(option);
    return NoteFontFromDescription(description);
}

sNoteFont* PlainNoteFont(sNoteFont* font)
{
    font = SetNoteFontWeight(font, PlainFontWeight);
    font = SetNoteFontSlant(font, PlainFontSlant);
    font = SetNoteFontTracking(font, PlainFontTracking);
    font = SetNoteFontUnderline(font, false);
    font = SetNoteFontOutline(font, false);
    font = SetNoteFontShadow(font, false);
    font = SetNoteFontStrikeThrough(font, false);
    font = SetNoteFontCompatibilityType(font, CompatibilityType::Normal);
    return SetNoteFontRotation(font, 0);
}

sNoteFont* NoteFontWithoutValues(sNoteFont* font)
{
    return NoteFontWithSetBits(font, 0);
}

sNoteFont* NoteFontWithSetBits(sNoteFont* font, std::uint32_t setBits)
{
    if (font->description.setBits == setBits)
        return font;
    NoteFontDescription description = font->description;
    description.setBits = setBits;
    return NoteFontFromDescription(description);
}

FullFormPlusCache const* GetNoteFontOption(sNoteFont const* font, NMenuCommand option)
{
    return FEAssert(IsFontOption(option)) ? valueIn(font->description, option) : nullptr;
}

FixCoord GetNoteFontTracking(sNoteFont const* font)
{
    // By the places of the keywords: Narrow, Compressed, Condensed, SemiCondensed, Plain, Extended, Wide,
    // Looser, Tighter.
    static constexpr double factors[] = {-0.09, -0.09, -0.06, -0.03, 0, 0.03, 0.06, 0.03, -0.03};
    const int place = font->tracking - FirstKeywordCode(NMenuCommand::FontTracking);
    if (place < 0 || place >= int(std::size(factors)))
        return font->tracking;
    return FixCoord(factors[place] * font->size * GetNoteFontMagnificationRatio(font));
}

bool GetNoteFontBackground(sNoteFont const* font, RGBColor& out)
{
    const bool isSet = font->background.isColor();
    out = isSet ? TypedColorToRGBColor(font->background) : RGBColor{65535, 65535, 65535};
    return isSet;
}

bool GetNoteFontTypedBackground(sNoteFont const* font, TypedColor& out)
{
    const bool isSet = font->background.isColor();
    out = isSet ? font->background : TypedColor();
    return isSet;
}

FixCoord GetNoteFontVerticalShift(sNoteFont const* font)
{
    const double third = font->size * GetNoteFontMagnificationRatio(font) / 3;
    switch (font->compatibility) {
    case CompatibilityType::Superscript:
        return FixCoord(-third);
    case CompatibilityType::Subscript:
        return FixCoord(third);
    default:
        return 0;
    }
}

char const* FontCharacterEncodingName(sNoteFont const* font)
{
    return font->encoding ? font->encoding : "Automatic";
}

char const* ResolveCharacterEncoding(FullFormPlusCache const* value)
{
    char const* const name = value ? value->textValue() : nullptr;
    // "Automatic", and the same for each platform that notebooks came from.
    return name && !std::strstr(name, "Automatic") ? name : nullptr;
}

sNoteFont* GetUnrotatedNoteFont(sNoteFont* font)
{
    return font->rotationAngle == 0 ? font : SetNoteFontRotation(font, 0);
}

void MarkNoteFontInUse(sNoteFont const* font)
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

void SweepNoteFonts()
{
    MarkNoteFontInUse(defaultFont);
    MarkNoteFontInUse(defaultStreamFont);
    FontTable& known = fontTable();
    std::erase_if(known.fonts, [&known](std::unique_ptr<sNoteFont> const& font) {
        if (font->isInUse)
            return false;
        known.table.remove(*font);
        return true;
    });
}

std::size_t FontTablesMemory()
{
    return fontTable().fonts.size() * (sizeof(sNoteFont) + sizeof(void*));
}

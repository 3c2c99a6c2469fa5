#include "Drawing/Fonts/MeasuredFont.h"

#include "Drawing/Fonts/AbsentFonts.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/FormulaFont.h"
#include "Drawing/Fonts/Faces/GlyphSet.h"
#include "Drawing/Fonts/Faces/SystemFonts.h"
#include "Drawing/Fonts/FontFamilies.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Drawing/Fonts/SharedValues.h"
#include "Drawing/Fonts/StretchMeasures.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"

#include <set>

namespace {

constexpr int MostComponents = 255;

// The signs that composite fonts measure for "M", "x" and "-", so that formulas agree whatever their text
// font.
constexpr char32_t FormulaM = 0xF3C0, FormulaX = 0xF3C1, FormulaMinus = 0xF3C2;

bool hasCodesOfItsOwn(std::string_view encoding)
{
    return encoding == GlyphSet::MathGlyphs || encoding == GlyphSet::PrivateShapes;
}

std::set<char32_t>& absentCharacters()
{
    static Everlasting<std::set<char32_t>> only;
    return *only;
}

bool isPrivateUse(char32_t character)
{
    return (character >= 0xE000 && character <= 0xF8FF) || character >= 0xF0000;
}

// Such a character has a meaning, and no looks unless the mapping gives it some.
bool isNamedPrivateCharacter(char32_t character)
{
    return isPrivateUse(character) && character < 0x10000 &&
           !CharacterNames()[Unicode(character)].name.empty();
}

// Characters that only steer the text around them.
bool isInvisible(char32_t character)
{
    return character < 0x20 || (character >= 0x7F && character < 0xA0) || character == 0xAD ||
           (character >= 0x200B && character <= 0x200F) || (character >= 0x2028 && character <= 0x202E) ||
           (character >= 0x2060 && character <= 0x206F) || (character >= 0xFE00 && character <= 0xFE0F) ||
           character == 0xFEFF;
}

std::set<FontCache*>& caches()
{
    static Everlasting<std::set<FontCache*>> only;
    return *only;
}

}

struct MeasuredFontKey
{
    explicit MeasuredFontKey(const Font* font)
        : character(GetFontCharacter(font)), family(PlatformFamily(font->family, character)),
          encoding(font->encoding ? font->encoding : ""),
          size(FixCoord(font->size * GetFontMagnificationRatio(font))), tracking(GetFontTracking(font)),
          isBold(IsBoldFontWeight(font->weight)), isItalic(font->slant != PlainFontSlant),
          wholePoints(font->type == FontType::Bitmap || GetTextRenderingMode() == 0),
          isComposite(font->description.isComposite), substitutesOperators(font->substitutesOperators),
          drawsOwnOperators(font->description.operators == OperatorSource::OwnCharacters)
    {}

    FontStyle style() const { return {isBold, isItalic}; }
    auto operator<=>(MeasuredFontKey const&) const = default;

    FontCharacter character;
    std::string family;
    std::string encoding;
    FixCoord size;
    FixCoord tracking;
    bool isBold;
    bool isItalic;
    bool wholePoints;
    bool isComposite;
    bool substitutesOperators;
    bool drawsOwnOperators;
};

namespace {

using MeasuredFonts = SharedValues<MeasuredFontKey, MeasuredFont>;
MeasuredFonts& measuredFonts()
{
    static Everlasting<MeasuredFonts> only;
    return *only;
}

// The platform's fonts, each once for all the records that need it.
using PlatformFonts = SharedValues<std::tuple<const GlyphSet*, FixCoord, bool>, PlatformFont>;
PlatformFonts& platformFonts()
{
    static Everlasting<PlatformFonts> only;
    return *only;
}

std::shared_ptr<PlatformFont> platformFont(GlyphSet& glyphs, FixCoord size, bool wholePoints)
{
    return platformFonts().get({&glyphs, size, wholePoints},
                               [&] { return std::make_shared<PlatformFont>(glyphs, size, wholePoints); });
}

}

std::shared_ptr<MeasuredFont> MeasuredFont::get(const Font* font)
{
    const MeasuredFontKey key(font);
    return measuredFonts().get(key, [&] { return std::shared_ptr<MeasuredFont>(new MeasuredFont(key)); });
}

const MeasuredFont::StepRow MeasuredFont::unknownSteps = [] {
    StepRow row;
    row.fill(UnknownStep);
    return row;
}();

MeasuredFont::MeasuredFont(MeasuredFontKey const& key) : key_(std::make_unique<MeasuredFontKey>(key))
{
    PlatformFont const& own = component(FontChainPlaces::TextFont);
    ascent = own.ascent();
    descent = own.descent();
    isMonospaced = key.character.isMonospaced.value_or(own.isMonospaced());
    isSerifed = key.character.isSerifed.value_or(own.isSerifed());
    steps_.clear(&unknownSteps);
    ink_.clear(Unmeasured);
    canKern_ = !isMonospaced && !key.wholePoints && !hasCodesOfItsOwn(key.encoding);
    measureLetters();
    if (key.isComposite || key.substitutesOperators)
        useFormulaAxis();
}

MeasuredFont::~MeasuredFont() = default;

void MeasuredFont::measureLetters()
{
    const bool isComposite = key_->isComposite && !MappedFonts().empty();
    emWidth = advance(isComposite ? FormulaM : U'M');
    if (emWidth <= advance(U'i'))
        emWidth = FixCoord(emWidth * 1.8);
    xHeight = -ink(isComposite ? FormulaX : U'x').top;
    const Rect minus = ink(isComposite ? FormulaMinus : U'-');
    axisOffset = -(minus.top + minus.bottom) / 2;
    thickness = std::max(minus.height(), 1);
    parenthesisHeight = -ink(U'(').top;
    descenderDepth = ink(U'y').bottom;
    digitHeight = -ink(U'1').top;
    lowercaseAscenderHeight = -ink(U'h').top;
}

// Signs, rules and layout share one axis.
void MeasuredFont::useFormulaAxis()
{
    const FormulaFont* const formulas = FontFace::get(FormulaFamily(), {}).formulaFont();
    if (!formulas)
        return;
    const double points = FixCoordToPoints(key_->size);
    axisOffset = PointsToFixCoord(formulas->axisHeight() * points);
    thickness = std::max(PointsToFixCoord(formulas->fractionRuleThickness() * points), 1);
}

CharacterEntry MeasuredFont::measure(char32_t character)
{
    if (character >= 0x10000)
        if (const auto known = rareEntries_.find(character); known != rareEntries_.end())
            return known->second;

    const int index = chooseComponent(character);
    FixCoord advance = component(index).advanceInLayout(codeIn(index, character));
    // Factors stand closer than words.
    if (character == TypedSpaceCharacter && !isMonospaced)
        advance = key_->size / 6;
    if (advance != 0 || !isInvisible(character))
        advance += key_->tracking;
    const CharacterEntry entry(index, advance);
    if (character < 0x10000)
        entries_.set(Unicode(character), entry);
    else
        rareEntries_[character] = entry;
    return entry;
}

int MeasuredFont::chooseComponent(char32_t character)
{
    if (hasCodesOfItsOwn(key_->encoding))
        return FontChainPlaces::TextFont;
    if (isInvisible(character))
        return FontChainPlaces::TextFont;

    const bool isOwn = component(FontChainPlaces::TextFont).hasGlyph(character);
    GlyphRecord mapped;
    const bool isMapped = character < 0x10000 && LookupMappedGlyph(Unicode(character), mapped);
    if (isMapped && mapped.font > FontChainPlaces::PlainFont &&
        !(isOwn && mapped.yieldsToTextFont && key_->drawsOwnOperators)) {
        if (component(mapped.font).hasGlyph(mapped.glyph))
            return mapped.font;
    }
    if (isOwn)
        return FontChainPlaces::TextFont;
    if (isMapped && mapped.font == FontChainPlaces::PlainFont && component(mapped.font).hasGlyph(character))
        return mapped.font;
    if (isNamedPrivateCharacter(character))
        return FontChainPlaces::TextFont;
    return isPrivateUse(character) ? InternalFontIndex() : systemComponent(character);
}

// One of the system's fonts that has the character; the internal font when none has.
int MeasuredFont::systemComponent(char32_t character)
{
    const std::string family = SystemFamilyFor(character, key_->family, key_->style());
    if (family.empty() || !FontFace::get(family, key_->style()).glyphOf(character)) {
        absentCharacters().insert(character);
        return InternalFontIndex();
    }
    const int first = InternalFontIndex() + 1;
    const auto known = std::find(systemFamilies_.begin(), systemFamilies_.end(), family);
    const int index = first + int(known - systemFamilies_.begin());
    if (index >= MostComponents)
        return InternalFontIndex();
    if (known == systemFamilies_.end())
        systemFamilies_.push_back(family);
    return index;
}

std::uint32_t MeasuredFont::codeIn(int component, char32_t character) const
{
    if (component == InternalFontIndex())
        return AbsentGlyph;
    if (isInvisible(character) && !hasCodesOfItsOwn(key_->encoding))
        return NoGlyph;
    GlyphRecord mapped;
    const bool isMapped = component > FontChainPlaces::PlainFont && component < InternalFontIndex() &&
                          LookupMappedGlyph(Unicode(character), mapped);
    return isMapped ? mapped.glyph : character;
}

CharacterGlyph MeasuredFont::glyph(char32_t character)
{
    const int index = entry(character).component();
    return {index, codeIn(index, character)};
}

Rect MeasuredFont::measureInk(char32_t character)
{
    if (character >= 0x10000)
        if (const auto known = rareInk_.find(character); known != rareInk_.end())
            return known->second;
    const CharacterGlyph shown = glyph(character);
    const Rect ink = component(shown.component).inkBounds(shown.code);
    if (character < 0x10000)
        ink_.set(Unicode(character), ink);
    else
        rareInk_[character] = ink;
    return ink;
}

FixCoord MeasuredFont::measureStep(char32_t before, char32_t character)
{
    if ((before ^ character) >= StepRow().size() || character >= 0x10000) {
        const auto [place, isNew] = rareSteps_.try_emplace(std::uint64_t(before) << 32 | character);
        if (isNew)
            place->second = kerning(before, character) + advance(character);
        return place->second;
    }
    const FixCoord step = kerning(before, character) + advance(character);
    const auto [row, isNew] = stepRows_.try_emplace(Unicode(before), unknownSteps);
    if (isNew)
        steps_.set(Unicode(before), &row->second);
    if (step > UnknownStep && step <= std::numeric_limits<std::int16_t>::max())
        row->second[character & 0xFF] = std::int16_t(step);
    return step;
}

// Only within the text's own font: what stands in for it is drawn apart.
FixCoord MeasuredFont::kerning(char32_t first, char32_t second)
{
    const auto isOwnLetter = [this](char32_t character) {
        return entry(character).component() == FontChainPlaces::TextFont && !ink(character).isEmpty();
    };
    return isOwnLetter(first) && isOwnLetter(second)
               ? component(FontChainPlaces::TextFont).kerning(first, second)
               : 0;
}

PlatformFont& MeasuredFont::component(int index)
{
    if (std::size_t(index) >= components_.size())
        components_.resize(std::size_t(index) + 1);
    std::shared_ptr<PlatformFont>& font = components_[std::size_t(index)];
    if (!font) {
        const ComponentName name = componentName(index);
        FontStyle style = key_->style();
        if (index != FontChainPlaces::TextFont)
            style.isItalic = style.isItalic && FontFace::isInstalledSlanted(name.family);
        GlyphSet& glyphs = index == InternalFontIndex() ? GlyphSet::internal()
                                                        : GlyphSet::get(name.family, style, name.encoding);
        font = platformFont(glyphs, key_->size, key_->wholePoints);
    }
    return *font;
}

MeasuredFont::ComponentName MeasuredFont::componentName(int index) const
{
    if (index == FontChainPlaces::TextFont)
        return {key_->family, key_->encoding};
    if (index < InternalFontIndex()) {
        FontMappingFont const& font = MappedFonts()[std::size_t(index)];
        return {isMonospaced ? font.monospaced : font.proportional, font.encoding};
    }
    if (index == InternalFontIndex())
        return {InternalFontFamily, {}};
    return {systemFamilies_[std::size_t(index - InternalFontIndex() - 1)], {}};
}

FontCache& FontCache::of(const Font* font)
{
    if (!font->attachment)
        font->attachment = std::make_unique<FontCache>();
    return static_cast<FontCache&>(*font->attachment);
}

FontCache::FontCache()
{
    caches().insert(this);
}

FontCache::~FontCache()
{
    caches().erase(this);
}

void FontCache::markFontsInUse()
{
    for (const Font* const font : {composite, span, runningText})
        if (font)
            MarkFontInUse(font);
    for (const Font* const font : components)
        if (font)
            MarkFontInUse(font);
}

MeasuredFont& MeasureFont(Font* font)
{
    FontCache& cache = FontCache::of(font);
    cache.measured = MeasuredFont::get(font);
    return *cache.measured;
}

void RebuildFontTables()
{
    for (FontCache* const cache : caches()) {
        cache->measured = nullptr;
        cache->components.clear();
    }
    measuredFonts().clear();
    platformFonts().clear();
    ForgetGlyphSets();
    ForgetFontFaces();
    ForgetSystemFonts();
    ForgetPlatformFamilies();
    InstallStretchyCharacters();
}

std::string CharactersWithoutFont()
{
    std::string text;
    for (char32_t const character : absentCharacters()) {
        char bytes[4];
        text.append(bytes, PutUTF8(bytes, character));
    }
    return text;
}

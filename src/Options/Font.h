// Font records: the font options of a style. A record is interned and never changes: same address, same font.
// It needs no platform font; what the drawing layer finds out about it hangs on it from above.
#pragma once

#include "Options/OptionValue.h"

#include <array>
#include <memory>

class EvaluationContext;

extern const CommandOrOption FirstFontOption;

inline bool IsFontOption(CommandOrOption option)
{
    return option >= FirstFontOption && option < FirstFontOption + FontOptionCount;
}

// The place of an option in the record, and its set bit.
inline int FontOptionIndex(CommandOrOption option)
{
    return option - FirstFontOption;
}
inline std::uint32_t FontOptionBit(CommandOrOption option)
{
    return 1u << FontOptionIndex(option);
}

// Who draws the operators: the program's own fonts, or the font's own characters.
enum class OperatorSource
{
    ProgramFonts = 0,
    OwnCharacters = 1
};

// What makes one font different from another.
struct FontDescription
{
    OperatorSource operators = OperatorSource::ProgramFonts;
    bool isComposite = false;  // other fonts stand in for the characters that it lacks
    bool isKerned = false;     // letters stand as close as each pair of them asks for
    std::uint32_t setBits = 0; // the options that this level sets
    std::array<OptionValueRef, FontOptionCount> values;

    friend bool operator==(FontDescription const&, FontDescription const&) = default;
};

// What a floor above derives from a font: metrics, a composite font and its components.
class FontAttachment
{
public:
    virtual ~FontAttachment() = default;
    // The font is in use: so are those that this keeps.
    virtual void markFontsInUse() {}
};

struct Font : MapLink
{
    // The same values, decoded.
    char const* family = nullptr; // interned
    char const* postScriptName = nullptr;
    char const* encoding = nullptr; // null for Automatic
    FixCoord size = 0;
    int weight = 0, slant = 0, tracking = 0; // codes; a number of sixteenths for the tracking
    RGBColor color;
    double opacity = 1;
    TypedColor background;
    double magnification = 1, exactMagnification = 1;
    int rotationAngle = 0; // 1/16 degree
    FontType type = FontType::Outline;
    CompatibilityType compatibility = CompatibilityType::Normal;
    bool isUnderlined = false, isOutlined = false, isShadowed = false, isStruckThrough = false;
    bool hasIntegerLineHeights = false, substitutesOperators = true;
    bool isConstant = true; // no value needs evaluation

    FontDescription description;
    mutable std::unique_ptr<FontAttachment> attachment;

    // The last fonts that setters made of this one.
    struct Derived
    {
        CommandOrOption option{};
        std::int64_t value = 0;
        Font* font = nullptr;
    };
    mutable std::array<Derived, 8> derived;
    mutable std::uint8_t nextDerived = 0;
    mutable bool isInUse = false;
};

// The options' defaults, and the same in the encoding of the system for text streams. Null before
// InitCellStyles.
Font* GetDefaultFont();

Font* FontFromDescription(FontDescription const& description);
// The options whose bits are given.
void CopyFontDescription(FontDescription const& source, FontDescription& target, std::uint32_t bits);

// Each option that the overlay sets over the base's; relative values are settled against it. Of one level are
// fonts whose options are written back together.
Font* CombineFonts(EvaluationContext* context, Font* base, Font* overlay, bool resolve = false,
                   bool areSameLevel = false);

// Setters give the font that differs in one option, or the font itself when nothing changes.
Font* SetFontFamily(Font* font, char const* family);
Font* SetFontSize(Font* font, FixCoord size);
Font* SetFontWeight(Font* font, int code);
Font* SetFontSlant(Font* font, int code);
Font* SetFontTracking(Font* font, int codeOrSixteenths);
Font* SetFontColor(Font* font, RGBColor const& color);
Font* SetFontBackground(Font* font, TypedColor const& color);
Font* SetFontMagnification(Font* font, double magnification);
Font* SetFontCharacterEncoding(Font* font, char const* encoding);
Font* SetFontUnderline(Font* font, bool isOn);
Font* SetFontOutline(Font* font, bool isOn);
Font* SetFontShadow(Font* font, bool isOn);
Font* SetFontStrikeThrough(Font* font, bool isOn);
// Raised or lowered by a third of the size, or not at all.
Font* SetFontCompatibilityType(Font* font, CompatibilityType type);
Font* SetFontRotation(Font* font, int sixteenthsOfDegree);
Font* SetFontIntegerLineHeights(Font* font, bool isOn);
Font* SetFontPostScriptName(Font* font, char const* name);
Font* SetFontOperatorSource(Font* font, OperatorSource operators);
Font* MarkFontOption(Font* font, CommandOrOption option, bool isSet);
// Weight, slant and tracking plain, and no variations.
Font* PlainFontOf(Font* font);
Font* FontWithNothingSet(Font* font);
// The same values, and exactly these options set.
Font* FontWithSetBits(Font* font, std::uint32_t setBits);

OptionValue const* GetFontOption(Font const* font, CommandOrOption option);
inline bool FontHasOption(Font const* font, CommandOrOption option)
{
    return font->description.setBits & FontOptionBit(option);
}
inline bool FontHasOptions(Font const* font)
{
    return font->description.setBits != 0;
}

inline char const* GetFontFamily(Font const* font)
{
    return font->family;
}
inline int GetFontWeight(Font const* font)
{
    return font->weight;
}
inline int GetFontSlant(Font const* font)
{
    return font->slant;
}
inline FixCoord GetFontSize(Font const* font)
{
    return font->size;
}
// The factor by which the whole notebook is drawn larger.
inline double GetFontExactMagnification(Font const* font)
{
    return font->exactMagnification;
}
// Layout uses size times this.
inline double GetFontMagnificationRatio(Font const* font)
{
    return font->magnification == font->exactMagnification ? 1
                                                           : font->magnification / font->exactMagnification;
}
// The space added to each character at the size of layout.
FixCoord GetFontTracking(Font const* font);
inline RGBColor GetFontColor(Font const* font)
{
    return font->color;
}
inline double GetFontOpacity(Font const* font)
{
    return font->opacity;
}
// White, and false, when there is none.
bool GetFontBackground(Font const* font, RGBColor& out);
bool GetFontTypedBackground(Font const* font, TypedColor& out);
inline int GetFontRotationAngle(Font const* font)
{
    return font->rotationAngle;
}
inline bool GetFontUnderline(Font const* font)
{
    return font->isUnderlined;
}
inline bool GetFontStrikeThrough(Font const* font)
{
    return font->isStruckThrough;
}
inline bool GetFontOutline(Font const* font)
{
    return font->isOutlined;
}
inline bool GetFontShadow(Font const* font)
{
    return font->isShadowed;
}
inline CompatibilityType GetFontCompatibilityType(Font const* font)
{
    return font->compatibility;
}
// Negative for raised text, positive for lowered.
FixCoord GetFontVerticalShift(Font const* font);
inline FontType GetFontType(Font const* font)
{
    return font->type;
}
inline bool IsOutlineFont(Font const* font)
{
    return font->type == FontType::Outline;
}
inline bool FontUsesIntegerLineHeights(Font const* font)
{
    return font->hasIntegerLineHeights;
}
// Whether operators come from the program's fonts, so that they can stretch.
inline bool FontSubstitutesOperators(Font const* font)
{
    return font->substitutesOperators;
}
// The encoding's name; "Automatic" when none is set.
char const* FontCharacterEncodingName(Font const* font);
// The encoding that an option value names, null for the one that the platform uses.
char const* ResolveCharacterEncoding(OptionValue const* value);
Font* GetUnrotatedFont(Font* font);

// Names of sizes as sizes.
constexpr FixCoord FontSizeInForce(int sizeOrCode)
{
    constexpr FixCoord tiny = 96, small = 144, medium = 192, large = 384;
    switch (sizeOrCode) {
    case int(FontSizeName::Tiny):
        return tiny;
    case int(FontSizeName::Small):
        return small;
    case int(FontSizeName::Medium):
        return medium;
    case int(FontSizeName::Large):
        return large;
    default:
        return sizeOrCode;
    }
}

// Bold enough to be drawn bold, and as old notebooks count it.
constexpr int BoldFontWeight = int(FontWeightName::Bold), MediumFontWeight = int(FontWeightName::Medium);
constexpr int PlainFontWeight = int(FontWeightName::Plain), PlainFontSlant = int(FontSlantName::Plain),
              PlainFontTracking = int(FontTrackingName::Plain);
constexpr int ItalicFontSlant = int(FontSlantName::Italic), ObliqueFontSlant = int(FontSlantName::Oblique);
constexpr bool IsBoldFontWeight(int code)
{
    return code >= BoldFontWeight && code <= int(FontWeightName::Obese);
}

// For the sweep of unused styles: marks the font and what hangs on it.
void MarkFontInUse(Font const* font);
std::size_t FontTablesMemory();

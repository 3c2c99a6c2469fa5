// Font records: the font options of a style. A record is interned and never changes: same address, same font.
// It needs no platform font; what the drawing layer finds out about it hangs on it from above.
#pragma once

#include "Options/OptionValue.h"

#include <array>
#include <memory>

class EvaluationContext;

extern const NMenuCommand FirstFontOption;

inline bool IsFontOption(NMenuCommand option)
{
    return option >= FirstFontOption && option < FirstFontOption + FontOptionCount;
}

// The place of an option in the record, and its set bit.
inline int FontOptionIndex(NMenuCommand option)
{
    return option - FirstFontOption;
}
inline std::uint32_t FontOptionBit(NMenuCommand option)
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
struct NoteFontDescription
{
    OperatorSource operators = OperatorSource::ProgramFonts;
    bool isComposite = false;  // other fonts stand in for the characters that it lacks
    bool isKerned = false;     // letters stand as close as each pair of them asks for
    std::uint32_t setBits = 0; // the options that this level sets
    std::array<OptionValueRef, FontOptionCount> values;

    friend bool operator==(NoteFontDescription const&, NoteFontDescription const&) = default;
};

enum class FontType
{
    Bitmap = 0,
    Outline = 1,
    NoTrueType = 2
};
enum class CompatibilityType
{
    Normal = 0,
    Superscript = 1,
    Subscript = 2
};

// What a floor above derives from a font: metrics, a composite font and its components.
class NoteFontAttachment
{
public:
    virtual ~NoteFontAttachment() = default;
    // The font is in use: so are those that this keeps.
    virtual void markFontsInUse() {}
};

struct sNoteFont : MapLink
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

    NoteFontDescription description;
    mutable std::unique_ptr<NoteFontAttachment> attachment;

    // The last fonts that setters made of this one.
    struct Derived
    {
        NMenuCommand option{};
        std::int64_t value = 0;
        sNoteFont* font = nullptr;
    };
    mutable std::array<Derived, 8> derived;
    mutable std::uint8_t nextDerived = 0;
    mutable bool isInUse = false;
};

// The options' defaults, and the same in the encoding of the system for text streams. Null before
// InitCellStyles.
sNoteFont* GetDefaultNoteFont();

sNoteFont* NoteFontFromDescription(NoteFontDescription const& description);
// The options whose bits are given.
void CopyFontDescription(NoteFontDescription const& source, NoteFontDescription& target, std::uint32_t bits);

// Each option that the overlay sets over the base's; relative values are settled against it. Of one level are
// fonts whose options are written back together.
sNoteFont* CombineNoteFonts(EvaluationContext* context, sNoteFont* base, sNoteFont* overlay,
                            bool resolve = false, bool areSameLevel = false);

// Setters give the font that differs in one option, or the font itself when nothing changes.
sNoteFont* SetNoteFontFamily(sNoteFont* font, char const* family);
sNoteFont* SetNoteFontSize(sNoteFont* font, FixCoord size);
sNoteFont* SetNoteFontWeight(sNoteFont* font, int code);
sNoteFont* SetNoteFontSlant(sNoteFont* font, int code);
sNoteFont* SetNoteFontTracking(sNoteFont* font, int codeOrSixteenths);
sNoteFont* SetNoteFontColor(sNoteFont* font, RGBColor const& color);
sNoteFont* SetNoteFontBackground(sNoteFont* font, TypedColor const& color);
sNoteFont* SetNoteFontMagnification(sNoteFont* font, double magnification);
sNoteFont* SetNoteFontCharacterEncoding(sNoteFont* font, char const* encoding);
sNoteFont* SetNoteFontUnderline(sNoteFont* font, bool isOn);
sNoteFont* SetNoteFontOutline(sNoteFont* font, bool isOn);
sNoteFont* SetNoteFontShadow(sNoteFont* font, bool isOn);
sNoteFont* SetNoteFontStrikeThrough(sNoteFont* font, bool isOn);
// Raised or lowered by a third of the size, or not at all.
sNoteFont* SetNoteFontCompatibilityType(sNoteFont* font, CompatibilityType type);
sNoteFont* SetNoteFontRotation(sNoteFont* font, int sixteenthsOfDegree);
sNoteFont* SetNoteFontIntegerLineheights(sNoteFont* font, bool isOn);
sNoteFont* SetNoteFontPostScriptName(sNoteFont* font, char const* name);
sNoteFont* SetNoteFontFirstKey(sNoteFont* font, OperatorSource operators);
sNoteFont* SetNoteFontOptionFlag(sNoteFont* font, NMenuCommand option, bool isSet);
// Weight, slant and tracking plain, and no variations.
sNoteFont* PlainNoteFont(sNoteFont* font);
sNoteFont* NoteFontWithoutValues(sNoteFont* font);
// The same values, and exactly these options set.
sNoteFont* NoteFontWithSetBits(sNoteFont* font, std::uint32_t setBits);

FullFormPlusCache const* GetNoteFontOption(sNoteFont const* font, NMenuCommand option);
inline bool NoteFontHasOption(sNoteFont const* font, NMenuCommand option)
{
    return font->description.setBits & FontOptionBit(option);
}
inline bool NoteFontHasOptions(sNoteFont const* font)
{
    return font->description.setBits != 0;
}

inline char const* GetNoteFontFamily(sNoteFont const* font)
{
    return font->family;
}
inline int GetNoteFontWeight(sNoteFont const* font)
{
    return font->weight;
}
inline int GetNoteFontSlant(sNoteFont const* font)
{
    return font->slant;
}
inline FixCoord GetNoteFontSize(sNoteFont const* font)
{
    return font->size;
}
// The factor by which the whole notebook is drawn larger.
inline double GetNoteFontExactMagnification(sNoteFont const* font)
{
    return font->exactMagnification;
}
// Layout uses size times this.
inline double GetNoteFontMagnificationRatio(sNoteFont const* font)
{
    return font->magnification == font->exactMagnification ? 1
                                                           : font->magnification / font->exactMagnification;
}
// The space added to each character at the size of layout.
FixCoord GetNoteFontTracking(sNoteFont const* font);
inline RGBColor GetNoteFontColor(sNoteFont const* font)
{
    return font->color;
}
inline double GetNoteFontOpacity(sNoteFont const* font)
{
    return font->opacity;
}
// White, and false, when there is none.
bool GetNoteFontBackground(sNoteFont const* font, RGBColor& out);
bool GetNoteFontTypedBackground(sNoteFont const* font, TypedColor& out);
inline int GetNoteFontRotationAngle(sNoteFont const* font)
{
    return font->rotationAngle;
}
inline bool GetFontUnderline(sNoteFont const* font)
{
    return font->isUnderlined;
}
inline bool GetFontStrikeThrough(sNoteFont const* font)
{
    return font->isStruckThrough;
}
inline bool GetFontOutline(sNoteFont const* font)
{
    return font->isOutlined;
}
inline bool GetFontShadow(sNoteFont const* font)
{
    return font->isShadowed;
}
inline CompatibilityType GetNoteFontCompatibilityType(sNoteFont const* font)
{
    return font->compatibility;
}
// Negative for raised text, positive for lowered.
FixCoord GetNoteFontVerticalShift(sNoteFont const* font);
inline FontType GetNoteFontType(sNoteFont const* font)
{
    return font->type;
}
inline bool NoteFontTypeIsOne(sNoteFont const* font)
{
    return font->type == FontType::Outline;
}
inline bool NoteFontUsesIntegerLineHeights(sNoteFont const* font)
{
    return font->hasIntegerLineHeights;
}
// Whether operators come from the program's fonts, so that they can stretch.
inline bool NoteFontAttributeFlag(sNoteFont const* font)
{
    return font->substitutesOperators;
}
// The encoding's name; "Automatic" when none is set.
char const* FontCharacterEncodingName(sNoteFont const* font);
// The encoding that an option value names, null for the one that the platform uses.
char const* ResolveCharacterEncoding(FullFormPlusCache const* value);
sNoteFont* GetUnrotatedNoteFont(sNoteFont* font);

// Names of sizes as sizes.
constexpr FixCoord FontSizeInForce(int sizeOrCode)
{
    constexpr FixCoord tiny = 96, small = 144, medium = 192, large = 384;
    switch (sizeOrCode) {
    case -9998:
        return tiny;
    case -9997:
        return small;
    case -9996:
        return medium;
    case -9995:
        return large;
    default:
        return sizeOrCode;
    }
}

// Bold enough to be drawn bold, and as old notebooks count it.
constexpr int BoldFontWeight = -9987, MediumFontWeight = -9992;
constexpr int PlainFontWeight = -9995, PlainFontSlant = -10000, PlainFontTracking = -9996;
constexpr int ItalicFontSlant = -9998, ObliqueFontSlant = -9996;
constexpr bool IsBoldFontWeight(int code)
{
    return code >= BoldFontWeight && code <= -9978;
}

// For the sweep of unused styles: marks the font and what hangs on it.
void MarkNoteFontInUse(sNoteFont const* font);
std::size_t FontTablesMemory();

// Styles: the value of every option, where boxes, cells, notebooks and the front end find it.
//
// A style is interned and never changes: equal styles are one object, and a setter returns another one. It is
// complete, from the built-in defaults up. What a level sets itself is told by set bits alone, so "without
// values" means the same values and no set bits.
//
// Styles are not counted. They live until a sweep finds them unmarked, so a plain pointer is safe in a box, a
// cell, a notebook or a registered slot, and nowhere else for longer than one command.
#pragma once

#include "Options/OptionValue.h"

#include <array>
#include <cassert>
#include <span>

class BoxMetaclass;
class EvaluationContext;
struct BoxCellStyle;
struct NoteCommandData;
struct sNoteFont;

constexpr int StyleLevelCount = 8;

// The innermost levels at which options take effect.
enum class StyleLevel
{
    FrontEnd = 0,
    Notebook = 2,
    Cell = 4,
    Box = 6,
    Internal = 7
};

// The values of the options of one level, shared by the styles that agree in them: this head, the typed
// values, then the full records.
struct StyleGroup : MapLink
{
    static constexpr int largestCount = 256;

    std::uint8_t level = 0;
    mutable bool isInUse = false;
    std::array<std::uint64_t, largestCount / 64> setBits = {}, constantBits = {};
};

// The number of an option in styles holds its index in the table below and the place of its typed value: the
// level's group, the bytes behind that group's head, and whether it is a single byte. So reading an option
// that the code names looks nothing up.
constexpr std::size_t StyleOptionIndex(CellStyleCommand option)
{
    return std::size_t(option) & 1023;
}
constexpr std::size_t StyleOptionLevel(CellStyleCommand option)
{
    return std::size_t(option) >> 10 & 7;
}
constexpr bool IsCellStyleOptionOneByte(CellStyleCommand option)
{
    return std::size_t(option) >> 13 & 1;
}
constexpr std::size_t StyleValueOffset(CellStyleCommand option)
{
    return std::size_t(option) >> 14;
}

// What else is known of an option in styles. Indexes that no option has are empty rows.
struct CellStylePlace
{
    CellStyleCommand option{};
    NMenuCommand command{};
    OptionClass valueClass = OptionClass::None;
    std::uint16_t slot = 0; // among the options of its level
};
extern const CellStylePlace CellStyleCommandTable[];
std::span<CellStylePlace const> AllStyleOptions();

inline CellStylePlace const& PlaceOfStyleOption(CellStyleCommand option)
{
    return CellStyleCommandTable[StyleOptionIndex(option)];
}

// How many options a level has, and how many bytes their typed values take.
struct StyleGroupLayout
{
    int count, valueBytes;
};
extern const StyleGroupLayout StyleGroupLayouts[StyleLevelCount];

struct sCellStyle : MapLink
{
    mutable bool isInUse = false; // set by the mark pass of a sweep
    std::array<StyleGroup*, StyleLevelCount> groups = {};
    BoxCellStyle* boxOptions = nullptr;
    sNoteFont* font = nullptr;
};

// Reading an option is two dependent reads: the style's group, the value in it.
template <class T>
T const& CellStyleTypedValue(sCellStyle const* style, CellStyleCommand option)
{
    assert(SizeOfOptionClass(PlaceOfStyleOption(option).valueClass) >= int(sizeof(T)));
    StyleGroup const* const group = style->groups[StyleOptionLevel(option)];
    return *reinterpret_cast<T const*>(reinterpret_cast<std::byte const*>(group + 1) +
                                       StyleValueOffset(option));
}

// The codes of enumerations, the bits of keyword sets, lengths and whole numbers in sixteenths.
inline int GetCellStyleInt(sCellStyle const* style, CellStyleCommand option)
{
    return IsCellStyleOptionOneByte(option) ? CellStyleTypedValue<std::uint8_t>(style, option)
                                            : CellStyleTypedValue<int>(style, option);
}

// Whole numbers as such; a keyword keeps its code.
inline int GetCellStyleInteger(sCellStyle const* style, CellStyleCommand option)
{
    constexpr int largestCode = -9900;
    const int value = GetCellStyleInt(style, option);
    const bool isKeyword =
        value < largestCode && CommandKeywordFromValue(PlaceOfStyleOption(option).command, value) != nullptr;
    return isKeyword ? value : value / FixCoordsPerPoint;
}

inline bool GetCellStyleBool(sCellStyle const* style, CellStyleCommand option)
{
    return GetCellStyleInt(style, option) != 0;
}

inline double GetCellStyleDouble(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<double>(style, option);
}

// Interned; null for None.
inline char const* GetCellStyleString(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<char const*>(style, option);
}

inline NPoint const& GetCellStylePoint(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<NPoint>(style, option);
}

inline NRect const& GetCellStyleRect(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<NRect>(style, option);
}

inline FloatPoint const& GetCellStyleFloatPoint(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<FloatPoint>(style, option);
}

inline FloatRect const& GetCellStyleFloatRect(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<FloatRect>(style, option);
}

inline TypedColor const& GetCellStyleColor(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<TypedColor>(style, option);
}

inline GroupingValue const& GetCellStyleGrouping(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<GroupingValue>(style, option);
}

// The evaluated expression; never null.
inline ExprObject const* GetCellStyleExpr(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<ExprObject const*>(style, option);
}

// Two to four Booleans.
inline std::span<std::uint8_t const, 4> GetCellStyleBools(sCellStyle const* style, CellStyleCommand option)
{
    return std::span<std::uint8_t const, 4>(&CellStyleTypedValue<std::uint8_t>(style, option), 4);
}

// Points, fraction of the plot width, user units.
inline LengthValue const& GetStyleLengthCoefficients(sCellStyle const* style, CellStyleCommand option)
{
    return CellStyleTypedValue<LengthValue>(style, option);
}

// The full records of a group's values.
inline std::span<FullFormPlusCache const* const> StyleGroupValues(StyleGroup const* group)
{
    auto const [count, valueBytes] = StyleGroupLayouts[group->level];
    auto const* const first = reinterpret_cast<std::byte const*>(group + 1) + valueBytes;
    return {reinterpret_cast<FullFormPlusCache const* const*>(first), std::size_t(count)};
}

// The full record of the value. Every style has one for every option.
inline FullFormPlusCache const* OptionValueRead(sCellStyle const* style, CellStyleCommand option)
{
    return StyleGroupValues(style->groups[StyleOptionLevel(option)])[PlaceOfStyleOption(option).slot];
}

// Whether this level sets the option itself.
inline bool CellStyleSetsOption(sCellStyle const* style, CellStyleCommand option)
{
    const unsigned slot = PlaceOfStyleOption(option).slot;
    return style->groups[StyleOptionLevel(option)]->setBits[slot / 64] >> slot % 64 & 1;
}

// The same for any option, those of the font and of boxes too.
bool CellStyleSetsOption(sCellStyle const* style, NMenuCommand option);
FullFormPlusCache const* CellStyleOptionValue(sCellStyle const* style, NMenuCommand option);
bool CellStyleHasValues(sCellStyle const* style);
// Whether the first sets an option that the second does not.
bool CellStyleHasValuesNotIn(sCellStyle const* style, sCellStyle const* other);
// The style when it is hot: ":iActive" is on, or it sets options of counter, value or option value boxes.
sCellStyle* HotCellStyle(sCellStyle* style);

// Setting one option. `isConstant` says that the value needs no evaluation. All but the last three remember
// their results.
sCellStyle* SetCellStyleBool(sCellStyle* style, CellStyleCommand option, bool value, bool isConstant = true);
sCellStyle* SetCellStyleUChar(sCellStyle* style, CellStyleCommand option, int value, bool isConstant = true);
sCellStyle* SetCellStyleInt(sCellStyle* style, CellStyleCommand option, int sixteenths,
                            bool isConstant = true);
sCellStyle* SetCellStyleDouble(sCellStyle* style, CellStyleCommand option, double value,
                               bool isConstant = true);
// Null is None.
sCellStyle* SetCellStyleString(sCellStyle* style, CellStyleCommand option, char const* value,
                               bool isConstant = false);
sCellStyle* SetCellStylePoint(sCellStyle* style, CellStyleCommand option, NPoint value,
                              bool isConstant = true);
sCellStyle* SetCellStyleRect(sCellStyle* style, CellStyleCommand option, NRect const& value,
                             bool isConstant = true);
sCellStyle* SetCellStyleFloatRect(sCellStyle* style, CellStyleCommand option, FloatRect const& value,
                                  bool isConstant = true);
sCellStyle* SetCellStyleGrouping(sCellStyle* style, CellStyleCommand option, int kind, double number,
                                 bool isConstant = true);
sCellStyle* SetCellStyleExpr(sCellStyle* style, CellStyleCommand option, ExprObject const* value,
                             bool isConstant = false);
// For values that never come again.
sCellStyle* SetCellStyleExprUncached(sCellStyle* style, CellStyleCommand option, ExprObject const* value,
                                     bool isConstant = false);
// Two lists of three: left, middle and right of left and right pages; null is None.
sCellStyle* SetCellStylePageHeaderValue(sCellStyle* style, CellStyleCommand option,
                                        std::span<ExprObject const* const, 6> values,
                                        bool isConstant = false);
// A value taken from another style, or any expression.
sCellStyle* SetCellStyleOptionValue(sCellStyle* style, CellStyleCommand option,
                                    FullFormPlusCache const* value);
sCellStyle* SetCellStyleValue(sCellStyle* style, CellStyleCommand option, ExprObject const* value,
                              bool isConstant = false);

// Sets or clears the set bit and leaves the value. When it is off, the inherited value returns as soon as the
// level is combined again.
sCellStyle* SetCellStyleFlag(sCellStyle* style, CellStyleCommand option, bool isOn);
sCellStyle* SetCellStyleFlag(sCellStyle* style, NMenuCommand option, bool isOn);

// Parts.
sCellStyle* CellStyleWithNoteFont(sCellStyle* style, sNoteFont* font);
sCellStyle* CellStyleWithBoxCellStyle(sCellStyle* style, BoxCellStyle* boxOptions);
sCellStyle* SetCellStyleFontAndLevel(sCellStyle* style, sNoteFont* font, int scriptLevel);
sCellStyle* SetCellStyleScriptLevel(sCellStyle* style, int scriptLevel, bool isCramped);

// Whole styles.
sCellStyle* CellStyleWithoutValues(sCellStyle* style);
// Only the set bits that the template has too.
sCellStyle* StyleReduction(sCellStyle const* templateStyle, sCellStyle* style);
// The first with every value that the second sets; nothing is evaluated.
sCellStyle* MergeCellStyleValues(sCellStyle* style, sCellStyle* values);

// Which set bits a combination has: the base's, the overlay's, both but for values that a reference style has
// too, or none.
enum class StyleCombination
{
    BaseValues = 0,
    OverlayValues = 1,
    BothValues = 2,
    NoValues = 3
};

// Each option that the overlay sets laid over the base's value, and every other option the base's. With
// `resolve`, what is not constant is evaluated in the context; without it it stays as written for the next
// layer. A null base gives the overlay, a null overlay the base. Remembered where nothing depended on the
// context.
sCellStyle* CombineCellStyles(EvaluationContext* context, sCellStyle* base, sCellStyle* overlay,
                              sCellStyle* reference, StyleCombination mode, bool resolve);

// The value under those keys in an option that is a list of rules; $Failed when there is none.
ExprRef CellStyleSubValue(sCellStyle const* style, NMenuCommand option, char const* key,
                          char const* subKey = nullptr);

enum class FormatKind
{
    PostScript = 2,
    PICT = 3,
    PDF = 4,
    Metafile = 5,
    OLE = 6,
    Bitmap = 7,
    QuickTime = 9,
    Java = 10,
    BoxForm = 11, // InputForm, and the forms that BoxFormFormatTypes lists
    Other = 12
};
struct DefaultFormat
{
    char const* name = nullptr; // interned
    FormatKind kind = FormatKind::Other;
};
// The form of new content in the style.
DefaultFormat GetStyleDefaultFormatType(sCellStyle const* style, bool isInline);

// Styles kept in variables. While this lives, the sweep marks what the slot holds; ResetCachedStyles empties
// the slot unless it holds a user's data.
enum class SlotContent
{
    Rebuilt,
    Kept
};
class RegisterCachedStyleSlot
{
public:
    explicit RegisterCachedStyleSlot(sCellStyle*& slot, SlotContent content = SlotContent::Rebuilt);
    ~RegisterCachedStyleSlot();
    RegisterCachedStyleSlot(RegisterCachedStyleSlot const&) = delete;
    RegisterCachedStyleSlot& operator=(RegisterCachedStyleSlot const&) = delete;

private:
    sCellStyle*& slot;
};

// After a change of the base style or of the character tables.
void ResetCachedStyles();

// Whoever holds styles outside of registered slots marks them in the sweep, or forgets what it remembers.
class StyleHolder
{
public:
    // The base style or the character tables have changed: what was made of them is made again.
    virtual void resetStyles() { forgetStyles(); }
    // Before marking: drops everything that can be made again.
    virtual void forgetStyles() {}
    virtual void markStylesInUse() {}

protected:
    StyleHolder();
    ~StyleHolder();
};
void MarkCellStyleInUse(sCellStyle const* style);

// Frees every style that nothing holds. Never inside a command, a layout or a packet.
void SweepCellStyles();
// Sweeps when the tables have doubled since the last time; called between runs.
void RefreshCachedStyleValues();
std::size_t StyleTablesMemory();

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

class BoxOptions;
class EvaluationContext;
struct StyleBoxOptions;
struct OptionRule;
struct Font;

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
constexpr std::size_t StyleOptionIndex(StyleOption option)
{
    return std::size_t(option) & 1023;
}
constexpr std::size_t StyleOptionLevel(StyleOption option)
{
    return std::size_t(option) >> 10 & 7;
}
constexpr bool IsStyleOptionOneByte(StyleOption option)
{
    return std::size_t(option) >> 13 & 1;
}
constexpr std::size_t StyleValueOffset(StyleOption option)
{
    return std::size_t(option) >> 14;
}

// What else is known of an option in styles. Indexes that no option has are empty rows.
struct StyleOptionPlace
{
    StyleOption option{};
    CommandOrOption command{};
    OptionClass valueClass = OptionClass::None;
    std::uint16_t slot = 0; // among the options of its level
};
extern const StyleOptionPlace StyleOptionTable[];
std::span<StyleOptionPlace const> AllStyleOptions();

inline StyleOptionPlace const& PlaceOfStyleOption(StyleOption option)
{
    return StyleOptionTable[StyleOptionIndex(option)];
}

// How many options a level has, and how many bytes their typed values take.
struct StyleGroupLayout
{
    int count, valueBytes;
};
extern const StyleGroupLayout StyleGroupLayouts[StyleLevelCount];

struct CellStyle : MapLink
{
    mutable bool isInUse = false; // set by the mark pass of a sweep
    std::array<StyleGroup*, StyleLevelCount> groups = {};
    StyleBoxOptions* boxOptions = nullptr;
    Font* font = nullptr;
};

// Reading an option is two dependent reads: the style's group, the value in it.
template <class T>
T const& CellStyleTypedValue(CellStyle const* style, StyleOption option)
{
    assert(SizeOfOptionClass(PlaceOfStyleOption(option).valueClass) >= int(sizeof(T)));
    StyleGroup const* const group = style->groups[StyleOptionLevel(option)];
    return *reinterpret_cast<T const*>(reinterpret_cast<std::byte const*>(group + 1) +
                                       StyleValueOffset(option));
}

// Lengths and whole numbers in sixteenths, or the code of a keyword in the place of one.
inline int GetCellStyleInt(CellStyle const* style, StyleOption option)
{
    assert(PlaceOfStyleOption(option).valueClass == OptionClass::Integer);
    return CellStyleTypedValue<int>(style, option);
}

// A keyword, as its enumeration in KeywordTypes.h.
template <class Keyword>
Keyword GetCellStyleKeyword(CellStyle const* style, StyleOption option)
{
    assert(PlaceOfStyleOption(option).valueClass == OptionClass::Enumeration);
    assert(CommandKeywordList(PlaceOfStyleOption(option).command) == KeywordTypeOf<Keyword>.list);
    return Keyword(CellStyleTypedValue<int>(style, option));
}

// Any number of them.
template <class Keyword>
KeywordSet<Keyword> GetCellStyleKeywords(CellStyle const* style, StyleOption option)
{
    assert(PlaceOfStyleOption(option).valueClass == OptionClass::BitSet);
    assert(CommandKeywordList(PlaceOfStyleOption(option).command) == KeywordTypeOf<Keyword>.list);
    return KeywordSet<Keyword>::fromBits(CellStyleTypedValue<std::uint32_t>(style, option));
}

// Whole numbers as such; a keyword keeps its code.
inline int GetCellStyleInteger(CellStyle const* style, StyleOption option)
{
    constexpr int largestCode = -9900;
    const int value = GetCellStyleInt(style, option);
    const bool isKeyword =
        value < largestCode && CommandKeywordFromValue(PlaceOfStyleOption(option).command, value) != nullptr;
    return isKeyword ? value : value / FixCoordsPerPoint;
}

// Whether it is on, also where it could be left to the surroundings.
inline bool GetCellStyleBool(CellStyle const* style, StyleOption option)
{
    return IsStyleOptionOneByte(option) ? CellStyleTypedValue<std::uint8_t>(style, option) != 0
                                        : CellStyleTypedValue<int>(style, option) != 0;
}

inline double GetCellStyleDouble(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<double>(style, option);
}

// Interned; null for None.
inline char const* GetCellStyleString(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<char const*>(style, option);
}

inline Point const& GetCellStylePoint(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<Point>(style, option);
}

inline Rect const& GetCellStyleRect(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<Rect>(style, option);
}

inline FloatPoint const& GetCellStyleFloatPoint(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<FloatPoint>(style, option);
}

inline FloatRect const& GetCellStyleFloatRect(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<FloatRect>(style, option);
}

inline TypedColor const& GetCellStyleColor(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<TypedColor>(style, option);
}

inline GroupingValue const& GetCellStyleGrouping(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<GroupingValue>(style, option);
}

// The evaluated expression; never null.
inline ExprObject const* GetCellStyleExpr(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<ExprObject const*>(style, option);
}

// Two to four Booleans.
inline std::span<std::uint8_t const, 4> GetCellStyleBools(CellStyle const* style, StyleOption option)
{
    return std::span<std::uint8_t const, 4>(&CellStyleTypedValue<std::uint8_t>(style, option), 4);
}

// Points, fraction of the plot width, user units.
inline LengthValue const& GetStyleLengthCoefficients(CellStyle const* style, StyleOption option)
{
    return CellStyleTypedValue<LengthValue>(style, option);
}

// The full records of a group's values.
inline std::span<OptionValue const* const> StyleGroupValues(StyleGroup const* group)
{
    auto const [count, valueBytes] = StyleGroupLayouts[group->level];
    auto const* const first = reinterpret_cast<std::byte const*>(group + 1) + valueBytes;
    return {reinterpret_cast<OptionValue const* const*>(first), std::size_t(count)};
}

// The full record of the value. Every style has one for every option.
inline OptionValue const* CellStyleOptionValue(CellStyle const* style, StyleOption option)
{
    return StyleGroupValues(style->groups[StyleOptionLevel(option)])[PlaceOfStyleOption(option).slot];
}

// Whether this level sets the option itself.
inline bool CellStyleSetsOption(CellStyle const* style, StyleOption option)
{
    const unsigned slot = PlaceOfStyleOption(option).slot;
    return style->groups[StyleOptionLevel(option)]->setBits[slot / 64] >> slot % 64 & 1;
}

// The same for any option, those of the font and of boxes too.
bool CellStyleSetsOption(CellStyle const* style, CommandOrOption option);
OptionValue const* CellStyleOptionValue(CellStyle const* style, CommandOrOption option);
bool CellStyleSetsAny(CellStyle const* style);
// Whether the first sets an option that the second does not.
bool CellStyleSetsOptionNotIn(CellStyle const* style, CellStyle const* other);
// The style when it is hot: ":iActive" is on, or it sets options of counter, value or option value boxes.
CellStyle* HotCellStyle(CellStyle* style);

// Setting one option. `isConstant` says that the value needs no evaluation. All but the last three remember
// their results.
CellStyle* SetCellStyleBool(CellStyle* style, StyleOption option, bool value, bool isConstant = true);
CellStyle* SetCellStyleKeywordCode(CellStyle* style, StyleOption option, int code, bool isConstant = true);
template <class Keyword>
CellStyle* SetCellStyleKeyword(CellStyle* style, StyleOption option, Keyword keyword, bool isConstant = true)
{
    assert(CommandKeywordList(PlaceOfStyleOption(option).command) == KeywordTypeOf<Keyword>.list);
    return SetCellStyleKeywordCode(style, option, int(keyword), isConstant);
}
CellStyle* SetCellStyleInt(CellStyle* style, StyleOption option, int sixteenths, bool isConstant = true);
CellStyle* SetCellStyleDouble(CellStyle* style, StyleOption option, double value, bool isConstant = true);
// Null is None.
CellStyle* SetCellStyleString(CellStyle* style, StyleOption option, char const* value,
                              bool isConstant = false);
CellStyle* SetCellStylePoint(CellStyle* style, StyleOption option, Point value, bool isConstant = true);
CellStyle* SetCellStyleRect(CellStyle* style, StyleOption option, Rect const& value, bool isConstant = true);
CellStyle* SetCellStyleFloatRect(CellStyle* style, StyleOption option, FloatRect const& value,
                                 bool isConstant = true);
CellStyle* SetCellStyleGrouping(CellStyle* style, StyleOption option, GroupingValue const& value,
                                bool isConstant = true);
CellStyle* SetCellStyleExpr(CellStyle* style, StyleOption option, ExprObject const* value,
                            bool isConstant = false);
// For values that never come again.
CellStyle* SetCellStyleExprUncached(CellStyle* style, StyleOption option, ExprObject const* value,
                                    bool isConstant = false);
// Two lists of three: left, middle and right of left and right pages; null is None.
CellStyle* SetCellStylePageHeaderValue(CellStyle* style, StyleOption option,
                                       std::span<ExprObject const* const, 6> values, bool isConstant = false);
// A value taken from another style, or any expression.
CellStyle* SetCellStyleOptionValue(CellStyle* style, StyleOption option, OptionValue const* value);
CellStyle* SetCellStyleValue(CellStyle* style, StyleOption option, ExprObject const* value,
                             bool isConstant = false);

// Sets or clears the set bit and leaves the value. When it is off, the inherited value returns as soon as the
// level is combined again.
CellStyle* MarkCellStyleOption(CellStyle* style, StyleOption option, bool isOn);
CellStyle* MarkCellStyleOption(CellStyle* style, CommandOrOption option, bool isOn);

// Parts.
CellStyle* CellStyleWithFont(CellStyle* style, Font* font);
CellStyle* CellStyleWithBoxOptions(CellStyle* style, StyleBoxOptions* boxOptions);
CellStyle* SetCellStyleFontAndLevel(CellStyle* style, Font* font, int scriptLevel);
CellStyle* SetCellStyleScriptLevel(CellStyle* style, int scriptLevel, bool isCramped);

// Whole styles.
CellStyle* CellStyleWithNothingSet(CellStyle* style);
// Only the set bits that the template has too.
CellStyle* StyleReduction(CellStyle const* templateStyle, CellStyle* style);
// The first with every value that the second sets; nothing is evaluated.
CellStyle* MergeCellStyleValues(CellStyle* style, CellStyle* values);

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
CellStyle* CombineCellStyles(EvaluationContext* context, CellStyle* base, CellStyle* overlay,
                             CellStyle* reference, StyleCombination mode, bool resolve);

// The value under those keys in an option that is a list of rules; $Failed when there is none.
ExprRef CellStyleSubValue(CellStyle const* style, CommandOrOption option, char const* key,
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
DefaultFormat GetStyleDefaultFormatType(CellStyle const* style, bool isInline);

// Styles kept in variables. While this lives, the sweep marks what the slot holds; ResetCachedStyles empties
// the slot unless it holds a user's data.
enum class SlotContent
{
    Rebuilt,
    Kept
};
class CachedStyleSlot
{
public:
    explicit CachedStyleSlot(CellStyle*& slot, SlotContent content = SlotContent::Rebuilt);
    ~CachedStyleSlot();
    CachedStyleSlot(CachedStyleSlot const&) = delete;
    CachedStyleSlot& operator=(CachedStyleSlot const&) = delete;

private:
    CellStyle*& slot;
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
void MarkCellStyleInUse(CellStyle const* style);

// Frees every style that nothing holds. Never inside a command, a layout or a packet.
void SweepCellStyles();
// Sweeps when the tables have doubled since the last time; called between runs.
void SweepGrownStyleTables();
std::size_t StyleTablesMemory();

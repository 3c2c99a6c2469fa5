// Styles laid over one another.
#include "Containers/Map.h"
#include "Expressions/BuiltinSymbols.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleBoxOptions.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionValueTable.h"

namespace {

using LevelBits = std::array<std::uint64_t, StyleGroup::largestCount / 64>;

bool isEmpty(LevelBits const& bits)
{
    return std::ranges::all_of(bits, [](std::uint64_t word) { return word == 0; });
}

// The options that have a value of their own, and are not constant.
LevelBits notConstant(StyleGroup const* group)
{
    LevelBits bits;
    const int count = StyleGroupLayouts[group->level].count;
    for (std::size_t word = 0; word < bits.size(); ++word) {
        const int rest = count - int(word) * 64;
        const std::uint64_t all = rest >= 64  ? ~std::uint64_t(0)
                                  : rest <= 0 ? 0
                                              : (std::uint64_t(1) << rest) - 1;
        bits[word] = all & ~group->constantBits[word];
    }
    return bits;
}

bool hasOnlyConstants(CellStyle const* style)
{
    return std::ranges::all_of(style->groups,
                               [](StyleGroup const* group) { return isEmpty(notConstant(group)); }) &&
           style->font->isConstant && (!style->boxOptions || style->boxOptions->isConstant);
}

class Combination
{
public:
    Combination(EvaluationContext* context, CellStyle* base, CellStyle* overlay, CellStyle* reference,
                StyleCombination mode, bool resolve)
        : context(context), base(base), overlay(overlay), reference(reference), mode(mode), resolve(resolve),
          editor(base)
    {}

    CellStyle* make()
    {
        for (int level = 0; level < StyleLevelCount; ++level)
            combineLevel(level);
        combineFonts();
        if (base->boxOptions || overlay->boxOptions)
            editor.setBoxOptions(CombineStyleBoxOptions(context, base->boxOptions, overlay->boxOptions,
                                                        reference ? reference->boxOptions : nullptr, mode,
                                                        resolve));
        return editor.finish();
    }

private:
    void combineLevel(int level);
    void combineFonts();
    LevelBits bitsOf(int level) const;
    FixCoord sizeInPlot() const;

    EvaluationContext* const context;
    CellStyle* const base;
    CellStyle* const overlay;
    CellStyle* const reference;
    StyleCombination const mode;
    bool const resolve;
    StyleEditor editor;
};

void Combination::combineLevel(int level)
{
    StyleGroup const* const own = overlay->groups[std::size_t(level)];
    EvaluationContext* const place = resolve ? context : nullptr;
    // The base's own values are worked out too, unless the overlay replaces them.
    if (resolve) {
        LevelBits open = notConstant(base->groups[std::size_t(level)]);
        for (std::size_t word = 0; word < open.size(); ++word)
            open[word] &= ~own->setBits[word];
        ForStyleOptions(level, open, [&](StyleOption option) {
            OptionValue const* const below = CellStyleOptionValue(base, option);
            const OptionValueRef value = LayOptionValue(place, nullptr, below);
            editor.setValue(option, value.get(), CellStyleSetsOption(base, option), value->isConstant());
        });
    }
    ForStyleOptions(level, own->setBits, [&](StyleOption option) {
        const bool isSameLevel = mode == StyleCombination::BothValues && CellStyleSetsOption(base, option);
        const OptionValueRef value = LayOptionValue(place, CellStyleOptionValue(base, option),
                                                    CellStyleOptionValue(overlay, option), isSameLevel);
        editor.setValue(option, value.get(), true, value->isConstant());
    });
    editor.setLevelBits(level, bitsOf(level));
}

// Which options the result sets.
LevelBits Combination::bitsOf(int level) const
{
    const auto index = std::size_t(level);
    LevelBits const& below = base->groups[index]->setBits;
    LevelBits const& own = overlay->groups[index]->setBits;
    switch (mode) {
    case StyleCombination::BaseValues:
        return below;
    case StyleCombination::OverlayValues:
        return own;
    case StyleCombination::NoValues:
        return {};
    case StyleCombination::BothValues:
        break;
    }
    LevelBits both;
    for (std::size_t word = 0; word < both.size(); ++word)
        both[word] = below[word] | own[word];
    if (reference)
        ForStyleOptions(level, own, [&](StyleOption option) {
            const unsigned slot = PlaceOfStyleOption(option).slot;
            if (CellStyleOptionValue(overlay, option)->written() ==
                CellStyleOptionValue(reference, option)->written())
                both[slot / 64] &= ~(std::uint64_t(1) << slot % 64);
        });
    return both;
}

// Letters of a graphic can be a part of the plot's width, which the style around knows; else 0.
FixCoord Combination::sizeInPlot() const
{
    constexpr StyleOption plotWidth = StyleOption::CoordinateScaling1;
    if (!FontHasOption(overlay->font, CommandOrOption::FontSize) || !CellStyleSetsOption(base, plotWidth))
        return 0;
    ExprObject const* const size = GetFontOption(overlay->font, CommandOrOption::FontSize)->written();
    if (!size->isCallOf(Symbol::Scaled, 1))
        return 0;
    return PointsToFixCoord(size->partReal(1) *
                            CellStyleOptionValue(base, plotWidth)->written()->partReal(1));
}

void Combination::combineFonts()
{
    FontDescription const& below = base->font->description;
    FontDescription const& own = overlay->font->description;
    std::uint32_t bits = 0;
    switch (mode) {
    case StyleCombination::BaseValues:
        bits = below.setBits;
        break;
    case StyleCombination::OverlayValues:
        bits = own.setBits;
        break;
    case StyleCombination::NoValues:
        break;
    case StyleCombination::BothValues:
        bits = below.setBits | own.setBits;
        for (int index = 0; reference && index < FontOptionCount; ++index) {
            OptionValue const* const ownValue = own.values[std::size_t(index)].get();
            OptionValue const* const other = reference->font->description.values[std::size_t(index)].get();
            if (own.setBits >> index & 1 && ownValue && other && ownValue->written() == other->written())
                bits &= ~(1u << index);
        }
    }
    Font* font =
        CombineFonts(context, base->font, overlay->font, resolve, mode == StyleCombination::BothValues);
    if (const FixCoord size = sizeInPlot(); size > 0)
        font = SetFontSize(font, size);
    editor.setFont(FontWithSetBits(font, bits));
}

struct CombinationKey
{
    CellStyle* base;
    CellStyle* overlay;
    std::uint64_t modeAndResolve;

    friend bool operator==(CombinationKey const&, CombinationKey const&) = default;
};

}

template <>
struct DefaultPolicy<CombinationKey> : ElementDefaults<CombinationKey>
{
    static std::uint32_t hash(CombinationKey const& key)
    {
        return HashWord(reinterpret_cast<std::uintptr_t>(key.base) +
                        reinterpret_cast<std::uintptr_t>(key.overlay) * 9 + key.modeAndResolve);
    }
};

namespace {

using CombinationMemo = Map<CombinationKey, CellStyle*>;

CombinationMemo& memo()
{
    static Everlasting<CombinationMemo> only;
    return *only;
}

class MemoHolder : public StyleHolder
{
public:
    void forgetStyles() override { memo().removeAll(); }
};

}

CellStyle* CombineCellStyles(EvaluationContext* context, CellStyle* base, CellStyle* overlay,
                             CellStyle* reference, StyleCombination mode, bool resolve)
{
    if (!base || !overlay)
        return base ? base : overlay;
    const CombinationKey key = {base, overlay, std::uint64_t(mode) << 1 | std::uint64_t(resolve)};
    if (!reference)
        if (auto const* const known = memo().findNode(key))
            return known->value;

    static MemoHolder holder;
    const ConstantResultScope result;
    const bool changesNothing =
        !CellStyleSetsAny(overlay) && (!resolve || hasOnlyConstants(base)) &&
        (mode == StyleCombination::BaseValues || mode == StyleCombination::BothValues);
    CellStyle* const combined =
        changesNothing ? base : Combination(context, base, overlay, reference, mode, resolve).make();
    if (!reference && result.isConstant())
        memo().putOrReplace(key, combined);
    return combined;
}

CellStyle* CellStyleWithNothingSet(CellStyle* style)
{
    if (!CellStyleSetsAny(style))
        return style;
    StyleEditor editor(style);
    for (int level = 0; level < StyleLevelCount; ++level)
        editor.setLevelBits(level, LevelBits());
    editor.setFont(FontWithNothingSet(style->font));
    if (style->boxOptions)
        editor.setBoxOptions(StyleBoxOptionsWithBits(style->boxOptions, nullptr));
    return editor.finish();
}

CellStyle* StyleReduction(CellStyle const* templateStyle, CellStyle* style)
{
    StyleEditor editor(style);
    for (int level = 0; level < StyleLevelCount; ++level) {
        LevelBits bits = style->groups[std::size_t(level)]->setBits;
        for (std::size_t word = 0; word < bits.size(); ++word)
            bits[word] &= templateStyle->groups[std::size_t(level)]->setBits[word];
        editor.setLevelBits(level, bits);
    }
    const std::uint32_t fontBits =
        style->font->description.setBits & templateStyle->font->description.setBits;
    editor.setFont(FontWithSetBits(style->font, fontBits));
    if (style->boxOptions)
        editor.setBoxOptions(StyleBoxOptionsWithBits(style->boxOptions, templateStyle->boxOptions));
    return editor.finish();
}

CellStyle* MergeCellStyleValues(CellStyle* style, CellStyle* values)
{
    if (!values || !CellStyleSetsAny(values))
        return style;
    StyleEditor editor(style);
    for (int level = 0; level < StyleLevelCount; ++level)
        ForStyleOptions(level, values->groups[std::size_t(level)]->setBits, [&](StyleOption option) {
            OptionValue const* const value = CellStyleOptionValue(values, option);
            editor.setValue(option, value, true, value->isConstant());
        });
    FontDescription font = style->font->description;
    CopyFontDescription(values->font->description, font, values->font->description.setBits);
    editor.setFont(FontFromDescription(font));
    if (style->boxOptions && values->boxOptions)
        editor.setBoxOptions(MergeStyleBoxOptions(style->boxOptions, values->boxOptions));
    return editor.finish();
}

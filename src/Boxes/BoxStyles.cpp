#include "Boxes/BoxStyles.h"

#include "Boxes/FormatPass.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

// What the style gives boxes of this type; null before the types are registered.
BoxOptions const* optionsOfStyle(CellStyle const* style, Box const& box)
{
    return style->boxOptions ? style->boxOptions->optionsByType[std::size_t(box.typeNumber())].get()
                             : nullptr;
}

CellStyle* layStyleOption(Box const& box, CellStyle* style, EvaluationContext& context, BoxStyleOption which,
                          bool resolve)
{
    BoxOptions const* const own = box.optionValues();
    BoxOptions const* const holder = own && own->hasStyleOption(which) ? own : optionsOfStyle(style, box);
    OptionValue const* const value = holder ? holder->styleOption(which) : nullptr;
    if (!value)
        return style;
    const StyleCombination mode = resolve ? StyleCombination::NoValues : StyleCombination::BothValues;
    return CombineCellStyles(&context, style, StyleFromOptionValue(value), nullptr, mode, resolve);
}

bool isSameOnScreen(TypedColor const& a, TypedColor const& b)
{
    const RGBColor first = TypedColorToRGBColor(a), second = TypedColorToRGBColor(b);
    return first == second && a.opacity == b.opacity;
}

// Half, toward zero, whatever the sign.
FixCoord halfOf(FixCoord height)
{
    return height / 2;
}

}

CellStyle* ResolveBaseStyle(Box const& box, CellStyle* style, EvaluationContext& context)
{
    style = layStyleOption(box, style, context, BoxStyleOption::DefaultBaseStyle, false);
    return layStyleOption(box, style, context, BoxStyleOption::BaseStyle, true);
}

CellStyle* ResolveLabelStyle(Box const& box, CellStyle* style, EvaluationContext& context)
{
    style = layStyleOption(box, style, context, BoxStyleOption::DefaultLabelStyle, false);
    return layStyleOption(box, style, context, BoxStyleOption::LabelStyle, true);
}

void ResolveOptionsForStyle(Box& box, CellStyle const* style, FormatPass const& info)
{
    BoxOptions const* const below = optionsOfStyle(style, box);
    if (!below || !box.optionValues())
        return;
    if (info.reresolvesOptions) {
        EvaluationContext context(info.place.at(box));
        box.setOptionValues(box.optionValues()->shared()->resolveInContext(box.optionValues(), context));
    }
    if (below == box.optionValues())
        return;
    EvaluationContext context(info.place.at(box));
    box.setOptionValues(MergeBoxOptions(&context, below, box.optionValues(), nullptr,
                                        int(StyleCombination::OverlayValues), true));
}

void UpdateBackgroundMark(Box& box, TypedColor const& around, TypedColor const& own, FormatPass& info)
{
    const bool draws = own.type() != ColorType::None && !isSameOnScreen(own, around);
    box.set(BoxMark::DrawsBackground, draws);
    if (draws)
        info.handed.backgroundColor =
            TypedColor(TypedColorBlendToRGBColor(own, TypedColorToRGBColor(info.handed.backgroundColor)));
}

void ComputeBackgroundMark(Box& box, CellStyle const* style, CellStyle const* outerStyle, FormatPass& info)
{
    box.set(BoxMark::DrawsBackground, false);
    if (style->font != outerStyle->font)
        UpdateBackgroundMark(box, outerStyle->font->background, style->font->background, info);
    if (!box.is(BoxFlag::OwnBackground))
        return;
    const bool drawsFontBackground = box.has(BoxMark::DrawsBackground);
    const TypedColor around = info.handed.backgroundColor;
    UpdateBackgroundMark(box, around, box.backgroundOption(), info);
    if (drawsFontBackground)
        box.set(BoxMark::DrawsBackground);
}

CellStyle* StyleOnGround(CellStyle* style, TypedColor const& ground)
{
    return ground.isColor() ? CellStyleWithFont(style, SetFontBackground(style->font, ground)) : style;
}

double GraphicsStyleLength(CellStyle const* style, StyleOption option)
{
    LengthValue const& length = GetStyleLengthCoefficients(style, option);
    return length.points * GetFontMagnificationRatio(style->font) + length.scaled + length.user;
}

void ComputeBoxAlignment(CellStyle const* style, BoxAlignment const& alignment, FixCoord& ascent,
                         FixCoord& descent, FixCoord const* axis)
{
    const FixCoord height = ascent + descent;
    FontMetrics const& metrics = GetFontMetrics(style->font);
    const FixCoord fontDescent = GetFontDescent(style->font);
    const FixCoord lineHeight = GetFontLineHeight(style->font);

    // Of the box, from its top. Options may ask for any place.
    constexpr double farthest = 1 << 22;
    const auto nameOf = [&](double place) {
        return BaselinePosition(int(std::clamp(place, -farthest, farthest)));
    };
    const BaselinePosition position = nameOf(alignment.position);
    FixCoord point = 0;
    switch (position) {
    case BaselinePosition::Top:
        break;
    case BaselinePosition::Bottom:
        point = height;
        break;
    case BaselinePosition::Baseline:
        point = ascent;
        break;
    case BaselinePosition::Axis:
        point = axis ? *axis : halfOf(height) + metrics.axisOffset;
        break;
    case BaselinePosition::Automatic:
        point = halfOf(height) + metrics.axisOffset;
        break;
    case BaselinePosition::Center:
        point = halfOf(height);
        break;
    case BaselinePosition::Ex:
        point = halfOf(height) + metrics.xHeight;
        break;
    default:
        point = FixCoord(std::clamp(height * (1 - alignment.position), -farthest, farthest));
    }

    // Of the text, up from its baseline.
    switch (nameOf(alignment.reference)) {
    case BaselinePosition::Top:
        point += GetFontAscent(style->font);
        break;
    case BaselinePosition::Bottom:
        point -= fontDescent;
        break;
    case BaselinePosition::Baseline:
    case BaselinePosition::Automatic:
        break;
    case BaselinePosition::Axis:
        if (position != BaselinePosition::Automatic)
            point += metrics.axisOffset;
        break;
    case BaselinePosition::Center:
        point += halfOf(lineHeight) - fontDescent;
        break;
    case BaselinePosition::Ex:
        point += metrics.xHeight;
        break;
    default:
        point += FixCoord(std::clamp(lineHeight * alignment.reference, -farthest, farthest)) - fontDescent;
    }
    ascent = point;
    descent = height - point;
}

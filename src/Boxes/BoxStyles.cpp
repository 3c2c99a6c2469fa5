#include "Boxes/BoxStyles.h"

#include "Boxes/FormatInfo.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

// What the style gives boxes of this type; null before the types are registered.
BoxMetaclass const* metaclassOfStyle(sCellStyle const* style, Box const& box)
{
    return style->boxOptions ? style->boxOptions->metaclasses[std::size_t(box.typeNumber())].get() : nullptr;
}

sCellStyle* layStyleOption(Box const& box, sCellStyle* style, EvaluationContext& context,
                           BoxStyleOption which, bool resolve)
{
    BoxMetaclass const* const own = box.metaclass();
    BoxMetaclass const* const holder = own && own->hasStyleOption(which) ? own : metaclassOfStyle(style, box);
    FullFormPlusCache const* const value = holder ? holder->styleOption(which) : nullptr;
    if (!value)
        return style;
    const StyleCombination mode = resolve ? StyleCombination::NoValues : StyleCombination::BothValues;
    return CombineCellStyles(&context, style, StyleFromOptionCache(value), nullptr, mode, resolve);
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

sCellStyle* BoxResolveStyleOption(Box const& box, sCellStyle* style, EvaluationContext& context)
{
    style = layStyleOption(box, style, context, BoxStyleOption::DefaultBaseStyle, false);
    return layStyleOption(box, style, context, BoxStyleOption::BaseStyle, true);
}

sCellStyle* BoxResolveLabelStyle(Box const& box, sCellStyle* style, EvaluationContext& context)
{
    style = layStyleOption(box, style, context, BoxStyleOption::DefaultLabelStyle, false);
    return layStyleOption(box, style, context, BoxStyleOption::LabelStyle, true);
}

void ResolveMetaclassForStyle(Box& box, sCellStyle const* style, FormatInfo const& info)
{
    BoxMetaclass const* const below = metaclassOfStyle(style, box);
    if (!below || !box.metaclass())
        return;
    if (info.reresolvesMetaclasses) {
        EvaluationContext context(info.place.at(box));
        box.setMetaclass(box.metaclass()->shared()->resolveInContext(box.metaclass(), context));
    }
    if (below == box.metaclass())
        return;
    EvaluationContext context(info.place.at(box));
    box.setMetaclass(MergeBoxMetaclasses(&context, below, box.metaclass(), nullptr,
                                         int(StyleCombination::OverlayValues), true));
}

void BoxUpdateBackgroundFlag(Box& box, TypedColor const& around, TypedColor const& own, FormatInfo& info)
{
    const bool draws = own.type() != ColorType::None && !isSameOnScreen(own, around);
    box.set(BoxMark::DrawsBackground, draws);
    if (draws)
        info.handed.backgroundColor =
            TypedColor(TypedColorBlendToRGBColor(own, TypedColorToRGBColor(info.handed.backgroundColor)));
}

void BoxComputeBackgroundFlag(Box& box, sCellStyle const* style, sCellStyle const* outerStyle,
                              FormatInfo& info)
{
    box.set(BoxMark::DrawsBackground, false);
    if (style->font != outerStyle->font)
        BoxUpdateBackgroundFlag(box, outerStyle->font->background, style->font->background, info);
    if (!box.is(BoxFlag::OwnBackground))
        return;
    const bool drawsFontBackground = box.has(BoxMark::DrawsBackground);
    const TypedColor around = info.handed.backgroundColor;
    BoxUpdateBackgroundFlag(box, around, box.backgroundOption(), info);
    if (drawsFontBackground)
        box.set(BoxMark::DrawsBackground);
}

sCellStyle* StyleOnGround(sCellStyle* style, TypedColor const& ground)
{
    return ground.isColor() ? CellStyleWithNoteFont(style, SetNoteFontBackground(style->font, ground))
                            : style;
}

double GraphicsStyleLength(sCellStyle const* style, CellStyleCommand option)
{
    LengthValue const& length = GetStyleLengthCoefficients(style, option);
    return length.points * GetNoteFontMagnificationRatio(style->font) + length.scaled + length.user;
}

void ComputeBoxAlignment(sCellStyle const* style, BoxAlignment const& alignment, FixCoord& ascent,
                         FixCoord& descent, FixCoord const* axis)
{
    const FixCoord height = ascent + descent;
    NoteFontMetrics const& metrics = GetNoteFontMetrics(style->font);
    const FixCoord fontDescent = GetNoteFontDescent(style->font);
    const FixCoord lineHeight = GetNoteFontLineHeight(style->font);

    // Of the box, from its top. Options may ask for any place.
    constexpr double farthest = 1 << 22;
    const int position = int(std::clamp(alignment.position, -farthest, farthest));
    FixCoord point = 0;
    switch (position) {
    case BoxAlignment::Top:
        break;
    case BoxAlignment::Bottom:
        point = height;
        break;
    case BoxAlignment::Baseline:
        point = ascent;
        break;
    case BoxAlignment::Axis:
        point = axis ? *axis : halfOf(height) + metrics.axisOffset;
        break;
    case BoxAlignment::Automatic:
        point = halfOf(height) + metrics.axisOffset;
        break;
    case BoxAlignment::Center:
        point = halfOf(height);
        break;
    case BoxAlignment::Ex:
        point = halfOf(height) + metrics.xHeight;
        break;
    default:
        point = FixCoord(std::clamp(height * (1 - alignment.position), -farthest, farthest));
    }

    // Of the text, up from its baseline.
    switch (int(std::clamp(alignment.reference, -farthest, farthest))) {
    case BoxAlignment::Top:
        point += GetNoteFontAscent(style->font);
        break;
    case BoxAlignment::Bottom:
        point -= fontDescent;
        break;
    case BoxAlignment::Baseline:
    case BoxAlignment::Automatic:
        break;
    case BoxAlignment::Axis:
        if (position != BoxAlignment::Automatic)
            point += metrics.axisOffset;
        break;
    case BoxAlignment::Center:
        point += halfOf(lineHeight) - fontDescent;
        break;
    case BoxAlignment::Ex:
        point += metrics.xHeight;
        break;
    default:
        point += FixCoord(std::clamp(lineHeight * alignment.reference, -farthest, farthest)) - fontDescent;
    }
    ascent = point;
    descent = height - point;
}

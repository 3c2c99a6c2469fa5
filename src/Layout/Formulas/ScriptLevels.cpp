#include "Layout/Formulas/ScriptLevels.h"

#include "Containers/CachedMap.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

// The size of a level to that of levels 0 and 1. The last multiplier serves all deeper levels too.
double sizeFactor(ExprObject const* multipliers, int level)
{
    constexpr int largerLevel = -1;
    constexpr double largerFactor = 1.75;
    if (level == largerLevel)
        return largerFactor;
    const int steps = level - 1, count = multipliers->isList() ? multipliers->length() : 0;
    double factor = 1;
    for (int step = 1; step <= std::min(steps, count); ++step)
        factor *= multipliers->partReal(step);
    return count == 0 || steps <= count ? factor
                                        : factor * std::pow(multipliers->partReal(count), steps - count);
}

FixCoord ScriptLevelFontSize(CellStyle const* style, int level)
{
    const FixCoord size = style->font->size;
    const int ownLevel = ScriptLevelOf(style);
    if (level == ownLevel)
        return size;

    constexpr double leastFactor = 0.01;
    ExprObject const* const multipliers = GetCellStyleExpr(style, StyleOption::ScriptSizeMultipliers);
    const double ownFactor = sizeFactor(multipliers, ownLevel);
    const double ratio = sizeFactor(multipliers, level) / (ownFactor == 0 ? leastFactor : ownFactor);
    const FixCoord least = GetCellStyleInt(style, StyleOption::ScriptMinSize);
    return std::max(PointsToFixCoord(FixCoordToPoints(size) * ratio), std::min(size, least));
}

CellStyle* ComputeStyleAtScriptLevel(CellStyle* style, int level)
{
    Font* const font = SetFontSize(style->font, ScriptLevelFontSize(style, level));
    return SetCellStyleFontAndLevel(style, font, level);
}

}

CellStyle* StyleAtScriptLevel(CellStyle* style, int level)
{
    static CachedPairMap<CellStyle*, int, CellStyle*> styles(ComputeStyleAtScriptLevel);
    return ScriptLevelOf(style) == level ? style : styles.lookup(style, level);
}

CellStyle* PartStyleAtScriptLevel(CellStyle* style, int level, bool isCramped)
{
    static CachedTripleMap<CellStyle*, int, bool, CellStyle*> styles(
        [](CellStyle* style, int level, bool isCramped) {
            constexpr double left = double(TextAlignment::Left);
            style = SetCellStyleDouble(style, StyleOption::TextAlignment, left);
            if (isCramped)
                style = SetCellStyleBool(style, StyleOption::CrampedStyle, true);
            return StyleAtScriptLevel(style, level);
        });
    return styles.lookup(style, level, isCramped);
}

double ScriptLevelSizeRatio(CellStyle const* style, int level)
{
    return double(ScriptLevelFontSize(style, level)) / std::max(style->font->size, 1);
}

int ScriptLevelOf(CellStyle const* style)
{
    return GetCellStyleInteger(style, StyleOption::ScriptLevel);
}

#include "Layout/Formulas/ScriptLevels.h"

#include "Containers/NCachedMap.h"
#include "Options/NoteFont.h"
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

FixCoord ScriptLevelFontSize(sCellStyle const* style, int level)
{
    const FixCoord size = style->font->size;
    const int ownLevel = ScriptLevelOf(style);
    if (level == ownLevel)
        return size;

    constexpr double leastFactor = 0.01;
    ExprObject const* const multipliers = GetCellStyleExpr(style, CellStyleCommand::ScriptSizeMultipliers);
    const double ownFactor = sizeFactor(multipliers, ownLevel);
    const double ratio = sizeFactor(multipliers, level) / (ownFactor == 0 ? leastFactor : ownFactor);
    const FixCoord least = GetCellStyleInt(style, CellStyleCommand::ScriptMinSize);
    return std::max(PointsToFixCoord(FixCoordToPoints(size) * ratio), std::min(size, least));
}

sCellStyle* ComputeStyleAtScriptLevel(sCellStyle* style, int level)
{
    sNoteFont* const font = SetNoteFontSize(style->font, ScriptLevelFontSize(style, level));
    return SetCellStyleFontAndLevel(style, font, level);
}

}

sCellStyle* StyleAtScriptLevel(sCellStyle* style, int level)
{
    static NCachedPairMap<sCellStyle*, int, sCellStyle*> styles(ComputeStyleAtScriptLevel);
    return ScriptLevelOf(style) == level ? style : styles.lookup(style, level);
}

sCellStyle* PartStyleAtScriptLevel(sCellStyle* style, int level, bool isCramped)
{
    static NCachedTripleMap<sCellStyle*, int, bool, sCellStyle*> styles(
        [](sCellStyle* style, int level, bool isCramped) {
            constexpr double left = -1;
            style = SetCellStyleDouble(style, CellStyleCommand::TextAlignment, left);
            if (isCramped)
                style = SetCellStyleBool(style, CellStyleCommand::CrampedStyle, true);
            return StyleAtScriptLevel(style, level);
        });
    return styles.lookup(style, level, isCramped);
}

double ScriptLevelSizeRatio(sCellStyle const* style, int level)
{
    return double(ScriptLevelFontSize(style, level)) / std::max(style->font->size, 1);
}

int ScriptLevelOf(sCellStyle const* style)
{
    return GetCellStyleInteger(style, CellStyleCommand::ScriptLevel);
}

// How deep a part of a formula stands, and how small it is set. Level 0 is a formula by itself; level 1 is as
// large, but closer, as in the parts of a fraction; from level 2 on each level is smaller than the one before
// by the style's ScriptSizeMultipliers, down to its ScriptMinSize.
#pragma once

#include "Options/CellStyle.h"

int ScriptLevelOf(CellStyle const* style);
constexpr bool IsFormulaByItself(int level)
{
    return level < 1;
}
// Of the scripts in content of that level.
constexpr int ScriptLevelWithin(int level)
{
    return IsFormulaByItself(level) ? 2 : level + 1;
}

// The style with that level and the font size that goes with it.
CellStyle* StyleAtScriptLevel(CellStyle* style, int level);
// The same for a part of a fraction or a root, whose lines begin at the left.
CellStyle* PartStyleAtScriptLevel(CellStyle* style, int level, bool isCramped);
// The font size at that level to the style's own.
double ScriptLevelSizeRatio(CellStyle const* style, int level);

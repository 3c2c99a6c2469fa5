// Options of a graphic that a kernel may have to work out: ticks and grid lines can be functions of the plot
// range.
#pragma once

#include "Expressions/ExprObject.h"

class GraphEditRootBox;
class GraphicsBox;
enum class GraphicOption;
struct FormatInfo;

// Automatic, and what means the same.
bool IsAutomaticSetting(ExprObject const* setting);

// What can be read as it stands, once more what a kernel has made of the option, or its answer now. Automatic
// while there is none.
ExprRef ResolvedTicks(GraphEditRootBox const& graphic, GraphicOption which, FormatInfo const& info);
ExprRef ResolvedGridLines(GraphicsBox const& graphic, FormatInfo const& info);

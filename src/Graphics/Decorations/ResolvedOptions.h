// Options of a graphic that a kernel may have to work out: ticks and grid lines can be functions of the plot
// range.
#pragma once

#include "Expressions/ExprObject.h"

class GraphicRoot;
class GraphicsBox;
enum class GraphicOption;
struct FormatPass;

// Automatic, and what means the same.
bool IsAutomaticSetting(ExprObject const* setting);

// What can be read as it stands, once more what a kernel has made of the option, or its answer now. Automatic
// while there is none.
ExprRef ResolvedTicks(GraphicRoot const& graphic, GraphicOption which, FormatPass const& info);
ExprRef ResolvedGridLines(GraphicsBox const& graphic, FormatPass const& info);

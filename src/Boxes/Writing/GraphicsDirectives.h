// The graphics options of a style as the directives that set them in a graphic.
#pragma once

#include "Boxes/BoxTypes.h"
#include "Expressions/ExprObject.h"

#include <vector>

struct sCellStyle;

// Those that the style itself sets: colours, sizes, then EdgeForm and FaceForm. Backs of faces count in three
// dimensions only.
std::vector<ExprRef> GraphicsDirectives(sCellStyle const* style, BoxContext context);
// What drawing in a graphic depends on, and nothing else that the style sets.
sCellStyle* OnlyGraphicsDirectives(sCellStyle* style);
// What gives things the look of the second where the first holds.
sCellStyle* GraphicsDirectivesBetween(sCellStyle const* around, sCellStyle* style);
// What else the style sets.
sCellStyle* StyleWithoutGraphicsDirectives(sCellStyle* style);

// Expressions that are shown as boxes of their own, and the way back.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>
#include <string_view>
#include <vector>

using ExprFunction = std::function<ExprRef(ExprObject const*)>;

bool IsDisplayedHead(std::string_view head);
// Of what stands in graphics.
bool IsPrimitive(std::string_view head);
std::vector<std::string_view> DisplayedHeadNames();
// What stands for value -> label, or for a value alone, which is its own label. A colour shows itself.
ExprRef LabelOfChoice(ExprObject const* choice);
// The box of an expression with such a head, `toBoxes` making those of its contents; null for any other.
ExprRef MakeDisplayedBox(ExprObject const* expression, ExprFunction const& toBoxes);
// The first part with the others below it, or above, and commas between them.
ExprRef MakeScriptBox(std::string_view box, std::vector<ExprRef> const& parts, ExprFunction const& toBoxes);
bool IsGraphics(ExprObject const* expression);
// A graphic with other texts: what it says at a place, and the labels and ticks among its options.
ExprRef MapTextsOfGraphics(ExprObject const* graphics, ExprFunction const& change);
// The boxes of what stands in a graphic.
ExprRef MakeGraphicsBoxes(ExprObject const* primitives, bool areInSpace, ExprFunction const& toBoxes);
// The expression that a box shows; null when it is no such box.
ExprRef ReadDisplayedBox(ExprObject const* box, ExprFunction const& fromBoxes);

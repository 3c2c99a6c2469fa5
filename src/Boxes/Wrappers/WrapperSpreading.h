// Wrappers that only restyle or place what they hold may stand around a row or around each of its parts: what
// is edited comes apart into its parts, and what belongs together is kept in one.
#pragma once

#include "Boxes/Box.h"

class SplitLine;
struct SplitOptions;

// A wrapper around a row becomes a row of wrappers around its parts.
void SpreadWrapper(BoxSlot& slot);
// The way back, as far as the parts have something in common. For whoever makes a row.
void GatherWrappers(BoxSlot& row);
// What such wrappers hold, through all of them.
Box const* ThroughSpreadableWrappers(Box const* box);
// Takes away the style boxes that carry nothing, through other pass-through boxes.
void StripEmptyStyleBoxes(BoxSlot& slot);
// Puts the box into a wrapper like the model, or leaves it without a model. With a style it is laid out.
BoxSlot RewrapInStyleBox(BoxSlot box, Box const* model, CellStyle* style = nullptr);
// New content is styled as what it replaces was, but for wrappers that say they go with their content.
void RewrapLike(BoxSlot& content, Box const& model);

// splitAround of these wrappers: every piece that the split leaves has its own.
BoxSlot SplitSpreadableWrapper(BoxSlot wrapper, int left, int right, SplitLine& line, BoxSlot replacement,
                               int& shift, SplitOptions const& info);

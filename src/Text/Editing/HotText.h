// Text that acts when it is clicked: links, counters and values. And whether other text may be selected.
#pragma once

#include "Text/Editing/TextMotion.h"

#include <optional>

struct NPoint;
struct sCellStyle;

struct HotText
{
    sCellStyle* style = nullptr;
    TextSpan span; // of all runs that act alike
};
// What acts under the point.
std::optional<HotText> FindHotText(VXRec const& text, NPoint point);
bool IsOnText(VXRec const& text, TextSpan span, NPoint point);

// Whether a caret may stand there: the text on one side is selectable and is no interface.
bool IsSelectableAt(VXRec const& text, int position);
bool IsEditableAt(VXRec const& text, int position);
bool IsEditable(VXRec const& text, TextSpan span);

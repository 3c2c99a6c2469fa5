// Text that acts when it is clicked: links, counters and values. And whether other text may be selected.
#pragma once

#include "Text/Editing/TextMotion.h"
#include "Text/FormatRuns.h"

#include <optional>

struct NPoint;
struct sCellStyle;

struct HotText
{
    sCellStyle* style = nullptr;
    TextSpan span; // of all runs that act alike
};
// What acts there: at a character, or under the point.
std::optional<HotText> HotTextAt(VXRec const& text, int character);
std::optional<HotText> FindHotText(VXRec const& text, NPoint point);
// What the caret stands in, or beside.
std::optional<HotText> FindHotTextBeside(VXRec const& text, int position);
// Whether a link ends there.
bool IsBehindLink(VXRec const& text, int position);
// What is typed behind it looks like the text that follows, or is plain.
TextFormat FormatBehindLink(VXRec const& text, int position);
bool IsOnText(VXRec const& text, TextSpan span, NPoint point);

// Whether a caret may stand there: the text on one side is selectable and is no interface.
bool IsSelectableAt(VXRec const& text, int position);
bool IsEditableAt(VXRec const& text, int position);
bool IsEditable(VXRec const& text, TextSpan span);

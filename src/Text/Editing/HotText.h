// Text that acts when it is clicked: links, counters and values. And whether other text may be selected.
#pragma once

#include "Text/Editing/TextMotion.h"
#include "Text/FormatRuns.h"

#include <optional>

struct Point;
struct CellStyle;

struct HotText
{
    CellStyle* style = nullptr;
    TextSpan span; // of all runs that act alike
};
// What acts there: at a character, or under the point.
std::optional<HotText> HotTextAt(StyledText const& text, int character);
std::optional<HotText> FindHotText(StyledText const& text, Point point);
// What the caret stands in, or beside.
std::optional<HotText> FindHotTextBeside(StyledText const& text, int position);
// Whether a link ends there.
bool IsBehindLink(StyledText const& text, int position);
// What is typed behind it looks like the text that follows, or is plain.
TextFormat FormatBehindLink(StyledText const& text, int position);
bool IsOnText(StyledText const& text, TextSpan span, Point point);

// Whether a caret may stand there: the text on one side is selectable and is no interface.
bool IsSelectableAt(StyledText const& text, int position);
bool IsEditableAt(StyledText const& text, int position);
bool IsEditable(StyledText const& text, TextSpan span);

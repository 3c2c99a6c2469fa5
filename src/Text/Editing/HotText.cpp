#include "Text/Editing/HotText.h"

#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Text/StyledText.h"

#include <algorithm>

namespace {

// What a click on a button does.
constexpr CommandOrOption ButtonAction[] = {
    CommandOrOption::ButtonBoxOptionsButtonFunction, CommandOrOption::ButtonBoxOptionsButtonSource,
    CommandOrOption::ButtonBoxOptionsButtonData,     CommandOrOption::ButtonBoxOptionsButtonNote,
    CommandOrOption::ButtonBoxOptionsEvaluator,      CommandOrOption::ButtonBoxOptionsMethod,
    CommandOrOption::ButtonBoxOptionsActive,
};

bool actAlike(TextRun const& a, TextRun const& b)
{
    return HotCellStyle(a.style) && HotCellStyle(b.style) &&
           std::ranges::all_of(ButtonAction, [&](CommandOrOption option) {
               return CellStyleOptionValue(a.style, option) == CellStyleOptionValue(b.style, option);
           });
}

bool isSelectable(TextRun const& run)
{
    return GetCellStyleBool(run.style, StyleOption::Selectable) &&
           !GetCellStyleBool(run.style, StyleOption::Deployed) &&
           !GetCellStyleBool(run.style, StyleOption::Active);
}

bool isEditable(TextRun const& run)
{
    CellStyle const* const style = run.object ? run.object->shownStyle(run).style : run.style;
    return GetCellStyleBool(style, StyleOption::Editable);
}

}

std::optional<HotText> HotTextAt(StyledText const& text, int character)
{
    if (character < 0 || character >= text.length())
        return {};
    FormatRuns const& runs = text.runs();
    const int index = runs.indexAt(character);
    if (!HotCellStyle(runs[index].style))
        return {};
    int first = index, last = index;
    while (first > 0 && actAlike(runs[first - 1], runs[first]))
        --first;
    while (last + 1 < runs.count() && actAlike(runs[last], runs[last + 1]))
        ++last;
    return HotText{runs[index].style, {runs[first].start, runs.endOf(last)}};
}

std::optional<HotText> FindHotText(StyledText const& text, Point point)
{
    return HotTextAt(text, text.hitTest(point).character);
}

std::optional<HotText> FindHotTextBeside(StyledText const& text, int position)
{
    const std::optional<HotText> behind = HotTextAt(text, position);
    return behind ? behind : HotTextAt(text, position - 1);
}

bool IsBehindLink(StyledText const& text, int position)
{
    TextRun const& before = text.runs().at(std::max(position - 1, 0));
    return position > 0 && !before.object && GetCellStyleBool(before.style, StyleOption::IActive) &&
           (position == text.length() || !actAlike(before, text.runs().at(position)));
}

TextFormat FormatBehindLink(StyledText const& text, int position)
{
    TextRun const& behind = text.runs().at(position);
    const bool isText = position < text.length() && !behind.object && !HotCellStyle(behind.style);
    return {nullptr, isText ? behind.style : text.settings().style};
}

bool IsOnText(StyledText const& text, TextSpan span, Point point)
{
    const int character = text.hitTest(point).character;
    return character >= span.start && character < span.end;
}

bool IsSelectableAt(StyledText const& text, int position)
{
    return isSelectable(text.runs().at(position)) || isSelectable(text.runs().at(std::max(position - 1, 0)));
}

bool IsEditableAt(StyledText const& text, int position)
{
    return isEditable(text.runs().at(position)) || isEditable(text.runs().at(std::max(position - 1, 0)));
}

bool IsEditable(StyledText const& text, TextSpan span)
{
    if (span.start == span.end)
        return IsEditableAt(text, span.start);
    FormatRuns const& runs = text.runs();
    for (int i = runs.indexAt(span.start); i < runs.count() && runs[i].start < span.end; ++i)
        if (!isEditable(runs[i]))
            return false;
    return true;
}

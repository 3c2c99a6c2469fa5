#include "Text/Editing/HotText.h"

#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Text/VXRec.h"

#include <algorithm>

namespace {

// What a click on a button does.
constexpr NMenuCommand ButtonAction[] = {
    NMenuCommand::ButtonBoxOptionsButtonFunction, NMenuCommand::ButtonBoxOptionsButtonSource,
    NMenuCommand::ButtonBoxOptionsButtonData,     NMenuCommand::ButtonBoxOptionsButtonNote,
    NMenuCommand::ButtonBoxOptionsEvaluator,      NMenuCommand::ButtonBoxOptionsMethod,
    NMenuCommand::ButtonBoxOptionsActive,
};

bool actAlike(FormatRec const& a, FormatRec const& b)
{
    return HotCellStyle(a.style) && HotCellStyle(b.style) &&
           std::ranges::all_of(ButtonAction, [&](NMenuCommand option) {
               return CellStyleOptionValue(a.style, option) == CellStyleOptionValue(b.style, option);
           });
}

bool isSelectable(FormatRec const& run)
{
    return GetCellStyleBool(run.style, CellStyleCommand::Selectable) &&
           !GetCellStyleBool(run.style, CellStyleCommand::Deployed) &&
           !GetCellStyleBool(run.style, CellStyleCommand::Active);
}

bool isEditable(FormatRec const& run)
{
    sCellStyle const* const style = run.object ? run.object->shownStyle(run).style : run.style;
    return GetCellStyleBool(style, CellStyleCommand::Editable);
}

}

std::optional<HotText> HotTextAt(VXRec const& text, int character)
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

std::optional<HotText> FindHotText(VXRec const& text, NPoint point)
{
    return HotTextAt(text, text.hitTest(point).character);
}

std::optional<HotText> FindHotTextBeside(VXRec const& text, int position)
{
    const std::optional<HotText> behind = HotTextAt(text, position);
    return behind ? behind : HotTextAt(text, position - 1);
}

bool IsBehindLink(VXRec const& text, int position)
{
    FormatRec const& before = text.runs().at(std::max(position - 1, 0));
    return position > 0 && !before.object && GetCellStyleBool(before.style, CellStyleCommand::IActive) &&
           (position == text.length() || !actAlike(before, text.runs().at(position)));
}

TextFormat FormatBehindLink(VXRec const& text, int position)
{
    FormatRec const& behind = text.runs().at(position);
    const bool isText = position < text.length() && !behind.object && !HotCellStyle(behind.style);
    return {nullptr, isText ? behind.style : text.settings().style};
}

bool IsOnText(VXRec const& text, TextSpan span, NPoint point)
{
    const int character = text.hitTest(point).character;
    return character >= span.start && character < span.end;
}

bool IsSelectableAt(VXRec const& text, int position)
{
    return isSelectable(text.runs().at(position)) || isSelectable(text.runs().at(std::max(position - 1, 0)));
}

bool IsEditableAt(VXRec const& text, int position)
{
    return isEditable(text.runs().at(position)) || isEditable(text.runs().at(std::max(position - 1, 0)));
}

bool IsEditable(VXRec const& text, TextSpan span)
{
    if (span.start == span.end)
        return IsEditableAt(text, span.start);
    FormatRuns const& runs = text.runs();
    for (int i = runs.indexAt(span.start); i < runs.count() && runs[i].start < span.end; ++i)
        if (!isEditable(runs[i]))
            return false;
    return true;
}

#include "QuorKernel/CallForms.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr std::string_view Forms[] = {
    "Abs[x]",
    "Animator[x, {min, max}]",
    "BarChart[list]",
    "Block[{x, y}, expression]",
    "Button[label, action]",
    "Checkbox[x]",
    "Dialog[]",
    "Do[expression, {i, min, max}]",
    "Dynamic[expression]",
    "Floor[x]",
    "Framed[expression]",
    "FreeQ[expression, form]",
    "Grid[rows]",
    "Graphics[primitives, options]",
    "Graphics3D[primitives, options]",
    "If[condition, then, else]",
    "Input[prompt]",
    "InputField[x]",
    "InputString[prompt]",
    "ListLinePlot[list]",
    "ListPlot[list]",
    "Map[f, list]",
    "Message[symbol::tag]",
    "Mod[m, n]",
    "N[expression]",
    "Pause[seconds]",
    "PieChart[list]",
    "Plot[expression, {x, min, max}]",
    "Plot3D[expression, {x, min, max}, {y, min, max}]",
    "PopupMenu[x, {value -> label}]",
    "Print[expression]",
    "ProgressIndicator[x, {min, max}]",
    "Refresh[expression, options]",
    "Round[x]",
    "Select[list, f]",
    "Setter[x, value, label]",
    "Show[graphics, options]",
    "Slider[x, {min, max}]",
    "Sort[list]",
    "StringLength[text]",
    "Style[expression, options]",
    "TabView[{label -> content}]",
    "Table[expression, {i, min, max}]",
    "TimeConstrained[expression, seconds]",
    "ToExpression[text]",
    "ToString[expression]",
};

}

std::string_view CallFormOf(std::string_view name)
{
    auto const found = std::ranges::find_if(Forms, [=](std::string_view form) {
        return form.starts_with(name) && form.substr(name.size()).starts_with('[');
    });
    return found == std::end(Forms) ? std::string_view() : *found;
}

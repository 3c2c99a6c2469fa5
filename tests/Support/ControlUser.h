// A user who tries all kinds of controls: he clicks, drags and types in them, and goes from one to the next.
#pragma once

#include "Support/RandomUser.h"

namespace test {

// In modules, in the kernel and with values of their own.
inline constexpr char const* CellsWithControls[] = {
    R"(Cell[BoxData[DynamicModuleBox[{x$$ = 0.3, p$$ = {0.3, 0.7}}, RowBox[{SliderBox[Dynamic[x$$]], DynamicBox[ToBoxes[x$$, StandardForm]], ProgressIndicatorBox[Dynamic[x$$], {0, 1}], Slider2DBox[Dynamic[p$$]], AnimatorBox[Dynamic[x$$], {0, 10}]}]]], "Output"])",
    R"(Cell[BoxData[DynamicModuleBox[{c$$ = 2, b$$ = True}, RowBox[{SetterBox[Dynamic[c$$], {1}, "one"], SetterBox[Dynamic[c$$], {2}, "two"], RadioButtonBox[Dynamic[c$$], {1}], PopupMenuBox[Dynamic[c$$], {1 -> "one", 2 -> "two", 3 -> "three"}], TogglerBox[Dynamic[c$$], {1 -> "a", 2 -> "b"}], CheckboxBox[Dynamic[b$$]], OpenerBox[Dynamic[b$$]], PaneSelectorBox[{True -> "open", False -> SliderBox[Dynamic[c$$], {1, 3}]}, Dynamic[b$$]]}]]], "Output"])",
    R"(Cell[BoxData[DynamicModuleBox[{s$$ = "text", m$$ = 5, k$$ = RGBColor[0.2, 0.5, 0.8]}, RowBox[{InputFieldBox[Dynamic[s$$], String, FieldSize -> 5], InputFieldBox[Dynamic[m$$], Number, FieldSize -> 4, ContinuousAction -> True], InputFieldBox[Dynamic[e$$], FieldSize -> 5], InputFieldBox[Dynamic[h$$], Hold[Expression], FieldSize -> 5], ColorSetterBox[Dynamic[k$$]], ColorSetterBox[Dynamic[k$$], "SwatchSpectrum"]}]]], "Output"])",
    R"(Cell[BoxData[DynamicModuleBox[{v$$ = 1, q$$ = {{0.2, 0.3}, {0.7, 0.6}}}, TabViewBox[{{1, "points" -> LocatorPaneBox[Dynamic[q$$], GraphicsBox[{LineBox[Dynamic[q$$]]}, PlotRange -> {{0, 1}, {0, 1}}, ImageSize -> 60], LocatorAutoCreate -> True]}, {2, "a choice" -> RowBox[{CheckboxBox[Dynamic[v$$], {1, 2}], InputFieldBox[Dynamic[v$$], Number]}]}}, Dynamic[v$$]]]], "Output"])",
    R"(Cell[BoxData[RowBox[{ButtonBox["more", ButtonFunction :> (n = n + 1), Evaluator -> Automatic], InputFieldBox[Dynamic[n], Number], DynamicBox[ToBoxes[{Slider[Dynamic[n], {0, 10}], n}, StandardForm]], PanelBox[TooltipBox["tip", "what"]], SliderBox[0.5], CheckboxBox[False], InputFieldBox["own", String]}]], "Output"])",
    R"(Cell[TextData[{"In a text ", Cell[BoxData[DynamicModuleBox[{x$$ = 1}, RowBox[{SliderBox[Dynamic[x$$]], InputFieldBox[Dynamic[x$$], Number]}]]]], " with a slider"}], "Text"])",
    R"(Cell[BoxData[DynamicModuleBox[{g$$ = 1}, TagBox[RowBox[{"keys", DynamicBox[g$$], FractionBox[InputFieldBox[Dynamic[g$$]], CheckboxBox[Dynamic[g$$], {1, 2}]]}], EventHandlerTag[{"KeyDown" :> (g$$ = g$$ + 1), "MouseClicked" :> (g$$ = 0), PassEventsDown -> True}]]]], "Output"])"};

class ControlUser
{
public:
    ControlUser(unsigned seed, int steps) : random(seed), menus(seed, 1 << 30), left(steps) {}
    // Empty at the end.
    std::string operator()()
    {
        if (left-- <= 0)
            return {};
        if (QApplication::activePopupWidget())
            return below(2) ? "Escape" : below(2) ? "Down Return" : "Return";
        if (openDialog() || !GetFrontDocumentWindow())
            return menus();
        const unsigned kind = below(100);
        if (kind < 45)
            return click();
        if (kind < 70)
            return keys();
        if (kind < 82)
            return type();
        if (kind < 97)
            return command();
        return menus();
    }

private:
    unsigned below(std::size_t limit) { return unsigned(random() % limit); }
    std::string place() { return std::to_string(60 + below(560)) + "," + std::to_string(3 + below(70)); }
    std::string click()
    {
        const std::string cell = "@" + std::to_string(1 + below(7)) + ":" + place();
        const unsigned kind = below(6);
        return kind < 3 ? cell : kind < 5 ? cell + "-" + place() : cell + "*2";
    }
    std::string keys()
    {
        constexpr char const* names[] = {"Tab",  "Tab",    "Shift-Tab", "Left",   "Right",      "Up",
                                         "Down", "Return", "Backspace", "Delete", "Shift-Left", "Shift-Right",
                                         "Home", "End",    "Shift-End", "Escape", "Command-.",  "\" \""};
        return std::string(names[below(std::size(names))]) + "*" + std::to_string(1 + below(3));
    }
    std::string type()
    {
        constexpr char const* texts[] = {"5", "12.5", "-3", "a b", "1e5", "x/2", "(", "\\\"", "7", " "};
        return "\"" + std::string(texts[below(std::size(texts))]) + "\"";
    }
    std::string command()
    {
        constexpr char const* names[] = {"!Undo",          "!Undo*3",
                                         "!Redo",          "!Copy",
                                         "!Cut",           "!Paste",
                                         "!SelectAll",     "!ExpandSelection",
                                         "!EvaluateCells", "!SelectionDuplicateCell",
                                         "!CellSplit",     "!CellMerge",
                                         "!Clear",         "!ToggleDynamicUpdating"};
        return names[below(std::size(names))];
    }

    std::mt19937 random;
    RandomUser menus;
    int left;
};

}

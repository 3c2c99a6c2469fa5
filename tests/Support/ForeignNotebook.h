// What somebody else has sent, with code wherever it can hold some: a notebook with code in its options, its
// styles, cells and texts, and in boxes; a picture with a cell in it; a text that means boxes. Each piece of
// code leaves a trace with its name.
#pragma once

#include "Expressions/WriteExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/ShownState.h"

#include <random>

namespace test {

class ForeignNotebook
{
public:
    explicit ForeignNotebook(unsigned seed) : random(seed) {}

    // Which part of all possible places has code depends on the seed.
    std::string text()
    {
        const std::string sheet = "Notebook[{Cell[StyleData[StyleDefinitions -> \"Default.nb\"]], " +
                                  styleDefinition("Text") + ", " + styleDefinition("Input") + ", " +
                                  styleDefinition("Output") + "}]";
        std::string cells = R"(Cell["Words of a text.", "Text")" + options("cell", 25) + ']';
        for (int i = 0; i < 12; ++i)
            cells += ", Cell[BoxData[RowBox[{" + box() + ", " + box() + "}]], \"Output\"" +
                     options("cell", 4) + ']';
        cells += R"(, Cell[TextData[{"Words ", StyleBox["and others", )" + rule("text") + "], " + box() +
                 R"(, Cell[BoxData[)" + box() + "]]}], \"Text\"]";
        cells += R"(, Cell[CellGroupData[{Cell["Head", "Section", VirtualGroupData -> )" + code("group") +
                 "], Cell[BoxData[\"1\"], \"Input\", InitializationCell -> True" + options("input", 10) +
                 "]}, Closed]]";
        return "Notebook[{" + cells + "}, StyleDefinitions -> " + sheet + options("notebook", 40) + "]\n";
    }

    // A PostScript document with the cell that it shows.
    std::string picture()
    {
        return "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 100 100\n%%QuorvellineCell\n% Cell[BoxData[" +
               box() + "], \"Output\"" + options("picture", 4) +
               "]\n%%EndQuorvellineCell\n0 0 moveto 100 100 lineto stroke\nshowpage\n";
    }
    // Text as web pages show it.
    std::string words() { return R"(\!\(\*)" + box() + R"(\))"; }

    // The names of those that have run; empty when all is well.
    static std::string tracesOfCode()
    {
        ExprObject const* const rules = GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::TaggingRules);
        const std::string left = rules->length() > 0 ? ExprToString(rules) : std::string();
        const std::string shown = documentsText();
        const std::size_t printed = shown.find("has run: ");
        return printed == shown.npos ? left : left + shown.substr(printed, 60);
    }

private:
    unsigned below(std::size_t limit) { return unsigned(random() % limit); }

    // The program itself can carry out the first part, and only a kernel the second.
    std::string code(std::string const& name)
    {
        const std::string number = std::to_string(++count);
        return "(CurrentValue[$FrontEnd, {TaggingRules, \"" + name + number +
               "\"}] = 1; Print[\"has \" <> \"run: " + name + number + "\"])";
    }

    std::string value(std::string const& name)
    {
        const std::string acting = code(name);
        switch (below(5)) {
        case 0:
            return " :> " + acting;
        case 1:
            return " -> Function[" + acting + ']';
        case 2:
            return " -> " + acting;
        default:
            return " -> Dynamic[" + acting + ']';
        }
    }

    static bool holdsCode(CommandOrOption option)
    {
        return CommandOwner(option) != OptionOwner::Nobody && !IsInternalCommand(option) &&
               CommandValueClass(option) != OptionClass::Group;
    }
    std::string rule(std::string const& where)
    {
        CommandOrOption option;
        do
            option = firstPublicStyleOption + int(below(lastPublicStyleOption - firstPublicStyleOption));
        while (!holdsCode(option));
        const std::string name = where + CommandName(option);
        const CommandOrOption group = CommandGroup(option);
        if (group == CommandOrOption())
            return CommandName(option) + value(name);
        return std::string(CommandName(group)) + " -> {" + CommandOwnName(option) + value(name) + '}';
    }
    std::string options(std::string const& where, int number)
    {
        std::string rules;
        for (; number > 0; --number)
            rules += ", " + rule(where);
        return rules;
    }
    std::string styleDefinition(std::string const& name)
    {
        return "Cell[StyleData[\"" + name + "\"]" + options("style", 12) + ']';
    }

    std::string box()
    {
        // # stands for code.
        static constexpr char const* boxes[] = {
            "ButtonBox[\"press\", ButtonFunction :> #, Evaluator -> Automatic]",
            "ButtonBox[\"press\", ButtonFunction :> #, Evaluator -> None, Appearance -> None]",
            "ButtonBox[\"press\", ButtonFunction :> #, Method -> \"Preemptive\", Evaluator -> Automatic]",
            "DynamicBox[#]",
            "DynamicBox[ToBoxes[#], TrackedSymbols :> {x}]",
            "DynamicModuleBox[{x$$ = 1}, DynamicBox[x$$], Initialization :> #, Deinitialization :> #]",
            "DynamicWrapperBox[\"wrapped\", #]",
            "SliderBox[Dynamic[x, (#; x = 1) &]]",
            "SliderBox[Dynamic[x, {# &, # &, # &}]]",
            "Slider2DBox[Dynamic[y, # &]]",
            "AnimatorBox[Dynamic[z, # &], AnimationRunning -> True]",
            "CheckboxBox[Dynamic[x, # &]]",
            "RadioButtonBox[Dynamic[x, # &], 1]",
            "SetterBox[Dynamic[x, # &], {1}, \"set\"]",
            "TogglerBox[Dynamic[x, # &], {1 -> \"one\", 2 -> \"two\"}]",
            "OpenerBox[Dynamic[x, # &]]",
            "ColorSetterBox[Dynamic[x, # &]]",
            "PopupMenuBox[Dynamic[x, # &], {1 -> \"one\", 2 -> \"two\"}]",
            "InputFieldBox[Dynamic[x, # &]]",
            "InputFieldBox[Dynamic[x, # &], String, ContinuousAction -> True]",
            "TabViewBox[{{1, \"one\" -> \"1\"}, {2, \"two\" -> DynamicBox[#]}}, Dynamic[x, # &]]",
            "PaneSelectorBox[{True -> \"yes\", False -> DynamicBox[#]}, Dynamic[#]]",
            "LocatorPaneBox[Dynamic[p, # &], PaneBox[\"pane\", ImageSize -> {90, 30}]]",
            "ProgressIndicatorBox[Dynamic[#]]",
            "TooltipBox[\"note\", DynamicBox[#]]",
            "TagBox[\"events\", EventHandlerTag[{\"MouseClicked\" :> #, \"KeyDown\" :> #}]]",
            "TagBox[\"mouse\", MouseAppearanceTag[#]]",
            "TemplateBox[{\"t\"}, \"name\", DisplayFunction -> (# &), InterpretationFunction -> (# &)]",
            "StyleBox[\"styled\", FontSize -> Dynamic[#], FontColor :> #]",
            "CounterBox[\"Section\", CounterFunction :> (# &)]",
            "ValueBox[\"FileName\", ValueFunction :> (# &)]",
            "GraphicsBox[{DynamicBox[#], LocatorBox[Dynamic[q, # &]], PointBox[Dynamic[#]]}, Ticks -> (# &)]",
            "Graphics3DBox[{SphereBox[Dynamic[#]]}, ViewPoint -> Dynamic[v, # &]]",
            "GridBox[{{\"1\", \"2\"}}, GridBoxItemSize -> Dynamic[#]]",
            "InterpretationBox[RowBox[{\"2\", \"+\", \"2\"}], #]",
            "TagBox[\"tagged\", #]",
            "TagBox[\"tagged\", (#; #1) &]",
            "ButtonBox[\"link\", ButtonFunction :> FrontEndExecute[{FrontEnd`NotebookLocate[\"x\"], #}]]",
            "ButtonBox[\"link\", BaseStyle -> \"Hyperlink\", ButtonData -> {#, None}]",
            "GraphicsBox[{#, LineBox[{{0, 0}, {1, 1}}]}, Method -> #]",
            "TextBox", // any box with an option of its own
        };
        std::string_view const chosen = boxes[below(std::size(boxes))];
        if (chosen == "TextBox")
            return boxWithOption();
        std::string made;
        for (const char character : chosen)
            made += character == '#' ? code("box") : std::string(1, character);
        return made;
    }
    std::string boxWithOption()
    {
        CommandOrOption option;
        do
            option = firstPublicStyleOption + int(below(lastPublicStyleOption - firstPublicStyleOption));
        while (!holdsCode(option) || CommandOwner(option) != OptionOwner::Box ||
               CommandGroup(option) == CommandOrOption());
        constexpr std::size_t ending = std::string_view("Options").size();
        std::string type = CommandName(CommandGroup(option));
        type.resize(type.size() - ending);
        return type + "[\"a\", " + CommandOwnName(option) + value(type) + ']';
    }

    std::mt19937 random;
    int count = 0;
};

}

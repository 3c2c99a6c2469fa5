// Scripts of random keys, clicks and commands. One that fails is shown as short as it can be made, to become
// a case of a fixture.
#pragma once

#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/EditingActions.h"
#include "Editing/FormulaEditor.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <memory>
#include <random>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace test {

// A box expression with every kind of structure somewhere.
class RandomFormula
{
public:
    explicit RandomFormula(unsigned seed) : random(seed) {}

    std::string make(int depth)
    {
        // "#" is an operand, "@" anything.
        static constexpr std::string_view tokens[] = {
            R"("a")", R"("x")", R"("12")", R"("name")", R"("\"some text\"")", R"("3.14159265358979324`")"};
        static constexpr std::string_view operands[] = {
            R"-(RowBox[{"(", @, ")"}])-",
            R"(RowBox[{"f", "[", RowBox[{@, ",", @}], "]"}])",
            R"(RowBox[{"{", @, "}"}])",
            "FractionBox[@, @]",
            "SqrtBox[@]",
            "RadicalBox[@, #]",
            R"(SuperscriptBox["x", @])",
            R"-(SuperscriptBox[RowBox[{"(", @, ")"}], #])-",
            R"(SubscriptBox["name", #])",
            R"(SubsuperscriptBox["x", #, @])",
            R"(UnderoverscriptBox["y", #, #])",
            "GridBox[{{@, #}, {#, @}}]",
            "FrameBox[@]",
            R"(StyleBox["b", FontSize -> 20])",
            R"-(StyleBox[RowBox[{"(", @, ")"}], FontWeight -> "Bold"])-"};
        static constexpr std::string_view rows[] = {
            "#", R"(RowBox[{#, "+", #}])", R"(RowBox[{#, "==", RowBox[{#, "-", #}]}])",
            R"(RowBox[{#, " ", #}])", R"(RowBox[{"x_", "\[RuleDelayed]", #}])"};
        const auto operand = [&](int levels) {
            return levels <= 0 || random() % 3 == 0 ? oneOf(tokens) : oneOf(operands);
        };
        std::string text;
        for (const char inRow : oneOf(rows))
            for (const char c : inRow == '#' ? operand(depth) : std::string_view(&inRow, 1))
                text += c == '@'   ? make(depth - 1)
                        : c == '#' ? std::string(oneOf(tokens))
                                   : std::string(1, c);
        return text;
    }

private:
    std::string_view oneOf(std::span<std::string_view const> choices)
    {
        return choices[random() % choices.size()];
    }

    std::mt19937 random;
};

// What a script begins with.
struct ScriptStart
{
    std::string formula;
    int width = 0; // of the lines, in points
    char const* style = "Input";

    static ScriptStart at(unsigned seed)
    {
        return {seed % 8 == 0 ? "" : RandomFormula(seed).make(int(seed % 3)), seed % 5 < 2 ? 90 : 600,
                seed % 4 == 3 ? "Output" : "Input"};
    }
    std::unique_ptr<FormulaEditor> editor() const
    {
        CellStyle* const shown = DefaultSheetStyle(style);
        return std::make_unique<FormulaEditor>(ReadFormula(formula, shown), shown, PointsToFixCoord(width));
    }
};

using Script = std::vector<std::string>;

inline Script randomScript(unsigned seed)
{
    static const std::vector<std::string> commands = [] {
        std::vector<std::string> names;
        for (int number = int(CommandOrOption::InsertChar); number <= int(CommandOrOption::Dump); ++number)
            if (FindEditingAction(CommandOrOption(number)))
                names.push_back(std::string("!") + CommandName(CommandOrOption(number)));
        names.insert(names.end(), {"!CellBalance", "!CellBrace", "!CellBracket", "!CellParenthesize",
                                   "!CellUnbracket", "!DeleteInvisible", "!ReplaceParent"});
        return names;
    }();
    constexpr std::string_view typed = "abx12+-*/^=()[]{}, ;.!'_&%<>|@#?:`\\~";

    std::mt19937 random(seed);
    const auto below = [&random](std::size_t limit) { return std::size_t(random() % limit); };
    const auto place = [below] { return std::to_string(below(80)) + ',' + std::to_string(below(40)); };
    Script script;
    while (script.size() < 40) {
        const std::size_t kind = below(16);
        if (kind == 0)
            script.push_back("!Undo");
        else if (kind == 1)
            script.push_back((below(3) ? "@:" : "Shift-@:") + place() + (below(3) ? "" : "*2"));
        else if (kind == 2)
            script.push_back("@:" + place() + '-' + place() + (below(3) ? "" : "*2"));
        else if (kind == 3)
            script.push_back("Shift-\"");
        else if (kind < 8)
            script.push_back(std::string("\"") + typed[below(typed.size())] + '"');
        else
            script.push_back(commands[below(commands.size())] + (below(8) ? "" : "*3"));
    }
    return script;
}

// Carries out the script on the formula. Answers what is wrong after the first step that leaves something
// wrong, which is then the script's last one.
using ScriptCheck = std::function<std::string(ScriptStart const& start, Script& script)>;

// Leaves out every step without which something is wrong too.
inline std::string shortenedFault(ScriptStart const& start, Script script, ScriptCheck const& firstFault)
{
    std::string faults = firstFault(start, script);
    for (std::size_t i = script.size(); i-- > 0;) {
        Script shorter = script;
        shorter.erase(shorter.begin() + std::ptrdiff_t(i));
        if (std::string others = firstFault(start, shorter); !others.empty()) {
            script = std::move(shorter);
            faults = std::move(others);
            i = std::min(i, script.size());
        }
    }
    std::string text = std::string("style: ") + start.style + "\nwidth: " + std::to_string(start.width) +
                       "\n: " + start.formula + '\n';
    for (std::string const& step : script)
        text += step + ' ';
    return text + '\n' + faults;
}

// SCRIPTS in the environment makes the search longer, FIRST_SCRIPT begins it elsewhere.
inline void expectSoundScripts(unsigned scripts, ScriptCheck const& firstFault)
{
    const auto wanted = [](char const* name, unsigned otherwise) {
        char const* const number = std::getenv(name);
        return number ? unsigned(std::atoi(number)) : otherwise;
    };
    const unsigned first = wanted("FIRST_SCRIPT", 0), end = first + wanted("SCRIPTS", scripts);
    for (unsigned seed = first; seed < end; ++seed) {
        const ScriptStart start = ScriptStart::at(seed);
        Script script = randomScript(seed);
        if (!firstFault(start, script).empty())
            ADD_FAILURE() << "seed " << seed << '\n' << shortenedFault(start, script, firstFault);
    }
}

}

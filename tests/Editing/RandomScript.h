// Scripts of random keys, clicks and commands. One that fails is shown as short as it can be made, to become
// a case of a fixture.
#pragma once

#include "Editing/EditingActions.h"
#include "Options/CommandTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

namespace test {

inline constexpr char const* RandomScriptFormulas[] = {
    "",
    "a+b",
    "f[x,{y,z}]==\"text\"",
    R"(FractionBox["a", SqrtBox["x"]])",
    R"(RowBox[{SubsuperscriptBox["x", "i", "2"], "+", UnderoverscriptBox["y", "j", "n"]}])",
    R"-(RowBox[{"m", "=", RowBox[{"(", GridBox[{{"a", "b"}, {"c", "d"}}], ")"}]}])-",
    R"(RowBox[{StyleBox["a", FontSize -> 20], "+", FrameBox["b"], "+", RadicalBox["c", "3"]}])"};

using Script = std::vector<std::string>;

inline Script randomScript(unsigned seed)
{
    static const std::vector<std::string> commands = [] {
        std::vector<std::string> names;
        for (int number = int(NMenuCommand::InsertChar); number <= int(NMenuCommand::Dump); ++number)
            if (FindEditingAction(NMenuCommand(number)))
                names.push_back(std::string("!") + CommandName(NMenuCommand(number)));
        names.insert(names.end(), {"!CellBalance", "!CellBrace", "!CellBracket", "!CellParenthesize",
                                   "!CellUnbracket", "!DeleteInvisible", "!ReplaceParent"});
        return names;
    }();
    constexpr std::string_view typed = "abx12+-*/^=()[]{}, ;.!'_&%<>|@#";

    std::mt19937 random(seed);
    const auto below = [&random](std::size_t limit) { return std::size_t(random() % limit); };
    const auto place = [below] { return std::to_string(below(80)) + ',' + std::to_string(below(40)); };
    Script script;
    while (script.size() < 40) {
        const std::size_t kind = below(16);
        if (kind == 0)
            script.push_back("!Undo");
        else if (kind == 1)
            script.push_back((below(3) ? "click:" : "Shift-click:") + place() + (below(3) ? "" : "*2"));
        else if (kind == 2)
            script.push_back("drag:" + place() + '-' + place() + (below(3) ? "" : "*2"));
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
using ScriptCheck = std::function<std::string(char const* formula, Script& script)>;

// Leaves out every step without which something is wrong too.
inline std::string shortenedFault(char const* formula, Script script, ScriptCheck const& firstFault)
{
    std::string faults = firstFault(formula, script);
    for (std::size_t i = script.size(); i-- > 0;) {
        Script shorter = script;
        shorter.erase(shorter.begin() + std::ptrdiff_t(i));
        if (std::string others = firstFault(formula, shorter); !others.empty()) {
            script = std::move(shorter);
            faults = std::move(others);
            i = std::min(i, script.size());
        }
    }
    std::string text = std::string(": ") + formula + '\n';
    for (std::string const& step : script)
        text += step + ' ';
    return text + '\n' + faults;
}

// SCRIPTS in the environment makes the search longer.
inline void expectSoundScripts(char const* formula, unsigned scripts, ScriptCheck const& firstFault)
{
    if (char const* const wanted = std::getenv("SCRIPTS"))
        scripts = unsigned(std::atoi(wanted));
    for (unsigned seed = 0; seed < scripts; ++seed) {
        Script script = randomScript(seed);
        if (!firstFault(formula, script).empty())
            ADD_FAILURE() << "seed " << seed << '\n' << shortenedFault(formula, script, firstFault);
    }
}

}

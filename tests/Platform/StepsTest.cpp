#include "Platform/Steps.h"

#include "Platform/DesktopEvent.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

std::string describe(Step const& step)
{
    static constexpr char const* names[] = {"text",    "word",  "composed", "settled", "key",
                                            "command", "press", "menu",     "item",    "wait"};
    std::ostringstream text;
    text << names[step.kind];
    if (step.kind != Step::Press)
        text << ' ' << step.text;
    else
        text << (step.press.modifiers == 0          ? " "
                 : step.press.modifiers == ShiftKey ? " Shift-"
                                                    : " other keys-")
             << step.press.cell;
    for (std::optional<StepPlace> const& place : {std::optional(step.press.from), step.press.to}) {
        if (step.kind != Step::Press || !place)
            continue;
        text << " at " << place->x;
        if (!place->isCharacter)
            text << ',' << place->y;
    }
    if (step.count != 1)
        text << " *" << step.count;
    return text.str();
}

std::string read(std::string_view steps)
{
    std::string text;
    for (Step const& step : ReadSteps(steps))
        text += (text.empty() ? "" : "; ") + describe(step);
    return text;
}

}

TEST(Steps, AreReadFromOneLanguage)
{
    constexpr std::pair<char const*, char const*> cases[] = {
        {"", ""},
        {"  Down Shift-Left*3 a", "key Down; key Shift-Left *3; key a"},
        {"Shift-\" Command-[ Command-* **2", "key Shift-\"; key Command-[; key Command-*; key * *2"},
        {"\"a b\"*2 \"c*3\" \"\\\"", "text a b *2; text c*3; text \\"},
        {"x= a+b*c f[\"x\"]", "word x=; word a+b*c; word f[\"x\"]"},
        {"!MoveNext*2 !Style:\"a b\" !X:{\"}\", {1, 2}}",
         "command MoveNext *2; command Style:\"a b\"; command X:{\"}\", {1, 2}}"},
        {"~\"に\" ~=\"日 本\" ~", "composed に; settled 日 本; key ~"},
        {"{Edit | Copy As} [Scope=All of it] ?\"Out[1]= 2\"",
         "menu Edit | Copy As; item Scope=All of it; wait Out[1]= 2"},
        {"{ [ \"", "key {; key [; key \""},
        {"@2 @2:30,10*2 Shift-@1:-5,1.5-20,10",
         "press 2 at 90,10; press 2 at 30,10 *2; press Shift-1 at -5,1.5 at 20,10"},
        {"@:7.5 @:1.2-8.8 @", "press 0 at 7.5; press 0 at 1.2 at 8.8; key @"},
        {"a@b @x @2: @:1,2,3", "word a@b; word @x; word @2:; word @:1,2,3"},
    };
    for (auto const& [steps, expected] : cases)
        EXPECT_EQ(read(steps), expected) << steps;
}

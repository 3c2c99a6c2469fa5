// What can be chosen for an option: its own words, and what is installed, configured or defined at the
// moment.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandTypes.h"

#include <string>
#include <vector>

class DesktopWindow;
class Notebook;

// How a row lets the user change its value, besides typing.
enum class OptionWidget
{
    None,
    CheckBox,
    Menu,
    Editor // a dialog
};
OptionWidget WidgetOfOption(CommandOrOption option);

struct OptionChoice
{
    std::u16string text; // empty for a line between two groups
    ExprRef value = {};
    bool isMarked = false;
};
// A value that is a set has a choice for each member, which turns that one alone.
std::vector<OptionChoice> GetOptionChoices(CommandOrOption option, ExprObject const* present,
                                           Notebook* notebook);

// Asks the user in the dialog that belongs to the option. Null when nothing is to be set.
ExprRef EditOptionValue(CommandOrOption option, ExprObject const* present, DesktopWindow* window);

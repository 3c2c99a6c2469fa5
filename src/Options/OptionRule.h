// An option or command with its value, as a rule: name -> value.
#pragma once

#include "Containers/Array.h"
#include "Expressions/ExprObject.h"
#include "Options/CommandTable.h"

struct TextStream;

struct OptionRule
{
    CommandOrOption command{};
    bool isDelayed = false; // written with ":>"
    ExprRef value;
};

// Below, at or above 0, by the names of the options alone; a command without one equals any.
int CompareOptionNames(CommandOrOption a, CommandOrOption b);

template <>
struct DefaultPolicy<OptionRule> : ElementDefaults<OptionRule>
{
    static int compare(OptionRule const& a, OptionRule const& b)
    {
        return CompareOptionNames(a.command, b.command);
    }
    static bool equal(OptionRule const& a, OptionRule const& b) { return compare(a, b) == 0; }
};

using OptionRuleArray = Array<OptionRule>;

// Where rules are written: to a text, to a link, or to both.
struct RuleWriter
{
    TextStream* stream = nullptr;
    SYLink* link = nullptr;
};

enum class RuleName
{
    None,        // the value alone
    AsInTable,   // a symbol, or a string where the option says so
    InsideGroup, // without the group's name, as a string
    OfBox        // without the group's name, as a symbol
};

// Writes name -> value. With `needComma` a comma and a line break come first on a stream; it is set
// afterwards.
void WriteOptionRule(OptionRule const& rule, RuleWriter const& writer, bool& needComma,
                     RuleName name = RuleName::AsInTable);
// The same for a rule that the program does not know.
void WriteRuleExpr(ExprObject const* rule, RuleWriter const& writer, bool& needComma);

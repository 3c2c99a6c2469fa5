// An option or command with its value, as a rule: name -> value.
#pragma once

#include "Containers/NArray.h"
#include "Expressions/ExprObject.h"
#include "Options/CommandTable.h"

struct sNoteStream;

struct NoteCommandData
{
    NMenuCommand command{};
    bool isDelayed = false; // written with ":>"
    ExprRef value;
};

// Below, at or above 0, by the names of the options alone; a command without one equals any.
int CompareOptionNames(NMenuCommand a, NMenuCommand b);

template <>
struct DefaultCB<NoteCommandData> : ElementDefaults<NoteCommandData>
{
    static int compare(NoteCommandData const& a, NoteCommandData const& b)
    {
        return CompareOptionNames(a.command, b.command);
    }
    static bool equal(NoteCommandData const& a, NoteCommandData const& b) { return compare(a, b) == 0; }
};

using NoteCommandDataArray = NArray<NoteCommandData>;

// Where rules are written: to a text, to a link, or to both.
struct RuleWriter
{
    sNoteStream* stream = nullptr;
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
void WriteNoteCommandData(NoteCommandData const& rule, RuleWriter const& writer, bool& needComma,
                          RuleName name = RuleName::AsInTable);
// The same for a rule that the program does not know.
void WriteRuleExpr(ExprObject const* rule, RuleWriter const& writer, bool& needComma);

// What stands at the caret, for whoever completes names or helps with functions.
#pragma once

#include "Boxes/Box.h"

class Selection;

struct FunctionAtCaret
{
    Box const* head = nullptr; // null outside of calls
    int argument = 0;          // the first is 0
    int listItem = -1;         // in a list that stands in the argument; -1 without one
};
// The innermost call around the end of the selection.
FunctionAtCaret FindFunctionAtCaret(Selection const& selection);

enum class CompletionKind
{
    None,
    Name,
    FileName,
    NamedCharacter,
    Alias,
    Word // of a text
};
struct CompletionContext
{
    CompletionKind kind = CompletionKind::None;
    CharacterRange text; // that can be completed
};
CompletionContext FindCompletionContext(Selection const& selection);

// What is typed in part is completed: names, names of characters, aliases, and words of texts, for which the
// spelling checker has suggestions.
#pragma once

#include <span>
#include <string>
#include <string_view>

class Notebook;

enum class CompletionChoice
{
    FromMenu,  // of all that fit
    CommonPart // only what they share
};
// Whether anything was inserted. The user hears when nothing goes on so, unless he has typed on meanwhile.
bool CompleteName(Notebook& notebook, CompletionChoice choice);
// Whether the caret stands behind the beginning of an alias.
bool IsAliasOpen(Notebook const& notebook);
// Where no alias goes on so, what was begun was none: its letters stay, as plain ones.
void TakeBackAlias(Notebook& notebook, std::u16string_view next);
// Kernels know names too. What they send while they are asked joins the program's own.
void AddCompletions(std::span<std::string const> names);

// Has the kernel put the call of the function at the caret there, with a place for each argument.
bool InsertCallTemplate(Notebook& notebook);

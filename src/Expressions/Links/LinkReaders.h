// Small readers for lists of rules and calls on a link: setup texts, option lists, answers of the kernel.
// Interned texts live as long as the program; null stands for what could not be read.
#pragma once

#include <string>

class SYLink;

// The next string or symbol name, as link text.
char const* ReadInternedCString(SYLink* link);
// The same without the context before its last backquote.
char const* ReadInternedSymbolName(SYLink* link);

// Each reads the head of the next expression when it is the call asked for; the link then stands at its
// arguments. Anything else is stepped over whole.
bool GetFunctionIfHead(SYLink* link, char const* head, int* argumentCount);
bool GetFunctionWithHeadAndCount(SYLink* link, char const* head, int argumentCount);

// Reads the head in any case. True when it is either name; `isSecond` tells which.
bool GetFunctionWithHead(SYLink* link, char const* first, char const* second, int* argumentCount,
                         bool* isSecond = nullptr);

// Whether the next expression is a rule with a string or symbol on its left. With a place for that name the
// link then stands at the right side; in every other case it stays where it was.
bool ReadRuleLHSString(SYLink* link, std::string* name);

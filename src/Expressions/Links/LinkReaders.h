// Small readers for lists of rules and calls on a link: setup texts, option lists, answers of the kernel.
// Interned texts live as long as the program; null stands for what could not be read.
#pragma once

#include <string>

class SYLink;

// The next string or symbol name, as link text.
char const* ReadInternedText(SYLink* link);

// Whether the next expression is a rule with a string or symbol on its left. With a place for that name the
// link then stands at the right side; in every other case it stays where it was.
[[nodiscard]] bool ReadRuleName(SYLink* link, std::string* name);

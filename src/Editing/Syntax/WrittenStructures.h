// Structures of formulas as people read them in a line of text: Subscript[w, 1], Sqrt[x], x^2 and a/b.
#pragma once

#include <string>
#include <string_view>

// What somebody typed to take the place of a formula that was found, with its structures as raw linear
// syntax. Signs that the found one has as characters are characters here, too.
std::u16string WithRawStructures(std::u16string_view typed, std::u16string_view found);

// What is typed in short: aliases between two marks, and whole tokens that are replaced as they are typed.
#pragma once

#include "Boxes/BoxSlot.h"

#include <functional>
#include <string_view>

enum class StyleOption : std::uint32_t;
class ExprObject;
struct CellStyle;

// Calls visit(name, what it stands for) for the rules of an option, in their order, until it answers true.
// Where a list names its parent, that of the next style around goes on.
void ForEachAbbreviation(StyleOption rules, CellStyle* style,
                         std::function<bool(std::string_view name, ExprObject const* meaning)> const& visit);
ExprObject const* FindAbbreviation(std::u16string_view name, StyleOption rules, CellStyle* style);
// What the rules of the option put in the place of the text; null when they know nothing of it.
BoxSlot ExpandAbbreviation(std::u16string_view name, StyleOption rules, CellStyle* style);
// An alias by its rules, or by the short names of characters.
BoxSlot ExpandAlias(std::u16string_view name, CellStyle* style);

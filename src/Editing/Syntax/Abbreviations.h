// What is typed in short: aliases between two marks, and whole tokens that are replaced as they are typed.
#pragma once

#include "Boxes/BoxSlot.h"

#include <string_view>

enum class CellStyleCommand : std::uint16_t;
struct sCellStyle;

// What the rules of the option put in the place of the text; null when they know nothing of it. Where a list
// names its parent, that of the next style around goes on.
BoxSlot ExpandAbbreviation(std::u16string_view name, CellStyleCommand rules, sCellStyle* style);
// An alias by its rules, or by the short names of characters.
BoxSlot ExpandAlias(std::u16string_view name, sCellStyle* style);

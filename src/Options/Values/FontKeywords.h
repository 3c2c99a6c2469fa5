// The font options' keywords that are worked out from the value below them: heavier, larger, the opposite.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandTable.h"

class OptionValue;

bool IsRelativeFontKeyword(CommandOrOption option, std::string_view keyword);
// What the keyword means over that value; the keyword itself when it is not relative.
ExprRef SettleFontKeyword(CommandOrOption option, std::string_view keyword, OptionValue const* below);

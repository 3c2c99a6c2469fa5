// The font options' keywords that are worked out from the value below them: heavier, larger, the opposite.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandTable.h"

class FullFormPlusCache;

bool IsRelativeFontKeyword(NMenuCommand option, std::string_view keyword);
// What the keyword means over that value; the keyword itself when it is not relative.
ExprRef SettleFontKeyword(NMenuCommand option, std::string_view keyword, FullFormPlusCache const* below);

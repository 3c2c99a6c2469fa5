// Whether what comes from others does nothing, wherever it goes: the one place that decides. Whoever pastes,
// imports or saves somebody else's words, evaluates them or tells a kernel of them asks here.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>

// Constants, known keywords, colours and lengths, lists and rules of these, and boxes and cells with such
// options: who evaluates or shows that gets it back as it is written. All else is code.
bool IsHarmless(ExprObject const& content);
bool IsHarmlessOption(std::string_view name, ExprObject const& value);
// Words that may call something where they become input.
bool HoldsCalls(ExprObject const& content);
// The same in boxes that need not show all they hold. People copy the words around these.
bool HidesCalls(ExprObject const& content);

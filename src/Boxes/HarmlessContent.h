// Whether what comes from others does nothing, wherever it goes: the one place that decides. Whoever pastes,
// imports or saves somebody else's words, evaluates them or tells a kernel of them asks here.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>

// Constants, known keywords, colours and lengths, lists and rules of these, and boxes and cells with such
// options: who evaluates or shows that gets it back as it is written. All else is code.
bool IsHarmless(ExprObject const& content);
bool IsHarmlessOption(std::string_view name, ExprObject const& value);
// Whether it is, and shows all that it could call: who copies the words around that takes no more.
bool IsPlainToSee(ExprObject const& content);

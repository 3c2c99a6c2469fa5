// Expressions as the lists of a Lisp: (|Plus| |x| 1).
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>

void AppendLispTree(std::string& text, ExprObject const* expression);
void AppendLispString(std::string& text, std::string_view content);
// What our own Lisp has written; null for what is no tree.
ExprRef ReadLispTree(std::string_view text);

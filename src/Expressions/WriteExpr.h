// Expressions as text: FullForm with the usual operators, which every reader understands and which reads back
// as the same expression.
#pragma once

#include "Expressions/ExprObject.h"

#include <memory>

class ByteArray;
class String;

// A precedence says what surrounds the text: an operator form that binds less tightly stands in parentheses.
// 1000 and more mean "inside brackets".
void WriteExprToTextStream(ExprObject const* expression, TextStream* stream, int precedence = 0);
// The text on one line, cut to size - 1 characters, without the contexts "Global`", "System`" and those of
// the path. Gives the buffer.
char* ExprToShortString(ExprObject const* expression, char* buffer, int size,
                        ExprObject const* contextPath = nullptr);
std::unique_ptr<ByteArray> ExprToInputText(ExprObject const* expression);
// A string gives its characters without quotes.
String ExprToUnicode(ExprObject const* expression);
// The same as 8-bit text in which other characters are written by name or number.
std::string ExprToString(ExprObject const* expression);

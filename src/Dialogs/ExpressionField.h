// Fields of dialogs that hold expressions.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>

class ItemDialog;
enum class TextResource : int;

// As people type it: with the letters of all scripts, where files have their names and codes. Empty for null.
std::u16string ExpressionToType(ExprObject const* expression);
// On one line.
void ShowExpression(ItemDialog& dialog, int field, ExprObject const* expression);
// What the user has written. Null, after that message and with the caret at the error, when it is no
// expression.
ExprRef ReadExpression(ItemDialog& dialog, int field, TextResource complaint);

// Fields of dialogs that hold expressions.
#pragma once

#include "Expressions/ExprObject.h"

class NoteDialog;
enum class TextResource : int;

// On one line; nothing for null.
void ShowExpression(NoteDialog& dialog, int field, ExprObject const* expression);
// What the user has written. Null, after that message and with the caret at the error, when it is no
// expression.
ExprRef ReadExpression(NoteDialog& dialog, int field, TextResource complaint);

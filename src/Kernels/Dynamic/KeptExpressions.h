// Expressions that cells and notebooks keep evaluated without showing a value: their options
// CellDynamicExpression and NotebookDynamicExpression.
#pragma once

#include "Expressions/ExprObject.h"

class EvaluationContext;
class Notebook;

// Evaluates it when it is another one than before, or what it reads has changed since.
void KeepEvaluated(EvaluationContext const& place, ExprObject const* expression);
void KeepNotebookEvaluated(Notebook& notebook);
// The option FrontEndDynamicExpression, as long as the program runs.
void KeepProgramEvaluated();
// The value of the object with that number is out of date.
void NoteKeptValueChanged(int object);

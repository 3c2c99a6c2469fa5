// Styled text as the expression that notebooks and kernels know: a string, or a list of strings, styled ones,
// links, cells and values. What is none of these stays as it was written.
#pragma once

#include "Text/StyledText.h"

class ExprObject;
class Notebook;
struct TextStream;

// Cells in the text belong to the notebook.
StyledText ReadTextExpression(ExprObject const* expression, Notebook& notebook);
void WriteTextExpression(StyledText const& text, TextStream* stream);

// Aliases and replacements may stand for styled text, values and formulas. Once at start-up.
void ConnectTextsToCells();

// Styled text as the expression that notebooks and kernels know: a string, or a list of strings, styled ones,
// links, cells and values. What is none of these stays as it was written.
#pragma once

#include "Text/VXRec.h"

class ExprObject;
class Notebook;
struct sNoteStream;

// Cells in the text belong to the notebook.
VXRec ReadTextExpression(ExprObject const* expression, Notebook& notebook);
void WriteTextExpression(VXRec const& text, sNoteStream* stream);

// Aliases and replacements may stand for styled text, values and formulas. Once at start-up.
void ConnectTextsToCells();

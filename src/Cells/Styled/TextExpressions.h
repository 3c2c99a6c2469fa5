// Styled text as the expressions that files and kernels have: a string, a StyleBox with a name and options, a
// ButtonBox, a Cell, a value, or a list of these.
#pragma once

#include "Text/VXRec.h"

class ExprObject;
struct PutFileOptions;
struct sNoteStream;

// What a text holds, in the order of the expression; the styles of its runs say only what they set themselves
// until RestyleRuns has seen them.
VXRec ReadTextExpression(ExprObject const* expression);
void WriteTextExpression(VXRec const& text, sNoteStream* stream, PutFileOptions const& options);

// The runs stand on that style and the sheet's styles of their names. True when any has changed.
bool RestyleRuns(VXRec& text, sCellStyle* around);

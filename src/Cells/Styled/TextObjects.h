// What stands in the texts of cells in the place of a character: other cells, values that the program keeps,
// and expressions that no text understands.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Cells/Cell.h"
#include "Cells/TextUse.h"
#include "Expressions/ExprObject.h"
#include "Text/TextObject.h"

struct TextStream;

std::unique_ptr<TextObject> MakeCellInText(CellOwner cell);
// Of a CounterBox, ValueBox or OptionValueBox.
std::unique_ptr<TextObject> MakeValueInText(BoxSlot box);
// Shows the expression as it is written.
std::unique_ptr<TextObject> MakeExpressionInText(ExprRef expression);

// Only for objects that were made here.
void WriteTextObject(TextObject const& object, TextStream* stream);
// What a cell with that content would give; a value gives what it shows, but no code.
std::u16string TextOfObject(TextObjectPlace const& place, TextUse use);

// Formulas in text: a command that builds one makes an inline cell of what is selected, or of what stands
// before the caret.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Cells/Cell.h"
#include "Options/CommandTypes.h"

class Selection;
class StyledText;
struct Neighbours;
struct TextFormat;
struct TextSelection;

// After a message where the cell may hold none.
bool MayHoldCells(Cell const& cell);
// In a new inline cell, which looks as characters of that format do; null makes an empty one.
CellOwner MakeFormulaCell(Cell& around, TextFormat const& format, BoxSlot boxes = nullptr);
// Before something is made of the characters that are selected: false, after a message, when there is more
// than characters, which would be lost.
bool IsOnlyCharacters(StyledText const& text, TextSelection const& selection);

bool IsFormulaCommand(CommandOrOption command);
// The cell gets the selection, and the command goes on in there, when the walk is over. It answers how many
// repetitions were performed: none where the command is for the table around the text.
int TypeFormulaInText(Cell& cell, StyledText& text, TextSelection& selection, CommandOrOption command,
                      int count);

// Of those of a sentence that a key has made, where the words behind them go back to the text.
bool EndsAtWords(Cell const& formula);
// After a deletion in a formula that a key has made of words: they are words again when nothing else is left.
void TakeBackFormula(Cell& formula);
// Where what has ended a formula is deleted again, the caret goes back into it, and so do the marks that
// stand between them: the next key does what it would have done before.
void GoBackIntoFormula(Cell& text);

// Behind a bracket that closes one of the text in front of the formula, or a divisor of that text which is
// divided once more: what stands before becomes one formula with it, of which the command can take all. So
// does the entry of a matrix whose bracket stands in that text.
void TakeOperandIntoFormula(Cell& formula, int caret, CommandOrOption command);

// What the user sees is one formula, wherever a text of code has formulas of their own in it. So these ask
// about all of its line: what stands beside a part of such a formula, and whether a part of the text is one
// of the formula.
Neighbours NeighboursInCode(Cell const& formula, Selection const& selection);
bool IsPartOfCode(StyledText const& text, int start, int end);
bool HasOneValueInCode(StyledText const& text, int start, int end);
// Whether all of it is one operand among code, as a fraction is.
bool IsOperandInCode(Cell& formula);
// What was written for the formula at that place of code. A fraction, or what stands in brackets, stays one
// operand there.
std::u16string FormulaInCode(Cell& formula, std::u16string const& written, std::u16string_view code,
                             int place);

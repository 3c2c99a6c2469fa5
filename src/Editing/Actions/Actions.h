// The actions that Editing/EditingActions.cpp binds to commands. Each gets the repeat count and answers how
// many repetitions it has done.
#pragma once

#include "Editing/Actions/Units.h"
#include "Editing/Syntax/TemplateOperators.h"

class Selection;

// Moving and selecting (Moving.cpp).
int MovePrevious(Selection& selection, int count);
int MoveNext(Selection& selection, int count);
// From the end of a letter to behind its accent, or back; false where there is none.
bool PassAccent(Selection& selection, bool isForward);
int MoveByUnit(Selection& selection, int count, MotionUnit unit, bool isForward);
int SelectByUnit(Selection& selection, int count, MotionUnit unit, bool isForward);
int MoveExpressionEnd(Selection& selection, int count);
int ExpandSelection(Selection& selection, int count);
int SelectAll(Selection& selection, int count);

enum MotionUse
{
    MoveThere,
    SelectToThere,
    DeleteToThere
};
int BeginningOfLine(Selection& selection, int count, MotionUse action);
int EndOfLine(Selection& selection, int count, MotionUse action);
int CellBeginningOrEnd(Selection& selection, int count, MotionUse action, bool atEnd);

// By lines, also those of fractions, scripts and grids (Lines.cpp).
int MoveByLine(Selection& selection, int count, bool isExtending, bool isDown);

// Deleting (Deleting.cpp). With `allowsCaret` a caret deletes what stands before it.
int DeletePrevious(Selection& selection, int count);
int DeleteNext(Selection& selection, int count);
int DeleteByUnit(Selection& selection, int count, MotionUnit unit, bool isForward);
int DeleteSelectionOrPrevious(Selection& selection, bool allowsCaret, int count);

// Typing (Typing.cpp).
// Right behind what typing has made of a token, such as the arrow of "->", only the last key is taken back.
// False elsewhere.
bool TakeBackReplacement(Selection& selection);
int ShortNameDelimiter(Selection& selection, int count);
int Tab(Selection& selection, int count);
int Linebreak(Selection& selection, int count);

// Structure (Structures.cpp). What is selected goes into parentheses when it binds less tightly than that.
int AddOperatorTemplate(Selection& selection, int count, TemplateOperator const& structure);
// Whether the selection stands in an empty script of that type: its key once more changes nothing. An empty
// script of the other type is taken back, since nobody wants a script in it.
bool GoesOnInEmptyScript(Selection& selection, BoxTypeNumber type);
// A script that has begun with an empty base needs none where formulas are read: ²³⁸U. One goes on in it.
void LeaveBaseOut(Selection& selection);
// While the other part of a structure is still empty, what stood there before comes back. False elsewhere.
bool TakeBackStructure(Selection& selection);
// For that, whoever makes one tells what it took: how many brackets close the operand, and how many
// characters have come in front of that since the formula was so long.
struct TakenOperand
{
    TakenOperand(Selection const& selection, int length);
    int closingBrackets, added;
};
void NoteNewStructure(Selection& selection, TakenOperand const& operand);
// The caret goes on behind the power.
void RaiseTo(Selection& selection, std::u16string_view digits);
// Takes the last digit of the power before the caret away, and the power with its only one. False when no
// such number stands there.
bool LowerLastDigit(Selection& selection);
int Radical(Selection& selection, int count);
int Otherscript(Selection& selection, int count);
// Whether the caret was behind the structure when the selected script was added to it.
bool IsScriptFromBehind(Selection const& selection);
// At the end of a script that was added before one that is filled, the caret goes on behind both. False
// elsewhere.
bool LeaveAddedScript(Selection& selection);
int Make2D(Selection& selection, int count);

// Placeholders, graphics and adjustments (Stops.cpp).
int MoveToPlaceholder(Selection& selection, int count, bool isForward);
int MoveToGraphics(Selection& selection, int count, bool isForward, bool intoContents);
enum class GraphicsPlace
{
    Beginning,
    End,
    Whole
};
int GraphicsEdge(Selection& selection, int count, bool ofContents, GraphicsPlace place);
int NudgeSelection(Selection& selection, int count, int dx, int dy);
int RemoveAdjustments(Selection& selection, int count);

// What stands around the selection goes: a wrapper that does not show, or the structure (Unwrapping.cpp).
int DeleteInvisible(Selection& selection, int count);
int ReplaceParent(Selection& selection, int count);

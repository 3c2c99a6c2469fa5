// Typing in the input fields of typeset cells. What is typed becomes the field's value when the user is done
// there: with Return, Tab, a click elsewhere, any command that is not about text. At most one field is being
// edited.
#pragma once

#include "Controls/ControlBox.h"
#include "Editing/Undo.h"
#include "Options/CommandTypes.h"

#include <memory>
#include <string>

class Box;
class Notebook;
class Selection;
struct Cell;

// Whether the caret is in one, or what is selected.
bool IsInField(Notebook& notebook);
// Where words are typed, and no formula.
bool IsInTextField(Selection& selection);
// After each change of the cell with the caret. False when that was in no field.
bool FollowFieldEdit(Notebook& notebook);
// Before a change at the caret: what takes that back. In a field it is the field alone, with its value. Null
// when it can't be taken back.
std::unique_ptr<UndoStep> RecordAtCaret(Cell& cell);
// Undo has put other boxes into a cell, which are to be laid out next.
void NoteRestoredControls(Box& restored, Box& replaced);
// Once the caret is back.
void FollowRestoredCaret(Notebook& notebook);
// Return, or what leads to another place: the value is taken now, or after the walk in progress. What is no
// number stays to be corrected as long as the caret does. False when that is in no field.
enum class FieldCaret
{
    Stays,
    Leaves
};
bool FinishFieldAtCaret(Notebook& notebook, FieldCaret caret);
// Escape: the field shows its value again. The caret stays.
void GiveUpFieldAtCaret(Notebook& notebook);

// What was typed in a field and is not its value yet, so that it outlives the program.
struct FieldDraft
{
    // Of those in the cell, and in cells that stand in it, for the same variable. Where there are more or
    // fewer of them, nobody can tell which one it was.
    struct Field
    {
        std::string variable = {}; // empty for those with a value of their own
        int number = 0, alike = 0;
    };

    Cell* cell = nullptr; // of the notebook; null when there is none
    Field field = {};
    std::string boxes = {}; // as the text of an expression
};
FieldDraft DraftInField(Notebook const& notebook);
// As if the user had typed it there again. The caret is behind it. False while the cell does not show the
// field: a Dynamic may do so later.
bool TypeDraft(FieldDraft const& draft);

// Around a command for the caret: none leads out of a field.
class FieldGuard
{
public:
    explicit FieldGuard(Notebook& notebook);

    // When the command has been carried out: brings the selection back into the field that it has left.
    // Whether the command was one for the field, which then is all that it does.
    bool keepsIn(CommandOrOption command);

private:
    Notebook& notebook;
    ControlRef field;
    int start = 0, end = 0; // selected before
};

// The only way to change a cell's content, for keys, commands, the clipboard and kernels.
#pragma once

#include "Editing/Undo.h"
#include "Foundation/LiveRef.h"

#include <functional>
#include <optional>

class CellContent;
class ContentSelection;
class Notebook;
struct Cell;

// Where the user is when his command begins. Whatever that selects for its changes, Undo brings him back
// here.
class UserPlace
{
public:
    struct Caret
    {
        LiveRef<Cell> cell;
        int start = 0, end = 0;
    };

    // The outermost one that is open counts.
    explicit UserPlace(Notebook& notebook);
    // For what a command leaves for later.
    explicit UserPlace(std::optional<Caret> place);
    ~UserPlace();
    UserPlace(UserPlace const&) = delete;
    UserPlace& operator=(UserPlace const&) = delete;

    // None when nobody gives a command.
    static std::optional<Caret> now();

private:
    bool const isOutermost;
};

// Asks whoever may refuse, records Undo, and runs `change` as one walk; `change` answers false where it can't
// be done. Answers whether it was done, also when all is as before: then nothing is recorded. False as well
// when somebody has refused, or the cell has gone.
bool EditCell(LiveRef<Cell> cell, UndoType type,
              std::function<bool(CellContent&, ContentSelection&)> const& change);

// The same for what is seen in a graphic: its view, its size, its range, its locators. A result stays one,
// and the selection may be elsewhere. `record` makes the step that takes the change back.
bool AdjustCell(LiveRef<Cell> cell, UndoScope::StepMaker const& record,
                std::function<bool(CellContent&)> const& change);

enum class CellChange
{
    Content,
    Options, // the style, the label, the tags: the content stays as it was
    Values,  // what it shows of other things: it is saved, but nobody needs to be asked for that
    Layout   // only how it shows
};
// What a kernel has written becomes the user's own: it is not written over any more, and loses a label that
// tells nothing true from then on.
void MakeCellUsersOwn(Cell& cell);
// The same, but the cell keeps its label, which still tells where it is from.
void KeepResult(Cell& cell);
// The cell is what that text says, of which nobody has read anything yet.
void SetStoredText(Cell& cell, std::string text);
// The text in the file says no longer all about the cell.
void LetGoOfStoredText(Cell& cell);
// Follows every change: drops the text that no longer says all about the cell, marks the cell for layout and
// the notebook as modified.
void CellChanged(Cell& cell, CellChange change = CellChange::Content);

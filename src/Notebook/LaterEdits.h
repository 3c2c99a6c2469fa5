// The changes of a command that come by and by, as the results of an evaluation do: one step of Undo, which
// stands where the command began, whatever the user has done since. When that step is taken back before all
// has come, the rest is another one in its place.
#pragma once

#include <memory>

class CellsUndo;
struct Cell;
class Notebook;

class LaterEdits
{
public:
    // Of nobody: what is changed is not recorded.
    LaterEdits() = default;
    // Of a command that begins now.
    explicit LaterEdits(Notebook& notebook);
    explicit operator bool() const { return bool(command); } // false for those of nobody

    // What comes from now on changes what stands below that cell, which the user has pasted since: Undo takes
    // it back before the cell.
    void goOnBelow(Cell const& pasted) const;

private:
    friend class CellListEdit;
    friend class CellsUndo;

    struct Command;

    std::shared_ptr<Command> command;
};

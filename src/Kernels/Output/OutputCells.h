// Where what a kernel brings becomes cells.
#pragma once

#include "Cells/Cell.h"
#include "Kernels/Output/OutputKind.h"

#include <string_view>
#include <vector>

class Notebook;
class LaterEdits;
struct KernelTask;
struct PacketOrigin;
struct LivePlace;

struct OutputPlace
{
    LiveRef<Notebook> notebook;
    LiveRef<Cell> input; // the output stands below it; null for the end of the notebook

    bool isMessages() const;
};
// The places for output of that kind, as the user's options say; none when it is to be seen nowhere. Beeps
// when that is wanted.
std::vector<OutputPlace> PlacesForOutput(PacketOrigin const& origin, OutputKind kind);
// What the task's results answer; null where it is gone.
Cell* InputOfTask(KernelTask const& task);
// Where the changes that these results make are recorded.
LaterEdits const& EditsOfTask(KernelTask const& task);
// Where the task's results go.
OutputPlace PlaceOfTask(KernelTask const* task);

// The style that the notebook's options name for such cells.
char const* GeneratedCellStyle(OutputPlace const& place, OutputKind kind);

// A cell of a Cell[…] or of content alone, which gets the style; null when it can't be read.
CellOwner MakeOutputCell(OutputPlace const& place, ExprObject const* expression, char const* styleName);
// With plain text.
CellOwner MakeOutputTextCell(OutputPlace const& place, std::u16string_view text, char const* styleName);
// False for a cell that does not show text. Whoever has the cell in a notebook tells of the change.
bool AppendOutputText(Cell& cell, std::u16string_view text);

// Below all that the input cell has brought. The first output of a task takes the place of what an earlier
// evaluation has left there. Whoever had the insertion point above the new cell has it below.
Cell& InsertOutputCell(OutputPlace const& place, CellOwner cell, KernelTask* task);

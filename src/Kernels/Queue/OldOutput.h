// What an earlier evaluation has left below a cell, and how it makes room for the next one.
#pragma once

struct KernelTask;
struct Cell;

bool IsGeneratedCell(Cell& cell);
// The input that has given this result. Null for cells that are no result.
Cell* InputOfResult(Cell& cell);
// Null at the end.
Cell* FirstNonGeneratedCellAfter(Cell& cell);
// Output that new output may take the place of.
bool IsOverwritableOutputCell(Cell& cell);
// Who works in output that goes, goes on below the cell above.
void MoveSelectionFromOldOutput(Cell& going, Cell& above);
// All that follows the task's cell, up to the first group that holds something else. What the user has set at
// the cells comes again with the new ones.
void DeleteOldOutputCells(KernelTask& task);
void RememberOutputStyle(KernelTask& task, Cell& output);
// Once the task is done: a typing mistake brings a message in the place of a plot, and the next evaluation of
// the input the plot again.
void KeepSettingsOfMissingOutput(KernelTask& task);

// What an earlier evaluation has left below a cell, and how it makes room for the next one.
#pragma once

struct KernelTask;
struct cellRecord;

bool IsGeneratedCell(cellRecord& cell);
// The input that has given this result. Null for cells that are no result.
cellRecord* InputOfResult(cellRecord& cell);
// Null at the end.
cellRecord* FirstNonGeneratedCellAfter(cellRecord& cell);
// Output that new output may take the place of.
bool IsOverwritableOutputCell(cellRecord& cell);
// Who works in output that goes, goes on below the cell above.
void LeaveGoingOutput(cellRecord& going, cellRecord& above);
// All that follows the task's cell, up to the first group that holds something else. What the user has set at
// the cells comes again with the new ones.
void DeleteOldOutputCells(KernelTask& task);
void RememberOutputStyle(KernelTask& task, cellRecord& output);
// Once the task is done: a typing mistake brings a message in the place of a plot, and the next evaluation of
// the input the plot again.
void KeepSettingsOfMissingOutput(KernelTask& task);

// What people see of a task while it lives: the mark on the cell's bracket, and that the notebook evaluates.
#pragma once

#include "Cells/Cell.h"

// On the cell's bracket: dotted while it waits, filled while a subsession has been opened inside of it.
class CellEvaluationMark
{
public:
    enum Kind
    {
        Queued,
        Running
    };
    CellEvaluationMark(Cell& cell, Kind kind);
    ~CellEvaluationMark();
    CellEvaluationMark(CellEvaluationMark const&) = delete;
    CellEvaluationMark& operator=(CellEvaluationMark const&) = delete;

private:
    LiveRef<Cell> const cell;
    Kind const kind;
};

// In the window's title, as long as an evaluation of the user waits or runs in the notebook.
class NotebookEvaluationMark
{
public:
    explicit NotebookEvaluationMark(Notebook& notebook);
    ~NotebookEvaluationMark();
    NotebookEvaluationMark(NotebookEvaluationMark const&) = delete;
    NotebookEvaluationMark& operator=(NotebookEvaluationMark const&) = delete;

private:
    int const notebook; // its number
};
bool HasEvaluation(Notebook const& notebook);

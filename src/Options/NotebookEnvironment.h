// Where an operation takes place: handed down through layout, drawing, editing and evaluation. This floor
// knows the objects only as pointers.
#pragma once

class Box;
class Notebook;
struct cellRecord;
struct HitBoxList;

struct NotebookEnvStruct
{
    Notebook* notebook = nullptr;
    cellRecord* cell = nullptr;
    HitBoxList* hitBoxes = nullptr; // of the pointer hit test in progress
    NotebookEnvStruct* previous = nullptr;
};

// The environment of the innermost operation in progress, or null.
inline NotebookEnvStruct* CurrentNotebookEnv = nullptr;

// Makes an environment current for as long as this lives. Boxes hit by the pointer stay those of the
// operation around it.
class NotebookEnvScope
{
public:
    NotebookEnvScope(Notebook* notebook, cellRecord* cell)
        : frame{notebook, cell, CurrentNotebookEnv ? CurrentNotebookEnv->hitBoxes : nullptr,
                CurrentNotebookEnv}
    {
        CurrentNotebookEnv = &frame;
    }
    ~NotebookEnvScope() { CurrentNotebookEnv = frame.previous; }
    NotebookEnvScope(NotebookEnvScope const&) = delete;
    NotebookEnvScope& operator=(NotebookEnvScope const&) = delete;

    NotebookEnvStruct* environment() { return &frame; }

private:
    NotebookEnvStruct frame;
};

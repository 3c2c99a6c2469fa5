// The objects that show whether the selection touches them.
#pragma once

#include "Options/Place.h"

// The innermost thing that is given: a box, else a cell, else the notebook.
struct DocumentObject
{
    Notebook* notebook = nullptr;
    Cell* cell = nullptr;
    Box* box = nullptr;

    friend bool operator==(DocumentObject const&, DocumentObject const&) = default;
};

struct SelectionOverObject
{
    DocumentObject object;
    bool isOver = false;
    int trigger = 0;

    friend bool operator==(SelectionOverObject const& a, SelectionOverObject const& b)
    {
        return a.object == b.object;
    }
};

// Watches the object from now on, once.
SelectionOverObject& AddSelectionOverObject(DocumentObject const& object);
// Called when the notebook, cell or box goes away.
void ForgetSelectionOverObjects(void const* gone);
// After a change of the notebook's selection: fires the triggers of the objects that it has reached or left.
void UpdateSelectionOver(Notebook* notebook);

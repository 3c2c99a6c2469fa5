// What has options, as kernels and dynamic content name it: the program, the session, a notebook, a
// cell, a box.
#pragma once

#include "Kernels/Packets/NotebookArguments.h"
#include "Notebook/Notebook.h"

#include <span>

struct CellStyle;

struct OptionObject
{
    FoundNotebook found = {};
    LiveRef<Cell> cell = nullptr;
    int boxNumber = 0; // of a box in the cell

    explicit operator bool() const { return found.kind != FoundNotebook::Nothing; }

    // What it sets itself, and all that holds there.
    CellStyle* ownStyle() const;
    CellStyle* fullStyle() const;
    // Names alone are taken away. Nothing for a notebook, whose options have scopes.
    void change(std::span<ExprObject const* const> rules, bool removes) const;
};

OptionObject FindOptionObject(ExprObject const* reference, PacketOrigin const& origin);

// CurrentValue[object, option] and SelectionOver[object] are answered from now on.
void ConnectOptionObjects();

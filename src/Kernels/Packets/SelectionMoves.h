// How kernels move the selection of a notebook: by characters, cells, groups, or to what an evaluation has
// made.
#pragma once

#include "Kernels/Packets/PacketOrigin.h"
#include "Options/KeywordTypes.h"

void MoveSelection(Notebook& notebook, PacketOrigin const& origin, MoveDirection direction, MoveUnit unit,
                   int count);

// The value of NotebookSelection: All, None, or {"AddToSelection", {2, -1}} with the place of a cell in each
// group around it; "ExtendSelection" takes what stands in between too. False for what means nothing here.
bool SetSelectionFrom(Notebook& notebook, ExprObject const& specification);

// What kernels call cells by. A reference means the same cell for as long as it lives.
#pragma once

#include "Expressions/ExprObject.h"

struct cellRecord;

// NotebookInterfaceObject[49]; $Failed for none.
ExprRef CellReference(cellRecord* cell);
// CellObject[NotebookObject[$FrontEnd, 3], 17], as the evaluated cell is named.
ExprRef NumberedCellReference(cellRecord* cell);
// Of either; null for what names no cell, or one that has gone.
cellRecord* FindReferredCell(ExprObject const* reference);

// What kernels call cells by: NotebookInterfaceObject[49]. A number means the same cell for as long as it
// lives.
#pragma once

#include "Expressions/ExprObject.h"

struct cellRecord;

// $Failed for none.
ExprRef CellReference(cellRecord* cell);
// Null for what names no cell, or one that has gone.
cellRecord* FindReferredCell(ExprObject const* reference);

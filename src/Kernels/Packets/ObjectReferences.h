// What kernels call cells and boxes by. A reference means the same one for as long as it lives.
#pragma once

#include "Expressions/ExprObject.h"

class NumberedObject;
struct Cell;

// NotebookInterfaceObject[49]; $Failed for none.
ExprRef ObjectReference(NumberedObject const* object);
ExprRef ObjectReference(Cell* cell);
// CellObject[NotebookObject[$FrontEnd, 3], 17], as the evaluated cell is named.
ExprRef NumberedCellReference(Cell* cell);
// Of either; null for what names no object, or one that has gone.
NumberedObject const* FindReferredObject(ExprObject const* reference);
// A whole cell; null for a box too.
Cell* FindReferredCell(ExprObject const* reference);

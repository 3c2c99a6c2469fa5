// What kernels call cells and boxes by. A reference means the same one for as long as it lives.
#pragma once

#include "Expressions/ExprObject.h"

class FEObj;
struct cellRecord;

// NotebookInterfaceObject[49]; $Failed for none.
ExprRef ObjectReference(FEObj const* object);
ExprRef ObjectReference(cellRecord* cell);
// CellObject[NotebookObject[$FrontEnd, 3], 17], as the evaluated cell is named.
ExprRef NumberedCellReference(cellRecord* cell);
// Of either; null for what names no object, or one that has gone.
FEObj const* FindReferredObject(ExprObject const* reference);
// A whole cell; null for a box too.
cellRecord* FindReferredCell(ExprObject const* reference);

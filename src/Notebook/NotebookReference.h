// How kernels name notebooks.
#pragma once

#include "Expressions/ExprObject.h"

class Notebook;

// NotebookObject[$FrontEnd, 12]; $Failed for none.
ExprRef NotebookReference(Notebook const* notebook);

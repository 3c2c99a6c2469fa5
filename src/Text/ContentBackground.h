#pragma once

#include "Options/TypedColor.h"

struct CellStyle;

// What the content of a cell stands on: its own background over that of the notebook. Null for none.
TypedColor ContentBackground(CellStyle const* notebook, CellStyle const* cell);

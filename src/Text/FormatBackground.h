#pragma once

#include "Options/TypedColor.h"

struct sCellStyle;

// What the content of a cell stands on: its own background over that of the notebook. Null for none.
TypedColor FormatBackgroundColor(sCellStyle const* notebook, sCellStyle const* cell);

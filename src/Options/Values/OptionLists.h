// Options that are lists of named values, such as the configured kernels, between their expressions and the
// lists that dialogs edit.
#pragma once

#include "Containers/OrderedList.h"
#include "Options/CellStyle.h"

// The value of an entry is null where the name says it all.
using OptionList = sOrderedList<ExprRef>;

// Rules name -> value, and strings; everything else is left out.
OptionList OptionListFromExpr(ExprObject const* expression);
// Only what was set by someone.
ExprRef OptionListToExpr(OptionList const& list);

sCellStyle* SetCellStyleOrderedList(sCellStyle* style, CellStyleCommand option, OptionList const& list);

// The paper that notebooks are printed on: the desktop's, in the notebook's orientation, or as large as its
// option PageSize says.
#pragma once

#include "Foundation/Geometry.h"

struct CellStyle;

// By the notebook's options.
bool IsPageLandscape(CellStyle const* notebookStyle); // true when it lies on its side
Rect GetPrinterPaperRect(CellStyle const* notebookStyle);
// Centred on the printer's.
Rect GetNotebookPaperRect(CellStyle const* notebookStyle);
// Between the printing margins.
Point PrintableSize(CellStyle const* notebookStyle);
// How much larger than its styles say the text comes onto paper.
double PrintingScale(CellStyle const* notebookStyle);
// What text has room for between the margins, before it is printed so much larger.
Point PageTextSize(CellStyle const* notebookStyle);

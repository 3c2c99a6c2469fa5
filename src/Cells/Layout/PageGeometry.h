// The paper that notebooks are printed on: the desktop's, in the notebook's orientation, or as large as its
// option PageSize says.
#pragma once

#include "Foundation/Geometry.h"

struct sCellStyle;

// By the notebook's options.
bool GetPageOrientation(sCellStyle const* notebookStyle); // true when it lies on its side
NRect GetPrinterPaperRect(sCellStyle const* notebookStyle);
// Centred on the printer's.
NRect GetNotebookPaperRect(sCellStyle const* notebookStyle);
// Between the printing margins.
NPoint PrintableSize(sCellStyle const* notebookStyle);
// How much larger than its styles say the text comes onto paper.
double PrintingScale(sCellStyle const* notebookStyle);
// What text has room for between the margins, before it is printed so much larger.
NPoint PageTextSize(sCellStyle const* notebookStyle);

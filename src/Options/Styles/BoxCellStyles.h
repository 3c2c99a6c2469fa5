// The box options of styles, laid over one another.
#pragma once

#include "Options/BoxMetaclass.h"
#include "Options/CellStyle.h"

// The holders of the base style; the default of each type once the types are registered, none before.
BoxCellStyle* BaseBoxCellStyle();

BoxCellStyle* CombineBoxCellStyles(EvaluationContext* context, BoxCellStyle* base, BoxCellStyle* overlay,
                                   BoxCellStyle* reference, StyleCombination mode, bool resolve);
// Every option that the second sets, with its value as it is.
BoxCellStyle* MergeBoxCellStyles(BoxCellStyle* boxOptions, BoxCellStyle const* values);
// Only the set bits that the template has too; none without a template.
BoxCellStyle* BoxCellStyleWithBits(BoxCellStyle* boxOptions, BoxCellStyle const* templateOptions);

// Puts the boxes' defaults into the styles that were made before the types were registered.
void GiveStylesBoxOptions(BoxCellStyle* boxOptions);

void ClearBoxStyleMarks();
void MarkBoxCellStyleInUse(BoxCellStyle const* boxOptions);
void SweepBoxCellStyles();

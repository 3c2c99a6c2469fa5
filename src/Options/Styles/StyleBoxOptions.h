// The box options of styles, laid over one another.
#pragma once

#include "Options/BoxOptions.h"
#include "Options/CellStyle.h"

// The holders of the base style; the default of each type once the types are registered, none before.
StyleBoxOptions* BaseStyleBoxOptions();

StyleBoxOptions* CombineStyleBoxOptions(EvaluationContext* context, StyleBoxOptions* base,
                                        StyleBoxOptions* overlay, StyleBoxOptions* reference,
                                        StyleCombination mode, bool resolve);
// Every option that the second sets, with its value as it is.
StyleBoxOptions* MergeStyleBoxOptions(StyleBoxOptions* boxOptions, StyleBoxOptions const* values);
// Only the set bits that the template has too; none without a template.
StyleBoxOptions* StyleBoxOptionsWithBits(StyleBoxOptions* boxOptions, StyleBoxOptions const* templateOptions);

// Puts the boxes' defaults into the styles that were made before the types were registered.
void GiveStylesBoxOptions(StyleBoxOptions* boxOptions);

void ClearBoxStyleMarks();
void MarkStyleBoxOptionsInUse(StyleBoxOptions const* boxOptions);
void SweepStyleBoxOptions();

// Questions that layout and editing ask of any box.
#pragma once

#include "Boxes/Box.h"

// Content in which anything can be selected: Selectable, and neither Active nor Deployed, where clicks act.
bool IsFreelySelectable(CellStyle const* style);

bool BoxesEqual(Box const* a, Box const* b, BoxComparison how = {});
// A lone operator or bracket.
bool BoxIsSingleOperatorCharacter(Box const* box);
// Something other than line breaks and space.
bool BoxHasSignificantToken(Box const* box);
// The empty operand U+F3AE, which stands wherever a box is required and none exists.
bool BoxIsEmptyPlaceholderToken(Box const* box);
// A token that the parser put in, whatever its style. Nobody means to select a part of it, and nobody writes
// it.
bool BoxIsInsertedToken(Box const* box);
// One of its own children is a comma.
bool BoxHoldsComma(Box const& box);
// Spaces, comments and empty tokens.
bool BoxIsLexicalOperand(Box const* box);

// How tightly the content binds, as operators' precedences say.
int BoxPrecedence(Box const* box);

// How far the last character leans out over its width.
FixCoord BoxItalicCorrection(Box const* box);

// Whether the characters [start, end) of the box may be replaced. If not it says so, `selected` becomes the
// range, and so does what the update reports.
bool BoxCheckEditableRange(CellStyle const* outerStyle, Box const& box, int start, int end,
                           CharacterRange& selected, EditReport* update);

// The types that keep content from being plain text.
bool IsNonTextBoxType(BoxTypeNumber type);
// No such type in the tree, and without `allowsLargeOperators` no sum or integral sign either.
bool IsPlainTextBox(Box const& box, bool allowsLargeOperators);
// The types whose elements a selection in a graphic steps out of.
bool IsGraphicsContainerType(BoxTypeNumber type);

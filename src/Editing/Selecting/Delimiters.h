// Brackets and quotes that belong together, and what editing does with them. Where content is parsed the two
// stand in one row with everything between them.
#pragma once

#include "Boxes/BoxSearch.h"

#include <string_view>

class Selection;

// Without `isStrict` any closing bracket ends what any opening one begins.
bool IsMatchingPair(Box const* open, Box const* close, bool isStrict);
// Null for a token that is no delimiter and for one without a partner.
Box const* FindMatchingDelimiter(Box const* token, bool isStrict);
// For the token before that position.
FoundBox FindMatchingDelimiterBefore(Selection const& selection, int position);

// Selects the delimiters around the selection, or at it, with what is between them.
bool SelectDelimiterPair(Selection& selection);
// Takes the brackets off that the selection begins and ends with, or that stand right around it. False after
// a message.
bool RemoveDelimiters(Selection& selection);
// Puts texts around the selection, which stays what it was. Answers whether it did.
int InsertAround(Selection& selection, std::u16string_view before, std::u16string_view after);

// Brackets in plain text. What is wrong with them is told in a message.
#pragma once

#include "Foundation/Types.h"
#include "Text/Editing/TextMotion.h"

#include <optional>
#include <string_view>

bool IsOpenBracket(Unicode character);
bool IsCloseBracket(Unicode character);
bool IsMatchingCloseBracket(Unicode close, Unicode open);

// Whether the selection begins with a bracket and ends with the one that closes it.
bool IsSelectionBracketed(std::u16string_view text, TextSpan selection);
// The innermost pair that holds the selection and more; nothing after a message.
std::optional<TextSpan> ExtendToEnclosingBrackets(std::u16string_view text, TextSpan selection);

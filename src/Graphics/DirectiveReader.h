// Graphics directives are no boxes: each is folded into the style of what it applies to. RGBColor[1, 0, 0]
// sets the colours of lines, points, texts and faces, within EdgeForm that of edges.
#pragma once

#include "Expressions/ErrorMessages.h"

#include <string_view>

enum class CommandOrOption : std::int32_t;
struct CellStyle;

bool IsDirectiveHead(std::string_view name);
// Lays a directive over the style. False for one that is wrong, or none: then the style stays as it was, and
// `errors` has the messages.
bool ReadDirective(ExprObject const* directive, CellStyle*& style, ErrorList& errors);

// The directive that sets an option to the value; null for an option that none sets. Specular colours have an
// exponent too.
ExprRef DirectiveOfOption(CommandOrOption option, ExprObject const* value, ExprObject const* exponent);

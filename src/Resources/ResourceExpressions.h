// Text resources that hold expressions: menus, tables, settings. What was parsed once is read from a cache
// file at the next start.
#pragma once

#include "Foundation/TextResourceNames.h"
#include "Synaptor/Handles.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class ExprRef;

// A link that stands at the resource's expression; null, after a message, when there is none.
SYLinkHandle LoadResourceExpression(TextResource resource, bool useCache = true);

// The expression itself, kept for the next caller.
ExprRef GetResourceExpression(TextResource resource, bool useCache = true);

// The texts of a list, of both sides of the rules in it, or of a single atom.
std::vector<std::string> GetResourceValues(TextResource resource, bool useCache = true);

// -1 when it is missing.
int GetResourceInt(TextResource resource);

// How a name of menus and options is shown to people; nothing when it is shown as it is.
const std::string* GetResourceMapString(std::string_view name);

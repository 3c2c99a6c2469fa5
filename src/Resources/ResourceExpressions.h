// Text resources that hold expressions: menus, tables, settings. Those with a file of their own are parsed
// once and read from a cache at later starts.
#pragma once

#include "Expressions/ExprObject.h"
#include "Synaptor/Handles.h"

#include <string>
#include <string_view>
#include <vector>

enum class TextResource : int;

// A link that stands at the resource's expression; null, after a message, when there is none.
SYLinkHandle LoadResourceExpression(TextResource resource);

// The expression itself, kept for the next caller.
ExprRef GetResourceExpression(TextResource resource);

// The texts of a list, of both sides of the rules in it, or of a single atom.
std::vector<std::string> ExpressionToStringArray(ExprObject const* expression);
std::vector<std::string> GetResourceValues(TextResource resource);

// The text that people see for a name of menus and options; null when they see the name itself.
const std::string* GetResourceMapString(std::string_view name);

// Expressions that were parsed from a file at an earlier start, kept in files of their own.
#pragma once

#include "Expressions/ParseExpr.h"
#include "Synaptor/Handles.h"

#include <string>

// A link that stands at the expressions of this source; null when there is no cache that fits it.
SYLinkHandle ReadExpressionCache(std::string const& source);

// Keeps what the link still holds. The link stands again where it stood.
void WriteExpressionCache(std::string const& source, SYLink* expressions);

// The styles of tokens in code: by the scopes around them, and by what the kernel knows.
#pragma once

class AutoStyle;
class BasicBox;
struct FormatPass;

// Local names, patterns, options, slots, assignments where a test is meant. Whether one of them says what the
// token is.
bool StyleByScope(BasicBox const& token, FormatPass& info, AutoStyle& style);
// Names that are unknown, hidden, or of a context with a style.
void StyleByKernel(BasicBox const& token, AutoStyle& style);
// What stands in a syntax error.
void StyleSyntaxError(AutoStyle& style);

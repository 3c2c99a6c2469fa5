// The option SyntaxForm: the box counts in code like the operator that the text shows, "+" or "x + y" like a
// plus sign.
#pragma once

class OptionValue;
struct LexicalClass;

// Null for Automatic.
LexicalClass const* SyntaxFormClass(OptionValue const* option);

// The option SyntaxForm: the box counts in code like the operator that the text shows, "+" or "x + y" like a
// plus sign.
#pragma once

class FullFormPlusCache;
struct LexicalInfo;

// Null for Automatic.
LexicalInfo const* SyntaxFormClass(FullFormPlusCache const* option);

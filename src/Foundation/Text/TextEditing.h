// Searching, replacing and cleaning whole texts.
#pragma once

#include <string>
#include <string_view>

class ByteArray;

// CR LF and CR become LF, in place; the result is the new length. A text can come in pieces: the flag carries
// a CR at the end of one over to the next.
int NormalizeLineEnds(char* text, int n, bool* pendingCR);

// Whether pasted text has to be escaped to stand in a string literal. Text with linear syntax (\!) is taken
// to be escaped already.
bool UnicodeTextNeedsEscapes(std::u16string_view text);
// Puts a backslash before quotes and backslashes, and writes tabs as \t.
std::u16string EscapeUnicodeText(std::u16string_view text);

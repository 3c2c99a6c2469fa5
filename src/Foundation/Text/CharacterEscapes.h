// The escapes by which ASCII text names any character: \[Name], \:hhhh and \.hh.
#pragma once

#include "Foundation/Types.h"

#include <functional>
#include <string>
#include <string_view>

// Rewrites the escapes in place into the characters they stand for and returns the new length, which is never
// larger. Unknown names and malformed escapes stay, and so does a character behind an escaped backslash. An
// escape at the very start counts only with `atStart`. `onReplaced` hears of every replacement: its place in
// the new text and how many characters fewer it takes.
int ResolveNamedCharacterEscapes(Unicode* characters, int length, bool atStart = true,
                                 std::function<void(int position, int removed)> const& onReplaced = {});
std::u16string WithResolvedCharacterEscapes(std::u16string_view text);
// The one that stands for the character: its name where it has one.
std::u16string EscapeOfCharacter(Unicode character);

// The operators of linear syntax as people type them, which no box reads. Words from outside get them so: as
// single characters, or as escapes that become these, nobody sees them, and they come to life where a text or
// a string is read from its file.
std::u16string WithSpelledOperators(std::u16string_view text);
// Without the backslashes that spell operators and characters. Those before quotes stay: behind them the
// string goes on, and what others have written there is no code.
std::u16string WithoutSpellings(std::u16string_view text);

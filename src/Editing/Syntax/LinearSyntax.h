// Linear syntax: boxes written in a line of text, x\^2 between \!\( and \). In text its operators are a
// backslash and a character, on a line of tokens single characters (Foundation/Text/PrivateCharacters.h).
#pragma once

#include "Boxes/Box.h"

#include <string>
#include <string_view>

// Linear syntax with its escapes as single characters. False when it is malformed: the text stays.
// `isBoxText` says that it is linear syntax; otherwise it is when it is written as \!\( … \) as a whole.
bool LinearSyntaxToRaw(std::u16string& text, bool isBoxText);
inline constexpr std::u16string_view LinearFormStart = u"\\!\\(";
// Of the form \!\( … \) that the text begins with; 0 when it never ends. In a string it ends before the
// quote.
std::size_t LinearFormLength(std::u16string_view text, bool isInString);
// Code with each such form in it raw, but in strings and comments.
std::u16string WithRawForms(std::u16string_view code);
// From a raw "\!\(" up to its "\)"; longer than the text when there is none. `isSource` says that the text
// stands in a string with all of its escapes.
int LinearSyntaxLength(std::u16string_view text, bool isSource = false);
void RemoveLineContinuations(std::u16string& text);

// The box that the expression behind "\*" stands for, which is `consumed` characters long. Null when there is
// none.
BoxSlot ParseBoxExpressionText(std::u16string_view text, int& consumed);

// How deep groups are nested at present, each read by a call of its own.
class LinearSyntaxDepth
{
public:
    LinearSyntaxDepth() { ++depth; }
    ~LinearSyntaxDepth() { --depth; }
    LinearSyntaxDepth(LinearSyntaxDepth const&) = delete;
    LinearSyntaxDepth& operator=(LinearSyntaxDepth const&) = delete;

    // Nothing nested deeper than this could be laid out.
    static bool isExceeded() { return depth >= 768; }

private:
    static inline int depth = 0;
};

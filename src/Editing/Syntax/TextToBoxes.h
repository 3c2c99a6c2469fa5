// Text becomes boxes: it is scanned into tokens, strings and groups of linear syntax into boxes of their own,
// and the line is parsed.
#pragma once

#include "Boxes/Box.h"
#include "Expressions/LexicalClass.h"

#include <string_view>

struct TextReading
{
    bool resolvesEscapes = false; // \[Alpha] is the character, given a style
    bool isGroup = false;         // the inside of \( and \)
    bool isImport = false;        // ImportAutoReplacements apply, given a style
    bool collapsesBlanks = false;
    bool keepsRows = false;
    bool keepsTokens = false; // a token of any language is one
    // Without a style.
    bool traditionalCalls = false;
    bool matchesDelimiters = false;
};

// Never null. Boxes are laid out as far as the style is given. `endsInString` says whether a string is left
// open.
BoxSlot TokenizeAndCreate(std::u16string_view text, CellStyle* style = nullptr,
                          TextReading const& reading = {},
                          LexicalClass const* previous = LineStartLexicalClass, bool* endsInString = nullptr);

// A token as it was scanned.
BoxSlot MakeScannedToken(std::u16string_view characters, LexicalClass const* info);

// What linear syntax spells in a text that comes from anywhere.
enum class SpelledCode
{
    StaysText,
    ComesAlive // somebody has agreed to it
};

// The same for text that may be written as \!\( … \) as a whole.
BoxSlot CreateBoxFromText(std::u16string_view text, CellStyle* style = nullptr, bool isImport = false,
                          SpelledCode code = SpelledCode::StaysText);
// Of ISO 8859-1.
BoxSlot CreateBoxFromText(std::string_view text, CellStyle* style = nullptr);
// All of the text is linear syntax, and somebody wants the boxes that it spells.
BoxSlot CreateBoxFromLinearSyntax(std::u16string_view text, CellStyle* style);
// Imports a text that is all of a cell. Each blank and line end stays, since it may turn out to be prose.
BoxSlot CreateBoxFromWords(std::u16string_view text, CellStyle* style,
                           SpelledCode code = SpelledCode::StaysText);
// Terminals end each text with one.
std::u16string_view WithoutLastLineEnds(std::u16string_view text);

// Characters with which people type exponents, and their minus. Formulas have boxes for that.
inline constexpr std::u16string_view RaisedDigits =
    u"\u2070\u00B9\u00B2\u00B3\u2074\u2075\u2076\u2077\u2078\u2079\u207B";
std::u16string PlainDigits(std::u16string_view raised);

// By way of the kernel; null without one.
BoxSlot PasteMathML(std::u16string_view text);
BoxSlot PasteTeX(std::u16string_view text);

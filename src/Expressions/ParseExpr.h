// Expression text to expressions: notebooks, packages, resources, preferences, texts in code. The text goes
// onto a loopback link, from which boxes and cells are built directly, or as one expression.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>

class SYEnvironment;

enum class ParserStatus
{
    Read = 1,
    SyntaxError = -1, // the ParserOffsets say where
    Unreadable = -2,  // not the text that was asked for, or too large
    Stopped = -3      // the progress callback asked to stop
};

// Where an error stands: characters from the beginning of the parse, a CR LF counting as one, and the line,
// from 1.
struct ParserOffsets
{
    long first = 0;
    long last = 0;
    long line = 0;
};

// Without One, All and Sequence every expression of the text arrives, one after the other; a line break
// behind a complete expression outside brackets ends it.
enum class ParseMode : unsigned
{
    Everything = 0,
    Notebook = 0x04,   // the first token must be the symbol Notebook, else Unreadable
    One = 0x08,        // one expression; the text behind it is not looked at
    All = 0x10,        // the whole text is one expression
    Sequence = 0x20,   // comma-separated expressions, perhaps none, arrive as one List
    Progress = 0x40,   // the progress callback is called
    CellToken = 0x1000 // Cell is a token of its own; only the outline has productions for it
};
constexpr ParseMode operator|(ParseMode a, ParseMode b)
{
    return ParseMode(unsigned(a) | unsigned(b));
}
constexpr bool operator&(ParseMode a, ParseMode b)
{
    return (unsigned(a) & unsigned(b)) != 0;
}

// Gets the position and the length of the text; true stops the parse.
using ParseProgress = bool (*)(void* data, long position, long length);

// Parses from the stream's position on. When the text was read the link goes to the caller, who closes it.
ParserStatus ParseTextStreamToLink(TextStream* stream, ParseMode modes, ParserOffsets* offsets,
                                   ParseProgress progress, void* progressData, SYLink** link);
// The same for a text in memory.
ParserStatus ParseTextToLink(std::string_view text, ParseMode modes, ParserOffsets* offsets, SYLink** link);

// The environment in which parsing and reading open their loopback links. The application sets its own at
// start-up; until then there is one of the expressions' own.
SYEnvironment* ExprLinkEnvironment();

enum class TextEncoding
{
    LinkText,
    Bytes
};
// What ParseStringToExpr gives for a text that does not parse: the text as a string, or null. A number above
// 0 reports the message of that number and gives null.
inline constexpr int UnparsedAsString = -1;
inline constexpr int UnparsedAsNull = 0;
// The whole text as one expression.
ExprRef ParseStringToExpr(std::string_view text, TextEncoding encoding = TextEncoding::Bytes,
                          int errorMode = UnparsedAsString);

// What the text writers of boxes have in common: groups of linear syntax, parentheses, tokens. A box that has
// a short form overrides writeToNoteStream; every other is written by WriteBoxExpressionToNoteStream. Who
// writes its children another way hands them a changed copy of the record.
//
// Linear syntax stands in strings, which may stand in strings: a mark at escape depth d is written with d - 1
// backslashes.
#pragma once

#include "Boxes/Box.h"
#include "Foundation/Text/PrivateCharacters.h"

struct BoxToNoteStreamInfo;
enum class BoxTextMode : std::uint8_t;

// The marks (RawBoxCharacter) and others that need escapes.
void WriteEscapedChar(sNoteStream* stream, int escapeDepth, Unicode character);
void WriteBackslashes(sNoteStream* stream, int count);

// Around the text of a box in linear syntax, while this lives: marks where they are needed, else no line
// breaks.
class LinearGroup
{
public:
    LinearGroup(sNoteStream* stream, BoxToNoteStreamInfo const& info, bool hasMarks);
    ~LinearGroup();
    LinearGroup(LinearGroup const&) = delete;
    LinearGroup& operator=(LinearGroup const&) = delete;

private:
    sNoteStream* const stream;
    BoxToNoteStreamInfo const& info;
    bool const hasMarks;
    bool brokeBefore = false;
};

// "]" and its like stay on the line of what they close.
void WriteClosingText(sNoteStream* stream, BoxToNoteStreamInfo const& info, char const* text);

// Whether something in the tree is lost in linear syntax.
bool BoxNeedsFullForm(Box const& box);
// In plain text, for boxes that text cannot show: true when it was written another way.
bool WriteSpecialTextForm(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info);

// How tightly linear syntax binds the content of a type.
int BoxTypePrecedence(BoxTypeNumber type);
// The marks of a group are needed around a fraction, a script, a root or a form.
bool NeedsPrecedenceParentheses(Box const& box, BoxToNoteStreamInfo const& info);
// Input text: a fragment behind an operator of multiplication stands in parentheses.
bool NeedsRowParentheses(Box const& box, BoxToNoteStreamInfo const& info);

// What decides how tightly a box binds: in a row its operator, the child with that index.
struct RowOperator
{
    int left = 0, right = 1000; // precedences to either side
    LexicalInfo const* lexInfo;
    int index = 0;
};
RowOperator GetBoxPrecedence(Box const& box);

// The characters of a token, between quotes when there are any.
struct TokenQuotes
{
    Unicode open = 0, close = 0;
};
void WriteTokenToNoteStream(Box const& token, sNoteStream* stream, BoxTextMode mode, int escapeDepth,
                            TokenQuotes quotes = {}, bool inOnePiece = false);

// A whole tree, as a fragment where the mode is one of linear syntax. `unlimitedWidth` keeps it on one line.
void WriteBoxAsLinearSyntax(Box const* box, BoxTextMode mode, sNoteStream* stream,
                            bool unlimitedWidth = false);

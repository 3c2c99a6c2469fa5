// What the text writers of boxes have in common: fragments and groups of linear syntax, parentheses, tokens.
// A box that has a short form overrides writeToTextStream; every other is written by
// WriteBoxExpressionToTextStream. Who writes its children another way hands them a changed copy of the
// record.
//
// The stream knows in how many strings the text stands and escapes it (SetTextStreamStringDepth).
#pragma once

#include "Boxes/Writing/BoxWriters.h"
#include "Foundation/Text/PrivateCharacters.h"

// Binds more tightly than anything: what stands there is written as a group.
constexpr std::int16_t NeedsGroup = 1000;

// A mark of linear syntax. In a string within a string it has as many backslashes as a line end has there.
void WriteEscapedCharacter(TextStream* stream, Unicode mark);

// Around the text of a box in linear syntax, while this lives: \( and \) where they are needed, else no line
// breaks.
class LinearGroup
{
public:
    LinearGroup(TextStream* stream, BoxTextWriting const& info, bool hasMarks);
    ~LinearGroup();
    LinearGroup(LinearGroup const&) = delete;
    LinearGroup& operator=(LinearGroup const&) = delete;

private:
    TextStream* const stream;
    bool const hasMarks;
    bool const unlimitedWidth;
    bool modeBefore = false;
};

// "]" and its like stay on the line of what they close.
void WriteClosingText(TextStream* stream, BoxTextWriting const& info, char const* text);

// Whether something in the tree would be lost in linear syntax.
bool BoxNeedsFullForm(Box const& box);

// A box that keeps its expression: in linear syntax that stands behind a mark, or it would be code.
void WriteKeptExpression(ExprObject const* expression, TextStream* stream, BoxTextWriting const& info);

// How tightly a type holds its parts together, as an operator would.
int BoxTypePrecedence(BoxTypeNumber type);
// Whether the box needs the marks of a group where it stands.
bool NeedsPrecedenceParentheses(Box const& box, BoxTextWriting const& info);
// In input text: a fragment behind a multiplication stands in parentheses.
bool NeedsRowParentheses(BoxTextWriting const& info);

// What decides how tightly a box binds: in a row its operator, the child with that index.
struct RowOperator
{
    int own = 0;         // against the text around
    int operands = 1000; // for what it stands between
    LexicalClass const* lexicalClass;
    int index = 0;
};
RowOperator GetBoxPrecedence(Box const& box);

// The characters of a token as the mode wants them. Answers whether they end in an operand.
bool WriteTokenToTextStream(std::u16string_view characters, LexicalClass const* lexicalClass,
                            TextStream* stream, BoxTextWriting const& info);

// A whole tree: in a mode of linear syntax as one fragment, in any other as the mode says. Null writes
// nothing.
void WriteBoxAsLinearSyntax(Box const* box, BoxTextMode mode, TextStream* stream,
                            bool unlimitedWidth = false);

// The parser: a line of tokens becomes nested rows, each operator with its operands in one, by precedence. No
// character is lost or moved; where an operator or operand is missing that must be there, an invisible one is
// put in. Boxes of linear syntax are built on the way.
#pragma once

#include "Editing/SplitLine.h"
#include "Expressions/LexicalClass.h"

struct CellStyle;

// Where the operators of linear syntax build boxes: nowhere, behind "\!\(", or everywhere, as within a group.
enum class LinearSyntax : std::int8_t
{
    Inert = -3,
    InText = -2,
    InGroup = 0
};

struct ParseSettings
{
    // Those of the style; without one calls are written with square brackets and any bracket closes any
    // other.
    explicit ParseSettings(CellStyle* style = nullptr);

    CellStyle* style;
    bool traditionalCalls = false;
    bool matchesDelimiters = false;
    bool indentsNewlines = false;
    LinearSyntax linearSyntax = LinearSyntax::InText;
    bool collapsesWhitespace = false;
    bool keepsRows = false; // rows that hold line breaks are as they should be
};

// Everything on the line, left part and right, becomes one box. The ends of the line need no tokens of their
// own. `cursor` counts characters from the start of the line and goes on pointing at the same one.
BoxSlot Parse(SplitLine& line, ParseSettings const& settings, int* cursor = nullptr);

// Rows of the right part that begin with a comma, a sign or "^" become their children.
void FlattenOperatorRows(SplitLine& line);

// Marks the rows in which f(x) would be another thing in another form, a call or a product.
void MarkCallsForParsing(Box& box);
// Parses them at once, for boxes that go from another form into that style.
void ReadCallsAsIn(BoxSlot& slot, CellStyle* style);
// Where f(x) is a call it becomes f[x], as code has it. All else stays as it is.
void WriteCallsAsCode(Box& box);
// Scripts behind f(x). Where that is a product they belong to the bracket alone.
bool HasCallAsBase(Box const& box);

// Gives the token that the box is, holds or begins with another class. The box may be replaced.
void SetLexicalClass(BoxSlot& slot, LexicalClass const* info);
// The same with the other form of its class, when that one has the type.
void SetLexicalClassToPartner(BoxSlot& slot, LexicalType type);
// What stands between two operands that nothing connects. White space between them is made an operator; null
// when there is nothing to put in.
BoxSlot JuxtapositionOperator(Box const* leftOperand, LexicalClass const* left, BoxSlot& between,
                              Box const& rightOperand, LexicalClass const* right, bool allowsNewline);

// For the line breaker: how deep the lines of a row stand below one at that level, and how deep the line
// stands that follows the box.
int RowIndentIncrement(int level, Box const* row);
int TrailingIndent(Box const* box, int level);

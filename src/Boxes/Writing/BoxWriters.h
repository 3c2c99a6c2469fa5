// Writing boxes: as expressions to a link, and as text to a stream. Each box writes itself; what their ways
// have in common stands here, what only text needs in Boxes/Writing/BoxText.h.
#pragma once

#include "Boxes/Box.h"

struct BoxLinkWriting
{
    BoxContext context = BoxContext::Typeset; // that of the graphic around, if any
    bool isInput = false;                     // for the kernel to evaluate: without what only looks
    bool withObjectNumbers = false;           // in a tag, by which the kernel names the boxes
};

// What text the boxes become.
enum class BoxTextMode : std::uint8_t
{
    Expression = 0,
    ExpressionOrFragment = 1, // a fragment decides for itself
    LinearSyntax = 2,         // inside a string
    GroupedLinearSyntax = 3,  // without the mark that begins it
    PlainText = 4, // from here on structure that text cannot show becomes fragments of linear syntax
    SpacedText = 5,
    InputText = 6,
    RichText = 7
};

struct BoxTextWriting
{
    BoxTextMode mode = BoxTextMode::Expression;
    std::int16_t precedence = 0; // of the text around; 1000 where everything needs to be a group
    bool isArgument = false;     // of a box expression in linear syntax, where its like needs no mark
    bool followsOperand = false; // from which an operand must be kept apart
    bool followsTimes = false;
    bool unlimitedWidth = false; // brackets switch line breaks off, not their escapes
    // Expressions go on in the line, and spaced and input text keep all structure as fragments.
    bool keepsStructure = false;
    bool isInScript = false; // of rich text, which has one level of them

    bool isExpression() const { return mode <= BoxTextMode::ExpressionOrFragment; }
    bool isPlainText() const { return mode >= BoxTextMode::PlainText; }
    bool isLinearSyntax() const { return !isExpression() && !isPlainText(); }
    // Fractions, scripts and roots are written as people type them.
    bool isReadable() const
    {
        return mode == BoxTextMode::PlainText || mode == BoxTextMode::RichText ||
               (isPlainText() && !keepsStructure);
    }
};

// The characters from `start` to `end` of a token, as a string.
void PutTokenRange(std::u16string_view characters, LexicalClass const* lexicalClass, int start, int end,
                   SYLink* link);

// Option rules.

int CountOptionsToWrite(Box const& box);
// What the reader could not make sense of comes first, as it was; then the others by name.
void PutBoxOptions(Box const& box, SYLink* link);
// Each after a comma.
void WriteBoxOptions(Box const& box, TextStream* stream, BoxTextWriting const& info);

// name[child, …, option -> value, …]
bool WriteBoxExpressionToTextStream(Box const& box, TextStream* stream, BoxTextWriting const& info);

// What the kernel asks of a cell whose lines it wants to know: the extent of its content, width in ems and
// height in ex heights, {{0., width}, {-descent, ascent}}, or the content with its line breaks. $Failed for
// anything but the root of a cell with typeset content.
enum class LineBreakAmount
{
    Extent,
    Content
};

// Writing boxes: as expressions to a link, and as text to a stream. Each box writes itself; what their ways
// have in common stands here.
#pragma once

#include "Boxes/Box.h"

struct BoxToSynaptorInfo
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

struct BoxToNoteStreamInfo
{
    BoxTextMode mode = BoxTextMode::Expression;
    BoxTextMode entryMode = BoxTextMode::Expression; // the caller's
    std::int16_t precedence = 0;                     // of the text around; 1000 inside brackets
    bool unlimitedWidth = false;                     // brackets switch line breaks off, not their escapes
    int optionLevel = 1; // options stand as many strings deep as its logarithm says
    int escapeDepth = 1; // marks get one backslash less than this
    bool noNewline = false;
    bool endsInOperand = false; // what is written next must be kept apart from it
};

// Option rules.

int CountOptionsToWrite(Box const& box);
// What the reader could not make sense of comes first, as it was; then the others by name.
void PutBoxOptions(Box const& box, SYLink* link);
// Each after a comma.
void WriteBoxOptions(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info);

// name[child, …, option -> value, …]
bool WriteBoxExpressionToNoteStream(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info);

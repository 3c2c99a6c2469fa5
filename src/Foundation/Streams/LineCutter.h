// Cuts written text into lines no wider than wanted. It prefers places at the outermost nesting level, behind
// blanks and punctuation, and indents what follows by that level. Where a line has to end inside a string or
// a name, a backslash tells readers to join it with the next one.
#pragma once

#include "Foundation/Streams/PendingText.h"

#include <vector>

struct LineCut
{
    int place;
    int indentation;  // blanks that begin the next line
    bool isContinued; // by a backslash
};

class LineCutter
{
public:
    static constexpr int DeepestIndentation = 20;

    // Finds where the lines of the text end, and gives how much of it is done with. Without isFinal these are
    // only the lines that more text cannot change. The text has one byte for each character; all beyond ASCII
    // are alike.
    int findBreaks(PendingText const& text, int width, bool isFinal, std::vector<LineCut>& breaks);

    // The next character begins a line.
    void startLine() { column = indentation = 0; }

private:
    class Pass;

    int column = 0;      // characters that already stand on the line
    int indentation = 0; // characters that the cutter put at its beginning
};

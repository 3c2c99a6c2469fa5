// Breaks a text into lines, one at a time: as many words as fit, then as much of the next one as hyphens
// allow.
#pragma once

#include "Text/TextCharacters.h"
#include "Text/TextLine.h"

#include <vector>

class TextPen;
class StyledText;
struct TextRun;

class LineBreaker
{
public:
    explicit LineBreaker(StyledText const& text);

    // The line that begins there, with its top at 0.
    TextLine lineFrom(int start);

private:
    void placeIndent(TextLine& line) const;
    // Takes what fits; answers the first character that does not, or the break, or the end of the text.
    int fill(TextLine const& line);
    bool takeGlyphs(int& at, int end, TextRun const& run, FixCoord limit);
    int takeLetters(TextPen& pen, std::u16string_view letters, FixCoord limit);
    bool takeTab(int& at, TextRun const& run, FixCoord limit);
    bool takeObject(int& at, TextRun const& run, FixCoord limit);
    void put(FixCoord advance, int units = 1);

    void endAtBreak(TextLine& line, int end) const;
    void endFull(TextLine& line, int full) const;
    void endBefore(TextLine& line, int place) const;
    bool endAtHyphen(TextLine& line, int full) const;
    int placeInWord(TextLine const& line, int full) const;
    // The blanks behind the content hang over.
    void endAt(TextLine& line, int contentEnd, int end, FixCoord hyphen = 0) const;

    bool beginsWithHighObject(int place, FixCoord lineHeight) const;
    bool isBreakAllowed(int position) const;
    // That no line begins with, or what stands behind an opening quote.
    bool isMarkBehindBlank(int position) const;
    Unicode at(int position) const;
    TextRun const& runAt(int position) const;
    int withoutBlanks(int start, int end) const;
    FixCoord widthBefore(int position) const { return places[std::size_t(position - lineStart)]; }
    // What the blanks of a justified line can give up.
    FixCoord shrinkBetween(int start, int end) const;
    bool fits(TextLine const& line, int end, FixCoord hyphen = 0) const;

    StyledText const& text;
    std::u16string_view const characters;
    // How wide the line is up to each of its units.
    std::vector<FixCoord> places;
    int lineStart = 0;
    FixCoord shrinkOfBlank = 0;
    // The run that was asked for last; the next one is near.
    mutable int lastRun = 0;
};

// Breaks a text into lines, one at a time: as many words as fit, then as much of the next one as hyphens
// allow, or of a formula in it.
#pragma once

#include "Text/TextCharacters.h"
#include "Text/TextLine.h"

#include <optional>
#include <vector>

class TextPen;
class StyledText;
struct CellStyle;
struct TextRun;

class LineBreaker
{
public:
    explicit LineBreaker(StyledText const& text);

    // The line that begins there, with its top at 0. Null is before the first one.
    TextLine lineFrom(int start, TextLine const* before);

private:
    struct End
    {
        int content; // of what is drawn; blanks and the break behind it hang over
        int next;    // where the next line begins
        TextLineEnd kind;
        FixCoord hyphenWidth = 0;
        ObjectBreak objectBreak = {};
    };

    // Every line has something, however narrow it is.
    bool isEmptyUpTo(int position) const { return position == lineStart && rest.width == 0; }
    void placeIndent();
    // Takes what fits; answers the first character that does not, or the break, or the end of the text.
    int fill();
    bool take(int& at, int end, TextRun const& run, FixCoord limit);
    bool takeGlyphs(int& at, int end, TextRun const& run, FixCoord limit);
    int takeLetters(TextPen& pen, std::u16string_view letters, FixCoord limit);
    bool takeTab(int& at, TextRun const& run, FixCoord limit);
    bool takeObject(int& at, TextRun const& run, FixCoord limit);
    void put(FixCoord advance, int units = 1);

    // `full` is what `fill` answered.
    End findEnd(int full) const;
    End endAtWord(int full) const;
    End endBefore(int place) const;
    std::optional<End> endAtHyphen(int full) const;
    // In the last object from the word's start up to there that can be divided.
    std::optional<End> endInObject(int wordStart, int full) const;
    ObjectBreak chooseBreak(int position) const;
    int placeInWord(int full) const;
    TextLine makeLine(End const& end) const;

    bool startsParagraph() const;
    bool beginsWithHighObject(int place, FixCoord lineHeight) const;
    bool isBreakAllowed(int position) const;
    // That no line begins with, or what stands behind an opening quote.
    bool isMarkBehindBlank(int position) const;
    Unicode at(int position) const;
    TextRun const& runAt(int position) const;
    int withoutBlanks(int end) const;
    FixCoord widthBefore(int position) const { return places[std::size_t(position - lineStart)]; }
    // What the blanks of a justified line can give up.
    FixCoord shrinkBefore(int position) const;
    bool fits(int end, FixCoord hyphenWidth = 0) const;
    // Leaves no more free than the style allows, and no wide gaps in a justified line.
    bool isFilledUpTo(int end, CellStyle const* style) const;
    bool isFilled(int contentEnd, FixCoord width, CellStyle const* style) const;

    StyledText const& text;
    std::u16string_view const characters;
    // How wide the line is up to each of its units.
    std::vector<FixCoord> places;
    int lineStart = 0;
    ObjectPart rest; // of an object, with which the line begins
    FixCoord indent = 0, available = 0;
    FixCoord shrinkOfBlank = 0;
    // The run that was asked for last; the next one is near.
    mutable int lastRun = 0;
};

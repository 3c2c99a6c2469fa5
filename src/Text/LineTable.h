// The lines of a text, as last broken, and what has changed since. After an edit the lines before it stay,
// and so do those behind it from the first one on that begins where a line began.
#pragma once

#include "Foundation/Geometry.h"
#include "Text/TextLine.h"

#include <span>
#include <vector>

class StyledText;

class LineTable
{
public:
    // Brings them up to date first.
    std::span<TextLine const> linesOf(StyledText const& text);
    Rect takeChangedArea(StyledText const& text);

    // Told after the change; `start` is where characters were taken out and put in.
    void textReplaced(int start, int removed, int inserted);
    // Whatever lies in the range is measured again.
    void invalidate(int start, int end);
    void invalidateAll();

private:
    bool isValid() const { return changedStart > changedEnd; }
    void validate(StyledText const& text);
    int firstToBreak(StyledText const& text) const;
    void replaceLines(std::size_t first, std::size_t end, std::vector<TextLine> broken);
    void addChangedArea(FixCoord top, FixCoord bottom);

    std::vector<TextLine> lines;
    // In the present text; none when the end is less.
    int changedStart = 0, changedEnd = 0;
    FixCoord changedTop = UnboundedWidth, changedBottom = -UnboundedWidth;
};

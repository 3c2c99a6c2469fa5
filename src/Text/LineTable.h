// The lines of a text, as last broken, and what has changed since. After an edit the lines before it stay,
// and so do those behind it from the first one on that begins where a line began.
#pragma once

#include "Foundation/Geometry.h"
#include "Text/LineRec.h"

#include <span>
#include <vector>

class VXRec;

class LineTable
{
public:
    // Brings them up to date first.
    std::span<LineRec const> linesOf(VXRec const& text);
    NRect takeChangedArea(VXRec const& text);

    // Told after the change; `start` is where characters were taken out and put in.
    void textReplaced(int start, int removed, int inserted);
    // Whatever lies in the range is measured again.
    void invalidate(int start, int end);
    void invalidateAll();

private:
    bool isValid() const { return changedStart > changedEnd; }
    void validate(VXRec const& text);
    int firstToBreak(VXRec const& text) const;
    void replaceLines(std::size_t first, std::size_t end, std::vector<LineRec> broken);
    void addChangedArea(FixCoord top, FixCoord bottom);

    std::vector<LineRec> lines;
    // In the present text; none when the end is less.
    int changedStart = 0, changedEnd = 0;
    FixCoord changedTop = UnboundedWidth, changedBottom = -UnboundedWidth;
};

// Preformatted text that is shown and not edited, such as pictures made of characters: lines end where the
// text says so, and dashes in a row join into a rule. One line alone is no picture, and goes on below.
#pragma once

#include "Foundation/Geometry.h"

#include <string>
#include <string_view>
#include <vector>

class Graphics;
struct CellStyle;

class PlainText
{
public:
    // The alignment goes from -1, left, to 1, right.
    PlainText(std::u16string_view text, CellStyle* style, double alignment = -1,
              FixCoord room = UnboundedWidth);

    PlainText(PlainText const&) = delete;
    PlainText& operator=(PlainText const&) = delete;

    int lineCount() const { return int(lines.size()); }
    FixCoord height() const;
    FixCoord width() const;
    // From the top of the text, with the bottom of the last line at the end.
    std::vector<FixCoord> lineTops() const;

    // Of the layout its top left corner and its width count.
    void draw(Graphics& graphics, Rect const& layout, Rect const& visible) const;

private:
    void divideLine(FixCoord room);
    void drawLine(Graphics& graphics, std::u16string_view line, FixCoord x, FixCoord baseline) const;

    std::u16string text;
    std::vector<std::u16string_view> lines;
    CellStyle* style;
    double alignment;
};

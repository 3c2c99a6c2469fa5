// A part of broken content, written line by line with the places of the lines.
#include "Boxes/FormatPass.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Foundation/Assertions.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>

namespace {

void putPair(SYLink* link, double a, double b)
{
    SYPutFunction(link, "List", 2);
    SYPutDouble(link, a);
    SYPutDouble(link, b);
}

void beginRule(SYLink* link, char const* name, std::size_t count)
{
    SYPutFunction(link, "Rule", 2);
    SYPutSymbol(link, name);
    SYPutFunction(link, "List", int(count));
}

}

void LineWrapBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    std::size_t first = 0;
    int position = 0;
    while (first + 1 < breaks.size() && position + breaks[first].characterCount <= start)
        position += breaks[first++].characterCount;
    CheckThat(position == start);
    std::size_t last = first;
    for (int lineEnd = position + breaks[first].characterCount; last + 1 < breaks.size() && lineEnd < end;)
        lineEnd += breaks[++last].characterCount;
    const std::span<BrokenLine const> lines = this->lines().subspan(first, last + 1 - first);

    // Widths in ems, heights in lines.
    const double em = std::max(GetWidthOfCharacter(resolvedStyle->font, 'M'), 1);
    const double height = std::max(GetFontLineHeight(resolvedStyle->font), 1);
    SYPutFunction(link, "Conversion`LineWrapBox", 3);
    SYPutFunction(link, "List", int(lines.size()));
    for (BrokenLine const& line : lines) {
        const int lineEnd = position + line.characterCount;
        const int written = std::min(lineEnd - int(line.endsInLineBreak), std::max(end, position));
        child()->writeFragmentToLink(link, position, written, info);
        position = lineEnd;
    }
    beginRule(link, "Conversion`LineBoundingBox", lines.size());
    for (BrokenLine const& line : lines) {
        SYPutFunction(link, "List", 2);
        putPair(link, line.left / em, line.right / em);
        putPair(link, -line.bottom / height, -line.top / height);
    }
    beginRule(link, "Conversion`LineSpacing", lines.size() - 1);
    for (std::size_t i = 1; i < lines.size(); ++i)
        SYPutDouble(link, (lines[i].advance + lines[i].top - lines[i - 1].bottom) / height);
}

// Where characters stand in a text, and which one a point hits.
#include "Text/NestedObjects.h"
#include "Text/StyledText.h"
#include "Text/TextPieces.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace {

// Behind the break a line has no place: that is the start of the next one. Where it ends without a break, the
// last place is before its last character.
int lastPlace(StyledText const& text, TextLine const& line)
{
    if (line.isLast())
        return line.end();
    int place = std::max(line.end() - 1, line.start);
    while (place > line.start && text.isWithinCharacter(place))
        --place;
    return place;
}

TextLine const& lineAtHeight(std::span<TextLine const> lines, FixCoord y)
{
    const auto line = std::ranges::upper_bound(lines, y, {}, &TextLine::bottom);
    return line == lines.end() ? lines.back() : *line;
}

// A formula of several lines begins its line of the text, which goes on behind the last of them. Those above
// are the formula's alone.
std::optional<Rect> linesAbove(StyledText const& text, TextLine const& line)
{
    if (!text.objectAt(line.start))
        return {};
    const TextObjectMetrics metrics = MeasureObject({text, text.runs().at(line.start)});
    if (!metrics.hasLines())
        return {};
    const FixCoord left = text.xOfPosition(line.start), top = line.baseline() - metrics.ascent;
    return Rect{left, top, left + metrics.widthAbove, top + metrics.heightAbove};
}
// As a place behind the formula sees it.
std::optional<Rect> linesAbove(StyledText const& text, int position)
{
    TextLine const& line = text.lines()[std::size_t(text.lineAt(position))];
    return position > line.start ? linesAbove(text, line) : std::nullopt;
}

}

int StyledText::lastPlaceInLine(int line) const
{
    return lastPlace(*this, lines()[std::size_t(line)]);
}

TextHit StyledText::hitTest(Point point) const
{
    const std::span<TextLine const> all = lines();
    TextLine const& line = lineAtHeight(all, point.y);
    const FixCoord x = point.y < 0 ? 0 : point.y >= all.back().bottom() ? UnboundedWidth : point.x;

    std::vector<FixCoord> places = PlacesInLine(*this, line);
    int last = lastPlace(*this, line);
    if (const std::optional<Rect> above = linesAbove(*this, line); above && point.y < above->bottom) {
        places = {above->left, above->right};
        last = std::min(last, line.start + 1);
    }
    TextHit hit;
    hit.position = line.start;
    FixCoord least = UnboundedWidth;
    for (int position = line.start; position <= last; ++position) {
        const FixCoord distance = std::abs(places[std::size_t(position - line.start)] - x);
        if (distance >= least || isWithinCharacter(position))
            continue;
        least = distance;
        hit.position = position;
    }
    const auto next = std::upper_bound(places.begin(), places.end(), point.x);
    const int character = line.start + int(next - places.begin()) - 1;
    const int end = std::min(line.contentEnd(), line.start + int(places.size()) - 1);
    if (point.y < 0 || point.y >= line.bottom())
        return hit;
    if (character >= line.start && character < end)
        hit.character = character;
    else if (character < line.start && line.beginsInObject() && point.x >= LineLeft(*this, line))
        hit.character = line.start - 1;
    return hit;
}

FixCoord StyledText::xOfPosition(int position) const
{
    TextLine const& line = lines()[std::size_t(lineAt(position))];
    return PlacesInLine(*this, line)[std::size_t(position - line.start)];
}

Rect StyledText::caretRect(int position) const
{
    TextLine const& line = lines()[std::size_t(lineAt(position))];
    const FixCoord x = xOfPosition(position);
    const std::optional<Rect> above = linesAbove(*this, position);
    const FixCoord top = above ? above->bottom : line.bottom() - line.ascent - line.descent;
    return {x, top, x + FixCoordsPerPoint, line.bottom()};
}

int StyledText::cellAt(Point point) const
{
    TextLine const& line = lineAtHeight(lines(), point.y);
    if (const std::optional<Rect> above = linesAbove(*this, line); above && above->contains(point))
        return line.start;
    // Beside a line that begins or ends within a formula the nearest place is one of the formula.
    if (line.beginsInObject() && point.x < LineLeft(*this, line))
        return line.start - 1;
    if (line.endsInObject() &&
        point.x >= PlacesInLine(*this, line)[std::size_t(line.contentEnd() - line.start)])
        return line.contentEnd() - 1;
    const int character = hitTest(point).character;
    TextObject const* const object = objectAt(character);
    return object && object->cell() && objectRect(character).contains(point) ? character : -1;
}

Rect StyledText::objectRect(int position) const
{
    TextLine const& line = lines()[std::size_t(lineAt(position))];
    const std::vector<FixCoord> places = PlacesInLine(*this, line);
    TextRun const& run = formats.at(position);
    const TextObjectMetrics metrics = run.object ? MeasureObject({*this, run}) : TextObjectMetrics{};
    const std::size_t index = std::size_t(position - line.start);
    if (const std::optional<ObjectDivision> divided = divisionOf(position)) {
        ObjectBreak const& at = line.objectBreak;
        return {std::min(divided->start.x, divided->rest.x), divided->start.y - at.before.ascent,
                std::max(divided->start.x + at.before.width, divided->rest.x + at.behind.width),
                divided->rest.y + at.behind.descent};
    }
    return {places[index], line.baseline() - metrics.ascent, places[index + 1],
            line.baseline() + metrics.descent};
}

std::optional<ObjectDivision> StyledText::divisionOf(int position) const
{
    const std::size_t index = std::size_t(lineAt(position));
    TextLine const& line = lines()[index];
    if (!line.endsInObject() || position != line.contentEnd() - 1)
        return {};
    TextLine const& next = lines()[index + 1];
    return ObjectDivision{
        line.objectBreak, {xOfPosition(position), line.baseline()}, {LineLeft(*this, next), next.baseline()}};
}

// Half of the space between two lines belongs to each.
std::array<Rect, 3> StyledText::highlightRects(int start, int end) const
{
    const std::span<TextLine const> all = lines();
    const std::size_t first = std::size_t(lineAt(start)), last = std::size_t(lineAt(end));
    const auto top = [&](std::size_t line) {
        return all[line].top + all[line].spacing + all[line].extra / 2;
    };
    const auto bottom = [&](std::size_t line) {
        return all[line].bottom() + (line + 1 < all.size() ? all[line + 1].extra / 2 : 0);
    };
    const std::optional<Rect> aboveStart = linesAbove(*this, start), aboveEnd = linesAbove(*this, end);
    const FixCoord left = xOfPosition(start), right = xOfPosition(end);
    const FixCoord startTop = aboveStart ? aboveStart->bottom : top(first);
    if (first == last) {
        if (aboveStart || !aboveEnd)
            return {Rect{left, startTop, right, bottom(last)}};
        return {Rect{left, startTop, aboveEnd->right, aboveEnd->bottom},
                Rect{left, aboveEnd->bottom, right, bottom(last)}};
    }
    const FixCoord edge = textSettings.width < UnboundedWidth ? textSettings.width : widthNeeded();
    const FixCoord endTop = aboveEnd ? aboveEnd->bottom : bottom(last - 1);
    std::array<Rect, 3> rects = {Rect{left, startTop, std::max(edge, left), bottom(first)}};
    if (endTop > bottom(first))
        rects[1] = {0, bottom(first), edge, endTop};
    rects[2] = {0, endTop, right, bottom(last)};
    return rects;
}

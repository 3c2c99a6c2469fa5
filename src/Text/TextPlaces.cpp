// Where characters stand in a text, and which one a point hits.
#include "Text/NestedObjects.h"
#include "Text/TextPieces.h"
#include "Text/VXRec.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Behind the break a line has no place: that is the start of the next one. Where it ends without a break, the
// last place is before its last character.
int lastPlace(VXRec const& text, LineRec const& line)
{
    if (line.isLast)
        return line.end();
    int place = line.end() - 1;
    while (place > line.start && text.isWithinCharacter(place))
        --place;
    return place;
}

}

int VXRec::lastPlaceInLine(int line) const
{
    return lastPlace(*this, lines()[std::size_t(line)]);
}

TextHit VXRec::hitTest(NPoint point) const
{
    const std::span<LineRec const> all = lines();
    auto line = std::ranges::upper_bound(all, point.y, {}, &LineRec::bottom);
    if (line == all.end())
        --line;
    const FixCoord x = point.y < 0 ? 0 : point.y >= all.back().bottom() ? UnboundedWidth : point.x;

    const std::vector<FixCoord> places = PlacesInLine(*this, *line);
    TextHit hit;
    hit.position = line->start;
    FixCoord least = UnboundedWidth;
    for (int position = line->start; position <= lastPlace(*this, *line); ++position) {
        const FixCoord distance = std::abs(places[std::size_t(position - line->start)] - x);
        if (distance >= least || isWithinCharacter(position))
            continue;
        least = distance;
        hit.position = position;
    }
    const auto next = std::upper_bound(places.begin(), places.end(), point.x);
    const int character = line->start + int(next - places.begin()) - 1;
    if (point.y >= 0 && point.y < line->bottom() && character >= line->start &&
        character < line->contentEnd())
        hit.character = character;
    return hit;
}

FixCoord VXRec::xOfPosition(int position) const
{
    LineRec const& line = lines()[std::size_t(lineAt(position))];
    return PlacesInLine(*this, line)[std::size_t(position - line.start)];
}

NRect VXRec::caretRect(int position) const
{
    LineRec const& line = lines()[std::size_t(lineAt(position))];
    const FixCoord x = xOfPosition(position);
    return {x, line.bottom() - line.ascent - line.descent, x + FixCoordsPerPoint, line.bottom()};
}

int VXRec::cellAt(NPoint point) const
{
    const int character = hitTest(point).character;
    const int first = lines()[std::size_t(lineAt(character))].start;
    const TextObjectMetrics above =
        objectAt(first) ? MeasureObject({*this, formats.at(first)}) : TextObjectMetrics{};
    if (above.hasLines()) {
        const NRect rect = objectRect(first);
        if (NRect{rect.left, rect.top, rect.left + above.widthAbove, rect.top + above.heightAbove}.contains(
                point))
            return first;
    }
    TextObject const* const object = objectAt(character);
    return object && object->cell() && objectRect(character).contains(point) ? character : -1;
}

NRect VXRec::objectRect(int position) const
{
    LineRec const& line = lines()[std::size_t(lineAt(position))];
    const std::vector<FixCoord> places = PlacesInLine(*this, line);
    FormatRec const& run = formats.at(position);
    const TextObjectMetrics metrics = run.object ? MeasureObject({*this, run}) : TextObjectMetrics{};
    const std::size_t index = std::size_t(position - line.start);
    return {places[index], line.baseline() - metrics.ascent, places[index + 1],
            line.baseline() + metrics.descent};
}

// Half of the space between two lines belongs to each.
std::array<NRect, 3> VXRec::highlightRects(int start, int end) const
{
    const std::span<LineRec const> all = lines();
    const std::size_t first = std::size_t(lineAt(start)), last = std::size_t(lineAt(end));
    const auto top = [&](std::size_t line) {
        return all[line].top + all[line].spacing + all[line].extra / 2;
    };
    const auto bottom = [&](std::size_t line) {
        return all[line].bottom() + (line + 1 < all.size() ? all[line + 1].extra / 2 : 0);
    };
    const FixCoord left = xOfPosition(start), right = xOfPosition(end);
    if (first == last)
        return {NRect{left, top(first), right, bottom(first)}};
    const FixCoord edge = textSettings.width < UnboundedWidth ? textSettings.width : widthNeeded();
    std::array<NRect, 3> rects = {NRect{left, top(first), std::max(edge, left), bottom(first)}};
    if (last > first + 1)
        rects[1] = {0, bottom(first), edge, bottom(last - 1)};
    rects[2] = {0, bottom(last - 1), right, bottom(last)};
    return rects;
}

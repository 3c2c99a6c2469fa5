#include "Text/LineTable.h"

#include "Text/LineBreaker.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <utility>

namespace {

// An edit in a word can change how all of it is hyphenated.
constexpr int LongestWord = 250;

int wordStartBefore(std::u16string_view text, int place)
{
    const int least = std::max(place - LongestWord, 0);
    while (place > least && !IsBlankCharacter(text[std::size_t(place - 1)]))
        --place;
    return place;
}

int wordEndBehind(std::u16string_view text, int place)
{
    const int most = std::min(place + LongestWord, int(text.size()));
    while (place < most && !IsBlankCharacter(text[std::size_t(place)]))
        ++place;
    return place;
}

}

void LineTable::textReplaced(int start, int removed, int inserted)
{
    const auto mapped = [&](int place) {
        return place >= start + removed ? place - removed + inserted : std::min(place, start);
    };
    auto line = std::ranges::upper_bound(lines, start, {}, &TextLine::start);
    for (; line != lines.end() && line->start < start + removed; ++line)
        line->start = start;
    for (const int shift = inserted - removed; line != lines.end(); ++line)
        line->start += shift;
    const bool wasValid = isValid();
    changedEnd = std::max(wasValid ? 0 : mapped(changedEnd), start + inserted);
    changedStart = wasValid ? start : std::min(mapped(changedStart), start);
}

void LineTable::invalidate(int start, int end)
{
    const bool wasValid = isValid();
    changedStart = wasValid ? start : std::min(changedStart, start);
    changedEnd = wasValid ? end : std::max(changedEnd, end);
}

void LineTable::invalidateAll()
{
    if (!lines.empty())
        addChangedArea(0, lines.back().bottom());
    lines.clear();
    changedStart = changedEnd = 0;
}

std::span<TextLine const> LineTable::linesOf(StyledText const& text)
{
    if (!isValid())
        validate(text);
    return lines;
}

Rect LineTable::takeChangedArea(StyledText const& text)
{
    linesOf(text);
    const Rect area = {0, changedTop, text.settings().width, changedBottom};
    changedTop = UnboundedWidth;
    changedBottom = -UnboundedWidth;
    return area.top < area.bottom ? area : EmptyRect;
}

// The change may let more or less of its word into the line before.
int LineTable::firstToBreak(StyledText const& text) const
{
    // A break may have stood there, which ended the line before.
    const int place = wordStartBefore(text.text(), changedStart) - 1;
    const auto next = std::ranges::upper_bound(lines, place, {}, &TextLine::start);
    const int line = std::max(int(next - lines.begin()) - 1, 0);
    return line > 0 && !lines[std::size_t(line) - 1].endsHard() ? line - 1 : line;
}

void LineTable::validate(StyledText const& text)
{
    LineBreaker breaker(text);
    // What the character before a line is counts for it too.
    const int wordEnd = wordEndBehind(text.text(), changedEnd + 1);
    const std::size_t first = lines.empty() ? 0 : std::size_t(firstToBreak(text));
    std::size_t old = lines.empty() ? 0 : std::max<std::size_t>(first, 1);
    std::vector<TextLine> broken;
    int place = lines.empty() ? 0 : lines[first].start;
    FixCoord top = lines.empty() ? 0 : lines[first].top;
    TextLine const* before = first > 0 ? &lines[first - 1] : nullptr;
    do {
        TextLine line = breaker.lineFrom(place, before);
        if (before)
            line.standBelow(*before);
        line.top = top;
        broken.push_back(line);
        before = &broken.back();
        top = broken.back().bottom();
        place = broken.back().end();
        while (old < lines.size() && lines[old].start < std::max(place, wordEnd))
            ++old;
        if (broken.back().isLast())
            old = lines.size();
        // The next line stands as close as this one lets it.
    } while (!broken.back().isLast() && (old == lines.size() || lines[old].start != place ||
                                         lines[old - 1].below != broken.back().below ||
                                         lines[old].rest != broken.back().objectBreak.behind));
    replaceLines(first, old, std::move(broken));
    changedStart = 0;
    changedEnd = -1;
}

void LineTable::replaceLines(std::size_t first, std::size_t end, std::vector<TextLine> broken)
{
    // Lines before the change that came out as they were need no drawing.
    std::size_t same = 0;
    while (same < broken.size() && first + same < end && broken[same].end() <= changedStart &&
           broken[same] == lines[first + same])
        ++same;
    const FixCoord bottom = broken.back().bottom();
    const FixCoord top = same < broken.size() ? broken[same].top : bottom;
    const FixCoord moved = end < lines.size() ? bottom - lines[end].top : 0;
    const FixCoord oldBottom = lines.empty() ? 0 : lines.back().bottom();
    for (std::size_t i = end; i < lines.size() && moved != 0; ++i)
        lines[i].top = SaturatedFixCoord(std::int64_t(lines[i].top) + moved);

    const auto at = lines.begin() + std::ptrdiff_t(first);
    const std::size_t overwritten = std::min(end - first, broken.size());
    std::copy_n(broken.begin(), overwritten, at);
    if (lines.empty())
        lines = std::move(broken);
    else if (overwritten < broken.size())
        lines.insert(at + std::ptrdiff_t(overwritten), broken.begin() + std::ptrdiff_t(overwritten),
                     broken.end());
    else
        lines.erase(at + std::ptrdiff_t(overwritten), lines.begin() + std::ptrdiff_t(end));

    const FixCoord newBottom = lines.back().bottom();
    if (moved != 0 || newBottom != oldBottom)
        addChangedArea(top, std::max(newBottom, oldBottom));
    else
        addChangedArea(top, bottom);
}

void LineTable::addChangedArea(FixCoord top, FixCoord bottom)
{
    if (top >= bottom)
        return;
    changedTop = std::min(changedTop, top);
    changedBottom = std::max(changedBottom, bottom);
}

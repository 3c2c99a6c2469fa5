#include "Text/FormatRuns.h"

#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"

#include <algorithm>

namespace {

TextFormat complete(TextFormat const& format)
{
    return {format.styleName, format.style ? format.style : GetBaseCellStyle()};
}

bool areAlike(TextRun const& a, TextRun const& b)
{
    return !a.object && !b.object && TextFormat(a) == TextFormat(b);
}

}

FormatRuns::FormatRuns(TextFormat const& format, int length) : textLength(length)
{
    runs.push_back({complete(format), 0, {}});
}

int FormatRuns::indexAt(int position) const
{
    const auto next = std::ranges::upper_bound(runs, position, {}, &TextRun::start);
    return std::max(int(next - runs.begin()) - 1, 0);
}

void FormatRuns::append(TextFormat const& format, std::unique_ptr<TextObject> object)
{
    if (!CheckThat(object != nullptr))
        return;
    FormatRuns run(format, 1);
    run.runs.front().object = std::move(object);
    insert(textLength, std::move(run));
}

TextFormat FormatRuns::typingFormat(int position) const
{
    TextRun const& before = at(std::max(position - 1, 0));
    return {before.styleName, before.object ? before.object->plainTextStyle(before) : before.style};
}

int FormatRuns::splitAt(int position)
{
    const int index = indexAt(position);
    if (runs[std::size_t(index)].start == position)
        return index;
    if (position >= textLength)
        return count();
    TextRun rest = {runs[std::size_t(index)], position, {}};
    runs.insert(runs.begin() + index + 1, std::move(rest));
    return index + 1;
}

void FormatRuns::joinAround(int first, int last)
{
    int kept = std::max(first - 1, 0);
    const int end = std::min(last + 1, count());
    for (int next = kept + 1; next < end; ++next)
        if (!areAlike(runs[std::size_t(kept)], runs[std::size_t(next)]) && ++kept != next)
            runs[std::size_t(kept)] = std::move(runs[std::size_t(next)]);
    if (kept + 1 < end)
        runs.erase(runs.begin() + kept + 1, runs.begin() + end);
}

void FormatRuns::insert(int position, FormatRuns inserted)
{
    if (inserted.textLength == 0)
        return;
    std::vector<TextRun> added = std::move(inserted.runs);
    for (TextRun& run : added)
        run.start += position;
    if (textLength == 0) {
        runs = std::move(added);
        textLength = inserted.textLength;
        return;
    }
    const int index = splitAt(position);
    for (int i = index; i < count(); ++i)
        runs[std::size_t(i)].start += inserted.textLength;
    textLength += inserted.textLength;
    const int addedCount = int(added.size());
    runs.insert(runs.begin() + index, std::move_iterator(added.begin()), std::move_iterator(added.end()));
    joinAround(index, index + addedCount);
}

void FormatRuns::remove(int start, int end)
{
    if (start >= end)
        return;
    if (start <= 0 && end >= textLength) {
        *this = FormatRuns(typingFormat(0));
        return;
    }
    const int first = splitAt(start), last = splitAt(end);
    runs.erase(runs.begin() + first, runs.begin() + last);
    for (int i = first; i < count(); ++i)
        runs[std::size_t(i)].start -= end - start;
    textLength -= end - start;
    joinAround(first, first);
}

void FormatRuns::replace(int start, int end, FormatRuns inserted)
{
    remove(start, end);
    insert(start, std::move(inserted));
}

FormatRuns FormatRuns::copy(int start, int end) const
{
    if (start >= end)
        return FormatRuns(typingFormat(start));
    const int first = indexAt(start), last = indexAt(end - 1);
    FormatRuns copied;
    copied.runs.assign(runs.begin() + first, runs.begin() + last + 1);
    copied.textLength = end - start;
    for (TextRun& run : copied.runs)
        run.start = std::max(run.start - start, 0);
    return copied;
}

void FormatRuns::change(int start, int end, std::function<void(TextRun&)> const& changeRun)
{
    if (start >= end && textLength > 0)
        return;
    const int first = splitAt(start), last = textLength > 0 ? splitAt(end) : 1;
    for (int i = first; i < last; ++i)
        changeRun(runs[std::size_t(i)]);
    joinAround(first, last);
}

void FormatRuns::markStylesInUse() const
{
    for (TextRun const& run : runs) {
        MarkCellStyleInUse(run.style);
        if (run.object)
            run.object->markStylesInUse();
    }
}

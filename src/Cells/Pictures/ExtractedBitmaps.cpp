#include "Cells/Pictures/ExtractedBitmaps.h"

#include "Expressions/ExprObject.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace {

constexpr std::string_view Beginning = "GraphicsData[\"CompressedBitmap\",", NamePrefix = "apart ";
constexpr std::size_t LeastLength = 1 << 18;

ExtractedBitmaps* innermost = nullptr; // while a cell is read

}

ExtractedBitmaps::ExtractedBitmaps(SharedText const& content) : outer(innermost)
{
    innermost = this;
    constexpr std::string_view cell = "Cell[", end = "\"]";
    std::string_view const text = content.text;
    std::size_t done = 0;
    for (std::size_t at = 0; text.size() - done >= LeastLength; at += cell.size()) {
        at = text.find(cell, at);
        if (at == text.npos)
            break;
        const std::size_t start = at + cell.size();
        if (!text.substr(start).starts_with(Beginning))
            continue;
        const std::size_t quote = text.find('"', start + Beginning.size());
        const std::size_t last = quote == text.npos ? text.npos : text.find('"', quote + 1);
        if (last == text.npos || last - quote < LeastLength || !text.substr(last).starts_with(end))
            continue;
        named.append(text, done, start - done).append(Beginning);
        named.append("\"").append(NamePrefix).append(std::to_string(bitmaps.size())).append(end);
        done = last + end.size();
        bitmaps.push_back({{content.whole, text.substr(start, done - start)}, nullptr});
        at = done - cell.size();
    }
    if (!isEmpty())
        named.append(text, done);
}

ExtractedBitmaps::~ExtractedBitmaps()
{
    innermost = outer;
}

bool ExtractedBitmaps::areAllIn(std::vector<Cell*> const& inlineCells) const
{
    return std::ranges::all_of(bitmaps, [&](Bitmap const& bitmap) {
        return std::ranges::find(inlineCells, bitmap.cell) != inlineCells.end();
    });
}

std::optional<SharedText> ExtractedBitmaps::take(Cell const& cell, ExprObject const& data)
{
    char const* const name = innermost && data.length() == 2 ? data.text(2) : nullptr;
    std::string_view number = name ? name : "";
    if (!number.starts_with(NamePrefix))
        return std::nullopt;
    number.remove_prefix(NamePrefix.size());
    std::vector<Bitmap>& bitmaps = innermost->bitmaps;
    std::size_t place = bitmaps.size();
    std::from_chars(number.data(), number.data() + number.size(), place);
    if (place >= bitmaps.size())
        return std::nullopt;
    bitmaps[place].cell = &cell;
    return bitmaps[place].text;
}

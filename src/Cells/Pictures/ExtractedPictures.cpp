#include "Cells/Pictures/ExtractedPictures.h"

#include "Cells/Pictures/PictureText.h"
#include "Expressions/ExprObject.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace {

constexpr std::string_view NamePrefix = "apart ";
constexpr std::size_t LeastLength = 1 << 18;

ExtractedPictures* innermost = nullptr; // while a cell is read

}

ExtractedPictures::ExtractedPictures(SharedText const& content) : outer(innermost)
{
    innermost = this;
    constexpr std::string_view cell = "Cell[";
    std::string_view const text = content.text;
    std::size_t done = 0;
    for (std::size_t at = 0; text.size() - done >= LeastLength; at += cell.size()) {
        at = text.find(cell, at);
        if (at == text.npos)
            break;
        const std::size_t start = at + cell.size();
        const std::optional<PictureText> picture = ReadPictureText(text.substr(start));
        if (!picture || picture->string.size() < LeastLength)
            continue;
        named.append(text, done, start - done).append("GraphicsData[\"").append(picture->form);
        named.append("\",\"").append(NamePrefix).append(std::to_string(pictures.size())).append("\"]");
        done = start + picture->length;
        pictures.push_back({{content.whole, text.substr(start, done - start)}, nullptr});
        at = done - cell.size();
    }
    if (!isEmpty())
        named.append(text, done);
}

ExtractedPictures::~ExtractedPictures()
{
    innermost = outer;
}

bool ExtractedPictures::areAllIn(std::vector<Cell*> const& inlineCells) const
{
    return std::ranges::all_of(pictures, [&](Picture const& picture) {
        return std::ranges::find(inlineCells, picture.cell) != inlineCells.end();
    });
}

std::optional<SharedText> ExtractedPictures::take(Cell const& cell, ExprObject const& data)
{
    char const* const name = innermost && data.length() == 2 ? data.text(2) : nullptr;
    std::string_view number = name ? name : "";
    if (!number.starts_with(NamePrefix))
        return std::nullopt;
    number.remove_prefix(NamePrefix.size());
    std::vector<Picture>& pictures = innermost->pictures;
    std::size_t place = pictures.size();
    std::from_chars(number.data(), number.data() + number.size(), place);
    if (place >= pictures.size())
        return std::nullopt;
    pictures[place].cell = &cell;
    return pictures[place].text;
}

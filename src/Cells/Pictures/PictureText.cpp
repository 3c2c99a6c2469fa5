#include "Cells/Pictures/PictureText.h"

#include "Foundation/Text/QuotedBytes.h"
#include "Images/Photographs.h"

std::optional<PictureText> ReadPictureText(std::string_view text)
{
    constexpr std::string_view head = "GraphicsData[\"", between = "\",", end = "\"]", blanks = " \\\n";
    if (!text.starts_with(head))
        return std::nullopt;
    const std::size_t endOfForm = text.find('"', head.size());
    const std::string_view form = text.substr(head.size(), endOfForm - head.size());
    const bool isBitmap = form == "CompressedBitmap";
    if (!(isBitmap || form == "PDF") || !text.substr(endOfForm).starts_with(between))
        return std::nullopt;
    const std::size_t quote = text.find_first_not_of(blanks, endOfForm + between.size());
    if (quote == text.npos || text[quote] != '"')
        return std::nullopt;
    const std::size_t start = quote + 1, last = FindEndOfString(text, start);
    if (last == text.npos || !text.substr(last).starts_with(end))
        return std::nullopt;
    const std::string_view string = text.substr(start, last - start);
    return isBitmap || SizeOfQuotedPhotograph(string)
               ? std::optional(PictureText{form, string, last + end.size()})
               : std::nullopt;
}

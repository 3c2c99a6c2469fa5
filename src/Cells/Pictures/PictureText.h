// GraphicsData["CompressedBitmap", "…"] and photographs as files say them. The string is most of what a file
// says, and nobody needs to parse it.
#pragma once

#include "Cells/CellType.h"

#include <optional>
#include <string_view>

constexpr bool HasPictureText(CellType type)
{
    return type == CellType::Bitmap || type == CellType::PDF;
}

struct PictureText
{
    std::string_view form;   // of the data
    std::string_view string; // what stands between its quotes
    std::size_t length = 0;  // of the whole
};
// Nothing where the text begins otherwise.
std::optional<PictureText> ReadPictureText(std::string_view text);

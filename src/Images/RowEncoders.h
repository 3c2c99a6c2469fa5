// Writes the rows of an image as runs, bottom row first.
//
// A run is a count and a value; 0 and a count of at least 3 begin a literal, which has a pad byte when the
// count demands it; 0, 0 ends a row and 0, 1 the image.
#pragma once

#include "Images/ByteBlocks.h"
#include "Images/PixelRows.h"

// False for a depth that no image has; nothing is written then.
bool EncodeRunLengthRows(ByteWriter& out, PixelRows const& rows);

// What fills a plain row up to a multiple of 4 bytes.
std::uint32_t RowPadBytes(std::uint32_t width, int depth);
// Whether a pad byte follows a literal of so many pixels, of which a byte holds `perByte`.
constexpr bool LiteralHasPad(int count, int perByte)
{
    return (count / perByte + count % perByte) % 2 != 0;
}

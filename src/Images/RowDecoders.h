// Reads the rows of an image into memory: as they are when both have the same pixels, else turned into
// colours.
#pragma once

#include "Images/GraphicsFormat.h"

// Stores the rows from the bottom up and answers how many it finished. Whatever the data say, nothing is
// stored outside the rows. Negative when the data are far too short for the size that they claim.
using GraphicsFormatRowDecoder = int (*)(ByteReader& in, PixelRows const& rows,
                                         GraphicsFormatInfo const& file);

// Null for a target of a depth that no image has.
GraphicsFormatRowDecoder ChooseRowDecoder(GraphicsFormatInfo const& file, GraphicsFormatInfo const& target);

// Reads the rows of an image into memory: as they are when both have the same pixels, else turned into
// colours.
#pragma once

#include "Images/ByteBlocks.h"
#include "Images/PixelRows.h"

#include <memory>

struct PixelFormat;

// Stores the rows from the bottom up. Whatever the data say, nothing is stored outside the rows.
class RowDecoder
{
public:
    virtual ~RowDecoder() = default;

    // So many rows more; false once there are no others.
    virtual bool decode(int count) = 0;
    // The data are far too short for the size that they claim.
    bool isRefused() const { return refused; }

protected:
    bool refused = false;
};

// What it gets must outlive it. Null for a target of a depth that no image has.
std::unique_ptr<RowDecoder> MakeRowDecoder(ByteReader& in, PixelRows const& rows, PixelFormat const& file,
                                           PixelFormat const& target);

// Photographs among the words of a cell. Their text is most of what the file says about it, and nobody needs
// to parse that: each has a name in its place until the picture is read.
#pragma once

#include "Files/StoredText.h"

#include <optional>
#include <string>
#include <vector>

class ExprObject;
struct Cell;

class ExtractedBitmaps
{
public:
    explicit ExtractedBitmaps(SharedText const& content);
    ~ExtractedBitmaps();
    ExtractedBitmaps(ExtractedBitmaps const&) = delete;
    ExtractedBitmaps& operator=(ExtractedBitmaps const&) = delete;

    bool isEmpty() const { return bitmaps.empty(); }
    // The content with the names.
    std::string const& text() const { return named; }
    // A name that stays anywhere else is no picture: then the whole text has to be parsed.
    bool areAllIn(std::vector<Cell*> const& inlineCells) const;

    // What such a name stands for, as the file says it, for the inline cell that shows it.
    static std::optional<SharedText> take(Cell const& cell, ExprObject const& data);

private:
    struct Bitmap
    {
        SharedText text;
        Cell const* cell = nullptr;
    };
    std::vector<Bitmap> bitmaps;
    std::string named;
    ExtractedBitmaps* const outer;
};

// Photographs among the words of a cell. Their text is most of what the file says about it, and nobody needs
// to parse that: each has a name in its place until the picture is read.
#pragma once

#include "Files/StoredText.h"

#include <optional>
#include <string>
#include <vector>

class ExprObject;
struct Cell;

class ExtractedPictures
{
public:
    explicit ExtractedPictures(SharedText const& content);
    ~ExtractedPictures();
    ExtractedPictures(ExtractedPictures const&) = delete;
    ExtractedPictures& operator=(ExtractedPictures const&) = delete;

    bool isEmpty() const { return pictures.empty(); }
    // The content with the names.
    std::string const& text() const { return named; }
    // A name that stays anywhere else is no picture: then the whole text has to be parsed.
    bool areAllIn(std::vector<Cell*> const& inlineCells) const;

    // What such a name stands for, as the file says it, for the inline cell that shows it.
    static std::optional<SharedText> take(Cell const& cell, ExprObject const& data);

private:
    struct Picture
    {
        SharedText text;
        Cell const* cell = nullptr;
    };
    std::vector<Picture> pictures;
    std::string named;
    ExtractedPictures* const outer;
};
